#include "agency/SaleAggregate.h"

#include "agency/Sales.h"
#include "catalogue/Assets.h"
#include "runtime/Dbs.h"
#include "runtime/Util.h"

namespace Velmora {

namespace {

using Total = SaleAggregate;

/// Where a sale counts for its region, its kind of licence and its site.
struct Share {
    qint32 Total::* downloads = nullptr;
    Money Total::* royalty = nullptr;
};

constexpr Share ShareOf(SaleRegion region) {
    switch (region) {
    case SaleRegion::US:
        return {&Total::DownloadsUS, &Total::RoyaltyUS};
    case SaleRegion::NonUS:
        return {&Total::DownloadsNonUS, &Total::RoyaltyNonUS};
    case SaleRegion::Unknown:
        break;
    }
    return {};
}

constexpr Share ShareOf(SaleProductType type) {
    switch (type) {
    case SaleProductType::Unknown:
    case SaleProductType::None:
        return {};
    case SaleProductType::Premium:
    case SaleProductType::PremiumByMonth:
        return {&Total::DownloadsPremium, &Total::RoyaltyPremium};
    case SaleProductType::Subscription:
    case SaleProductType::SubscriptionDaily:
    case SaleProductType::SubscriptionWeekly:
    case SaleProductType::SubscriptionMonthly:
    case SaleProductType::SubscriptionYearly:
    case SaleProductType::SubscriptionTeam:
    case SaleProductType::SubscriptionBusiness:
    case SaleProductType::SubscriptionEnterprise:
    case SaleProductType::SubscriptionVideo:
    case SaleProductType::SubscriptionTrial:
        return {&Total::DownloadsSubscription, &Total::RoyaltySubscription};
    default:
        return {&Total::DownloadsCredits, &Total::RoyaltyCredits};
    }
}

constexpr Share ShareOf(SaleSite site) {
    switch (site) {
    case SaleSite::Lumbre:
        return {&Total::DownloadsLumbre, &Total::RoyaltyLumbre};
    case SaleSite::Quarrin:
        return {&Total::DownloadsQuarrin, &Total::RoyaltyQuarrin};
    case SaleSite::Vornhall:
        return {&Total::DownloadsVornhall, &Total::RoyaltyVornhall};
    case SaleSite::PartnerPortal:
        return {&Total::DownloadsPartnerPortal, &Total::RoyaltyPartnerPortal};
    case SaleSite::Ostrova:
        return {&Total::DownloadsOstrova, &Total::RoyaltyOstrova};
    case SaleSite::Unknown:
    case SaleSite::Other:
        break;
    }
    return {};
}

constexpr qint32 Total::* Counts[] = {
    &Total::Downloads,        &Total::ConnectTransactions,   &Total::DownloadsUS,      &Total::DownloadsNonUS,
    &Total::DownloadsPremium, &Total::DownloadsSubscription, &Total::DownloadsCredits, &Total::DownloadsLumbre,
    &Total::DownloadsQuarrin, &Total::DownloadsVornhall,     &Total::DownloadsOstrova, &Total::DownloadsPartnerPortal,
};

constexpr Money Total::* Royalties[] = {
    &Total::Royalty,        &Total::RoyaltyConnect,      &Total::RoyaltyUS,      &Total::RoyaltyNonUS,
    &Total::RoyaltyPremium, &Total::RoyaltySubscription, &Total::RoyaltyCredits, &Total::RoyaltyLumbre,
    &Total::RoyaltyQuarrin, &Total::RoyaltyVornhall,     &Total::RoyaltyOstrova, &Total::RoyaltyPartnerPortal,
};

Decimal Ratio(const Decimal& value, qint32 count) {
    return count > 0 ? value / count : Decimal();
}

} // namespace

Decimal SaleAggregate::RPD() const {
    return Ratio(Royalty.ToDecimal(), Downloads);
}

void SaleAggregate::Add(const SaleAggregate& other) {
    LastDownloadedAt = std::max(LastDownloadedAt, other.LastDownloadedAt);
    for (const auto count : Counts)
        this->*count += other.*count;
    for (const auto royalty : Royalties)
        this->*royalty += other.*royalty;
}

void AssetSaleAggregate::Aggregate(const SaleFields& sale, bool isConnect, int downloads) {
    if (!LastDownloadedAt || sale.SalesDate > *LastDownloadedAt)
        LastDownloadedAt = sale.SalesDate;
    if (isConnect) {
        ++ConnectTransactions;
        RoyaltyConnect += sale.GrossRoyalty;
    }
    Downloads += downloads;
    Royalty += sale.GrossRoyalty;
    for (const Share& share : {ShareOf(sale.Region), ShareOf(sale.ProductType), ShareOf(sale.Site)})
        if (share.downloads) {
            this->*share.downloads += downloads;
            this->*share.royalty += sale.GrossRoyalty;
        }
}

AssetSales::AssetSales(const AssetFields& asset, const SaleAggregate* sales) : Asset(asset), Sales(sales) {
    if (!sales)
        return;
    const auto since = Util::DateSinceKRT(asset.UploadedAt());
    PerMonth.Downloads = Money(Util::ValuePerMonth(sales->Downloads, since));
    PerMonth.Royalty = Money(Util::ValuePerMonth(sales->Royalty.ToDecimal(), since));
}

void AssetsSaleAggregate::AddAsset(const AssetSales& asset) {
    AssetIDs.push_back(asset.Asset.ID);
    RecentViews += asset.Asset.Statistics->RecentViews;
    RecentInteractions += asset.Asset.Statistics->RecentInteractions;
    if (!asset.Sales)
        return;
    Add(*asset.Sales);
    PerMonth.Downloads += asset.PerMonth.Downloads;
    PerMonth.Royalty += asset.PerMonth.Royalty;
    if (asset.Sales->Downloads > 0)
        ++SellingAssets;
}

Decimal AssetsSaleAggregate::RPI() const {
    return Ratio(Royalty.ToDecimal(), UseCount());
}

Decimal AssetsSaleAggregate::STR() const {
    return Ratio(SellingAssets, UseCount());
}

std::vector<std::shared_ptr<Asset>> AssetsSaleAggregate::SortedAssets() const {
    std::vector<std::pair<Money, std::shared_ptr<Asset>>> found;
    for (const QUuid& id : AssetIDs)
        if (auto asset = Dbs::Assets()[id])
            found.emplace_back(Dbs::Sales().AssetSaleAggregate(asset->MasterID()).Royalty, std::move(asset));
    std::ranges::stable_sort(found, std::greater(), [](const auto& entry) { return entry.first; });
    std::vector<std::shared_ptr<Asset>> assets;
    assets.reserve(found.size());
    for (auto& entry : found)
        assets.push_back(std::move(entry.second));
    return assets;
}

} // namespace Velmora
