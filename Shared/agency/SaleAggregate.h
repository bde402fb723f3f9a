#pragma once

#include "agency/Sale.h"

namespace Velmora {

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

/// The sales of a set of assets: those of a term, or those on a board.
struct AssetsSaleAggregate : SaleAggregate {
    /// One that is on a board twice counts twice.
    qint32 AssetCount = 0;
    qint32 SellingAssets = 0;
    qint64 RecentViews = 0;
    qint64 RecentInteractions = 0;
    /// What the assets make in a month since their upload. Downloads have five places too.
    Money DownloadsPerMonth, RoyaltyPerMonth;
    /// The next five places of these, which add up over thousands of assets.
    qint32 DownloadsPerMonthRemainder = 0, RoyaltyPerMonthRemainder = 0;

    AssetsSaleAggregate() = default;

    /// Of a single asset, and what it sold if anything.
    AssetsSaleAggregate(const AssetFields& asset, const AssetSaleAggregate* sales);

    void Add(const AssetsSaleAggregate& other);

    qint32 UseCount() const { return AssetCount; }

    /// Royalty per image.
    Decimal RPI() const;
    /// The fraction of the assets that ever sold.
    Decimal STR() const;
};

} // namespace Velmora
