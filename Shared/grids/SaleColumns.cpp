/*
 * Defines what each column of a sale shows and, where the shown value doesn't give a useful order,
 * by what the column sorts. The values come partly from methods of Sale and partly from its data
 * fields. The table is built on the first call, and later calls return the same vector.
 */
#include "agency/Sale.h"
#include "catalogue/Asset.h"
#include "grids/Columns.h"
#include "grids/Icons.h"

namespace Velmora {

using ID = ColumnID;

/// Shows the thumbnail of the sold asset. Payments of the collecting society DACS aren't for a single asset, so they
/// have an icon instead.
static ShownValue ShowThumbnail(const Sale& sale) {
    // Comes before the lookup of the asset, which a DACS payment doesn't need.
    if (sale.IsDACS())
        return ShownValue::Icon(u"Statements");
    // The asset may be null. The thumbnail then gets a null UUID instead of an asset ID.
    const auto asset = sale.Asset();
    return ShownValue::Thumbnail(asset ? asset->ID() : QUuid());
}

template <>
const std::vector<ColumnReader<Sale>>& Columns<Sale>::All() {
    // Regions, sites, collections, product types and asset types sort by the underlying value
    // instead of its text, and so do the royalty rate and month. Thumbnails have no order of their
    // own, so they sort by royalty month. Invoice numbers use a special key for digits. The column
    // for exclusive sales shows a bullet or, if the flag is false, an empty icon name.
    static const auto all = JoinColumnsSortedByID({
        {ID::SaleThumb, ShowThumbnail, SortBy<&Sale::RoyaltyMonth>},
        {ID::SaleTypeStr, Show<&Sale::TypeStr>},
        {ID::SaleSalesDate, Show<&SaleFields::SalesDate>},
        {ID::SaleGrossRoyaltyStr, [](const Sale& s) { return ShownValue(s.Data().GrossRoyalty, 5); }},
        {ID::SaleInvoiceNumber, Show<&SaleFields::InvoiceNumber>,
         [](const Sale& s) { return SortKey::MakeLexicographicKeyForDigits(s.Data().InvoiceNumber); }},
        {ID::SaleCollectionStr, Show<&Sale::CollectionStr>, SortBy<&SaleFields::Collection>},
        {ID::SaleExclusiveImg, [](const Sale& s) { return ShownValue::Icon(Icons::NameIf(s.Data().Exclusive)); },
         SortBy<&SaleFields::Exclusive>},
        {ID::SaleRegionStr, Show<&Sale::RegionStr>, SortBy<&SaleFields::Region>},
        {ID::SaleProductTypeStr, Show<&Sale::ProductTypeStr>, SortBy<&SaleFields::ProductType>},
        {ID::SaleAgent, Show<&Sale::Agent>},
        {ID::SaleAssetMasterID, Show<&Sale::AssetMasterID>},
        {ID::SaleAssetTypeStr, Show<&Sale::AssetTypeStr>, SortBy<&Sale::ResolvedAssetType>},
        {ID::SaleRightsUsage, Show<&Sale::RightsUsage>},
        {ID::SaleRightsTerritoryDuration, Show<&Sale::RightsTerritoryDuration>},
        {ID::SaleSiteStr, Show<&Sale::SiteStr>, SortBy<&SaleFields::Site>},
        {ID::SaleLicenseFeeStr, [](const Sale& s) { return ShownValue(s.Data().LicenseFee, 5); }},
        {ID::SaleRoyaltyRateStr, Show<&Sale::RoyaltyRateStr>, SortBy<&Sale::RoyaltyRate>},
        {ID::SaleContractID, Show<&Sale::ContractID>},
        {ID::SaleCountryStr, Show<&Sale::CountryStr>},
        {ID::SaleUSStateStr, Show<&Sale::USStateStr>},
        {ID::SaleTerritory, Show<&Sale::Territory>},
        {ID::SaleRoyaltyMonthStr, Show<&Sale::RoyaltyMonthStr>, SortBy<&Sale::RoyaltyMonth>},
        {ID::SaleUploadDate, Show<&Sale::UploadDate>},
    });
    return all;
}

} // namespace Velmora
