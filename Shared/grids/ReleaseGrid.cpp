/*
 * Provides the columns, the context menu and the commands for lists of releases. CommandAllow
 * computes the state and title of a command for the current selection, and CommandExec runs it.
 * Edit and Delete are handled here, while Copy and Export go on to ListCommands. Deletion first
 * asks the user and then runs as a separate task, for which CommandExec doesn't wait.
 */
#include "grids/ReleaseGrid.h"

#include "base/TimeSlice.h"
#include "grids/ListCommands.h"
#include "runtime/Dbs.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Release.h"

namespace Velmora {

using Selection = ReleaseGrid::Selection;

namespace {

// Words the question by the number of live uses. For three releases with 0, 2 and 3 uses, useCount
// is 5 and usedReleaseCount is 2. If the sum is 0, the text says that no assets are affected;
// otherwise it ends with the consequence of the deletion.
QString BuildDeleteQuestion(const Selection& releases) {
    int useCount = 0;
    int usedReleaseCount = 0;
    for (const auto& release : releases) {
        const int count = release->LiveUseCount();
        useCount += count;
        usedReleaseCount += count > 0;
    }
    const bool isOne = releases.size() == 1;
    const QString question =
        isOne ? Env::rsc(Phrase::AskDeleteRelease) : Env::rsc(Phrase::AskDeleteReleases, releases.size());
    // For several releases the name stays empty and adds no line to the question.
    const QString name = isOne ? ListCommands::MakeNameLineForDeleteQuestion(releases.front()->Name()) : QString();
    if (useCount == 0)
        return question + "\n\n" + name + Env::rsc(Phrase::NoAssetsAreAffected);
    return question + "\n\n" + name
           + (isOne ? Env::rsc(Phrase::ReleaseUsedBy, useCount)
                    : Env::rsc(Phrase::ReleasesUsedBy, usedReleaseCount, useCount))
           + '\n' + Env::rsc(Phrase::DeleteReleaseConsequence);
}

// Takes the selection by value, because the coroutine may go on after CommandExec has returned,
// when a reference could dangle. The shared pointers also keep the releases alive until the loop
// is done.
Task<> DeleteReleases(Selection releases) {
    TimeSlice timeSlice;
    for (const auto& release : releases) {
        // Lets other work run between two deletions, so that a large selection doesn't block the
        // thread for long.
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        co_await release->Delete();
    }
}

} // namespace

ColumnMenu ReleaseGrid::PossibleColumns() {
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
        GridCommand(Edit, Phrase::Edit, true, "\r"),
        GridCommand(Delete, Phrase::Delete, true, "\b"),
        std::nullopt,
        GridCommand(Copy, Phrase::Copy, true, "c", GridHotkeyModifier::Command),
        GridCommand(Export, Phrase::Export, true),
    };
}

CommandState ReleaseGrid::CommandAllow(ReleaseGridCommand command, const Selection& releases) {
    using enum ReleaseGridCommand;
    switch (command) {
    case Edit:
        return {releases.size() == 1};
    case Delete:
        return {!releases.empty(), ListCommands::GetDeleteTitle(releases.size())};
    case Copy:
        return ListCommands::AllowCopy(releases.size());
    case Export:
        return ListCommands::AllowExport(releases.size());
    default:
        return {};
    }
}

void ReleaseGrid::CommandExec(ReleaseGridCommand command, const Selection& releases) {
    using enum ReleaseGridCommand;
    switch (command) {
    case Edit:
        Dbs::Admin().CountUse(UIEvent::EditRelease);
        // Checked here as well as in CommandAllow, because links in HTML pages also run this
        // command. front() needs a selection that isn't empty. The use is counted even if the
        // alert follows.
        if (releases.size() == 1)
            return Env::Platform().DoRelease(releases.front());
        return Env::Platform().ShowAlertDialog(Env::rsc(Phrase::SelectExactlyOne, Env::rsc(Phrase::Release)),
                                               AlertStyle::Warning);
    case Delete:
        Dbs::Admin().CountUse(UIEvent::DeleteReleases);
        if (Env::Platform().UserConfirmsDialog(BuildDeleteQuestion(releases), Phrase::Delete, Phrase::Cancel,
                                               Phrase::Attention))
            Forget(DeleteReleases(releases));
        return;
    case Copy:
        return ListCommands::Copy(UIEvent::CopyReleases, ViewSectionID::Releases, MakeSharedList(releases));
    case Export:
        return ListCommands::ExecExport(UIEvent::ExportReleases, MakeSharedList(releases));
    default:
        return;
    }
}

} // namespace Velmora
