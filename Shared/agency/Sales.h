#pragma once

#include "agency/EditableCollection.h"
#include "agency/SaleAggregate.h"

#include <QSet>

namespace Velmora {

class Asset;
class AssetSaleTotals;
class Term;

/// All sales of the account, and what they add up to.
class Sales final : public EditableCollection<Sale> {
public:
    PersistID FileFormat() const override { return PersistID::Make(12); }

    QString NameForFile() const override { return QStringLiteral("Sales"); }

    /// Removes all sales of these statements, and announces it once.
    Task<> RemoveForStatements(QSet<QUuid> statementIDs);

    /// Stores all these new sales, and announces it once.
    Task<> Add(std::vector<std::shared_ptr<const SaleFields>> sales);

    // What an asset, a term and a board sold. All zero as long as nothing was added up, and for what never sold.

    const Velmora::AssetSaleAggregate& AssetSaleAggregate(const QString& masterID) const;
    const AssetsSaleAggregate& TermSaleAggregate(qint32 termID) const;
    const AssetsSaleAggregate& BoardSaleAggregate(const QUuid& boardID) const;

    /// The assets that TermSaleAggregate counts, as they are now, those with the highest royalties first, and no more
    /// than `most`. They are looked for on the pool.
    Task<std::vector<std::shared_ptr<Asset>>> SortedAssetsOfTerm(qint32 termID, size_t maxCount) const;
    /// The master IDs of the assets that it counts for any of these terms, looked for on the pool.
    Task<QStringList> GetMasterIDsOfAssetsWithTerms(QSet<qint32> termIDs) const;
    static std::vector<std::shared_ptr<Asset>> SortedByRoyalty(std::vector<std::shared_ptr<Asset>> assets);

    // Each of these adds up on the pool what there is when it starts, puts the result in the place of the last one and
    // has the lists show it. A failure leaves the last one in force.

    Task<> AggregateAssetSales();
    /// From what the assets sold.
    Task<> AggregateBoardSales();
    /// From what the assets sold: all of them, or those of the active batch if there is one.
    Task<> AggregateTermSales();

    /// Copies of all terms that tell what they sold in all batches, whichever is active.
    Task<std::vector<std::shared_ptr<Term>>> GetTermsWithTotalSales() const;

    /// Sets what the sales of each statement add up to.
    Task<> RecalcStatements();

    /// After a load, since each of the two files may have fallen back to an older copy: drops sales whose statement is
    /// gone and statements whose sales are gone.
    Task<> RemoveOrphans();

    /// The statements that lost sales that way, for the user to import again.
    const QStringList& IncompleteStatements() const { return incompleteStatements_; }

    void Clear() override;

private:
    QStringList incompleteStatements_;
    std::shared_ptr<const AssetSaleTotals> byAsset_;
    std::shared_ptr<const QHash<qint32, AssetsSaleAggregate>> byTerm_;
    /// The batch whose assets alone count there, if any.
    QUuid termBatchID_;
    std::shared_ptr<const QHash<QUuid, AssetsSaleAggregate>> byBoard_;
};

} // namespace Velmora
