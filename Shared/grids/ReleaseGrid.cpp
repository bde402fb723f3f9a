#include "grids/ReleaseGrid.h"

#include "base/Turns.h"
#include "grids/ListCommands.h"
#include "runtime/Admin.h"
#include "runtime/Dbs.h"
#include "submission/Release.h"

namespace Velmora {

using Selection = ReleaseGrid::Selection;

namespace {

QString DeleteQuestion(const Selection& releases) {
    int uses = 0;
    int used = 0;
    for (const auto& release : releases) {
        const int count = release->LiveUseCount();
        uses += count;
        used += count > 0;
    }
    const bool isOne = releases.size() == 1;
    const QString question = isOne ? Env::rsc(141) : Env::rsc(143, releases.size());
    const QString effect = uses == 0 ? Env::rsc(139) : isOne ? Env::rsc(140, uses) : Env::rsc(142, used, uses);
    return question + "\n\n" + effect;
}

Task<> DeleteAll(Selection releases) {
    Turns turns;
    for (const auto& release : releases) {
        if (turns.IsOver())
            co_await turns.Next();
        co_await release->Delete();
    }
}

} // namespace

ColumnChoice ReleaseGrid::PossibleColumns() {
    using enum ColumnID;
    static constexpr auto separator = std::nullopt;
    return {
        ReleaseThumb,     ReleaseName, ReleaseTypeImg, ReleaseEnhancedImg,   ReleaseGenderStr,
        ReleaseBirthDate, separator,   ReleaseAddedAt, ReleaseErrorCountImg, ReleaseLiveUseCount,
    };
}

GridMenu ReleaseGrid::ContextMenu() {
    using enum ReleaseGridCommand;
    return {
        GridCommand(Edit, 121, true, "\r"),
        GridCommand(Delete, 122, true, "\b"),
        std::nullopt,
        GridCommand(Copy, 125, true, "c", GridHotkeyModifier::Command),
        GridCommand(Export, 1180, true),
    };
}

CommandState ReleaseGrid::CommandAllow(ReleaseGridCommand command, const Selection& releases) {
    using enum ReleaseGridCommand;
    switch (command) {
    case Delete:
        return {!releases.empty(), ListCommands::DeleteTitle(releases.size())};
    case Copy:
        return ListCommands::AllowCopy(releases.size());
    default:
        return {};
    }
}

void ReleaseGrid::CommandExec(ReleaseGridCommand command, const Selection& releases) {
    using enum ReleaseGridCommand;
    switch (command) {
    case Delete:
        Dbs::Admin().CountUse(UIEvent::DeleteReleases);
        if (Env::Platform().UserConfirmsDialog(DeleteQuestion(releases), 144, 145, 158))
            Forget(DeleteAll(releases));
        return;
    case Copy:
        return ListCommands::Copy(UIEvent::CopyReleases, ViewSectionID::Releases, releases);
    default:
        return;
    }
}

} // namespace Velmora
