/*
 * Sorts sale codes into chart groups and names these groups. A code must first go through
 * MapCodeToChartGroup, and only the resulting bucket belongs in Label. Product types are looked up
 * in a table of ranges, while the other codes are compared with the last one that charts
 * distinguish. Both ways depend on the order of the enumerators.
 */
#include "previews/SaleBuckets.h"

#include "agency/Sale.h"
#include "catalogue/Asset.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"

#include <cmath>

namespace Velmora {

namespace {

using enum SaleProductType;

// Both ends of a range are included, and `first` is also the bucket. A new enumerator between the
// two ends joins the group without a change here. The first matching range wins.
constexpr struct {
    SaleProductType first;
    SaleProductType last;
    /// The name of the group. If this is NoText, charts show the name that statements use.
    Phrase label = Phrase::NoText;
} ProductTypeGroups[] = {
    {Credits, Credits, Phrase::SoldForCredits},
    {Subscription, Subscription, Phrase::SoldBySubscription},
    {Premium, PremiumByMonth, Phrase::SoldAsPremium},
    {ExtendedLicence, ExtendedLicence, Phrase::ExtendedLicense},
    {CustomLicence, CustomLicence, Phrase::CustomLicense},
    {SingleLicence, SingleLicence, Phrase::SingleLicense},
    {CreditsWeb, CreditsVector, Phrase::CreditsBySize},
    {SubscriptionDaily, SubscriptionTrial, Phrase::SubscriptionPlan},
    {VideoWeb, Video8K, Phrase::Video},
    {PartnerSale, PartnerSale, Phrase::PartnerSale},
    {DACSPayment, DACSPayment},
    {None, None},
    {Adjustment, Adjustment, Phrase::SaleAdjustment},
    {Refund, Refund, Phrase::SaleRefund},
    {Assignment, Assignment, Phrase::SaleAssignment},
    {CopyrightClaim, CopyrightClaim, Phrase::CopyrightClaim},
};

// A type's position here is its index in the charts. None must stay first, because GetTypeIndex
// returns 0 for types that aren't listed.
constexpr AssetType Types[] = {AssetType::None,         AssetType::Photo,          AssetType::Video,
                               AssetType::Illustration, AssetType::EditorialPhoto, AssetType::EditorialVideo};

QString GetOtherLabel() {
    return Env::rsc(Phrase::Other);
}

} // namespace

// PremiumByMonth lies in the range that starts with Premium, so it becomes Premium. A type outside
// all ranges becomes Unknown.
SaleProductType SaleBuckets::MapCodeToChartGroup(SaleProductType type) {
    for (const auto& group : ProductTypeGroups)
        if (type >= group.first && type <= group.last)
            return group.first;
    return Unknown;
}

// Inkwell is left out by name, and later collections by their position after Tideline. A
// collection added after Tideline therefore counts as Unknown until this limit changes.
SaleCollection SaleBuckets::MapCodeToChartGroup(SaleCollection collection) {
    return collection == SaleCollection::Inkwell || collection > SaleCollection::Tideline ? SaleCollection::Unknown
                                                                                          : collection;
}

SaleSite SaleBuckets::MapCodeToChartGroup(SaleSite site) {
    return site > SaleSite::Ostrova ? SaleSite::Unknown : site;
}

SaleRegion SaleBuckets::MapCodeToChartGroup(SaleRegion region) {
    return region > SaleRegion::NonUS ? SaleRegion::Unknown : region;
}

// Only the first code of a range matches. Video8K itself would get the label for other sales, but
// its bucket VideoWeb gets the one for videos.
QString SaleBuckets::Label(SaleProductType bucket) {
    for (const auto& group : ProductTypeGroups)
        if (bucket == group.first)
            return group.label == Phrase::NoText ? Sale::ProductTypeAsStr(bucket) : Env::rsc(group.label);
    return GetOtherLabel();
}

// None means something different from Unknown here, so it has its own label.
QString SaleBuckets::Label(SaleCollection bucket) {
    if (bucket == SaleCollection::None)
        return Env::rsc(Phrase::None);
    return bucket == SaleCollection::Unknown ? GetOtherLabel() : Sale::CollectionAsStr(bucket);
}

QString SaleBuckets::Label(SaleSite bucket) {
    return bucket == SaleSite::Unknown ? GetOtherLabel() : Sale::SiteAsStr(bucket);
}

// Unlike in the other overloads, Unknown has no special case, and its text comes from Sale too.
QString SaleBuckets::Label(SaleRegion bucket) {
    return Sale::RegionAsStr(bucket);
}

int SaleBuckets::GetTypeIndex(AssetType type) {
    const auto found = std::ranges::find(Types, type);
    return found == std::end(Types) ? 0 : int(found - Types);
}

// Goes through the same array as GetTypeIndex, so labels and indexes match.
QStringList SaleBuckets::TypeLabels() {
    QStringList labels;
    for (const AssetType type : Types)
        labels << (type == AssetType::None ? Env::rsc(Phrase::Unknown) : Asset::TypeAsStr(type));
    return labels;
}

// For example, 2050 is 20.5 percent and becomes 20, while 2150 becomes 22. This relies on the
// default rounding mode of the floating-point environment.
int SaleBuckets::ToWholePercent(quint16 rate) {
    return int(std::nearbyint(rate / 100.0));
}

} // namespace Velmora
