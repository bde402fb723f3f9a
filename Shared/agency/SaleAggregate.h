#pragma once

#include "agency/Sale.h"

namespace Velmora {

struct AssetFields;

/// The totals of several sales: the number of downloads and the royalties, also for each region, type of licence and
/// site.
struct SaleAggregate {
    std::optional<DateTime> LastDownloadedAt;
    qint32 Downloads = 0;
    qint32 ConnectTransactions = 0;
    qint32 DownloadsUS = 0, DownloadsNonUS = 0;
    qint32 DownloadsPremium = 0, DownloadsSubscription = 0, DownloadsCredits = 0;
    qint32 DownloadsLumbre = 0, DownloadsQuarrin = 0, DownloadsVornhall = 0, DownloadsOstrova = 0,
           DownloadsPartnerPortal = 0;
    Money Royalty, RoyaltyConnect;
    Money RoyaltyUS, RoyaltyNonUS;
    Money RoyaltyPremium, RoyaltySubscription, RoyaltyCredits;
    Money RoyaltyLumbre, RoyaltyQuarrin, RoyaltyVornhall, RoyaltyOstrova, RoyaltyPartnerPortal;

    /// Returns the royalty per download.
    Decimal RPD() const;

    void Add(const SaleAggregate& other);
};

/// The total sales of one asset.
struct AssetSaleAggregate : SaleAggregate {
    /// Adds one line of a statement. `downloads` is 1 if the line counts as a download. It is 0 for a line of a Connect
    /// statement (see StatementType), or if another line with the same invoice number counts already.
    void Aggregate(const SaleFields& sale, bool isConnect, int downloads);
};

/// The total sales of several assets, such as all assets on a board or with a certain term.
struct AssetsSaleAggregate : SaleAggregate {
    /// If a board contains an asset twice, the asset counts twice.
    qint32 AssetCount = 0;
    qint32 SellingAssets = 0;
    qint64 RecentViews = 0;
    qint64 RecentInteractions = 0;
    /// Each asset's average downloads and royalties per month, added up for all assets. The average begins with the
    /// asset's upload, but not before November 2016, when the portal opened. The downloads are stored as Money, too,
    /// because they need decimal places.
    Money DownloadsPerMonth, RoyaltyPerMonth;
    /// The next five decimal places of the two sums above. Without them, the rounding errors of thousands of assets
    /// would add up.
    qint32 DownloadsPerMonthRemainder = 0, RoyaltyPerMonthRemainder = 0;

    AssetsSaleAggregate() = default;

    /// Creates the totals of a single asset. `sales` is null if it was never sold.
    AssetsSaleAggregate(const AssetFields& asset, const AssetSaleAggregate* sales);

    void Add(const AssetsSaleAggregate& other);

    qint32 UseCount() const { return AssetCount; }

    /// Returns the royalty per asset.
    Decimal RPI() const;
    /// Returns the fraction of the assets that were sold at least once.
    Decimal STR() const;
};

} // namespace Velmora
