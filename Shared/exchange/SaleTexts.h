#pragma once

#include "agency/SaleEnums.h"
#include "catalogue/AssetEnums.h"

#include <optional>

namespace Velmora {

/// What the texts in the agency's statements stand for. Their case doesn't matter, but for months and countries. None
/// for a text that nobody knows; one that was left out is known. Any thread may ask.
class SaleTexts {
public:
    static std::optional<SaleCollection> ParseCollection(QStringView text);
    static std::optional<SaleProductType> ParseProductType(QStringView text);
    static std::optional<SaleSite> ParseSite(QStringView text);
    static std::optional<SaleRegion> ParseRegion(QStringView text);
    static std::optional<AssetType> ParseAssetType(QStringView text);

    /// A country or a state of the US, as sales store it; see Refs::PlaceForUnifiedIndex.
    static std::optional<qint16> ParseTerritory(QStringView text);

    /// 1 to 12.
    static std::optional<int> ParseMonth(QStringView text);
};

} // namespace Velmora
