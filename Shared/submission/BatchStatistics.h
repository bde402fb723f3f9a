#pragma once

#include "agency/SaleAggregate.h"

namespace Velmora {

class Batch;

/// What the assets of a batch sold, and how much they are looked at.
struct BatchStatistics : SaleAggregate {
    /// The assets that are on sale, and those that ever sold.
    qint32 ActiveCount = 0;
    qint32 DownloadedAssetCount = 0;
    /// The sums of what the assets make since their upload.
    Money DownloadsPerMonth, RoyaltyPerMonth;
    qint64 RecentViews = 0, ViewChanges = 0;
    qint64 RecentInteractions = 0, InteractionChanges = 0;
    std::optional<DateTime> LastViewDate, LastInteractionDate;

    /// Royalty per active asset.
    Decimal RPI() const;
    /// Assets that sold per active one.
    Decimal STR() const;

    /// Always of the present. It is kept until something of it changes, since a list asks for each figure on its own.
    /// Main thread; valid until the event loop runs again.
    static const BatchStatistics& GetForBatch(const Batch& batch);
};

} // namespace Velmora
