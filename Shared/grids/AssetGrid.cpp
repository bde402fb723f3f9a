#include "grids/AssetGrid.h"

#include "agency/Briefs.h"
#include "agency/SitePages.h"
#include "base/TimeSlice.h"
#include "catalogue/AssetDeletion.h"
#include "catalogue/Assets.h"
#include "catalogue/PendingUserDecision.h"
#include "grids/ListCommands.h"
#include "portal/KRTCmd.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"

namespace Velmora {

using Selection = AssetGrid::Selection;

namespace {

bool IsDeletable(const Asset& asset) {
    return asset.AllowDelete() || asset.AllowSoftDelete();
}

/// A command for several assets. It changes only those for which `allows` returns true.
struct BulkCommandRule {
    AssetGridCommand command;
    bool (*allows)(const Asset&);
    /// The title of the command if several assets are selected, such as "Delete {0} of {1}".
    Phrase countPhrase;
    QStringView suffix;
    /// True if the command can't change the asset now, but tells the user why. Then the command is enabled even if it
    /// can change none of the selected assets.
    bool (*canExplainRefusal)(const Asset&) = [](const Asset&) { return false; };

    struct Counts {
        qsizetype allowed = 0;
        bool canRun = false;
    };

    void CountAsset(const Asset& asset, Counts& counts) const {
        const bool isAllowed = allows(asset);
        counts.allowed += isAllowed;
        counts.canRun = counts.canRun || isAllowed || canExplainRefusal(asset);
    }

    /// For several assets, the title says how many of them the command will change: "Delete 2 of 3".
    CommandState MakeCommandState(const Counts& counts, size_t selected) const {
        return {counts.canRun,
                selected == 1 ? QString() : Env::rsc(countPhrase, counts.allowed, selected) + suffix.toString()};
    }

