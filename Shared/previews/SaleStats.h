#pragma once

#include "agency/Sale.h"
#include "base/Task.h"
#include "settings/ViewSections.h"

#include <QSet>

namespace Velmora {

/// Builds the JSON text from which a page draws its charts. The text has a row of numbers for each sale. Words, such as
/// the name of a country, aren't in the rows. They are in separate lists, and the rows contain their positions in these
/// lists.
class SaleStats {
public:
    /// The columns of a row. The scripts in MacApp/resources/charts/ use the same numbers. In all columns with months,
    /// January is 0.
    enum Field {
        /// The month that the royalty statement covers.
        RoyaltyYear,
        RoyaltyMonth,
        /// The day of the sale.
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
        /// The day on which the sold asset was uploaded. The year is 0 if this day is unknown.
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
        /// If set, only sales of assets with these master IDs are included. The agency's services know a published
        /// asset by its master ID.
        std::optional<QSet<QString>> assetSet = {};
        /// True if the charts are about the whole catalogue. The JSON text then has -1 as its `assetCount`.
        bool allAssets = false;
        /// The types of statements whose sales are included (see StatementType).
        bool includeRegular = true;
        bool includeConnect = false;
    };

    /// Returns the JSON text for the catalogue as it is now. The work runs on the thread pool. `section` must be a
    /// section with charts.
    static Task<QByteArray> Create(ViewSectionID section, Scope scope);
};

} // namespace Velmora
