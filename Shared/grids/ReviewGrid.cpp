/*
 * Provides the columns, the context menu and the commands for the list of reviews. CommandAllow
 * and CommandExec share two helpers, one for the common batch of the reviews and one for the page
 * on the portal, so that a command is enabled and run by the same rule. CommandExec counts the use
 * of a command before it acts.
 */
#include "grids/ReviewGrid.h"

#include "agency/SitePages.h"
#include "catalogue/Assets.h"
#include "grids/ListCommands.h"
#include "runtime/Dbs.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batch.h"
#include "submission/Review.h"

namespace Velmora {

using Selection = ReviewGrid::Selection;

namespace {

/// Returns the batch to which these reviews belong, or null if they belong to several.
std::shared_ptr<Batch> GetCommonBatch(const Selection& reviews) {
    // Reviews without a batch are skipped until the first batch is found. From then on, each
    // review must have this same batch: none, A, A gives A, but both A, B and A, none give null.
    std::shared_ptr<Batch> commonBatch;
    for (const auto& review : reviews) {
        const auto batch = review->Batch();
        if (commonBatch && batch != commonBatch)
            return {};
        commonBatch = batch;
    }
    return commonBatch;
}

CommandState AllowViewOnKRTSite(const Selection& reviews) {
    // The size is tested first, because front() must not be called on an empty selection.
    const auto batch = reviews.size() == 1 ? reviews.front()->Batch() : nullptr;
    return {batch && batch->AllowViewOnKRTSite()};
}

} // namespace

ColumnMenu ReviewGrid::PossibleColumns() {
    using enum ColumnID;
    return {ReviewKRTID, ReviewThumb, ReviewBatchName, ReviewStatusStr, ReviewNote, std::nullopt, ReviewUpdatedAt};
}

GridMenu ReviewGrid::ContextMenu() {
    using enum ReviewGridCommand;
    return {
        GridCommand(Delete, Phrase::Delete, true, "\b"),
        std::nullopt,
        GridCommand(GoToBatch, Phrase::GoToBatch),
        GridCommand(ViewOnKRTSite, Phrase::ViewBatchOnPortal, true),
        std::nullopt,
        GridCommand(Copy, Phrase::Copy, true, "c", GridHotkeyModifier::Command),
    };
}

CommandState ReviewGrid::CommandAllow(ReviewGridCommand command, const Selection& reviews) {
    using enum ReviewGridCommand;
    switch (command) {
    case Delete:
        return {!reviews.empty(), ListCommands::GetDeleteTitle(reviews.size())};
    case GoToBatch:
        return ListCommands::AllowGoToBatch(GetCommonBatch(reviews));
    case ViewOnKRTSite:
        return AllowViewOnKRTSite(reviews);
    case Copy:
        return ListCommands::AllowCopy(reviews.size());
    default:
        return {};
    }
}

void ReviewGrid::CommandExec(ReviewGridCommand command, const Selection& reviews, const QString& linkedAssetID) {
    using enum ReviewGridCommand;
    switch (command) {
    case Delete:
        Dbs::Admin().CountUse(UIEvent::DeleteReviews);
        // Deletes at once, without the question that ReleaseGrid asks before it deletes releases.
        for (const auto& review : reviews)
            review->Delete();
        return;
    case GoToBatch:
        Dbs::Admin().CountUse(UIEvent::ReviewGoToBatch);
        // An asset that is found takes precedence over the selection. If it has no batch, nothing
        // is shown, because the batch of the reviews isn't tried afterwards.
        if (const auto asset = Dbs::Assets().GetForID(linkedAssetID))
            return ListCommands::GoToBatch(asset);
        return ListCommands::GoToBatch(GetCommonBatch(reviews));
    case ViewOnKRTSite:
        Dbs::Admin().CountUse(UIEvent::ViewReviewOnPortal);
        // Requires exactly one review with a batch that isn't null, because the next line
        // dereferences both.
        if (AllowViewOnKRTSite(reviews).IsAllowed)
            Env::Platform().ShowInBrowser(SitePages::GetURL(*reviews.front()->Batch()));
        return;
    case Copy:
        return ListCommands::Copy(UIEvent::CopyReviews, ViewSectionID::Reviews, MakeSharedList(reviews));
    default:
        return;
    }
}

} // namespace Velmora
