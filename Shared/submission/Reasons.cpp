/*
 * Stores reasons, looks them up by their ID on the portal, and passes each change on to the review
 * that the reason belongs to.
 */
#include "submission/Reasons.h"

#include "runtime/Dbs.h"
#include "submission/Reviews.h"

namespace Velmora {

Reasons::Item Reasons::GetForKRTID(const QString& id) const {
    return byKRTID_.Find(id);
}

Reasons::Item Reasons::AddOrUpdate(const Item& reason) {
    Item stored = reason;
    const auto merged = AddOrUpdateWithoutEvent(stored);
    // Without a change, neither the reason nor its review raises an event.
    if (merged == AddOrUpdateResult::Unchanged)
        return stored;
    if (merged == AddOrUpdateResult::Added)
        NotifyItemAdded(stored, true);
    else
        NotifyItemChanged(stored, true);
    NotifyReviewChanged(*stored);
    return stored;
}

void Reasons::Remove(const Item& reason) {
    Take(reason->ID());
    NotifyItemRemoved(reason, true);
    NotifyReviewChanged(*reason);
}

void Reasons::NotifyReviewChanged(const Reason& reason) {
    auto& reviews = Dbs::Reviews();
    // The review may not be in the collection. Then there is nothing to notify.
    if (const auto review = reviews[reason.ReviewID()])
        reviews.NotifyItemChanged(review, false);
}

Task<> Reasons::OnLoaded() {
    // Drop what the indexes held before loading, so that lookups see the loaded reasons.
    byKRTID_.Invalidate();
    byReview_.Invalidate();
    co_return;
}

} // namespace Velmora
