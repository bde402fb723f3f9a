#pragma once

#include "agency/Sale.h"
#include "base/Task.h"
#include "settings/ViewSections.h"

#include <QSet>

namespace Velmora {

/// Builds the JSON text with the sales that a page of charts shows. Each sale is a row of 20 numbers. Each text is
/// stored only once, in a list beside the rows, and the rows contain its index.
class SaleStats {
public:
    /// The columns of a row. The scripts in MacApp/resources/charts/ use the same numbers.
    enum Field {
        RoyaltyYear,
        RoyaltyMonth,
        SalesYear,
        SalesMonth,
        SalesDay,
        AssetIndex,
        TransactionType,
        Region,
        Royalty,
        Rate,
        Collection,
        Location,
        Type,
        Site,
        Exclusive,
        IsDownload,
        UploadYear,
        UploadMonth,
        UploadDay,
        HasRelease,
        FieldCount
    };

    /// Selects the sales for the charts. All conditions must be met.
    struct Scope {
        /// If set, only these sales are included. Otherwise, all sales of the catalogue are.
        std::optional<std::vector<std::shared_ptr<const SaleFields>>> sales = {};
        /// If set, only sales from these statements are included.
        std::optional<QSet<QUuid>> statements = {};
        /// If set, only sales of assets with these master IDs are included.
        std::optional<QSet<QString>> assetSet = {};
        /// True if the charts are about the whole catalogue. The JSON text then has -1 as its `assetCount`.
        bool allAssets = false;
        bool includeRegular = true;
        bool includeConnect = false;
    };

    /// Returns the JSON text for the catalogue as it is now. The work runs on the thread pool. `section` must be a
    /// section with charts.
    static Task<QByteArray> Create(ViewSectionID section, Scope scope);
};

} // namespace Velmora
