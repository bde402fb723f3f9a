#pragma once

#include "agency/Sale.h"

#include <QHash>

#include <memory>
#include <vector>

namespace Velmora {

class Asset;
struct AssetFields;

/// What a number of sales adds up to, and how it is divided by region, kind of licence and site.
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

    /// Royalty per download.
    Decimal RPD() const;

    void Add(const SaleAggregate& other);
};

/// The sales of one asset.
struct AssetSaleAggregate : SaleAggregate {
    /// A line of a statement counts as one download, or as none when another line tells of the same sale.
    void Aggregate(const SaleFields& sale, bool isConnect, int downloads);
};

/// An asset and what it sold, as it counts for its terms and boards.
struct AssetSales {
    /// What it makes in a month since its upload. Downloads have five places too.
    struct Monthly {
        Money Downloads;
        Money Royalty;
    };

    AssetSales(const AssetFields& asset, const SaleAggregate* sales);

    const AssetFields& Asset;
    /// None when it never sold.
    const SaleAggregate* Sales;
    Monthly PerMonth;
};

/// The sales of a set of assets: those of a term, or those on a board.
struct AssetsSaleAggregate : SaleAggregate {
    /// The assets, in the order of their coming. One that is on a board twice counts twice.
    std::vector<QUuid> AssetIDs;
    /// The assets on a board that the catalogue lacks.
    QStringList ForeignMasterIDs;
    qint32 SellingAssets = 0;
    qint32 RecentViews = 0;
    qint32 RecentInteractions = 0;
    AssetSales::Monthly PerMonth;

    qint32 UseCount() const { return qint32(AssetIDs.size()); }

    /// Royalty per image.
    Decimal RPI() const;
    /// The fraction of the assets that ever sold.
    Decimal STR() const;

    void AddAsset(const AssetSales& asset);

    /// Those that are still there, those with the highest royalties first.
    std::vector<std::shared_ptr<Asset>> SortedAssets() const;
};

} // namespace Velmora
