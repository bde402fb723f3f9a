#pragma once

#include "agency/Board.h"
#include "agency/SaleAggregate.h"
#include "catalogue/AssetFields.h"

#include <QHash>
#include <QSet>

namespace Velmora {

// These functions add up the sales by asset, term, board or statement. There may be a million sales, so the functions
// run on the thread pool. They get copies of the record tables, so the user can edit records meanwhile.

/// The total sales of each asset.
class AssetSaleTotals {
public:
    /// Returns null if the asset was never sold.
    const AssetSaleAggregate* Find(const QString& masterID) const;

private:
    friend struct AssetSaleAggregation;

    /// The sales are added up on several threads, and each fills one of these tables. The hash of a master ID
    /// determines its table.
    std::vector<QHash<QString, AssetSaleAggregate>> parts_;
};

/// Returns the same as Sale::AssetMasterID, but can be called on any thread.
const QString& GetMasterID(const SaleFields& sale);

/// True if `a` was sold before `b` or, on the same day, has the smaller master ID. Of all sales with the same invoice
/// number, only the first one in this order counts as a download.
bool ComesBeforeOnInvoice(const SaleFields& a, const SaleFields& b);

/// Adds up the sales of each asset. The sales of the statements in `connectStatements` don't count as downloads.
Task<std::shared_ptr<const AssetSaleTotals>> AddUpAssetSales(RecordTable<SaleFields> sales,
                                                             QSet<QUuid> connectStatements);

using TermSaleTotals = QHash<qint32, AssetsSaleAggregate>;
using BoardSaleTotals = QHash<QUuid, AssetsSaleAggregate>;

/// For each term, which is a keyword of the agency's vocabulary, adds up the sales of all assets that have it. If
/// `batchID` isn't null, only assets of this batch count.
Task<std::shared_ptr<const TermSaleTotals>> AddUpTermSales(RecordTable<AssetFields> assets, QUuid batchID,
                                                           std::shared_ptr<const AssetSaleTotals> sales);

/// Adds up the sales of all assets on the same board. Assets that aren't in the catalogue don't count.
Task<std::shared_ptr<const BoardSaleTotals>> AddUpBoardSales(RecordTable<BoardFields> boards,
                                                             RecordTable<AssetFields> assets,
                                                             std::shared_ptr<const AssetSaleTotals> sales);

/// The sums of all sales of a statement.
struct StatementTotals {
    qint32 SaleCount = 0;
    Money GrossRoyalty;
    Money LicenseFee;
};

/// Returns the sums of each statement, by the ID of the statement.
Task<QHash<QUuid, StatementTotals>> AddUpStatements(RecordTable<SaleFields> sales);

} // namespace Velmora
