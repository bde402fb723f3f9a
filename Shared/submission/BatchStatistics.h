#pragma once

#include "agency/SaleAggregate.h"

namespace Velmora {

class Batch;

/// The sales, views and interactions of all assets of a batch.
struct BatchStatistics : SaleAggregate {
    /// How many assets are on sale.
    qint32 ActiveCount = 0;
    /// How many assets were sold at least once.
    qint32 DownloadedAssetCount = 0;
    /// The sum of each asset's average downloads and royalties per month since its upload. For assets that were
    /// uploaded before November 2016, when the portal opened, the average since then.
    Money DownloadsPerMonth, RoyaltyPerMonth;
    qint64 RecentViews = 0, ViewChanges = 0;
    qint64 RecentInteractions = 0, InteractionChanges = 0;
    std::optional<DateTime> LastViewDate, LastInteractionDate;

    /// Returns the royalty per asset that is on sale.
    Decimal RPI() const;
    /// Returns the number of assets that were ever sold, divided by the number of assets on sale.
    Decimal STR() const;

    /// Returns the current statistics. They are cached until something changes, because a list requests each of the
    /// numbers separately. Call this only on the main thread, and don't keep the reference: it becomes invalid when an
    /// asset or a batch changes.
    static const BatchStatistics& GetForBatch(const Batch& batch);
};

} // namespace Velmora
