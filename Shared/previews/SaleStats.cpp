#include "previews/SaleStats.h"

#include "agency/SaleTotals.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "backend/API.h"
#include "base/HugePages.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "previews/SaleBuckets.h"
#include "previews/StatsOptionJson.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "store/GuidTools.h"

#include <charconv>

namespace Velmora {

namespace {

/// The data that the charts need besides the sales themselves. There may be a million sales, too many for the general
/// JSON writer, so WriteRows writes them.
struct StatsData {
    qint32 assetCount = 0;
    /// True if the catalogue has any sales, even if none of them is selected.
    bool hasSales = false;
    bool hasSynced = false;
    StatsOptionJson options = {};
    std::vector<int> dates = {};
    QStringList assetIDs = {};
    QStringList assetHashes = {};
    QStringList assetTitles = {};
    std::vector<QStringList> locations = {};
    std::map<QString, QStringList> fields = {};

    template <class V>
    void Fields(V& v) {
        v("assetCount", assetCount)("hasSales", hasSales)("hasSynced", hasSynced)("options", options)("dates", dates);
        v("assetIDs", assetIDs)("assetHashes", assetHashes)("assetTitles", assetTitles);
        v("locations", locations)("fields", fields);
    }
};

/// A date as the JavaScript of the charts expects it, with January as month 0. It's a day in the user's time zone, as
/// in the lists.
struct ChartDate {
    int year = 0;
    int month = 0;
    int day = 0;

    ChartDate() = default;

    explicit ChartDate(DateTime date) {
        if (date.GetKind() == DateTime::Kind::Utc)
            date = date.ToLocal();
        year = date.Year();
        month = date.Month() - 1;
        day = date.Day();
    }
};

/// Assigns the numbers 0, 1, 2… to the different values of a 16-bit code, in the order in which they are added.
template <typename Code>
class CodeIndex {
public:
    int Add(Code code) {
        int& index = indexes_[quint16(code)];
        if (index < 0) {
            index = int(codes_.size());
            codes_.push_back(code);
        }
        return index;
    }

    int operator[](Code code) const { return indexes_[quint16(code)]; }

    template <typename List>
    List Labels(auto getLabel) const {
        List labels;
        for (const Code code : codes_)
            labels.push_back(getLabel(code));
        return labels;
    }

private:
    std::vector<int> indexes_ = std::vector(1 << 16, -1);
    std::vector<Code> codes_;
};

QStringList GetLocationEntry(qint16 index) {
    const auto [country, state] = Refs::GetCountryAndState(index);
    if (state)
        return {state->Name, country->IsoCode, state->IsoCode};
    if (!country)
        return {Env::rsc(Phrase::Unknown), {}};
    // The agency's code for the United Kingdom is UK, but its ISO code is GB.
    return {country->Name, country->IsoCode == u"UK" ? QStringLiteral("GB") : country->IsoCode};
}

/// The work of one call of SaleStats::Create. It runs on the thread pool: first SelectSales, then IndexCodes and
/// MarkDownloads in parallel, and finally WriteHeader and WriteRows in parallel.
struct SaleStatsBuilder {
    struct StatementDetails {
        DateTime period = {};
        ChartDate month = ChartDate(period);
        bool isRegular = true;
    };

    struct SelectedSale {
        const SaleFields* sale;
        const StatementDetails* statement;
        int asset = 0;
    };

    struct SoldAsset {
        const AssetFields* fields;
        std::optional<DateTime> uploadedAt;
        ChartDate upload = {};
    };

    SaleStats::Scope scope;
    RecordTable<SaleFields> allSales;
    RecordTable<AssetFields> allAssets;
    QHash<QUuid, StatementDetails> statements = {};
    StatsData data = {};

    const StatementDetails noStatement = {};
    std::vector<SelectedSale> selectedSales = {};
    std::vector<bool> isDownload = {};
    std::vector<SoldAsset> assets = {};
    CodeIndex<SaleProductType> transactions = {};
    CodeIndex<SaleCollection> collections = {};
    CodeIndex<SaleSite> sites = {};
    CodeIndex<SaleRegion> regions = {};
    CodeIndex<int> rates = {};
    CodeIndex<qint16> locations = {};

