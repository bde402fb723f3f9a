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
Task<> InParts(std::function<void(int)> work) {
    std::vector<Task<>> running;
    for (int part = 0; part < PartCount(); ++part)
        running.push_back(OnPool([work, part] { work(part); }));
    for (auto& task : running)
        co_await task;
}

/// The items that a part prepares.
std::pair<size_t, size_t> StretchOf(int part, size_t count) {
    return {count * part / PartCount(), count * (part + 1) / PartCount()};
}

/// The part that a key belongs to. QHash goes by the lower bits.
quint8 PartOf(size_t hash) {
    return quint8((quint64(hash) >> 32) * quint64(PartCount()) >> 32);
}

} // namespace

// Assets

/// One run over all sales. Each part first prepares a stretch of them, then does the invoices and at last the assets
/// that hash to it, so that no two touch the same.
struct AssetSaleRun {
    enum Flag : quint8 { Connect = 1, Download = 2 };

    struct Line {
        const SaleFields* sale = nullptr;
        size_t invoiceHash = 0;
        quint8 assetPart = 0;
        quint8 flags = 0;
    };

    /// Numbers hardly ever repeat: with their hashes at hand, the texts themselves need not be looked at.
    struct Invoice {
        size_t hash;
        const QString* number;

        bool operator==(const Invoice& other) const { return hash == other.hash && *number == *other.number; }

        friend size_t qHash(const Invoice& invoice, size_t) { return invoice.hash; }
    };

    RecordTable<SaleFields> sales;
    QSet<QUuid> connect;
    std::vector<Line> lines = std::vector<Line>(size_t(sales.Slots()));
    std::shared_ptr<AssetSaleTotals> totals = std::make_shared<AssetSaleTotals>();

    static const QString& MasterIDOf(const SaleFields& sale) {
        return sale.IsDACS() ? Sale::DACSMasterID : sale.AssetMasterID;
    }

    static bool ComesBefore(const SaleFields& a, const SaleFields& b) {
        if (a.SalesDate != b.SalesDate)
            return a.SalesDate < b.SalesDate;
        return MasterIDOf(a) < MasterIDOf(b);
    }

    void Prepare(int part) {
        const auto [first, last] = StretchOf(part, lines.size());
        for (size_t i = first; i < last; ++i) {
            const SaleFields* sale = sales[qsizetype(i)].get();
            if (!sale)
                continue;
            Line& line = lines[i];
            line.sale = sale;
            line.invoiceHash = qHash(sale->InvoiceNumber, 0);
            line.assetPart = PartOf(qHash(MasterIDOf(*sale), 0));
            line.flags = connect.contains(sale->StatementID) ? Connect : 0;
        }
    }

    void MarkDownloads(int part) {
        QHash<Invoice, Line*> first;
        first.reserve(qsizetype(lines.size()) / PartCount());
        for (Line& line : lines)
            if (line.sale && !(line.flags & Connect) && PartOf(line.invoiceHash) == part) {
                Line*& earliest = first[{line.invoiceHash, &line.sale->InvoiceNumber}];
                if (!earliest || ComesBefore(*line.sale, *earliest->sale))
                    earliest = &line;
            }
        for (Line* line : std::as_const(first))
            line->flags |= Download;
    }

    void AddUp(int part) {
        auto& assets = totals->parts_[part];
        for (const Line& line : lines)
            if (line.sale && line.assetPart == part)
                assets[MasterIDOf(*line.sale)].Aggregate(*line.sale, line.flags & Connect,
                                                         line.flags & Download ? 1 : 0);
    }

    static Task<std::shared_ptr<const AssetSaleTotals>> Go(std::shared_ptr<AssetSaleRun> run) {
        run->totals->parts_.resize(size_t(PartCount()));
        co_await InParts([run](int part) { run->Prepare(part); });
        co_await InParts([run](int part) { run->MarkDownloads(part); });
        co_await InParts([run](int part) { run->AddUp(part); });
        co_return run->totals;
    }
};

