#include "agency/SaleTotals.h"

#include <QThread>

namespace Velmora {

namespace {

/// Returns how many tasks add up the sales in parallel. In the functions below, `part` is the index of such a task.
int PartCount() {
    static const int count = std::clamp(QThread::idealThreadCount(), 1, 16);
    return count;
}

/// Starts all parallel tasks and waits for them. Each task calls `work` with its index. `work` must own everything that
/// it uses: if one task throws an exception, this function ends while the others still run.
Task<> RunInParallel(std::function<void(int)> work) {
    std::vector<Task<>> running;
    for (int part = 0; part < PartCount(); ++part)
        running.push_back(OnPool([work, part] { work(part); }));
    for (auto& task : running)
        co_await task;
}

/// Calls `action` with each record that belongs to the parallel task `part`. Each task gets a section of the table, and
/// all sections have about the same size.
template <typename F, typename Action>
void ForEachInPart(const RecordTable<F>& table, int part, Action action) {
    const auto& chunks = table.Chunks();
    for (size_t i = chunks.size() * part / PartCount(); i < chunks.size() * (part + 1) / PartCount(); ++i)
        for (const auto& record : *chunks[i])
            if (record)
                action(*record);
}

/// Returns the index of the parallel task that handles texts with this hash, such as invoice numbers. Uses the upper
/// half of the hash, because QHash uses the lower bits. Otherwise, all texts of a task would collide in its QHash.
size_t GetPart(size_t hash) {
    return size_t((quint64(hash) >> 32) * quint64(PartCount()) >> 32);
}

} // namespace

// Assets

const QString& GetMasterID(const SaleFields& sale) {
    return sale.IsDACS() ? Sale::DACSMasterID : sale.AssetMasterID;
}

bool ComesBeforeOnInvoice(const SaleFields& a, const SaleFields& b) {
    return a.SalesDate != b.SalesDate ? a.SalesDate < b.SalesDate : GetMasterID(a) < GetMasterID(b);
}

/// Adds up the sales of each asset in three steps. In each step, several tasks run in parallel:
///
/// 1. GroupByInvoice: each task reads one section of the sales. It passes each sale to the task that handles the sale's
///    invoice number in the next step.
/// 2. FindDownloads: each task decides which of its sales count as downloads. It passes each sale to the task that
///    handles the sold asset in the next step.
/// 3. AddUp: each task adds up the sales of its assets.
///
/// So two threads never access the same invoice or asset, and they need no locks.
struct AssetSaleAggregation {
    /// A text with its hash. Comparing two of them is fast, because the texts themselves are compared only if their
    /// hashes are equal.
    struct HashedText {
        size_t hash = 0;
        const QString* text = nullptr;

        explicit HashedText(const QString& value) : hash(qHash(value, 0)), text(&value) {}

        bool operator==(const HashedText& other) const {
            return hash == other.hash && (text->constData() == other.text->constData() || *text == *other.text);
        }

        friend size_t qHash(const HashedText& value, size_t) { return value.hash; }
    };

    struct Line {
        const SaleFields* sale;
        HashedText masterID;
        bool isConnect;
        bool isDownload = false;
    };

    struct InvoiceLine {
        HashedText invoice;
        Line line;
    };

    template <typename T>
    using LinesBetweenParts = std::vector<std::vector<std::vector<T>>>;

    RecordTable<SaleFields> sales;
    QSet<QUuid> connectStatementIDs;
    /// The sales that one parallel task passes to another for the next step: `byInvoice[from][to]` and
    /// `byAsset[from][to]`.
    LinesBetweenParts<InvoiceLine> byInvoice = MakeLinesBetweenParts<InvoiceLine>();
    LinesBetweenParts<Line> byAsset = MakeLinesBetweenParts<Line>();
    std::shared_ptr<AssetSaleTotals> totals = std::make_shared<AssetSaleTotals>();

    template <typename T>
    static LinesBetweenParts<T> MakeLinesBetweenParts() {
        return LinesBetweenParts<T>(size_t(PartCount()), std::vector<std::vector<T>>(size_t(PartCount())));
    }

    void GroupByInvoice(int part) {
        auto& linesByPart = byInvoice[part];
        for (auto& lines : linesByPart)
            lines.reserve(size_t(sales.Count()) / (PartCount() * PartCount()) * 5 / 4);
        // Most sales belong to the same statement as the sale before. So search for the statement only when it changes.
        QUuid statement;
        bool isConnect = false;
        ForEachInPart(sales, part, [&](const SaleFields& sale) {
            if (sale.StatementID != statement) {
                statement = sale.StatementID;
                isConnect = connectStatementIDs.contains(statement);
            }
            const HashedText invoice(sale.InvoiceNumber);
            linesByPart[GetPart(invoice.hash)].push_back({invoice, {&sale, HashedText(GetMasterID(sale)), isConnect}});
        });
    }

    void FindDownloads(int part) {
        size_t count = 0;
        for (const auto& linesByPart : byInvoice)
            count += linesByPart[part].size();
        QHash<HashedText, Line*> earliestByInvoice;
        earliestByInvoice.reserve(qsizetype(count));
        for (auto& linesByPart : byInvoice)
            for (auto& [invoice, line] : linesByPart[part]) {
                if (line.isConnect)
                    continue;
                Line*& earliest = earliestByInvoice[invoice];
                if (earliest && !ComesBeforeOnInvoice(*line.sale, *earliest->sale))
                    continue;
                if (earliest)
                    earliest->isDownload = false;
                line.isDownload = true;
                earliest = &line;
            }
        for (auto& lines : byAsset[part])
            lines.reserve(count / PartCount() * 5 / 4);
        for (auto& linesByPart : byInvoice) {
            for (const auto& [invoice, line] : linesByPart[part])
                byAsset[part][GetPart(line.masterID.hash)].push_back(line);
            std::exchange(linesByPart[part], {});
        }
    }

