#include "agency/SaleTotals.h"

#include <QThread>

namespace Velmora {

namespace {

/// How many threads share the work.
int PartCount() {
    static const int count = std::clamp(QThread::idealThreadCount(), 1, 16);
    return count;
}

/// Runs the work for each part, all of them side by side. What the work uses must be held by the work itself.
Task<> RunInParallel(std::function<void(int)> work) {
    std::vector<Task<>> running;
    for (int part = 0; part < PartCount(); ++part)
        running.push_back(OnPool([work, part] { work(part); }));
    for (auto& task : running)
        co_await task;
}

/// Calls `action` with each record in the part's stretch of the table.
template <typename F, typename Action>
void ForEachInPart(const RecordTable<F>& table, int part, Action action) {
    const auto& chunks = table.Chunks();
    for (size_t i = chunks.size() * part / PartCount(); i < chunks.size() * (part + 1) / PartCount(); ++i)
        for (const auto& record : *chunks[i])
            if (record)
                action(*record);
}

/// The part that a text belongs to. QHash goes by the lower bits.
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

/// One run over all sales, in three steps. Each part first reads a stretch of them and hands every line on to the part
/// that its invoice number hashes to. That one finds the downloads, and hands the line on by its master ID. So no two
/// parts ever touch the same invoice or asset, and no line is looked at by a part that has no use for it.
struct AssetSaleAggregation {
    /// With the hashes at hand, the texts themselves are looked at only where they are likely to be the same.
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
    /// From part to part.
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
        // The sales of a statement mostly stand together.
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
                                                             QSet<QUuid> connectStatementIDs) {
    co_return co_await AssetSaleAggregation::RunAsync(
        std::make_shared<AssetSaleAggregation>(std::move(sales), std::move(connectStatementIDs)));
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
        // The sales of a statement stand together.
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
