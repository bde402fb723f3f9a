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

/// A review of nothing else goes, with its reasons.
Task<> RemoveFromReviews(QSet<QUuid> ids) {
    const auto isDeleted = [&](const QUuid& id) { return ids.contains(id); };
    TimeSlice turns;
    QSet<QUuid> emptied;
    for (const auto& review : Dbs::Reviews().AsList()) {
        if (ids.size() > MaxAssetsWithoutYield && turns.IsOver())
            co_await turns.YieldAsync();
        if (!review->IsStored() || std::ranges::none_of(review->AssetIDs(), isDeleted))
            continue;
        const auto copy = std::make_shared<Review>(*review);
        copy->Change([&](ReviewFields& f) { std::erase_if(f.AssetIDs, isDeleted); });
        if (copy->AssetIDs().empty()) {
            emptied.insert(review->ID());
            Dbs::Reviews().Remove(review);
        } else {
            Dbs::Reviews().AddOrUpdate(copy);
        }
    }
    if (!emptied.isEmpty())
        for (const auto& reason : Dbs::Reasons().AsList())
            if (emptied.contains(reason->ReviewID()))
                Dbs::Reasons().Remove(reason);
}

/// Whether it was marked as deleted, or nobody has submitted it. For any other the agency waits, or may do so soon.
bool StaysDeletedAfterSync(const Asset& asset) {
    using enum AssetStatus;
    return asset.IsDeleted()
           || (asset.AllowEdit() && !IsOneOf(asset.Status(), {Revise, ReadyResubmit, QueuedResubmit}));
}

/// Neighbours share their memory, so all of it would be freed at once, with the last news of their removal. The pool
/// does that, when the news is out.
Task<> FreeLater(RecordTable<AssetFields> values) {
    co_await Delay(5000);
    co_await OnPool([values = std::move(values)]() mutable { values = {}; });
}

} // namespace

Task<> DeleteAssets(QSet<QUuid> ids) {
    co_await RemoveFromReviews(ids);
    // Backwards: a batch takes the first of its set for its picture, and would have to look for the next each time.
    const auto backwards = [ids] {
        std::vector<QUuid> all(ids.cbegin(), ids.cend());
        std::ranges::reverse(all);
        return all;
    };
    std::vector<QUuid> order;
    if (ids.size() > MaxAssetsWithoutYield)
        order = co_await OnPool(backwards);
    else
        order = backwards();
    auto values = Dbs::Assets().Values();
    std::vector<QUuid> gone;
    TimeSlice turns;
    for (const QUuid& id : order) {
        if (ids.size() > MaxAssetsWithoutYield && turns.IsOver())
            co_await turns.YieldAsync();
        const auto asset = Dbs::Assets()[id];
        // Its upload may have begun since the user was asked, and must not go on to submit it.
        if (asset && !asset->AllowDelete()) {
            if (asset->AllowSoftDelete())
                asset->SetCoreIsDeleted(true);
            continue;
        }
        if (asset) {
            if (const bool staysDeleted = StaysDeletedAfterSync(*asset); staysDeleted || !asset->Data().Origin.isNull())
                Dbs::DeletedUploads().Add({.KRTID = asset->KRTID(),
                                           .Origin = asset->Origin(),
                                           .LeftBehind = asset->MovedAway(),
                                           .StaysDeleted = staysDeleted});
            Dbs::Assets().Remove(asset);
        }
        gone.push_back(id);
    }
    if (ids.size() > MaxAssetsWithoutYield)
        Forget(FreeLater(std::move(values)));
    Forget(OnPool([gone = std::move(gone)] {
        for (const QUuid& id : gone)
            Img::DeleteAll(id);
    }));
}

} // namespace Velmora
