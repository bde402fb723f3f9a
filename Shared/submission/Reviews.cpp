/*
 * Finds reviews by portal ID through an index, or by asset through a scan of the collection, and
 * reports additions, changes and removals to listeners. OnLoaded invalidates the index.
 */
#include "submission/Reviews.h"

#include "catalogue/Asset.h"

namespace Velmora {

Reviews::Item Reviews::GetForKRTID(const QString& id) const {
    return byKRTID_.Find(id);
}

Reviews::Item Reviews::GetForAsset(const Asset& asset) const {
    // Pairs compare the verdict first and the date second, so a review accepted in May outranks
    // one still InReview from June. With equal ranks, `>=` below lets the later one in the
    // collection win.
    const auto rank = [](const Review& review) {
        const bool hasVerdict = !IsOneOf(review.Status(), {ReviewStatus::InReview, ReviewStatus::Unknown});
        return std::pair(hasVerdict, review.UpdatedAt().value_or(DateTime()));
    };
    Item latest;
    for (const Item& review : *this)
        if (review->BatchID() == asset.BatchID() && std::ranges::count(review->AssetIDs(), asset.ID())
            && (!latest || rank(*review) >= rank(*latest)))
            latest = review;
    return latest;
}

Reviews::Item Reviews::AddOrUpdate(const Item& review) {
    Item stored = review;
    const auto merged = AddOrUpdateWithoutEvent(stored);
    if (merged == AddOrUpdateResult::Added)
        NotifyItemAdded(stored, true);
    if (merged == AddOrUpdateResult::Changed)
        NotifyItemChanged(stored, true);
    return stored;
}

void Reviews::Remove(const Item& review) {
    Take(review->ID());
    NotifyItemRemoved(review, true);
}

Task<> Reviews::OnLoaded() {
    byKRTID_.Invalidate();
    co_return;
}

} // namespace Velmora
