#pragma once

#include "agency/Sale.h"
#include "base/Task.h"
#include "settings/ViewSections.h"

#include <QSet>

namespace Velmora {

/// The data behind the charts of a pane, as the JSON text that the chart page takes. Each sale is a row of 20 numbers;
/// every text stands once in a list beside the rows, which carry its place there.
class SaleStats {
public:
    /// The columns of a row. The chart page knows them by the same numbers.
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

    /// Which sales count.
    struct Scope {
        /// None: all of the catalogue.
        std::optional<std::vector<std::shared_ptr<const SaleFields>>> sales = {};
        /// Only those of these statements.
        std::optional<QSet<QUuid>> statements = {};
        /// Only those of these master IDs.
        std::optional<QSet<QString>> assetSet = {};
        /// Tells the page that it shows the whole catalogue.
        bool allAssets = false;
        bool includeRegular = true;
        bool includeConnect = false;
    };

    /// Takes the catalogue as it is now, and does all the work on the pool. The section must be one with charts.
    static Task<QByteArray> Create(ViewSectionID section, Scope scope);
};

} // namespace Velmora