    void SelectSales() {
        // Sales of one statement usually follow each other. So search for the statement only if it isn't the previous
        // sale's.
        std::optional<QUuid> statementID;
        const StatementDetails* statement = nullptr;
        bool isWanted = false;
        const auto addIfWanted = [&](const std::shared_ptr<const SaleFields>& sale) {
            if (sale->StatementID != statementID) {
                statementID = sale->StatementID;
                const auto found = statements.constFind(*statementID);
                statement = found == statements.cend() ? &noStatement : &*found;
                isWanted = (statement->isRegular ? scope.includeRegular : scope.includeConnect)
                           && (!scope.statements || scope.statements->contains(*statementID));
            }
            if (isWanted && (!scope.assetSet || scope.assetSet->contains(GetMasterID(*sale))))
                selectedSales.push_back({sale.get(), statement});
        };
        selectedSales.reserve(scope.sales ? scope.sales->size() : size_t(allSales.Count()));
        if (!scope.assetSet && !scope.statements)
            AdviseHugePages(selectedSales.data(), selectedSales.capacity() * sizeof(SelectedSale));
        if (scope.sales)
            std::ranges::for_each(*scope.sales, addIfWanted);
        else
            allSales.ForEach(addIfWanted);
    }

    /// Loads the data of later sales into the processor's cache. Sales and their texts are scattered in memory, and
    /// without this function, waiting for them would take most of the time.
    void PrefetchSale(size_t index, const QString SaleFields::* text) const {
        constexpr size_t Ahead = 16;
        if (index + 2 * Ahead >= selectedSales.size())
            return;
        const auto* sale = reinterpret_cast<const char*>(selectedSales[index + 2 * Ahead].sale);
        for (size_t offset = 0; offset < sizeof(SaleFields); offset += 64)
            __builtin_prefetch(sale + offset);
        __builtin_prefetch((selectedSales[index + Ahead].sale->*text).constData());
    }

    /// Marks the sales that count as downloads: of all selected sales with the same invoice number, only the earliest.
    /// Lists may count other sales as downloads, because they also consider the sales that aren't selected.
    void MarkDownloads() {
        isDownload.resize(selectedSales.size());
        QHash<QStringView, size_t> firstLines;
        firstLines.reserve(qsizetype(selectedSales.size()));
        for (size_t i = 0; i < selectedSales.size(); ++i) {
            PrefetchSale(i, &SaleFields::InvoiceNumber);
            const auto countBefore = firstLines.size();
            size_t& firstLine = firstLines[selectedSales[i].sale->InvoiceNumber];
            if (firstLines.size() > countBefore
                || ComesBeforeOnInvoice(*selectedSales[i].sale, *selectedSales[firstLine].sale))
                firstLine = i;
        }
        for (const size_t line : std::as_const(firstLines))
            isDownload[line] = true;
    }

    void IndexCodes() {
        QHash<QStringView, int> assetIndexes;
        DateTime earliest(9999, 12, 31);
        DateTime latest;
        for (size_t i = 0; i < selectedSales.size(); ++i) {
            PrefetchSale(i, &SaleFields::AssetMasterID);
            SelectedSale& line = selectedSales[i];
            const SaleFields& sale = *line.sale;
            const QString& masterID = GetMasterID(sale);
            auto index = assetIndexes.constFind(masterID);
            if (index == assetIndexes.cend()) {
                // Store a copy of the ID. The copies are close together in memory, which speeds up a million
                // comparisons.
                data.assetIDs << QStringView(masterID).toString();
                index = assetIndexes.insert(data.assetIDs.back(), int(data.assetIDs.size()) - 1);
            }
            line.asset = *index;
            transactions.Add(SaleBuckets::MapCodeToChartGroup(sale.ProductType));
            regions.Add(SaleBuckets::MapCodeToChartGroup(sale.Region));
            rates.Add(SaleBuckets::ToWholePercent(sale.RoyaltyRate));
            collections.Add(SaleBuckets::MapCodeToChartGroup(sale.Collection));
            locations.Add(sale.Territory);
            sites.Add(SaleBuckets::MapCodeToChartGroup(sale.Site));
            earliest = std::min({earliest, sale.SalesDate, line.statement->period});
            latest = std::max({latest, sale.SalesDate, line.statement->period});
        }
        FindSoldAssets(assetIndexes);
        SetDates(earliest, latest);
    }

