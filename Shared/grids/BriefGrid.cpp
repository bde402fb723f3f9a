/*
 * Defines the columns and the context menu that a list of briefs offers, and carries out its
 * commands. CommandAllow tells the menu which commands fit the selected briefs, while CommandExec
 * counts the use and then acts. The three commands that create a batch differ only in their media
 * type and share AllowCreateBatch and CreateBatch. Deleting and marking work on the whole
 * selection, but opening a page or creating a batch needs exactly one brief.
 */
#include "grids/BriefGrid.h"

#include "agency/Brief.h"
#include "agency/SitePages.h"
#include "grids/ListCommands.h"
#include "runtime/Dbs.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Admin.h"

namespace Velmora {

using Selection = BriefGrid::Selection;

namespace {

bool IsInterested(const std::shared_ptr<Brief>& brief) {
    return brief->Is(BriefFlag::Interested);
}

// Serves both the menu and CreateBatch, so the two can't disagree. The size is checked first,
// because front() needs at least one brief.
CommandState AllowCreateBatch(const Selection& briefs, MediaType type) {
    return {briefs.size() == 1 && briefs.front()->AllowCreateBatch(type)};
}

// Checks the selection again, because a link can start the command without the menu. If the brief
// has ended, the user gets a warning with its expiry date, and no batch is started.
void CreateBatch(const Selection& briefs, MediaType type) {
    Dbs::Admin().CountUse(UIEvent::BriefCreateBatch);
    if (!AllowCreateBatch(briefs, type).IsAllowed)
        return;
    const auto& brief = briefs.front();
    if (brief->Status() == BriefStatus::Ended)
        Env::Platform().ShowAlertDialog(
            Env::rsc(Phrase::ThisBriefEndedOn, Util::GetSmartDateString(brief->Data().ExpiresAt)), AlertStyle::Warning);
    else
        Env::Platform().DoBatch({}, brief, type);
}

// The question is put together from two phrases: AskDelete receives either the text for one item
// or the text with the number of items. Nothing is deleted unless the user confirms.
void DeleteBriefs(const Selection& briefs) {
    const QString what = briefs.size() == 1 ? Env::rsc(Phrase::ThisItem) : Env::rsc(Phrase::TheseItems, briefs.size());
    if (!Env::Platform().UserConfirmsDialog(Env::rsc(Phrase::AskDelete, what), Phrase::Delete, Phrase::Cancel,
                                            Phrase::Attention))
        return;
    for (const auto& brief : briefs)
        brief->Delete();
}

// Also calls the briefs that already have the requested value.
void SetInterested(const Selection& briefs, bool interested) {
    for (const auto& brief : briefs)
        brief->SetInterestedAndNotify(interested);
}

} // namespace

// The menu shows the columns in this order. Each ID needs a reader in Columns<Brief>::All, or else
// its cells stay empty.
ColumnMenu BriefGrid::PossibleColumns() {
    using enum ColumnID;
    static constexpr auto separator = std::nullopt;
    // clang-format off
    return {
        BriefThumb, BriefMEID, BriefTitle, BriefRegions, separator,
        BriefTypeStr, BriefStatusStr, BriefRewardPoints, BriefInterestedImg, separator,
        BriefAddedAt, BriefUpdatedAt, BriefStartsAt, BriefExpiresAt, separator,
        BriefIsStillsImg, BriefIsVideoImg, BriefIsIllustrationImg, separator,
        BriefAlwaysNeededImg, BriefExclusivesOnlyImg, BriefModelsRequiredImg,
    };
    // clang-format on
}

GridMenu BriefGrid::ContextMenu() {
    using enum BriefGridCommand;
    return {
        GridCommand(ViewOnKRTSite, Phrase::ViewOnPortal, true, "b", GridHotkeyModifier::Command),
        std::nullopt,
        GridCommand(CreatePhotoBatch, Phrase::CreateBatchForPhotos, true),
        GridCommand(CreateVideoBatch, Phrase::CreateBatchForVideos, true),
        GridCommand(CreateIllustrationBatch, Phrase::CreateBatchForIllustrations, true),
        std::nullopt,
        GridCommand(Delete, Phrase::Delete, true, "\b"),
        std::nullopt,
        GridCommand(Interested, Phrase::Interested),
        GridCommand(NotInterested, Phrase::NotInterested),
    };
}

CommandState BriefGrid::CommandAllow(BriefGridCommand command, const Selection& briefs) {
    using enum BriefGridCommand;
    switch (command) {
    case ViewOnKRTSite:
        return {briefs.size() == 1};
    case CreatePhotoBatch:
        return AllowCreateBatch(briefs, MediaType::Photo);
    case CreateVideoBatch:
        return AllowCreateBatch(briefs, MediaType::Video);
    case CreateIllustrationBatch:
        return AllowCreateBatch(briefs, MediaType::Illustration);
    case Delete:
        return {!briefs.empty(), ListCommands::GetDeleteTitle(briefs.size())};
    // In a mixed selection, both Interested and NotInterested are allowed: with one interested
    // brief out of three, all_of is false and any_of is true. With no selection, all_of is true
    // and any_of is false, so neither is allowed.
    case Interested:
        return {!std::ranges::all_of(briefs, IsInterested)};
    case NotInterested:
        return {std::ranges::any_of(briefs, IsInterested)};
    }
    // The switch has no default, so that compilers can warn when a new command lacks a case. This
    // line handles values outside the enum.
    return {};
}

void BriefGrid::CommandExec(BriefGridCommand command, const Selection& briefs, const QString&) {
    using enum BriefGridCommand;
    switch (command) {
    case ViewOnKRTSite:
        Dbs::Admin().CountUse(UIEvent::ViewBriefOnPortal);
        // Repeats the rule from CommandAllow, which a link doesn't pass through.
        if (briefs.size() == 1)
            Env::Platform().ShowInBrowser(SitePages::GetURL(*briefs.front()));
        return;
    case CreatePhotoBatch:
        return CreateBatch(briefs, MediaType::Photo);
    case CreateVideoBatch:
        return CreateBatch(briefs, MediaType::Video);
    case CreateIllustrationBatch:
        return CreateBatch(briefs, MediaType::Illustration);
    case Delete:
        Dbs::Admin().CountUse(UIEvent::DeleteBriefs);
        return DeleteBriefs(briefs);
    case Interested:
        Dbs::Admin().CountUse(UIEvent::BriefInterested);
        return SetInterested(briefs, true);
    case NotInterested:
        Dbs::Admin().CountUse(UIEvent::BriefNotInterested);
        return SetInterested(briefs, false);
    }
}

} // namespace Velmora
