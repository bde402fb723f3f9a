#pragma once

#include "agency/SaleEnums.h"
#include "catalogue/AssetEnums.h"

namespace Velmora {

/// Sales have many codes, for example for their type or site. This class combines them into the few groups that charts
/// show. One code of each group stands for the whole group and is called its bucket. Unknown is the bucket for all
/// codes that charts don't distinguish.
class SaleBuckets {
public:
    static SaleProductType MapCodeToChartGroup(SaleProductType type);
    static SaleCollection MapCodeToChartGroup(SaleCollection collection);
    static SaleSite MapCodeToChartGroup(SaleSite site);
    static SaleRegion MapCodeToChartGroup(SaleRegion region);

    static QString Label(SaleProductType bucket);
    static QString Label(SaleCollection bucket);
    static QString Label(SaleSite bucket);
    static QString Label(SaleRegion bucket);

    /// Returns the index of the type in TypeLabels. A type has the same index in all charts, so it always has the same
    /// color.
    static int GetTypeIndex(AssetType type);
    static QStringList TypeLabels();

    /// Converts a rate from hundredths of a percent to whole percent. Halves are rounded to the even number.
    static int ToWholePercent(quint16 rate);
};

} // namespace Velmora
