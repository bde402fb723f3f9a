#pragma once

#include "agency/Money.h"
#include "base/Task.h"
#include "previews/Html.h"

#include <QStringList>

namespace Velmora {

class Asset;
struct AssetsSaleAggregate;

/// Adds up the sales of the selected records for a page of statistics.
struct SalesSummary {
    qint64 Downloads = 0;
    Money Royalty = {};
    qint64 RecentViews = 0;
    qint64 RecentInteractions = 0;
    /// The number of assets that is used to calculate the royalty per asset. On pages about assets or batches, only
    /// assets with the status Active count. On pages about boards or terms, all assets do.
    qint64 Assets = 0;
    /// The number of assets that have been sold at least once.
    qint64 SellingAssets = 0;
    /// The master IDs of the assets whose sales the page lists.
    QStringList MasterIDs = {};

    enum class Rates { PerDownload, PerDownloadAndAsset };

    void Add(const Asset& asset);
    void Add(const AssetsSaleAggregate& sales);

    /// Builds the page with the sums and the tables of sales. If the catalogue has no sales at all, the page tells how
    /// to import them. Main thread only.
    static Task<Html> BuildPage(Html title, SalesSummary summary, Rates rates);
};

} // namespace Velmora
