/*
 * Builds the statistics pages for selected assets, and the two tables of their sales. SingleStats
 * and MultiStats add the assets to a SalesSummary, which then builds the page. SaleTables first
 * takes what it needs from the databases and then leaves the search to a pool: BuildSaleTables
 * splits the matching sales by the type of their statement, and SaleTable turns each group into a
 * section.
 */
#include "agency/SaleTotals.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "catalogue/Asset.h"
#include "previews/AssetPreview.h"
#include "previews/SalesSummary.h"
#include "runtime/Util.h"

namespace Velmora {

namespace {

/// The maximum number of sales in a table. A selection may have a million sales, too many for a page. The list of sales
/// shows them all.
constexpr int MaxSaleRows = 1000;

struct StatementDetails {
    StatementType type;
    QString period;
};

using StatementsByID = QHash<QUuid, StatementDetails>;

Html SaleTable(std::vector<const SaleFields*> sales, const StatementsByID& statements, Phrase kind) {
    if (sales.empty())
        return {};
    // The span looks into `sales` itself, so it can be made before the sorting and still gives the
    // sorted rows.
    const auto shownSales = std::span(sales).first(std::min(sales.size(), size_t(MaxSaleRows)));
    // Sorts no more than the rows to show: of 5000 sales, the newest 1000 move to the front in
    // order, and the other 4000 stay behind them in no particular order. Sales of the same date
    // are ordered by invoice number, highest first.
    std::ranges::partial_sort(sales, sales.begin() + std::ssize(shownSales), [](const auto* a, const auto* b) {
        return std::tie(a->SalesDate, a->InvoiceNumber) > std::tie(b->SalesDate, b->InvoiceNumber);
    });
    Html rows;
    for (const SaleFields* sale : shownSales)
        rows << Preview::Row({Preview::Cell(Util::GetSmartDateString(sale->SalesDate)),
                              Preview::Cell(statements[sale->StatementID].period),
                              Preview::Cell(Sale::CollectionAsStr(sale->Collection)),
                              Preview::NumberCell(Preview::ExactAmount(sale->GrossRoyalty.ToDecimal()))});
    return Preview::Section(Html::Format("{}{}{}{}", Phrase::Sales, Literals::LabelSeparator, kind,
                                         Preview::OnlyFirstXShown(std::ssize(sales), MaxSaleRows)),
                            Preview::Table({{Phrase::Sold, Phrase::DateOfSale},
                                            {Phrase::Month, Phrase::RoyaltyMonth},
                                            {Phrase::CollectionColumn, Phrase::Collection},
                                            {Phrase::GrossRoyalty, Phrase::GrossRoyaltyOfSale, true}},
                                           rows));
}

Html BuildSaleTables(const QStringList& masterIDs, const RecordTable<SaleFields>& sales,
                     const StatementsByID& statements) {
    QSet<QString> wantedIDs(masterIDs.begin(), masterIDs.end());
    // Some sales name no asset, and new assets have no master ID yet. Remove the empty ID, or these sales would count
    // for the new assets.
    wantedIDs.remove(QString());
    if (wantedIDs.isEmpty())
        return {};
    std::vector<const SaleFields*> regular, connect;
    sales.ForEach([&](const auto& sale) {
        if (!wantedIDs.contains(GetMasterID(*sale)))
            return;
        // A sale whose statement is unknown goes into neither table. SaleTable relies on this when
        // it looks up the period.
        if (const auto statement = statements.constFind(sale->StatementID); statement != statements.cend())
            (statement->type == StatementType::Connect ? connect : regular).push_back(sale.get());
    });
    return SaleTable(std::move(regular), statements, Phrase::Regular)
           << SaleTable(std::move(connect), statements, Phrase::Connect);
}

} // namespace

Task<Html> AssetPreview::SaleTables(QStringList masterIDs) {
    StatementsByID statements;
    for (const auto& statement : Dbs::Statements())
        statements.insert(statement->ID(), {statement->Type(), statement->PeriodStr()});
    // The pool function works on captured values, and BuildSaleTables doesn't use Dbs. The
    // databases are read here, before the function starts.
    return OnPool([masterIDs = std::move(masterIDs), sales = Dbs::Sales().Values(), statements] {
        return BuildSaleTables(masterIDs, sales, statements);
    });
}

Task<Html> AssetPreview::SingleStats(std::shared_ptr<Asset> asset) {
    SalesSummary summary;
    summary.Add(*asset);
    return SalesSummary::BuildPage(asset->Title(), summary, SalesSummary::Rates::PerDownload);
}

Task<Html> AssetPreview::MultiStats(SharedList<Asset> assets) {
    SalesSummary summary;
    // The lambda refers to `summary`, which lives in the coroutine's frame and so survives the
    // pauses between time slices. It must not be moved away before this loop has ended.
    co_await ForEachInTimeSlices(assets, [&](const auto& asset) { summary.Add(*asset); });
    co_return co_await SalesSummary::BuildPage({}, std::move(summary), SalesSummary::Rates::PerDownloadAndAsset);
}

} // namespace Velmora