    void AddUp(int part) {
        QHash<HashedText, AssetSaleAggregate> totalsByAsset;
        for (auto& linesByPart : byAsset) {
            for (const Line& line : linesByPart[part])
                totalsByAsset[line.masterID].Aggregate(*line.sale, line.isConnect, line.isDownload ? 1 : 0);
            std::exchange(linesByPart[part], {});
        }
        auto& partTotals = totals->parts_[part];
        partTotals.reserve(totalsByAsset.size());
        for (auto asset = totalsByAsset.cbegin(); asset != totalsByAsset.cend(); ++asset)
            partTotals.insert(*asset.key().text, *asset);
    }

    static Task<std::shared_ptr<const AssetSaleTotals>> RunAsync(std::shared_ptr<AssetSaleAggregation> run) {
        run->totals->parts_.resize(size_t(PartCount()));
        co_await RunInParallel([run](int part) { run->GroupByInvoice(part); });
        co_await RunInParallel([run](int part) { run->FindDownloads(part); });
        co_await RunInParallel([run](int part) { run->AddUp(part); });
        co_return run->totals;
    }
};

const AssetSaleAggregate* AssetSaleTotals::Find(const QString& masterID) const {
    if (masterID.isEmpty())
        return nullptr;
    const auto& part = parts_[GetPart(qHash(masterID, 0))];
    const auto found = part.constFind(masterID);
    return found == part.cend() ? nullptr : &*found;
}

Task<std::shared_ptr<const AssetSaleTotals>> AddUpAssetSales(RecordTable<SaleFields> sales,
                                                             QSet<QUuid> connectStatements) {
    co_return co_await AssetSaleAggregation::RunAsync(
        std::make_shared<AssetSaleAggregation>(std::move(sales), std::move(connectStatements)));
}

// Terms

Task<std::shared_ptr<const TermSaleTotals>> AddUpTermSales(RecordTable<AssetFields> assets, QUuid batchID,
                                                           std::shared_ptr<const AssetSaleTotals> sales) {
    const auto parts = std::make_shared<std::vector<TermSaleTotals>>(size_t(PartCount()));
    co_await RunInParallel([=](int part) {
        TermSaleTotals& terms = (*parts)[part];
        ForEachInPart(assets, part, [&](const AssetFields& asset) {
            if (!batchID.isNull() && asset.BatchID != batchID)
                return;
            const AssetsSaleAggregate assetTotal(asset, sales ? sales->Find(asset.MasterID) : nullptr);
            for (const qint32 term : asset.TermRefs.IDs)
                terms[term].Add(assetTotal);
        });
    });
    co_return co_await OnPool([parts] {
        auto all = std::make_shared<TermSaleTotals>(std::move(parts->front()));
        for (size_t i = 1; i < parts->size(); ++i)
            for (auto term = (*parts)[i].cbegin(); term != (*parts)[i].cend(); ++term)
                (*all)[term.key()].Add(*term);
        return std::shared_ptr<const TermSaleTotals>(all);
    });
}

// Boards

Task<std::shared_ptr<const BoardSaleTotals>> AddUpBoardSales(RecordTable<BoardFields> boards,
                                                             RecordTable<AssetFields> assets,
                                                             std::shared_ptr<const AssetSaleTotals> sales) {
    co_return co_await OnPool([=] {
        QHash<QString, const AssetFields*> assetsOnBoards;
        boards.ForEach([&](const auto& board) {
            for (const QString& id : board->AssetMasterIDs)
                if (!id.isEmpty())
                    assetsOnBoards.insert(id, nullptr);
        });
        assets.ForEach([&](const auto& asset) {
            if (const auto found = assetsOnBoards.find(asset->MasterID); found != assetsOnBoards.end())
                *found = asset.get();
        });
        auto all = std::make_shared<BoardSaleTotals>();
        boards.ForEach([&](const auto& board) {
            AssetsSaleAggregate& total = (*all)[board->ID];
            for (const QString& id : board->AssetMasterIDs)
                if (const AssetFields* asset = assetsOnBoards.value(id))
                    total.Add({*asset, sales ? sales->Find(id) : nullptr});
        });
        return std::shared_ptr<const BoardSaleTotals>(all);
    });
}

// Statements

Task<QHash<QUuid, StatementTotals>> AddUpStatements(RecordTable<SaleFields> sales) {
    co_return co_await OnPool([sales] {
        QHash<QUuid, StatementTotals> all;
        // Most sales belong to the same statement as the sale before. So search for its total only when it changes.
        QUuid statementID;
        StatementTotals* total = nullptr;
        sales.ForEach([&](const auto& sale) {
            if (!total || sale->StatementID != statementID)
                total = &all[statementID = sale->StatementID];
            ++total->SaleCount;
            total->GrossRoyalty += sale->GrossRoyalty;
            total->LicenseFee += sale->LicenseFee;
        });
        return all;
    });
}

} // namespace Velmora
