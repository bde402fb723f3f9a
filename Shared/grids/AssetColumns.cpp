/*
 * Defines what a list of assets shows in each column and how it sorts by that column. An entry
 * pairs a ColumnID with a function that turns an asset into a ShownValue. Where the shown value
 * isn't suitable for sorting, a second function returns a SortKey. The small templates take a
 * getter as template argument, so the table can name a ready function for each getter. The sale
 * columns come from SharedSaleColumns, which reaches an asset's sales through GetSaleAggregate.
 */
#include "catalogue/Asset.h"
#include "grids/Icons.h"
#include "grids/SharedSaleColumns.h"
#include "runtime/Dbs.h"
#include "runtime/Util.h"
#include "settings/Admin.h"
#include "vocabulary/ControlledValues.h"

namespace Velmora {

using ID = ColumnID;

namespace {

// Passed as a template argument to SharedSaleColumns::Create, so that the shared columns can read
// the sales without knowing how an asset provides them.
const SaleAggregate& GetSaleAggregate(const Asset& asset) {
    return asset.Sales();
}

// std::invoke calls the getter given as Member. As a template argument it needs no captured state,
// so each getter results in a separate plain function.
template <auto Member>
ShownValue ShowCount(const Asset& asset) {
    return ShownValue::CountOrBlank(std::invoke(Member, asset));
}

// Belongs together with SortByChange: a change of 0 has an empty cell here and an empty key there.
// If one of them treats 0 differently, the sort order no longer fits what the user sees.
template <auto Member>
ShownValue ShowChange(const Asset& asset) {
    return ShownValue::SignedCountOrBlank(std::invoke(Member, asset));
}

/// Sorts an unchanged number like a missing value, because its cell is empty. As the number 0, it would come between
/// negative and positive changes.
template <auto Member>
SortKey SortByChange(const Asset& asset) {
    // Changes of -4, 0 and 7 give the keys -4, empty and 7. So the asset with 0 isn't sorted
    // between the other two.
    const qint32 change = std::invoke(Member, asset);
    return change == 0 ? SortKey() : SortKey(change);
}

// The icon itself says nothing about order, so columns that use this function also name SortBy
// with the same getter.
template <auto Member>
ShownValue ShowFlag(const Asset& asset) {
    return ShownValue::Icon(Icons::NameIf(std::invoke(Member, asset)));
}

// Calls the getter first and passes its result to IconFor. Both are constants of type auto, so
// IconFor must not be the name of an overloaded function: the compiler couldn't choose one.
template <auto IconFor, auto Member>
ShownValue ShowIcon(const Asset& asset) {
    return ShownValue::Icon(IconFor(std::invoke(Member, asset)));
}

// The icon combines four values of the asset. No single one of them gives a suitable order, so the
// column sorts by PublishedSortOrder instead.
ShownValue ShowPublished(const Asset& asset) {
    return ShownValue::Icon(Icons::ForSellingSites(asset.Status() == AssetStatus::Active, asset.PublishedValid(),
                                                   asset.PublishedLUMBRE(), asset.PublishedQUARRIN()));
}

// Compares the IDs as numbers, so 9 comes before 10, while as text "10" would come first. Assets
// with the same ID are ordered by the time they were added. The thumbnail column uses this order,
// too, so it keeps such assets together.
SortKey SortByMasterID(const Asset& asset) {
    return SortKey::AsNumber(asset.MasterID()).ThenBy(asset.AddedAt());
}

// Returns a formatted text, whose alphabetical order may differ from the order in time. That is
// why the column also names SortBy with the date itself.
ShownValue ShowShootDate(const Asset& asset) {
    // The restriction is read anew for each cell and checked for this asset, so nothing has to be
    // rebuilt when the setting changes.
    const bool isAllowed = Dbs::Admin().Data().FieldRestrictions.FieldIsUIAllowed(asset, FieldDef::CameraShotDate);
    return isAllowed ? Util::GetSmartDateString(asset.ShootDate()) : QString();
}

} // namespace

template <>
const std::vector<ColumnReader<Asset>>& Columns<Asset>::All() {
    // Gives the fourth value of an entry a name, so that the table doesn't contain a bare true.
    // For EditorialUseOnly, true ranks above false, so the marked assets come first.
    static constexpr bool highestFirst = true;
    // Built on the first call and then shared by all callers. A column whose text doesn't sort
    // well needs its own key: the status shows StatusStr but sorts by StatusSortOrder, and
    // LumbreIDStr sorts by LumbreID, then by MasterID. Without the second key, assets with equal
    // IDs would have no defined order among themselves.
    static const auto all = JoinColumnsSortedByID(
        {
            {ID::AssetKRTID, Show<&Asset::KRTID>,
             [](const Asset& a) { return SortKey::AsNumber(a.KRTID()).ThenBy(a.ID()); }},
            {ID::AssetThumb, [](const Asset& a) { return ShownValue::Thumbnail(a.ID()); }, SortByMasterID},
            {ID::AssetBatchName, Show<&Asset::BatchName>},
            {ID::AssetTypeImg, [](const Asset& a) { return ShownValue::Icon(Icons::ForType(a.Type())); },
             SortBy<&Asset::TypeStr>},
            {ID::AssetStatusStr, Show<&Asset::StatusStr>, SortBy<&Asset::StatusSortOrder>},
            {ID::AssetTitle, Show<&Asset::Title>},
            {ID::AssetStockDirtyImg, ShowFlag<&Asset::StockDirty>, SortBy<&Asset::StockDirty>},
            {ID::AssetSmartTermCount, Show<&Asset::SmartTermCount>},
            {ID::AssetAddedAt, Show<&Asset::AddedAt>},
            {ID::AssetUpdatedAt, Show<&Asset::UpdatedAt>},
            {ID::AssetUploadedAt, Show<&Asset::UploadedAt>},
            {ID::AssetReleaseCount, Show<&Asset::ReleaseCount>},
            {ID::AssetErrorCountImg, ShowIcon<Icons::ForErrorCount, &Asset::ErrorCount>, SortBy<&Asset::ErrorCount>},
            {ID::AssetFileOrRasterOrigPath, Show<&Asset::FileOrRasterOrigPath>},
            {ID::AssetNominationImg, ShowIcon<Icons::ForNomination, &Asset::Nomination>, SortBy<&Asset::Nomination>},
            {ID::AssetShootCountryCode, Show<&Asset::ShootCountryCode>},
            {ID::AssetShootDateStr, ShowShootDate, SortBy<&Asset::ShootDate>},
            {ID::AssetFileOrRasterOrigName, Show<&Asset::FileOrRasterOrigName>},
            {ID::AssetEventID, Show<&Asset::EventID>},
            {ID::AssetLumbreCollectionImg, ShowIcon<Icons::ForCollection, &Asset::LumbreCollection>,
             SortBy<&Asset::LumbreCollection>},
            {ID::AssetMasterID, Show<&Asset::MasterID>, SortByMasterID},
            {ID::AssetLumbreIDStr, Show<&Asset::LumbreIDStr>,
             [](const Asset& a) { return SortKey(a.LumbreID()).ThenBy(a.MasterID()); }},
            {ID::AssetV2LastDownloadAt, Show<&Asset::V2LastDownloadAt>},
            {ID::AssetV2RoyaltyStr, Show<&Asset::V2Royalty>},
            {ID::AssetV2Views, Show<&Asset::V2Views>},
            {ID::AssetV2Downloads, Show<&Asset::V2Downloads>},
            {ID::AssetRecentViewsStr, ShowCount<&Asset::RecentViews>},
            {ID::AssetViewChangesStr, ShowChange<&Asset::ViewChanges>, SortByChange<&Asset::ViewChanges>},
            {ID::AssetLastViewDate, Show<&Asset::LastViewDate>},
            {ID::AssetRecentInteractionsStr, ShowCount<&Asset::RecentInteractions>},
            {ID::AssetInteractionChangesStr, ShowChange<&Asset::InteractionChanges>,
             SortByChange<&Asset::InteractionChanges>},
            {ID::AssetLastInteractionDate, Show<&Asset::LastInteractionDate>},
            {ID::AssetHasReleaseImg, ShowFlag<&Asset::HasRelease>, SortBy<&Asset::HasRelease>},
            {ID::AssetPublishedImg, ShowPublished, SortBy<&Asset::PublishedSortOrder>, highestFirst},
            {ID::AssetQuarrinCollectionName, Show<&Asset::QuarrinCollectionName>},
            {ID::AssetArtistName, Show<&Asset::ArtistName>},
            {ID::AssetCollectionCode, Show<&Asset::CollectionCode>},
            {ID::AssetCity, Show<&Asset::City>},
            {ID::AssetProvinceState, Show<&Asset::ProvinceState>},
            {ID::AssetCopyright, Show<&Asset::Copyright>},
            {ID::AssetCreditLine, Show<&Asset::CreditLine>},
            {ID::AssetAlternateId, Show<&Asset::AlternateId>},
            {ID::AssetVisualColorStr,
             [](const Asset& a) -> ShownValue {
                 // Looks up the text for the stored value. The column sorts by the stored value,
                 // not by this text, so the order isn't alphabetical.
                 return ControlledValues::GetValue(FieldDef::VisualColor, a.VisualColor());
             },
             SortBy<&Asset::VisualColor>, highestFirst},
            {ID::AssetEditorialUseOnlyImg, ShowFlag<&Asset::EditorialUseOnly>, SortBy<&Asset::EditorialUseOnly>,
             highestFirst},
            {ID::AssetDownloadsPerMonthStr, Show<&Asset::DownloadsPerMonth>},
            {ID::AssetRoyaltyPerMonthStr, Show<&Asset::RoyaltyPerMonth>},
            {ID::AssetViewsIndicationImg, ShowIcon<Icons::ForPopularity, &Asset::ViewsIndication>,
             SortBy<&Asset::ViewsIndication>},
            {ID::AssetBriefNotes, Show<&Asset::BriefNotes>},
        },
        SharedSaleColumns::Create<Asset, GetSaleAggregate>(ID::AssetRoyaltyStr));
    return all;
}

} // namespace Velmora
