/*
 * Adds and removes sales in time slices, and keeps their totals per asset, term and board. The
 * totals are calculated on the thread pool from copies of the records, and each result replaces
 * the old one in a single step. AggregateAssetSales has to run before AggregateBoardSales and
 * AggregateTermSales, because these build on byAsset_; without it, they treat the assets as never
 * sold. The lookups return references into the current totals, so don't keep one across a
 * co_await.
 */
#include "agency/Sales.h"

#include "agency/Boards.h"
#include "agency/SaleTotals.h"
#include "agency/Statements.h"
#include "base/TimeSlice.h"
#include "catalogue/Assets.h"
#include "catalogue/Terms.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "submission/Batches.h"

namespace Velmora {

// The set is taken by value, because the coroutine still needs it after its first suspension, when
// a caller's object may be gone.
Task<> Sales::RemoveForStatements(QSet<QUuid> statementIDs) {
    const auto saleIDs = co_await OnPool([sales = Values(), statementIDs] {
        std::vector<QUuid> ids;
        sales.ForEach([&](const auto& sale) {
            if (statementIDs.contains(sale->StatementID))
                ids.push_back(sale->ID);
        });
        return ids;
    });
    // A statement may have a hundred thousand sales, so remove them in time slices.
    TimeSlice timeSlice;
    for (const QUuid& id : saleIDs) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        Take(id);
    }
    if (!saleIDs.empty())
        NotifyReset(true);
}

Task<> Sales::Add(std::vector<std::shared_ptr<const SaleFields>> sales) {
    co_await ReserveAsync(qsizetype(sales.size()));
    TimeSlice timeSlice;
    for (auto& sale : sales) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        Put(std::move(sale));
    }
    NotifyReset(true);
}

void Sales::Clear() {
    // The totals go before the records, so code that runs during the base call finds no totals
    // instead of outdated ones.
    byAsset_.reset();
    byTerm_.reset();
    byBoard_.reset();
    EditableCollection::Clear();
}

Task<> Sales::RemoveSalesWithoutStatementAndViceVersa() {
    incompleteStatements_.clear();
    auto& statements = Dbs::Statements();
    const auto totals = co_await AddUpStatements(Values());
    for (const auto& statement : statements.AsList()) {
        // A statement without sales has no entry, and value() gives a count of 0 for it. With an
        // ItemCount of 120, 120 sales are complete, 80 put the statement on the incomplete list,
        // and 0 also remove it. A statement with an ItemCount of 0 stays.
        const qint32 count = totals.value(statement->ID()).SaleCount;
        if (count >= statement->Data().ItemCount)
            continue;
        incompleteStatements_ << statement->ContractAndPeriod();
        if (count == 0)
            statements.Remove(statement);
    }
    QSet<QUuid> missingStatementIDs;
    // The statements removed above had no sales and therefore no key in `totals`, so they can't
    // show up as missing here.
    for (auto total = totals.cbegin(); total != totals.cend(); ++total)
        if (!statements.ContainsKey(total.key()))
            missingStatementIDs.insert(total.key());
    if (missingStatementIDs.isEmpty())
        co_return;
    // Report damage only if the account had statements before and has none now. In all other cases, an interrupted
    // import may have left these sales.
    const bool isDamage = statements.Count() == 0 && Dbs::Admin().Data().StatementCount > 0;
    VL::ReportAppEvent(isDamage ? AppEvent::RecordDamaged : AppEvent::RecordsRefused, nullptr,
                       QStringLiteral("Sales without their statement: %1 statements").arg(missingStatementIDs.size()));
    co_await RemoveForStatements(missingStatementIDs);
}

// The totals

const AssetSaleAggregate& Sales::AssetSaleAggregate(const QString& masterID) const {
    // Gives the method something to refer to when there are no totals or no sales. The type needs
    // its namespace, because the method of the same name hides it here.
    static const Velmora::AssetSaleAggregate noSales;
    const auto* found = byAsset_ ? byAsset_->Find(masterID) : nullptr;
    return found ? *found : noSales;
}

template <typename Totals>
static const AssetsSaleAggregate& Find(const Totals& totals, const auto& key) {
    static const AssetsSaleAggregate noSales;
    if (!totals)
        return noSales;
    const auto found = totals->constFind(key);
    return found == totals->cend() ? noSales : *found;
}

const AssetsSaleAggregate& Sales::TermSaleAggregate(qint32 termID) const {
    return Find(byTerm_, termID);
}

const AssetsSaleAggregate& Sales::BoardSaleAggregate(const QUuid& boardID) const {
    return Find(byBoard_, boardID);
}

