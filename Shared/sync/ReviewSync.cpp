#include "sync/ReviewSync.h"

#include "portal/KRTCmd.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "submission/Batches.h"
#include "submission/Reasons.h"
#include "submission/Reviews.h"

namespace Velmora {

namespace {

/// A reason keeps the type that it came with first.
void ParseReasonData(const std::vector<KRT_Reason>& messages, ReasonType type) {
    for (const KRT_Reason& message : messages) {
        const auto stored = Dbs::Reasons().GetForKRTID(message.Id());
        const auto reason = stored ? std::make_shared<Reason>(*stored) : std::make_shared<Reason>();
        if (!stored)
            reason->Change([type](ReasonFields& f) { f.Type = type; });
        ReadFromKRT(*reason, message);
        Dbs::Reasons().AddOrUpdate(reason);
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
    ParseReasonData(message.review_revision_reasons, ReasonType::Revision);
    ParseReasonData(message.review_rejection_reasons, ReasonType::Rejection);
}

} // namespace

Task<QSet<QUuid>> GetReviewsAsync(SyncRun run, QList<QUuid> batchIDs) {
    StepEntry entry(Phrase::GettingReviews);
    QSet<QUuid> reviewed;
    try {
        for (const QUuid& id : batchIDs) {
            const auto batch = Dbs::Batches()[id];
            if (!batch || batch->IsLocal())
                continue;
            run.Doing(Env::rsc(Phrase::GettingReviewsOfBatch, batch->KRTID(), batch->Name()));
            const KRT_Reviews messages = co_await KRTCmd::GetReviewsAsync(batch->KRTID(), run.Token);
            if (!batch->IsStored())
                continue;
            for (const KRT_Review& message : messages)
                Store(message, id);
            reviewed << id;
        }
        entry.Succeeded();
    } catch (...) {
        entry.Failed(AppEvent::SyncReviewsFailed);
    }
    co_return reviewed;
}

} // namespace Velmora