    void FindSoldAssets(const QHash<QStringView, int>& assetIndexes) {
        assets.resize(size_t(assetIndexes.size()));
        allAssets.ForEach([&](const auto& asset) {
            if (const int index = assetIndexes.value(asset->MasterID, -1); index >= 0 && !asset->MasterID.isEmpty())
                assets[size_t(index)] = {asset.get(), asset->UploadedAt()};
        });
    }

    void SetDates(DateTime earliest, DateTime latest) {
        std::optional<DateTime> earliestUpload;
        for (const SoldAsset& asset : assets)
            if (asset.uploadedAt) {
                earliestUpload = std::min(*asset.uploadedAt, earliestUpload.value_or(*asset.uploadedAt));
                latest = std::max(latest, *asset.uploadedAt);
            }
        const DateTime firstUpload = earliestUpload.value_or(DateTime(2000, 1, 1));
        // Assets without an upload date keep the year 0. The page shows them as "Unknown".
        for (SoldAsset& asset : assets)
            if (asset.uploadedAt)
                asset.upload = ChartDate(*asset.uploadedAt);
        const DateTime end = std::min(latest, DateTime(9999, 12, 30)).AddDays(1);
        for (const ChartDate day : {ChartDate(earliest), ChartDate(firstUpload), ChartDate(end)})
            data.dates.insert(data.dates.end(), {day.year, day.month, day.day});
    }

    /// The number in the column HasRelease if the catalogue doesn't have the sold asset. For other assets, it's 0 for
    /// "no" or 1 for "yes".
    static constexpr qint64 UnknownRelease = 2;

    std::array<qint64, SaleStats::FieldCount> GetRow(size_t index) const {
        const auto& [sale, statement, assetIndex] = selectedSales[index];
        const SoldAsset& asset = assets[size_t(assetIndex)];
        const ChartDate sold(sale->SalesDate);
        return {statement->month.year,
                statement->month.month,
                sold.year,
                sold.month,
                sold.day,
                assetIndex,
                transactions[SaleBuckets::MapCodeToChartGroup(sale->ProductType)],
                regions[SaleBuckets::MapCodeToChartGroup(sale->Region)],
                sale->GrossRoyalty.Units(),
                rates[SaleBuckets::ToWholePercent(sale->RoyaltyRate)],
                collections[SaleBuckets::MapCodeToChartGroup(sale->Collection)],
                locations[sale->Territory],
                SaleBuckets::GetTypeIndex(asset.fields ? asset.fields->Type : sale->AssetType),
                sites[SaleBuckets::MapCodeToChartGroup(sale->Site)],
                sale->Exclusive,
                isDownload[index],
                asset.upload.year,
                asset.upload.month,
                asset.upload.day,
                !asset.fields ? UnknownRelease : asset.fields->Has(AssetFlag::HasRelease)};
    }

    QByteArray WriteRows(size_t from, size_t to) const {
        QByteArray text;
        text.reserve(qsizetype(to - from) * 72);
        for (size_t index = from; index < to; ++index) {
            char row[SaleStats::FieldCount * 21 + 2];
            char* end = row;
            if (index > 0)
                *end++ = ',';
            *end++ = '[';
            for (const qint64 value : GetRow(index)) {
                end = std::to_chars(end, std::end(row), value).ptr;
                *end++ = ',';
            }
            end[-1] = ']';
            text.append(row, end - row);
        }
        return text;
    }