Task<std::vector<std::shared_ptr<Asset>>> Sales::FindAssetsWithTermSortedByRoyalty(qint32 termID,
                                                                                   size_t maxCount) const {
    // Copies the members before the work moves to another thread, because the main thread may
    // replace them meanwhile. termBatchID_ is the batch of the last AggregateTermSales, so the
    // list matches the term totals.
    const auto best = co_await OnPool([=, batchID = termBatchID_, totals = byAsset_, assets = Dbs::Assets().Values()] {
        std::vector<std::pair<Money, QUuid>> ranked;
        assets.ForEach([&](const auto& asset) {
            if ((batchID.isNull() || asset->BatchID == batchID) && asset->TermRefs.Exists(termID)) {
                const auto* sold = totals ? totals->Find(asset->MasterID) : nullptr;
                ranked.emplace_back(sold ? sold->Royalty : Money(), asset->ID);
            }
        });
        std::ranges::stable_sort(ranked, std::greater(), [](const auto& entry) { return entry.first; });
        // Without the minimum, resize would pad a short list: 3 matches with a maxCount of 10
        // would get 7 empty entries.
        ranked.resize(std::min(ranked.size(), maxCount));
        return ranked;
    });
    std::vector<std::shared_ptr<Asset>> found;
    // Only IDs came back from the pool. An asset that was removed meanwhile drops out, so the
    // result may be shorter than `best`.
    for (const auto& [royalty, id] : best)
        if (const auto asset = Dbs::Assets()[id])
            found.push_back(asset);
    co_return found;
}

Task<QStringList> Sales::GetMasterIDsOfAssetsWithTerms(QSet<qint32> termIDs) const {
    return OnPool([termIDs, batchID = termBatchID_, assets = Dbs::Assets().Values()] {
        QStringList found;
        assets.ForEach([&](const auto& asset) {
            if ((batchID.isNull() || asset->BatchID == batchID)
                && std::ranges::any_of(asset->TermRefs.IDs, [&](qint32 id) { return termIDs.contains(id); }))
                found << asset->MasterID;
        });
        return found;
    });
}

std::vector<std::shared_ptr<Asset>> Sales::SortedByRoyalty(std::vector<std::shared_ptr<Asset>> assets) {
    // Look up each royalty only once, and not for each comparison while sorting.
    std::vector<std::pair<Money, std::shared_ptr<Asset>>> ranked;
    ranked.reserve(assets.size());
    for (const auto& asset : assets)
        ranked.emplace_back(asset->Sales().Royalty, asset);
    std::ranges::stable_sort(ranked, std::greater(), [](const auto& entry) { return entry.first; });
    std::ranges::transform(ranked, assets.begin(), [](auto& entry) { return std::move(entry.second); });
    return assets;
}

Task<> Sales::AggregateAssetSales() {
    QSet<QUuid> connectStatementIDs;
    for (const auto& statement : Dbs::Statements())
        if (statement->Type() == StatementType::Connect)
            connectStatementIDs.insert(statement->ID());
    auto totals = co_await AddUpAssetSales(Values(), connectStatementIDs);
    // Until here, readers got the old totals. The swap comes before the notifications, so that
    // listeners already read the new ones.
    totals.swap(byAsset_);
    Dbs::Assets().NotifyReset(false);
    Dbs::Batches().NotifyReset(false);
    // Free the old totals on the thread pool. This takes several milliseconds, and would block the main thread.
    co_await OnPool([old = std::move(totals)]() mutable { old.reset(); });
}

Task<> Sales::AggregateBoardSales() {
    byBoard_ = co_await AddUpBoardSales(Dbs::Boards().Values(), Dbs::Assets().Values(), byAsset_);
    Dbs::Boards().NotifyReset(false);
}

Task<> Sales::AggregateTermSales() {
    const auto batch = Dbs::Admin().ActiveBatch();
    const QUuid batchID = batch ? batch->ID() : QUuid();
    byTerm_ = co_await AddUpTermSales(Dbs::Assets().Values(), batchID, byAsset_);
    // Set together with byTerm_ and from the local copy, because the active batch may have changed
    // during the calculation.
    termBatchID_ = batchID;
    Dbs::Terms().NotifyReset(false);
}

Task<std::vector<std::shared_ptr<Term>>> Sales::AddUpSalesPerVocabularyTerm() const {
    const auto totals = co_await AddUpTermSales(Dbs::Assets().Values(), {}, byAsset_);
    std::vector<std::shared_ptr<Term>> terms;
    TimeSlice timeSlice;
    for (const auto& term : Dbs::Terms().AsList()) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        // SetSales changes a copy, so the catalogue's own terms keep their totals.
        terms.push_back(std::make_shared<Term>(*term));
        // The pointer leads into the hash, so `totals` goes along as its owner. A term without
        // assets gets the static empty total.
        terms.back()->SetSales({totals, &Find(totals, term->ID())});
    }
    co_return terms;
}

Task<> Sales::RecalcStatements() {
    // Copy the list of statements now, to leave out those that are imported during the calculation. They have their
    // sums already.
    const auto statements = Dbs::Statements().AsList();
    const auto totals = co_await AddUpStatements(Values());
    for (const auto& each : statements) {
        // Look it up again, because it may have been removed or replaced during the calculation.
        // The copy then starts from the current version.
        const auto statement = Dbs::Statements()[each->ID()];
        if (!statement)
            continue;
        const auto copy = std::make_shared<Statement>(*statement);
        copy->Change([&](StatementFields& f) {
            const StatementTotals total = totals.value(f.ID);
            f.Actual_GrossRoyalty = total.GrossRoyalty.ToDecimal();
            f.Actual_LicenseFee = total.LicenseFee.ToDecimal();
        });
        Dbs::Statements().AddOrUpdate(copy);
    }
}

} // namespace Velmora
