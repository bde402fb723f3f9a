#include "submission/Reasons.h"

#include "runtime/Dbs.h"
#include "submission/Reviews.h"

namespace Velmora {

Reasons::Item Reasons::GetForKRTID(const QString& id) const {
    return byKRTID_.Find(id);
}

Reasons::Item Reasons::AddOrUpdate(const Item& reason) {
    Item stored = reason;
    const auto merged = Merge(stored);
    if (merged == Merged::Same)
        return stored;
    if (merged == Merged::Added)
        NotifyItemAdded(stored, true);
    else
        NotifyItemChanged(stored, true);
    AnnounceReviewOf(*stored);
    return stored;
}

void Reasons::Remove(const Item& reason) {
    Take(reason->ID());
    NotifyItemRemoved(reason, true);
    AnnounceReviewOf(*reason);
}

void Reasons::AnnounceReviewOf(const Reason& reason) {
    auto& reviews = Dbs::Reviews();
    if (const auto review = reviews[reason.ReviewID()])
        reviews.NotifyItemChanged(review, false);
}

Task<> Reasons::Loaded() {
    byKRTID_.Drop();
    byReview_.Drop();
    co_return;
}

} // namespace Velmora
