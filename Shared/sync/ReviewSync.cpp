/*
 * Copies reviews and their reasons from the portal into Dbs, batch by batch. Each message passes
 * from GetBatchReviewsAsync to Store, which saves the review, and on to StoreReasons, which saves
 * its reasons and then drops outdated ones. Records are matched by the portal's ID, and a changed
 * copy is handed to AddOrUpdate. A failed batch doesn't keep the others from being synced.
 */
#include "sync/ReviewSync.h"

#include "base/Failure.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "submission/Batches.h"
#include "submission/Reasons.h"
#include "submission/Reviews.h"

namespace Velmora {

namespace {

/// Adds or updates the reasons that the reviewers gave for a decision. A stored reason keeps its type.
void Store(const std::vector<KRT_Reason>& messages, ReasonType type) {
    for (const KRT_Reason& message : messages) {
        const auto stored = Dbs::Reasons().GetForKRTID(message.Id());
        const auto reason = stored ? std::make_shared<Reason>(*stored) : std::make_shared<Reason>();
        if (!stored)
            reason->Change([type](ReasonFields& f) { f.Type = type; });
        ReadFromKRT(*reason, message);
        Dbs::Reasons().AddOrUpdate(reason);
    }
}

/// Stores the reasons of a review. Also removes old reasons that the portal no longer lists: instead of creating
/// another review, the portal may give the same review other reasons.
void StoreReasons(const Review& review, const KRT_Review& message) {
    // If both lists are absent, the stored reasons stay. If just one is absent, it counts as
    // empty: with revision reasons A and B stored and a message that has only rejection reason C,
    // C is added, and A and B are removed.
    if (!message.review_revision_reasons && !message.review_rejection_reasons)
        return;
    const std::vector<KRT_Reason> noReasons, revisionReasons = message.review_revision_reasons.value_or(noReasons),
                                             rejectionReasons = message.review_rejection_reasons.value_or(noReasons);
    Store(revisionReasons, ReasonType::Revision);
    Store(rejectionReasons, ReasonType::Rejection);
    for (const auto& reason : review.ReasonList()) {
        const auto isSameReason = [&](const KRT_Reason& received) { return received.Id() == reason->KRTID(); };
        if (std::ranges::none_of(revisionReasons, isSameReason) && std::ranges::none_of(rejectionReasons, isSameReason))
            Dbs::Reasons().Remove(reason);
    }
}

void Store(const KRT_Review& message, const QUuid& batchID) {
    if (message.id.isEmpty())
        throw APIParseException(nullptr);
    const auto stored = Dbs::Reviews().GetForKRTID(message.id);
    const auto review = stored ? std::make_shared<Review>(*stored) : std::make_shared<Review>();
    if (!stored)
        review->Change([&](ReviewFields& f) { f.BatchID = batchID; });
    ReadFromKRT(*review, message);
    Dbs::Reviews().AddOrUpdate(review);
    StoreReasons(*review, message);
}

Task<> GetBatchReviewsAsync(std::shared_ptr<Batch> batch, std::stop_token stop) {
    const KRT_Reviews messages = co_await KRTCmd::GetReviewsAsync(batch->KRTID(), stop);
    // The batch may have been deleted during the request. Its reviews are dropped then, and the
    // caller still counts it as completed, as nothing has failed.
    if (!batch->IsStored())
        co_return;
    for (const KRT_Review& message : messages)
        Store(message, batch->ID());
}

} // namespace

Task<QSet<QUuid>> GetReviewsAsync(SyncRun run, QList<QUuid> batchIDs) {
    StepEntry entry(Phrase::GettingReviews);
    QSet<QUuid> completedIDs;
    try {
        std::exception_ptr failure;
        for (const QUuid& id : batchIDs) {
            const auto batch = Dbs::Batches()[id];
            if (!batch || batch->IsLocal())
                continue;
            run.ShowAction(Env::rsc(Phrase::GettingReviewsOfBatch, batch->KRTID(), batch->Name()));
            // Keeps the failure for later and goes on. If the second of three batches fails, the
            // first and third still end up in completedIDs. Of several failures, the last one is
            // logged.
            if (const auto batchFailure = co_await CatchFailure(GetBatchReviewsAsync(batch, run.Token)))
                failure = batchFailure;
            else
                completedIDs << id;
            // Without this check, the loop would go on to the next batch after a cancellation that
            // ended up in batchFailure.
            ThrowIfStopped(run.Token);
        }
        // Rethrown because LogFailure needs a current exception, which exists only in the catch
        // block.
        if (failure)
            std::rethrow_exception(failure);
        entry.LogSuccess();
    } catch (...) {
        entry.LogFailure(AppEvent::SyncReviewsFailed);
    }
    co_return completedIDs;
}

} // namespace Velmora
