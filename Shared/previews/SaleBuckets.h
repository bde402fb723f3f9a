#pragma once

#include "agency/SaleEnums.h"
#include "catalogue/AssetEnums.h"

namespace Velmora {

/// The groups in which charts show the many codes of a sale. A bucket is the code that stands for its group; Unknown
/// stands for all that charts don't tell apart.
class SaleBuckets {
public:
    static SaleProductType GetBucket(SaleProductType type);
    static SaleCollection GetBucket(SaleCollection collection);
    static SaleSite GetBucket(SaleSite site);
    static SaleRegion GetBucket(SaleRegion region);

    static QString Label(SaleProductType bucket);
    static QString Label(SaleCollection bucket);
    static QString Label(SaleSite bucket);
    static QString Label(SaleRegion bucket);

    /// Types are numbered the same whichever of them sold, so that each keeps its colour.
    static int GetTypeIndex(AssetType type);
    static QStringList TypeLabels();

    /// In whole percent, ties to even, of a rate as sales store it.
    static int ToWholePercent(quint16 rate);
};

} // namespace Velmora
