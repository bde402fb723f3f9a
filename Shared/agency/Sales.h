#pragma once

#include "agency/EditableCollection.h"
#include "agency/SaleAggregate.h"

#include <QSet>

namespace Velmora {

class Asset;
class AssetSaleTotals;
class Term;

/// All sales of the account. This class also adds them up, for example for each asset.
class Sales final : public EditableCollection<Sale> {
public:
    PersistID FileFormat() const override { return PersistID::Make(12); }

    QString NameForFile() const override { return QStringLiteral("Sales"); }

    /// Removes all sales of these statements. Raises a single event for all of them.
    Task<> RemoveForStatements(QSet<QUuid> statementIDs);

    /// Stores new sales. Raises a single event for all of them.
    Task<> Add(std::vector<std::shared_ptr<const SaleFields>> sales);

    // These three functions return the total sales of one asset, of all assets with a term, and of all assets on a
    // board. All numbers are 0 until the totals are calculated for the first time.

    const Velmora::AssetSaleAggregate& AssetSaleAggregate(const QString& masterID) const;
    const AssetsSaleAggregate& TermSaleAggregate(qint32 termID) const;
    const AssetsSaleAggregate& BoardSaleAggregate(const QUuid& boardID) const;

    /// Returns the assets with this term, those with the highest royalties first, and at most `maxCount`. If the user
    /// has limited the lists to one batch, only its assets are included. The search runs on the thread pool.
    Task<std::vector<std::shared_ptr<Asset>>> FindAssetsWithTermSortedByRoyalty(qint32 termID, size_t maxCount) const;
    /// Returns the master IDs of all assets that have at least one of these terms. If the user has limited the lists to
    /// one batch, only its assets are included. The search runs on the thread pool.
    Task<QStringList> GetMasterIDsOfAssetsWithTerms(QSet<qint32> termIDs) const;
    static std::vector<std::shared_ptr<Asset>> SortedByRoyalty(std::vector<std::shared_ptr<Asset>> assets);

    // These three functions calculate new totals on the thread pool, replace the old ones and update the lists. If a
    // calculation fails, the old totals stay.

    Task<> AggregateAssetSales();
    /// Needs the totals of AggregateAssetSales, so call that first.
    Task<> AggregateBoardSales();
    /// Needs the totals of AggregateAssetSales, too. If the user has limited the lists to one batch, only assets of
    /// this batch count.
    Task<> AggregateTermSales();

    /// Returns copies of all terms with their total sales. All batches count, even if the user has limited the lists to
    /// one.
    Task<std::vector<std::shared_ptr<Term>>> AddUpSalesPerVocabularyTerm() const;

    /// Calculates the sums of each statement's sales again, and stores them in the statement.
    Task<> RecalcStatements();

    /// Removes sales without a statement, and statements that have lost all their sales. Call this after loading. Sales
    /// and statements are stored in separate files. If one of these files is damaged, the program loads an older copy
    /// of it, which doesn't match the other file.
    Task<> RemoveSalesWithoutStatementAndViceVersa();

    /// Returns the contracts and months of statements that lack sales, as found by
    /// RemoveSalesWithoutStatementAndViceVersa. The user is asked to import them again.
    const QStringList& IncompleteStatements() const { return incompleteStatements_; }

    void Clear() override;

private:
    QStringList incompleteStatements_;
    std::shared_ptr<const AssetSaleTotals> byAsset_;
    std::shared_ptr<const QHash<qint32, AssetsSaleAggregate>> byTerm_;
    /// If byTerm_ counts only the assets of one batch, the ID of this batch. Otherwise null.
    QUuid termBatchID_;
    std::shared_ptr<const QHash<QUuid, AssetsSaleAggregate>> byBoard_;
};

} // namespace Velmora