const AssetSaleAggregate* AssetSaleTotals::Find(const QString& masterID) const {
    if (masterID.isEmpty())
        return nullptr;
    const auto& part = parts_[PartOf(qHash(masterID, 0))];
    const auto found = part.constFind(masterID);
    return found == part.cend() ? nullptr : &*found;
}

Task<std::shared_ptr<const AssetSaleTotals>> AddUpAssetSales(RecordTable<SaleFields> sales, QSet<QUuid> connect) {
    co_return co_await AssetSaleRun::Go(std::make_shared<AssetSaleRun>(std::move(sales), std::move(connect)));
}

// Terms

namespace {

/// Each part first prepares a stretch of the assets, and then does the terms whose IDs fall to it.
struct TermSaleRun {
    RecordTable<AssetFields> assets;
    QUuid batchID;
    std::shared_ptr<const AssetSaleTotals> sales;
    std::vector<std::optional<AssetSales>> found = std::vector<std::optional<AssetSales>>(size_t(assets.Slots()));
    std::vector<TermSaleTotals> parts = std::vector<TermSaleTotals>(size_t(PartCount()));

    void Prepare(int part) {
        const auto [first, last] = StretchOf(part, found.size());
        for (size_t i = first; i < last; ++i) {
            const AssetFields* asset = assets[qsizetype(i)].get();
            if (asset && (batchID.isNull() || asset->BatchID == batchID))
                found[i].emplace(*asset, sales ? sales->Find(asset->MasterID) : nullptr);
        }
    }

    void AddUp(int part) {
        for (const auto& asset : found)
            if (asset)
                for (const qint32 term : asset->Asset.TermRefs.IDs)
                    if (quint32(term) % quint32(PartCount()) == quint32(part))
                        parts[part][term].AddAsset(*asset);
    }
};

} // namespace

Task<std::shared_ptr<const TermSaleTotals>> AddUpTermSales(RecordTable<AssetFields> assets, QUuid batchID,
                                                           std::shared_ptr<const AssetSaleTotals> sales) {
    const auto run = std::make_shared<TermSaleRun>(std::move(assets), batchID, std::move(sales));
    co_await InParts([run](int part) { run->Prepare(part); });
    co_await InParts([run](int part) { run->AddUp(part); });
    co_return co_await OnPool([run] {
        auto all = std::make_shared<TermSaleTotals>();
        for (auto& part : run->parts)
            for (auto term = part.begin(); term != part.end(); ++term)
                all->insert(term.key(), std::move(*term));
        return std::shared_ptr<const TermSaleTotals>(all);
    });
}

// Boards

Task<std::shared_ptr<const BoardSaleTotals>> AddUpBoardSales(RecordTable<BoardFields> boards,
                                                             RecordTable<AssetFields> assets,
                                                             std::shared_ptr<const AssetSaleTotals> sales) {
    co_return co_await OnPool([=] {
        QHash<QString, const AssetFields*> onBoards;
        boards.ForEach([&](const auto& board) {
            for (const QString& id : board->AssetMasterIDs)
                if (!id.isEmpty())
                    onBoards.insert(id, nullptr);
        });
        assets.ForEach([&](const auto& asset) {
            if (const auto found = onBoards.find(asset->MasterID); found != onBoards.end())
                *found = asset.get();
        });
        auto all = std::make_shared<BoardSaleTotals>();
        boards.ForEach([&](const auto& board) {
            AssetsSaleAggregate& total = (*all)[board->ID];
            for (const QString& id : board->AssetMasterIDs)
                if (const AssetFields* asset = onBoards.value(id))
                    total.AddAsset({*asset, sales ? sales->Find(id) : nullptr});
                else
                    total.ForeignMasterIDs << id;
        });
        return std::shared_ptr<const BoardSaleTotals>(all);
    });
}

// Statements

Task<QHash<QUuid, StatementTotals>> AddUpStatements(RecordTable<SaleFields> sales) {
    co_return co_await OnPool([sales] {
        QHash<QUuid, StatementTotals> all;
        sales.ForEach([&](const auto& sale) {
            StatementTotals& total = all[sale->StatementID];
            total.GrossRoyalty += sale->GrossRoyalty;
            total.LicenseFee += sale->LicenseFee;
        });
        return all;
    });
}

} // namespace Velmora
