/*
 * Provides the columns, the context menu and the commands of the batch list. CommandAllow decides
 * from the selection whether a command can run, and CommandExec asks it again before it acts on a
 * single batch. Deletion takes a longer path: the deletable batches are filtered out, the user
 * confirms a question that says how many assets would be lost, and only then are the IDs passed to
 * DeleteBatches. Opening a batch makes it the active one and switches to the assets section.
 */
#include "grids/BatchGrid.h"

#include "agency/Briefs.h"
#include "agency/SitePages.h"
#include "catalogue/Assets.h"
#include "catalogue/PendingUserDecision.h"
#include "grids/ListCommands.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/BatchDeletion.h"
#include "submission/Batches.h"

namespace Velmora {

using Selection = BatchGrid::Selection;

namespace {

// Allows the command if at least one batch can be deleted. For several batches, the label also
// says how many: if 3 of 5 can be deleted, the phrase gets 3 and 5. An empty selection gives a
// count of 0 and isn't allowed.
CommandState AllowDelete(const Selection& batches) {
    const auto count = std::ranges::count_if(batches, std::mem_fn(&Batch::AllowDelete));
    if (batches.size() == 1)
        return {count > 0};
    return {count > 0, Env::rsc(Phrase::DeleteSomeOfAll, count, batches.size()) + Literals::Ellipsis.toString()};
}

/// Returns how many assets the user would lose with the batch. If an asset was moved to another batch, its original is
/// still here, marked as deleted. Such originals don't count.
qsizetype CountLostAssets(const Batch& batch) {
    // A deleted asset still counts if it could be restored, because deleting the batch would end
    // that chance.
    return std::ranges::count_if(batch.Assets(),
                                 [](const auto& asset) { return !asset->IsDeleted() || asset->AllowUndelete(); });
}

// Expects only batches that can be deleted, since it counts all of them. For three batches with 4,
// 0 and 2 assets, assetCount is 6 and batchesWithAssets is 2, so the empty batch appears only in
// the number in the question.
QString BuildDeleteQuestion(const Selection& batches) {
    qsizetype assetCount = 0;
    qsizetype batchesWithAssets = 0;
    for (const auto& batch : batches) {
        const qsizetype batchAssetCount = CountLostAssets(*batch);
        assetCount += batchAssetCount;
        // The comparison adds 1 for a batch with assets and 0 for one without.
        batchesWithAssets += batchAssetCount > 0;
    }
    const bool isOne = batches.size() == 1;
    const QString question =
        isOne ? Env::rsc(Phrase::AskDeleteBatch) : Env::rsc(Phrase::AskDeleteBatches, batches.size());
    // Stays empty for several batches, so the text below can always include it.
    const QString name = isOne ? ListCommands::MakeNameLineForDeleteQuestion(batches.front()->Name()) : QString();
    if (assetCount == 0)
        return question + "\n\n" + name + Env::rsc(isOne ? Phrase::BatchHasNoAssets : Phrase::BatchesHaveNoAssets);
    return question + "\n\n" + name
           + (isOne ? Env::rsc(Phrase::AssetsDeletedWithBatch, assetCount)
                    : Env::rsc(Phrase::AssetsDeletedWithBatches, batchesWithAssets, assetCount))
           + '\n' + Env::rsc(Phrase::DeletionIsFinal);
}

Selection GetDeletable(const Selection& batches) {
    Selection deletable;
    std::ranges::copy_if(batches, std::back_inserter(deletable), std::mem_fn(&Batch::AllowDelete));
    return deletable;
}

// Takes the selection by value, because the coroutine can still be running after the caller's list
// is gone.
Task<> ConfirmAndDelete(Selection batches) {
    const Selection deletable = GetDeletable(batches);
    // Created before the question and kept until the coroutine ends, so it covers both the open
    // dialog and the deletion.
    const PendingUserDecision decision(deletable);
    // The order matters: with nothing to delete, the user isn't asked at all.
    if (deletable.empty()
        || !Env::Platform().UserConfirmsDialog(BuildDeleteQuestion(deletable), Phrase::Delete, Phrase::Cancel,
                                               Phrase::Attention))
        co_return;
    std::vector<QUuid> ids;
    for (const auto& batch : deletable)
        ids.push_back(batch->ID());
    // If an upload has started while the question was open, its batch can't be deleted any more. Still pass this batch
    // to DeleteBatches, which marks the asset that is being uploaded as deleted, so that it isn't submitted.
    co_await DeleteBatches(std::move(ids));
}

// Makes the batch active before the switch, because GoToUISection gets only the asset's ID and not
// the batch. ViewFiles passes a null ID, as it has no particular asset to show.
void ShowBatchAssets(const std::shared_ptr<Batch>& batch, const QUuid& assetID) {
    Dbs::Admin().SetActiveBatch(batch);
    Env::Platform().GoToUISection(UISection::Assets, assetID);
}

} // namespace

ColumnMenu BatchGrid::PossibleColumns() {
    using enum ColumnID;
    static constexpr auto separator = std::nullopt;
    // clang-format off
    return {
        BatchThumb, BatchKRTID, BatchName, BatchNote, separator,
        BatchTypeImg, BatchStatusStr, BatchBriefOrEventID, separator,
        BatchCreatedAt, BatchAddedAt, BatchUpdatedAt, BatchClosesAt, BatchBriefExpiresAt, separator,
        BatchLocalAssetCount, BatchAssetCount, BatchActiveCount, BatchPendingCount, BatchReviewedCount,
        BatchRevisableCount, separator,
        BatchRecentViewsStr, BatchViewChangesStr, BatchLastViewDate, BatchRecentInteractionsStr,
        BatchInteractionChangesStr, BatchLastInteractionDate, separator,
        BatchDownloads, BatchDownloadsPerMonthStr, BatchRoyaltyStr, BatchRoyaltyPerMonthStr,
        BatchLastDownloadedAt, BatchRPDStr, BatchRPIStr, BatchSTRStr, separator,
        BatchDownloadsUS, BatchDownloadsNonUS, BatchDownloadsPremium, BatchDownloadsSubscription,
        BatchDownloadsCredits, BatchDownloadsLumbre, BatchDownloadsQuarrin, BatchDownloadsVornhall,
        BatchDownloadsOstrova, BatchDownloadsPartnerPortal, BatchConnectTransactions, separator,
        BatchRoyaltyUSStr, BatchRoyaltyNonUSStr, BatchRoyaltyPremiumStr, BatchRoyaltySubscriptionStr,
        BatchRoyaltyCreditsStr, BatchRoyaltyLumbreStr, BatchRoyaltyQuarrinStr, BatchRoyaltyVornhallStr,
        BatchRoyaltyOstrovaStr, BatchRoyaltyPartnerPortalStr, BatchRoyaltyConnectStr,
    };
    // clang-format on
}

// ViewFiles and Edit share the Return key, and Command tells them apart. GoToBatch has no entry
// here, although CommandExec handles it.
GridMenu BatchGrid::ContextMenu() {
    using enum BatchGridCommand;
    using enum GridHotkeyModifier;
    return {
        GridCommand(ViewFiles, Phrase::ViewFiles, true, "\r"),
        GridCommand(Edit, Phrase::Edit, true, "\r", Command),
        std::nullopt,
        GridCommand(Delete, Phrase::Delete, true, "\b"),
        std::nullopt,
        GridCommand(Copy, Phrase::Copy, true, "c", Command),
        GridCommand(Export, Phrase::Export, true),
        GridCommand(ViewOnKRTSite, Phrase::ViewOnPortal, true, "b", Command),
        GridCommand(ViewBrief, Phrase::ViewBrief, true),
    };
}

CommandState BatchGrid::CommandAllow(BatchGridCommand command, const Selection& batches) {
    using enum BatchGridCommand;
    switch (command) {
    case Delete:
        return AllowDelete(batches);
    case Edit:
        return ListCommands::AllowIfSingle(batches, std::mem_fn(&Batch::AllowEdit));
    case ViewFiles:
        return {batches.size() == 1};
    case ViewOnKRTSite:
        return ListCommands::AllowIfSingle(batches, std::mem_fn(&Batch::AllowViewOnKRTSite));
    case ViewBrief:
        return ListCommands::AllowIfSingle(batches, std::mem_fn(&Batch::AllowViewBrief));
    case Copy:
        return ListCommands::AllowCopy(batches.size());
    case Export:
        return ListCommands::AllowExport(batches.size());
    // GoToBatch ends up here, because it depends on a linked asset and not on the selection.
    default:
        return {};
    }
}

// Most cases count the use before they check isAllowed, so a refused command is counted too. The
// check also protects the calls to front(), which need a selection that isn't empty.
void BatchGrid::CommandExec(BatchGridCommand command, const Selection& batches, const QString& linkedAssetID) {
    using enum BatchGridCommand;
    const bool isAllowed = CommandAllow(command, batches).IsAllowed;
    switch (command) {
    case Delete:
        Dbs::Admin().CountUse(UIEvent::DeleteBatches);
        // Needs no check of isAllowed, because ConfirmAndDelete filters the batches itself and
        // stops if none is left.
        return Forget(ConfirmAndDelete(batches));
    case Edit:
        Dbs::Admin().CountUse(UIEvent::EditBatch);
        if (isAllowed)
            Env::Platform().DoBatch(batches.front());
        return;
    case ViewFiles:
        Dbs::Admin().CountUse(UIEvent::ViewBatchFiles);
        if (isAllowed)
            ShowBatchAssets(batches.front(), {});
        return;
    case GoToBatch:
        Dbs::Admin().CountUse(UIEvent::BatchGoToBatch);
        // Uses the linked asset instead of the selection. Nothing happens if the ID matches no
        // asset or the asset has no batch.
        if (const auto asset = Dbs::Assets().GetForID(linkedAssetID); asset && asset->Batch())
            ShowBatchAssets(asset->Batch(), asset->ID());
        return;
    case ViewOnKRTSite:
        Dbs::Admin().CountUse(UIEvent::ViewBatchOnPortal);
        if (isAllowed)
            Env::Platform().ShowInBrowser(SitePages::GetURL(*batches.front()));
        return;
    case ViewBrief:
        Dbs::Admin().CountUse(UIEvent::BatchViewBrief);
        if (isAllowed)
            Env::Platform().ShowInBrowser(SitePages::GetURL(*batches.front()->Brief()));
        return;
    case Copy:
        // Copy and Export hand their usage event to ListCommands instead of counting it here.
        return ListCommands::Copy(UIEvent::CopyBatches, ViewSectionID::Batches, MakeSharedList(batches));
    case Export:
        return ListCommands::ExecExport(UIEvent::ExportBatches, MakeSharedList(batches));
    default:
        return;
    }
}

} // namespace Velmora