    /// Returns the JSON text up to the beginning of the rows.
    QByteArray WriteHeader() {
        for (const SoldAsset& asset : assets) {
            data.assetHashes << (asset.fields ? GuidTools::ToBase64(asset.fields->ID) : QString());
            data.assetTitles << (asset.fields ? asset.fields->Title : QString());
        }
        data.locations = locations.Labels<std::vector<QStringList>>(GetLocationEntry);
        const auto set = [&](SaleStats::Field field, QStringList labels) {
            data.fields[QString::number(field)] = std::move(labels);
        };
        const auto label = [](auto bucket) { return SaleBuckets::Label(bucket); };
        set(SaleStats::TransactionType, transactions.Labels<QStringList>(label));
        set(SaleStats::Collection, collections.Labels<QStringList>(label));
        set(SaleStats::Type, SaleBuckets::TypeLabels());
        set(SaleStats::Site, sites.Labels<QStringList>(label));
        set(SaleStats::Region, regions.Labels<QStringList>(label));
        set(SaleStats::Rate,
            rates.Labels<QStringList>([](int percent) { return Util::AsPercentString(Decimal(percent) / 100); }));
        set(SaleStats::Exclusive, {Env::rsc(Phrase::NonExclusive), Env::rsc(Phrase::Exclusive)});
        set(SaleStats::HasRelease, {Env::rsc(Phrase::No), Env::rsc(Phrase::Yes), Env::rsc(Phrase::Unknown)});
        // rows.js searches for `,"sales":[` exactly as it's spelled here, and accepts no white space in the rows.
        // Escape each "<", because texts from statements must never be read as mark-up.
        return API::Serialize(data).replace('<', "\\u003c").chopped(1) + R"(,"sales":[)";
    }
};

/// Joins the pieces of the JSON text. Unlike QByteArrayList::join, this function asks the system for huge memory pages.
/// With the usual small ones, a million sales would take much longer.
QByteArray JoinPieces(const QByteArrayList& pieces) {
    qsizetype size = 0;
    for (const QByteArray& piece : pieces)
        size += piece.size();
    QByteArray joined;
    joined.reserve(size);
    AdviseHugePages(joined.constData(), size_t(size));
    for (const QByteArray& piece : pieces)
        joined += piece;
    return joined;
}

} // namespace

Task<QByteArray> SaleStats::Create(ViewSectionID section, Scope scope) {
    auto builder = std::make_shared<SaleStatsBuilder>(std::move(scope), Dbs::Sales().Values(), Dbs::Assets().Values());
    for (const auto& statement : Dbs::Statements())
        builder->statements[statement->ID()] = {.period = statement->Data().Period,
                                                .isRegular = statement->Type() == StatementType::Regular};
    const auto& assetSet = builder->scope.assetSet;
    builder->data.assetCount = assetSet ? qint32(assetSet->size()) : builder->scope.allAssets ? -1 : 0;
    builder->data.hasSales = builder->allSales.Count() > 0;
    builder->data.hasSynced = Dbs::Admin().Data().LastSyncOn.has_value();
    builder->data.options = StatsOptionJson::FromOption(Dbs::Options().View(section).StatsOptions.Active());

    co_await OnPool([builder] { builder->SelectSales(); });
    auto downloads = OnPool([builder] { builder->MarkDownloads(); });
    co_await OnPool([builder] { builder->IndexCodes(); });
    co_await downloads;

    constexpr size_t RowsAtOnce = 50'000;
    std::vector<Task<QByteArray>> pendingPieces;
    pendingPieces.push_back(OnPool([builder] { return builder->WriteHeader(); }));
    for (size_t from = 0, count = builder->selectedSales.size(); from < count; from += RowsAtOnce)
        pendingPieces.push_back(OnPool([=] { return builder->WriteRows(from, std::min(from + RowsAtOnce, count)); }));
    QByteArrayList pieces;
    for (auto& piece : pendingPieces)
        pieces << co_await piece;
    pieces << "]}";
    pendingPieces.clear();
    const QByteArray json = co_await OnPool([pieces] { return JoinPieces(pieces); });
    // Freeing so much memory takes time, so do it on the thread pool.
    Forget(OnPool([pieces = std::move(pieces), builder = std::move(builder)]() mutable {
        builder.reset();
        pieces.clear();
    }));
    co_return json;
}

} // namespace Velmora
