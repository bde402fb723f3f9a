#include "submission/BatchStatistics.h"

#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "submission/Batches.h"

#include <unordered_map>

namespace Velmora {

namespace {

BatchStatistics AddUp(const Batch& batch) {
    BatchStatistics sum;
    for (const QUuid& id : batch.AssetIDs()) {
        const auto asset = Dbs::Assets()[id];
        if (!asset)
            continue;
        const SaleAggregate& sales = asset->Sales();
        sum.ActiveCount += asset->Status() == AssetStatus::Active;
        sum.RecentViews += asset->RecentViews();
        sum.ViewChanges += asset->ViewChanges();
        sum.RecentInteractions += asset->RecentInteractions();
        sum.InteractionChanges += asset->InteractionChanges();
        sum.LastViewDate = std::max(sum.LastViewDate, asset->LastViewDate());
        sum.LastInteractionDate = std::max(sum.LastInteractionDate, asset->LastInteractionDate());
        // Most assets never sold, and a portfolio has very many.
        if (!sales.LastDownloadedAt)
            continue;
        sum.Add(sales);
        sum.DownloadedAssetCount += sales.Downloads > 0;
        sum.DownloadsPerMonth += asset->DownloadsPerMonth();
        sum.RoyaltyPerMonth += asset->RoyaltyPerMonth();
    }
    return sum;
}

/// The sums that are still right.
class Known {
public:
    const BatchStatistics& Of(const Batch& batch) {
        // The databases may have been closed and opened since.
        if (!onAssets_.connected())
            Listen();
        const QDate today = DateTime::UtcNow().Date();
        if (std::exchange(day_, today) != today)
            byBatch_.clear();
        const auto known = byBatch_.find(batch.ID());
        return known != byBatch_.end() ? known->second : byBatch_.emplace(batch.ID(), AddUp(batch)).first->second;
    }

private:
    void Listen() {
        byBatch_.clear();
        // New sales reset the assets, and an asset that moves away announces its old batch.
        onAssets_ = Dbs::Assets().CollectionChangedUnthrottled.connect(
            [this](const auto& change) { Forget(change.item ? change.item->BatchID() : QUuid()); });
        onBatches_ = Dbs::Batches().CollectionChangedUnthrottled.connect(
            [this](const auto& change) { Forget(change.item ? change.item->ID() : QUuid()); });
    }

    void Forget(const QUuid& batchID) {
        if (batchID.isNull())
            byBatch_.clear();
        else
            byBatch_.erase(batchID);
    }

    struct Hash {
        size_t operator()(const QUuid& id) const { return qHash(id); }
    };

    std::unordered_map<QUuid, BatchStatistics, Hash> byBatch_;
    QDate day_;
    Connection onAssets_, onBatches_;
};

} // namespace

Decimal BatchStatistics::RPI() const {
    return ActiveCount > 0 ? Royalty.ToDecimal() / ActiveCount : Decimal();
}

Decimal BatchStatistics::STR() const {
    return ActiveCount > 0 ? Decimal(DownloadedAssetCount) / ActiveCount : Decimal();
}

const BatchStatistics& BatchStatistics::Of(const Batch& batch) {
    static Known known;
    return known.Of(batch);
}

} // namespace Velmora
