#pragma once

#include "agency/Board.h"
#include "agency/SaleAggregate.h"
#include "catalogue/AssetFields.h"

#include <QHash>
#include <QSet>

namespace Velmora {

// Adds up a million sales. All of it runs on the pool, from snapshots, and several threads share the work.

/// What each asset sold, by its master ID.
class AssetSaleTotals {
public:
    /// None for what never sold.
    const AssetSaleAggregate* Find(const QString& masterID) const;

private:
    friend struct AssetSaleAggregation;

    /// The threads' shares: each keeps the master IDs that hash to it.
    std::vector<QHash<QString, AssetSaleAggregate>> parts_;
};

const QString& GetMasterID(const SaleFields& sale);

/// Of several lines with one invoice number, the first by date and asset counts as the download.
bool ComesBeforeOnInvoice(const SaleFields& a, const SaleFields& b);

/// `connect` names the statements whose sales are no downloads.
Task<std::shared_ptr<const AssetSaleTotals>> AddUpAssetSales(RecordTable<SaleFields> sales,
                                                             QSet<QUuid> connectStatementIDs);

using TermSaleTotals = QHash<qint32, AssetsSaleAggregate>;
using BoardSaleTotals = QHash<QUuid, AssetsSaleAggregate>;

/// Of the assets in this batch, or of all when there is none.
Task<std::shared_ptr<const TermSaleTotals>> AddUpTermSales(RecordTable<AssetFields> assets, QUuid batchID,
                                                           std::shared_ptr<const AssetSaleTotals> sales);

/// Of the assets that the catalogue has.
Task<std::shared_ptr<const BoardSaleTotals>> AddUpBoardSales(RecordTable<BoardFields> boards,
                                                             RecordTable<AssetFields> assets,
                                                             std::shared_ptr<const AssetSaleTotals> sales);

/// What the sales of each statement make, by its ID.
struct StatementTotals {
    qint32 SaleCount = 0;
    Money GrossRoyalty;
    Money LicenseFee;
};

Task<QHash<QUuid, StatementTotals>> AddUpStatements(RecordTable<SaleFields> sales);

} // namespace Velmora
