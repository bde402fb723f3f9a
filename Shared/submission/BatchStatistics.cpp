#include "submission/BatchStatistics.h"

#include "agency/Sales.h"
#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "runtime/Util.h"
#include "submission/Batches.h"

#include <cmath>
#include <unordered_map>

namespace Velmora {

namespace {

/// Returns the average per month of a value that has accumulated in `days`. Doesn't round it: the rounding errors of
/// many assets would add up.
constexpr long double PerMonth(qint64 units, qint64 days) {
    return units * 30.4375L / days;
}

/// Lists call this while they are being drawn, and a batch may have very many assets. So avoid copies and the slow
/// class Decimal.
BatchStatistics CalculateStatistics(const Batch& batch) {
    const DateTime now = DateTime::UtcNow();
    BatchStatistics sum;
    long double downloadsPerMonth = 0;
    long double royaltyPerMonth = 0;
    for (const QUuid& id : batch.AssetIDs()) {
        const auto asset = Dbs::Assets()[id];
        if (!asset)
            continue;
        const AssetFields& fields = asset->Data();
        const AssetStatistics& views = *fields.Statistics;
        sum.ActiveCount += asset->Status() == AssetStatus::Active;
        sum.RecentViews += views.RecentViews;
        sum.ViewChanges += views.ViewChanges;
        sum.RecentInteractions += views.RecentInteractions;
        sum.InteractionChanges += views.InteractionChanges;
        sum.LastViewDate = std::max(sum.LastViewDate, views.LastViewDate);
        sum.LastInteractionDate = std::max(sum.LastInteractionDate, views.LastInteractionDate);
        const SaleAggregate& sales = Dbs::Sales().AssetSaleAggregate(fields.MasterID);
        if (!sales.LastDownloadedAt)
            continue;
        sum.Add(sales);
        sum.DownloadedAssetCount += sales.Downloads > 0;
        const auto since = Util::DateSinceKRT(asset->UploadedAt());
        if (const qint64 days = since ? (now.Ticks() - since->Ticks()) / DateTime::TicksPerDay : 0; days > 0) {
            downloadsPerMonth += PerMonth(sales.Downloads * qint64(100'000), days);
            royaltyPerMonth += PerMonth(sales.Royalty.Units(), days);
        }
    }
    sum.DownloadsPerMonth = Money::FromUnits(std::llround(downloadsPerMonth));
    sum.RoyaltyPerMonth = Money::FromUnits(std::llround(royaltyPerMonth));
    return sum;
}

/// Keeps the statistics of each batch until its assets change or a new day begins.
class StatisticsCache {
public:
    const BatchStatistics& Get(const Batch& batch) {
        // Closing the catalogue disconnects the events. Another catalogue may be open now, so clear the cache and
        // connect the events again.
        if (!onAssets_.connected())
            ConnectToChanges();
        const QDate today = DateTime::UtcNow().Date();
        if (std::exchange(day_, today) != today)
            byBatch_.clear();
        const auto cached = byBatch_.find(batch.ID());
        return cached != byBatch_.end() ? cached->second
                                        : byBatch_.emplace(batch.ID(), CalculateStatistics(batch)).first->second;
    }

private:
    void ConnectToChanges() {
        byBatch_.clear();
        // An event without an item concerns all assets or batches, for example after new sales. So it clears the whole
        // cache. If an asset moves to another batch, its own event only leads to the new batch. But the old batch
        // raises an event, too.
        onAssets_ = Dbs::Assets().CollectionChangedUnthrottled.connect(
            [this](const auto& change) { Invalidate(change.item ? change.item->BatchID() : QUuid()); });
        onBatches_ = Dbs::Batches().CollectionChangedUnthrottled.connect(
            [this](const auto& change) { Invalidate(change.item ? change.item->ID() : QUuid()); });
    }

    void Invalidate(const QUuid& batchID) {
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

const BatchStatistics& BatchStatistics::GetForBatch(const Batch& batch) {
    static StatisticsCache cache;
    return cache.Get(batch);
}

} // namespace Velmora
