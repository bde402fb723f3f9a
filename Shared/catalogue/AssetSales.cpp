/*
 * Works out an asset's monthly downloads and royalties from the sales aggregate found under its
 * master ID, passing on the totals and the upload date.
 */
#include "agency/Sales.h"
#include "catalogue/Asset.h"
#include "runtime/Dbs.h"
#include "runtime/Util.h"

namespace Velmora {

const AssetSaleAggregate& Asset::Sales() const {
    return Dbs::Sales().AssetSaleAggregate(MasterID());
}

Decimal Asset::DownloadsPerMonth() const {
    return Util::ValuePerMonth(Decimal(Sales().Downloads), Util::DateSinceKRT(UploadedAt()));
}

Decimal Asset::RoyaltyPerMonth() const {
    return Util::ValuePerMonth(Sales().Royalty.ToDecimal(), Util::DateSinceKRT(UploadedAt()));
}

} // namespace Velmora
