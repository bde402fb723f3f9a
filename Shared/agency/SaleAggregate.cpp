/*
 * Adds up sales, first for one asset and then over many. AssetSaleAggregate::Aggregate takes in
 * one sale at a time, the constructor of AssetsSaleAggregate turns the totals of one asset into a
 * sum with monthly averages, and its Add merges such sums. Tables and pairs of member pointers
 * select the totals, so the adding is written once for all of them. The ratios are calculated from
 * the finished sums on request, because ratios of parts can't simply be added.
 */
#include "agency/SaleAggregate.h"

#include "catalogue/AssetFields.h"
#include "runtime/Util.h"

namespace Velmora {

namespace {

using Total = SaleAggregate;

/// The two members of SaleAggregate that count the sales of one region, type of licence or site. Both are null if
/// SaleAggregate has no such members.
struct Subtotal {
    // Set both pointers or neither: Aggregate tests only this one before it uses both.
    qint32 Total::* downloads = nullptr;
    Money Total::* royalty = nullptr;
};

constexpr Subtotal GetSubtotal(SaleRegion region) {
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

constexpr Subtotal GetSubtotal(SaleProductType type) {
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
    // Every type not named above counts as credits, even a DACS payment. A new kind of
    // subscription must be added to the list above, or it ends up here.
    default:
        return {&Total::DownloadsCredits, &Total::RoyaltyCredits};
    }
}

constexpr Subtotal GetSubtotal(SaleSite site) {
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
    // Sales of these sites count only in the other totals, so the subtotals of the sites can add
    // up to less than Downloads.
    case SaleSite::Other:
        break;
    }
    return {};
}

// SaleAggregate::Add merges just the members listed here and in Royalties. A new total must be
// added to the matching list, or it is lost when sums are merged.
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
    // Gives 0 instead of dividing by zero if nothing was counted.
    return count > 0 ? value / count : Decimal();
}

// A remainder counts hundred-thousandths of a Money unit. Cutting them off for each asset could
// lose almost 10.00 over a million assets.
constexpr qint32 RemaindersPerUnit = 100'000;

void AddWithRemainder(Money& sum, qint32& remainder, qint64 addend) {
    // The old remainder is added first, so that full units carry over: a remainder of 60,000 and
    // an addend of 250,000 add 3 units and leave 10,000.
    addend += remainder;
    sum += Money::FromUnits(addend / RemaindersPerUnit);
    remainder = qint32(addend % RemaindersPerUnit);
}

} // namespace

Decimal SaleAggregate::RPD() const {
    return Ratio(Royalty.ToDecimal(), Downloads);
}

void SaleAggregate::Add(const SaleAggregate& other) {
    // An empty optional is less than any date, so a side without sales never replaces a real date.
    LastDownloadedAt = std::max(LastDownloadedAt, other.LastDownloadedAt);
    for (const auto count : Counts)
        this->*count += other.*count;
    for (const auto royalty : Royalties)
        this->*royalty += other.*royalty;
}

void AssetSaleAggregate::Aggregate(const SaleFields& sale, bool isConnect, int downloads) {
    if (!LastDownloadedAt || sale.SalesDate > *LastDownloadedAt)
        LastDownloadedAt = sale.SalesDate;
    // Connect sales are also part of the totals below. ConnectTransactions grows by one for each
    // sale, whatever the number of downloads.
    if (isConnect) {
        ++ConnectTransactions;
        RoyaltyConnect += sale.GrossRoyalty;
    }
    Downloads += downloads;
    Royalty += sale.GrossRoyalty;
    // One sale can count in full in three subtotals, for example US, Premium and Lumbre, so
    // subtotals of different groups must not be added together.
    for (const Subtotal& subtotal : {GetSubtotal(sale.Region), GetSubtotal(sale.ProductType), GetSubtotal(sale.Site)})
        if (subtotal.downloads) {
            this->*subtotal.downloads += downloads;
            this->*subtotal.royalty += sale.GrossRoyalty;
        }
}

AssetsSaleAggregate::AssetsSaleAggregate(const AssetFields& asset, const AssetSaleAggregate* sales)
    : AssetCount(1),
      RecentViews(asset.Statistics->RecentViews),
      RecentInteractions(asset.Statistics->RecentInteractions) {
    // An asset without sales still counts as an asset, with its views and interactions.
    if (!sales)
        return;
    // Copies the totals that both types share. This must come first, because the lines below read
    // Downloads and Royalty.
    static_cast<SaleAggregate&>(*this) = *sales;
    SellingAssets = Downloads > 0 ? 1 : 0;
    const auto since = Util::DateSinceKRT(asset.UploadedAt());
    const auto calcPerMonth = [&](const Decimal& total) {
        // Multiplies before Money cuts off digits, which keeps ten decimal places: 0.0000123 a
        // month becomes 123,000, which adds 1 unit and a remainder of 23,000.
        return Money(Util::ValuePerMonth(total, since) * RemaindersPerUnit).Units();
    };
    AddWithRemainder(DownloadsPerMonth, DownloadsPerMonthRemainder, calcPerMonth(Downloads));
    AddWithRemainder(RoyaltyPerMonth, RoyaltyPerMonthRemainder, calcPerMonth(Royalty.ToDecimal()));
}

void AssetsSaleAggregate::Add(const AssetsSaleAggregate& other) {
    AssetCount += other.AssetCount;
    RecentViews += other.RecentViews;
    RecentInteractions += other.RecentInteractions;
    // Without this date, `other` has no sales, and the remaining numbers are all 0. Most assets were never sold, so
    // skipping them saves time.
    if (!other.LastDownloadedAt)
        return;
    SaleAggregate::Add(other);
    SellingAssets += other.SellingAssets;
    DownloadsPerMonth += other.DownloadsPerMonth;
    RoyaltyPerMonth += other.RoyaltyPerMonth;
    // The whole units are already added above. Only the remainders are left, and they may carry:
    // 70,000 and 50,000 make one more unit and leave 20,000.
    AddWithRemainder(DownloadsPerMonth, DownloadsPerMonthRemainder, other.DownloadsPerMonthRemainder);
    AddWithRemainder(RoyaltyPerMonth, RoyaltyPerMonthRemainder, other.RoyaltyPerMonthRemainder);
}

Decimal AssetsSaleAggregate::RPI() const {
    return Ratio(Royalty.ToDecimal(), UseCount());
}

// SellingAssets holds 0 or 1 for each asset added, so this is the share of assets with downloads,
// measured against UseCount().
Decimal AssetsSaleAggregate::STR() const {
    return Ratio(SellingAssets, UseCount());
}

} // namespace Velmora
