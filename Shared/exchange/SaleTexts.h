#pragma once

#include "agency/SaleEnums.h"
#include "catalogue/AssetEnums.h"

#include <optional>

namespace Velmora {

/// Converts texts of the agency's statements to the values that a sale stores. Returns nothing for an unknown text. An
/// empty text is valid, except for a month. Upper and lower case only matter for months and countries. Any thread may
/// call these functions.
class SaleTexts {
public:
    static std::optional<SaleCollection> ParseCollection(QStringView text);
    static std::optional<SaleProductType> ParseProductType(QStringView text);
    static std::optional<SaleSite> ParseSite(QStringView text);
    static std::optional<SaleRegion> ParseRegion(QStringView text);
    static std::optional<AssetType> ParseAssetType(QStringView text);

    /// Converts the name of a country or of a US state to the number that a sale stores (see
    /// Refs::GetCountryAndState).
    static std::optional<qint16> ParseTerritory(QStringView text);

    /// Returns the number of the month, from 1 to 12.
    static std::optional<int> ParseMonth(QStringView text);
};

} // namespace Velmora
