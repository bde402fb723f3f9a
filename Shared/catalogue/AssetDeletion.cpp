#include "catalogue/AssetDeletion.h"

#include "base/TimeSlice.h"
#include "catalogue/AssetMoves.h"
#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "submission/DeletedUploads.h"
#include "submission/Reasons.h"
#include "submission/Reviews.h"

namespace Velmora {

namespace {

/// Removes the assets with these IDs from all reviews. Deletes reviews that have no other asset, together with the
/// reasons that the reviewers gave.
Task<> RemoveFromReviews(QSet<QUuid> ids) {
    const auto isDeleted = [&](const QUuid& id) { return ids.contains(id); };
    TimeSlice timeSlice;
    QSet<QUuid> emptyReviews;
    for (const auto& review : Dbs::Reviews().AsList()) {
        if (ids.size() > MaxAssetsWithoutYield && timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        if (!review->IsStored() || std::ranges::none_of(review->AssetIDs(), isDeleted))
            continue;
        const auto copy = std::make_shared<Review>(*review);
        copy->Change([&](ReviewFields& f) { std::erase_if(f.AssetIDs, isDeleted); });
        if (copy->AssetIDs().empty()) {
            emptyReviews.insert(review->ID());
            Dbs::Reviews().Remove(review);
        } else {
            Dbs::Reviews().AddOrUpdate(copy);
        }
    }
    if (!emptyReviews.isEmpty())
        for (const auto& reason : Dbs::Reasons().AsList())
            if (emptyReviews.contains(reason->ReviewID()))
                Dbs::Reasons().Remove(reason);
}

/// True if the next sync must hide this asset. The portal keeps an uploaded asset when the user deletes it here, so the
/// next sync adds the asset to the catalogue again. Usually, the sync then marks the asset as deleted, which hides it.
/// But the user has to see the asset again if the agency may be selling it, or has asked for a revision.
bool StaysDeletedAfterSync(const Asset& asset) {
    return asset.IsDeleted() || (asset.AllowEdit() && !asset.IsSentBack());
}

/// Frees the memory of the deleted assets on the thread pool. `values` contains all assets from before the
/// deletion, so it keeps the deleted ones in memory. Other code, such as a list, may also refer to them for a moment.
/// Whoever drops the last reference has to free the memory. So that this isn't the main thread, which would be blocked,
/// the function first waits five seconds.
Task<> FreeMemoryLater(RecordTable<AssetFields> values) {
    co_await Delay(5000);
    co_await OnPool([values = std::move(values)]() mutable { values = {}; });
}

} // namespace

Task<> DeleteAssets(QSet<QUuid> ids) {
    co_await RemoveFromReviews(ids);
    // Delete the assets in reverse order, because this is faster if they are a whole batch. A batch has a QSet of its
    // assets, which usually has the same order as `ids`, and shows the picture of the first one. If this asset were
    // deleted first, the batch would have to find another one after each deletion, and its QSet would have to skip more
    // and more empty places at its beginning.
    const auto reverseIDs = [ids] {
        std::vector<QUuid> all(ids.cbegin(), ids.cend());
        std::ranges::reverse(all);
        return all;
    };
    std::vector<QUuid> reversedIDs;
    if (ids.size() > MaxAssetsWithoutYield)
        reversedIDs = co_await OnPool(reverseIDs);
    else
        reversedIDs = reverseIDs();
    auto values = Dbs::Assets().Values();
    std::vector<QUuid> deletedIDs;
    TimeSlice timeSlice;
    for (const QUuid& id : reversedIDs) {
        if (ids.size() > MaxAssetsWithoutYield && timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        const auto asset = Dbs::Assets()[id];
        // An upload of this asset may have started after the user confirmed the deletion. Mark the asset as deleted, so
        // that the upload doesn't submit it.
        if (asset && !asset->AllowDelete()) {
            if (asset->AllowSoftDelete())
                asset->SetIsDeletedAndNotify(true);
            continue;
        }
        if (asset) {
            // Store for the next sync whether it must hide the asset. Also store the deletion of each asset that was
            // moved to another batch: see Assets::HasCopyInOtherBatch.
            if (const bool staysDeleted = StaysDeletedAfterSync(*asset); staysDeleted || !asset->Data().Origin.isNull())
                Dbs::DeletedUploads().Add({.KRTID = asset->KRTID(),
                                           .Origin = asset->Origin(),
                                           .LeftBehind = asset->MovedAway(),
                                           .StaysDeleted = staysDeleted});
            Dbs::Assets().Remove(asset);
        }
        deletedIDs.push_back(id);
    }
    if (ids.size() > MaxAssetsWithoutYield)
        Forget(FreeMemoryLater(std::move(values)));
    Forget(OnPool([deletedIDs = std::move(deletedIDs)] {
        for (const QUuid& id : deletedIDs)
            Img::DeleteAll(id);
    }));
}

} // namespace Velmora