    static const BulkCommandRule* Find(AssetGridCommand command) {
        static constexpr BulkCommandRule rules[] = {
            {AssetGridCommand::Delete, IsDeletable, Phrase::DeleteSomeOfAll, Literals::Ellipsis},
            {AssetGridCommand::Undelete,
             [](const Asset& a) { return a.AllowUndelete(); },
             Phrase::RestoreSomeOfAll,
             {}},
            {AssetGridCommand::QueueUpload,
             [](const Asset& a) { return a.AllowMoveToQueue(); },
             Phrase::QueueSomeOfAll,
             {},
             [](const Asset& a) { return a.AllowShowInNewList() && a.GetUploadHoldReason() != Phrase::NoText; }},
            {AssetGridCommand::Move,
             [](const Asset& a) { return a.AllowMove(); },
             Phrase::MoveSomeOfAll,
             {},
             [](const Asset& a) { return a.NeedsSyncToKnowStatus() || a.GetUploadHoldReason() != Phrase::NoText; }},
        };
        const auto* found = std::ranges::find(rules, command, &BulkCommandRule::command);
        return found == std::end(rules) ? nullptr : found;
    }
};

/// Deletes assets after the user has confirmed it. The program has told the user that the first `restorableCount`
/// assets can be restored. So it only marks these as deleted. It deletes the others for good, unless their upload has
/// started since: then it marks them, too.
Task<> DeleteOrMarkDeleted(Selection assets, size_t restorableCount) {
    QSet<QUuid> deletedIDs;
    TimeSlice timeSlice;
    for (size_t index = 0; index < assets.size(); ++index) {
        if (assets.size() > MaxAssetsWithoutYield && timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        const auto& asset = assets[index];
        if (!asset->IsStored())
            continue;
        // An asset that isn't on the portal is usually deleted for good. But if it was being uploaded when the user was
        // asked, the question promised that it can be restored. So only mark it as deleted.
        if (asset->AllowSoftDelete() || (index < restorableCount && asset->IsLocal()))
            asset->SetIsDeletedAndNotify(true);
        else if (index >= restorableCount && asset->AllowDelete())
            deletedIDs.insert(asset->ID());
    }
    co_await DeleteAssets(std::move(deletedIDs));
}

/// Returns sentences for the user: how many assets can be restored later, and whether the agency keeps some of them.
QString DescribeDeletionConsequences(const Selection& assets) {
    using enum AssetStatus;
    qsizetype restorableCount = 0, finalCount = 0;
    bool isSent = false, mayReturn = false, waitsOnPortal = false;
    for (const auto& asset : assets) {
        if (asset->AllowSoftDelete())
            ++restorableCount;
        else if (asset->AllowDelete())
            ++finalCount;
        else
            continue;
        // Read StoredStatus, because Status returns Deleted if the asset is already marked as deleted.
        isSent = isSent || IsOneOf(asset->StoredStatus(), {Submitted, Resubmitted, Active});
        // A resubmitted asset is only marked as deleted, and the user can restore it.
        mayReturn = mayReturn || IsOneOf(asset->StoredStatus(), {Submitted, Active});
        waitsOnPortal = waitsOnPortal || asset->CanStillBeSubmittedOnPortal();
    }
    // Put each sentence on its own line. The first one may end with a number, such as "Deleted for good: 1." On the
    // same line, "1. Submitted assets…" would look like an item of a numbered list.
    QStringList sentences{finalCount == 0 ? Env::rsc(Phrase::DeletionCanBeUndone, Env::rsc(Phrase::Restore))
                          : restorableCount == 0
                              ? Env::rsc(Phrase::DeletionIsFinal)
                              : Env::rsc(Phrase::DeleteAssetsConsequence, restorableCount, finalCount)};
    if (isSent)
        sentences << Env::rsc(Phrase::AgencyKeepsAssets)
                         + (mayReturn ? ' ' + Env::rsc(Phrase::SyncMayAddAssetsAgain) : QString());
    if (waitsOnPortal)
        sentences << Env::rsc(Phrase::PortalKeepsUploads);
    return sentences.join('\n');
}

/// Returns "this item" with its file name, or "these 3 items". The list may have scrolled under the mouse pointer, so
/// the user must see which asset was clicked.
QString DescribeDeletedAssets(const Selection& assets) {
    if (assets.size() != 1)
        return Env::rsc(Phrase::TheseItems, assets.size());
    const QString file = assets.front()->FileOrRasterOrigName();
    const QString name = file.isEmpty() ? assets.front()->Title() : file;
    return name.isEmpty() ? Env::rsc(Phrase::ThisItem)
                          : QStringLiteral("%1 (%2)").arg(Env::rsc(Phrase::ThisItem), name);
}

Task<> ConfirmAndDelete(Selection assets) {
    std::erase_if(assets, [](const auto& asset) { return !IsDeletable(*asset); });
    if (assets.empty())
        co_return;
    const PendingUserDecision decision(assets);
    const auto finalDeletions =
        std::ranges::partition(assets, [](const auto& asset) { return asset->AllowSoftDelete(); });
    const QString description = DescribeDeletedAssets(assets);
    if (!Env::Platform().UserConfirmsDialog(Env::rsc(Phrase::AskDelete, description) + "\n\n"
                                                + DescribeDeletionConsequences(assets),
                                            Phrase::Delete, Phrase::Cancel, Phrase::Attention))
        co_return;
    const size_t restorableCount = assets.size() - finalDeletions.size();
    co_await DeleteOrMarkDeleted(std::move(assets), restorableCount);
}

void RestoreAsset(const std::shared_ptr<Asset>& asset) {
    if (!asset->IsStored() || !asset->AllowUndelete())
        return;
    const auto copy = std::make_shared<Asset>(*asset);
    copy->SetIsDeleted(false);
    copy->SetMovedAway(false);
    // The asset may have been in the upload queue when it was deleted. Remove it from there, so that the next upload
    // includes it only if the user queues it again.
    copy->RemoveFromUploadQueue();
    Dbs::Assets().AddOrUpdate(copy, false);
}

/// Returns the asset whose metadata the command Paste copies to the selected assets. This is the last asset that the
/// user copied alone, not together with others. Returns null if it was deleted, or if no other asset is selected.
std::shared_ptr<Asset> GetPasteSource(const Selection& targets) {
    const auto source = Dbs::Assets()[Env::Current().ClipboardAsset];
    return targets.empty() || (targets.size() == 1 && targets.front() == source) ? nullptr : source;
}

void MoveAssets(const Selection& assets) {
    const auto firstWithType =
        std::ranges::find_if(assets, [](const auto& a) { return a->AssetMediaType() != MediaType::None; });
    if (std::ranges::adjacent_find(firstWithType, assets.end(), std::not_equal_to{}, &Asset::AssetMediaType)
        != assets.end())
        Env::Platform().ShowAlertDialog(Env::rsc(Phrase::MoveMixedMedia), AlertStyle::Warning);
    else if (!assets.empty())
        Env::Platform().DoMove(assets);
}

Task<> DownloadAsync(std::shared_ptr<Asset> asset) {
    QString address;
    try {
        if (const auto batch = asset->Batch())
            address = (co_await KRTCmd::GetContributionAsync(batch->KRTID(), asset->KRTID(), {})).storage_url;
    } catch (const Exception&) {
        // KRTCmd has already reported the failure to the backend.
        address.clear();
    }
    Dbs::Admin().CountUse(address.isEmpty() ? UIEvent::DownloadAssetFailed : UIEvent::DownloadAsset);
    if (address.isEmpty())
        Env::Platform().ShowAlertDialog(Env::rsc(Phrase::DownloadNotPossible), AlertStyle::Warning);
    else
        Env::Platform().ShowInBrowser(address);
}

} // namespace

CommandState AssetGrid::CommandAllow(AssetGridCommand command, const Selection& assets) {
    using enum AssetGridCommand;
    if (const auto* rule = BulkCommandRule::Find(command)) {
        BulkCommandRule::Counts counts;
        for (const auto& asset : assets)
            rule->CountAsset(*asset, counts);
        return rule->MakeCommandState(counts, assets.size());
    }
    switch (command) {
    case Edit:
        return {!assets.empty()};
    case ToggleEditMode:
        return {true};
    case ReImport:
        return ListCommands::AllowIfSingle(assets, std::mem_fn(&Asset::AllowReImport));
    case CopyKeywords:
        return {assets.size() == 1};
    case GoToBatch:
        return ListCommands::AllowGoToBatch(ListCommands::FindFirstAssetIfAllInSameBatch(assets, std::identity{}));
    case ViewOnKRTSite:
        return ListCommands::AllowIfSingle(assets, std::mem_fn(&Asset::AllowViewOnKRTSite));
    case ViewOnWebsite:
        return ListCommands::AllowIfSingle(assets, std::mem_fn(&Asset::AllowViewOnLumbreSite));
    case ViewBrief:
        return ListCommands::AllowIfSingle(assets, std::mem_fn(&Asset::AllowViewBrief));
    case GoogleSearch:
        return ListCommands::AllowIfSingle(assets, std::mem_fn(&Asset::AllowGoogleSearch));
    case Download:
        return {!assets.empty() && assets.front()->AllowDownload()};
    case Copy:
        return {!assets.empty()};
    case Paste:
        return {GetPasteSource(assets) != nullptr, assets.size() == 1
                                                       ? Env::rsc(Phrase::PasteToThisAsset)
                                                       : Env::rsc(Phrase::PasteToManyAssets, assets.size())};
    case Export:
        return ListCommands::AllowExport(assets.size());
    default:
        return {};
    }
}

Task<CommandState> AssetGrid::CommandAllowAsync(AssetGridCommand command, SharedList<Asset> assets) {
    const auto* rule = BulkCommandRule::Find(command);
    if (!rule)
        co_return CommandAllow(command, *assets);
    BulkCommandRule::Counts counts;
    co_await ForEachInTimeSlices(assets, [&](const auto& asset) { rule->CountAsset(*asset, counts); });
    co_return rule->MakeCommandState(counts, assets->size());
}

void AssetGrid::ExecEdit(const Selection& assets, const std::weak_ptr<IDataGridVM<Asset>>& list) {
    Dbs::Admin().CountUse(UIEvent::EditAssets);
    Env::Platform().DoAssets(assets, list);
}

void AssetGrid::CommandExec(AssetGridCommand command, const Selection& assets, const QString& linkedAssetID) {
    using enum AssetGridCommand;
    const auto showPage = [&](UIEvent event, auto address) {
        Dbs::Admin().CountUse(event);
        if (CommandAllow(command, assets).IsAllowed)
            Env::Platform().ShowInBrowser(address(*assets.front()));
    };
    switch (command) {
    case Edit:
        return ExecEdit(assets);
    case Delete:
        Dbs::Admin().CountUse(UIEvent::DeleteAssets);
        return Forget(ConfirmAndDelete(assets));
    case Undelete:
        Dbs::Admin().CountUse(UIEvent::UndeleteAssets);
        return Forget(ForEachInTimeSlices(MakeSharedList(assets), RestoreAsset));
    case QueueUpload:
        return Forget(ExecQueueUpload(MakeSharedList(assets)));
    case ReImport:
        Dbs::Admin().CountUse(UIEvent::ReimportAssets);
        if (assets.size() != 1)
            Env::Platform().ShowAlertDialog(Env::rsc(Phrase::SelectExactlyOne, Env::rsc(Phrase::FileMenu)),
                                            AlertStyle::Warning);
        else if (CommandAllow(command, assets).IsAllowed)
            Env::Platform().DoReImport(assets.front());
        return;
    case GoogleSearch:
        return ExecGoogleSearch(assets);
    case CopyKeywords:
        Dbs::Admin().CountUse(UIEvent::CopyKeywords);
        if (!assets.empty())
            Env::Platform().StoreToClipboard(assets.front()->TermRefs().AsCSV());
        return;
    case Copy:
        return CommandExec(command, assets, ViewSectionID::Assets);
    case Paste:
        Dbs::Admin().CountUse(UIEvent::PasteAssets);
        if (const auto source = GetPasteSource(assets)) {
            const PendingUserDecision decision(assets);
            Env::Platform().DoPaste(source, assets);
        }
        return;
    case Move:
        Dbs::Admin().CountUse(UIEvent::MoveAssets);
        return MoveAssets(assets);
    case Export:
        return ListCommands::ExecExport(UIEvent::ExportAssets, MakeSharedList(assets));
    case GoToBatch:
        Dbs::Admin().CountUse(UIEvent::AssetGoToBatch);
        if (const auto asset = Dbs::Assets().GetForID(linkedAssetID))
            return ListCommands::GoToBatch(asset);
        return ListCommands::GoToBatch(ListCommands::FindFirstAssetIfAllInSameBatch(assets, std::identity{}));
    case ViewOnKRTSite:
        return showPage(UIEvent::ViewAssetOnPortal,
                        [](const Asset& asset) { return SitePages::GetURL(*asset.Batch()); });
    case ViewOnWebsite:
        return showPage(UIEvent::ViewAssetOnSite, [](const Asset& asset) { return SitePages::GetURL(asset); });
    case Download:
        if (!assets.empty())
            Forget(DownloadAsync(assets.front()));
        return;
    case ViewBrief:
        return showPage(UIEvent::AssetViewBrief, [](const Asset& asset) { return SitePages::GetURL(*asset.Brief()); });
    default:
        return;
    }
}

void AssetGrid::CommandExec(AssetGridCommand command, const Selection& assets, ViewSectionID list) {
    if (command != AssetGridCommand::Copy)
        return CommandExec(command, assets);
    if (assets.size() == 1)
        Env::Current().ClipboardAsset = assets.front()->ID();
    ListCommands::Copy(UIEvent::CopyAssets, list, MakeSharedList(assets));
}

} // namespace Velmora
