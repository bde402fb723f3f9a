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

/// All of the JSON text but its rows, which are too many for the general writer.
struct StatsData {
    qint32 assetCount = 0;
    /// Whether the catalogue has any sales, chosen or not.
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

/// A date as the page counts: January is 0. It is the user's own day, as in the lists.
struct Day {
    int year = 0;
    int month = 0;
    int day = 0;

    Day() = default;

    explicit Day(DateTime date) {
        if (date.GetKind() == DateTime::Kind::Utc)
            date = date.ToLocal();
        year = date.Year();
        month = date.Month() - 1;
        day = date.Day();
    }
};

/// Numbers the values of a 16-bit code in the order in which they are met.
template <typename Code>
class Encountered {
public:
    int Add(Code code) {
        int& place = places_[quint16(code)];
        if (place < 0) {
            place = int(codes_.size());
            codes_.push_back(code);
        }
        return place;
    }

    int operator[](Code code) const { return places_[quint16(code)]; }

    template <typename List>
    List Labels(auto labelOf) const {
        List labels;
        for (const Code code : codes_)
            labels.push_back(labelOf(code));
        return labels;
    }

private:
    std::vector<int> places_ = std::vector(1 << 16, -1);
    std::vector<Code> codes_;
};

QStringList LocationEntry(qint16 index) {
    const auto [country, state] = Refs::PlaceForUnifiedIndex(index);
    if (state)
        return {state->Name, country->IsoCode, state->IsoCode};
    if (!country)
        return {Env::rsc(Phrase::Unknown), {}};
    // The agency writes the United Kingdom its own way.
    return {country->Name, country->IsoCode == u"UK" ? QStringLiteral("GB") : country->IsoCode};
}

/// One build, on the pool. Select comes first; Index and FindDownloads then run side by side, and so do all that write.
struct Build {
    struct StatementFacts {
        DateTime period = {};
        Day month = Day(period);
        bool isRegular = true;
    };

    struct Line {
        const SaleFields* sale;
        const StatementFacts* statement;
        int asset = 0;
    };

    struct SoldAsset {
        const AssetFields* fields;
        std::optional<DateTime> uploadedAt;
        Day upload = {};
    };

    SaleStats::Scope scope;
    RecordTable<SaleFields> allSales;
    RecordTable<AssetFields> allAssets;
    QHash<QUuid, StatementFacts> statements = {};
    StatsData data = {};

    const StatementFacts noStatement = {};
    std::vector<Line> lines = {};
    std::vector<bool> isDownload = {};
    std::vector<SoldAsset> assets = {};
    Encountered<SaleProductType> transactions = {};
    Encountered<SaleCollection> collections = {};
    Encountered<SaleSite> sites = {};
    Encountered<SaleRegion> regions = {};
    Encountered<int> rates = {};
    Encountered<qint16> locations = {};

    void Select() {
        // The sales of a statement mostly stand together.
        std::optional<QUuid> statementID;
        const StatementFacts* statement = nullptr;
        bool counts = false;
        const auto take = [&](const std::shared_ptr<const SaleFields>& sale) {
            if (sale->StatementID != statementID) {
                statementID = sale->StatementID;
                const auto found = statements.constFind(*statementID);
                statement = found == statements.cend() ? &noStatement : &*found;
                counts = (statement->isRegular ? scope.includeRegular : scope.includeConnect)
                         && (!scope.statements || scope.statements->contains(*statementID));
            }
            if (counts && (!scope.assetSet || scope.assetSet->contains(MasterIDOf(*sale))))
                lines.push_back({sale.get(), statement});
        };
        lines.reserve(scope.sales ? scope.sales->size() : size_t(allSales.Count()));
        if (!scope.assetSet && !scope.statements)
            ExpectFilling(lines.data(), lines.capacity() * sizeof(Line));
        if (scope.sales)
            std::ranges::for_each(*scope.sales, take);
        else
            allSales.ForEach(take);
    }

    /// A sale and its texts lie anywhere in memory. To wait for each in turn would take most of the time.
    void FetchAhead(size_t index, const QString SaleFields::* text) const {
        constexpr size_t Ahead = 16;
        if (index + 2 * Ahead >= lines.size())
            return;
        const auto* sale = reinterpret_cast<const char*>(lines[index + 2 * Ahead].sale);
        for (size_t offset = 0; offset < sizeof(SaleFields); offset += 64)
            __builtin_prefetch(sale + offset);
        __builtin_prefetch((lines[index + Ahead].sale->*text).constData());
    }

    /// Of an invoice's lines that are shown, the first is its download. So the charts may count more than the lists,
    /// which know all lines and leave those of Connect out.
    void FindDownloads() {
        isDownload.resize(lines.size());
        QHash<QStringView, size_t> first;
        first.reserve(qsizetype(lines.size()));
        for (size_t i = 0; i < lines.size(); ++i) {
            FetchAhead(i, &SaleFields::InvoiceNumber);
            const auto known = first.size();
            size_t& earliest = first[lines[i].sale->InvoiceNumber];
            if (first.size() > known || ComesBeforeOnInvoice(*lines[i].sale, *lines[earliest].sale))
                earliest = i;
        }
        for (const size_t line : std::as_const(first))
            isDownload[line] = true;
    }

    void Index() {
        QHash<QStringView, int> assetPlaces;
        DateTime earliest(9999, 12, 31);
        DateTime latest;
        for (size_t i = 0; i < lines.size(); ++i) {
            FetchAhead(i, &SaleFields::AssetMasterID);
            Line& line = lines[i];
            const SaleFields& sale = *line.sale;
            const QString& masterID = MasterIDOf(sale);
            auto place = assetPlaces.constFind(masterID);
            if (place == assetPlaces.cend()) {
                // Copies lie close together, where a million comparisons find them at hand.
                data.assetIDs << QStringView(masterID).toString();
                place = assetPlaces.insert(data.assetIDs.back(), int(data.assetIDs.size()) - 1);
            }
            line.asset = *place;
            transactions.Add(SaleBuckets::Of(sale.ProductType));
            regions.Add(SaleBuckets::Of(sale.Region));
            rates.Add(SaleBuckets::PercentOf(sale.RoyaltyRate));
            collections.Add(SaleBuckets::Of(sale.Collection));
            locations.Add(sale.Territory);
            sites.Add(SaleBuckets::Of(sale.Site));
            earliest = std::min({earliest, sale.SalesDate, line.statement->period});
            latest = std::max({latest, sale.SalesDate, line.statement->period});
        }
        FindAssets(assetPlaces);
        NoteDates(earliest, latest);
    }

    void FindAssets(const QHash<QStringView, int>& places) {
        assets.resize(size_t(places.size()));
        allAssets.ForEach([&](const auto& asset) {
            if (const int place = places.value(asset->MasterID, -1); place >= 0 && !asset->MasterID.isEmpty())
                assets[size_t(place)] = {asset.get(), asset->UploadedAt()};
        });
    }

    void NoteDates(DateTime earliest, DateTime latest) {
        std::optional<DateTime> earliestUpload;
        for (const SoldAsset& asset : assets)
            if (asset.uploadedAt) {
                earliestUpload = std::min(*asset.uploadedAt, earliestUpload.value_or(*asset.uploadedAt));
                latest = std::max(latest, *asset.uploadedAt);
            }
        const DateTime firstUpload = earliestUpload.value_or(DateTime(2000, 1, 1));
        // Where nobody knows the date, the year 0 says so.
        for (SoldAsset& asset : assets)
            if (asset.uploadedAt)
                asset.upload = Day(*asset.uploadedAt);
        const DateTime end = std::min(latest, DateTime(9999, 12, 30)).AddDays(1);
        for (const Day day : {Day(earliest), Day(firstUpload), Day(end)})
            data.dates.insert(data.dates.end(), {day.year, day.month, day.day});
    }

    /// Behind "no" and "yes".
    static constexpr qint64 UnknownRelease = 2;

    std::array<qint64, SaleStats::FieldCount> Row(size_t index) const {
        const auto& [sale, statement, assetIndex] = lines[index];
        const SoldAsset& asset = assets[size_t(assetIndex)];
        const Day sold(sale->SalesDate);
        return {statement->month.year,
                statement->month.month,
                sold.year,
                sold.month,
                sold.day,
                assetIndex,
                transactions[SaleBuckets::Of(sale->ProductType)],
                regions[SaleBuckets::Of(sale->Region)],
                sale->GrossRoyalty.Units(),
                rates[SaleBuckets::PercentOf(sale->RoyaltyRate)],
                collections[SaleBuckets::Of(sale->Collection)],
                locations[sale->Territory],
                SaleBuckets::IndexOf(asset.fields ? asset.fields->Type : sale->AssetType),
                sites[SaleBuckets::Of(sale->Site)],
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
            for (const qint64 value : Row(index)) {
                end = std::to_chars(end, std::end(row), value).ptr;
                *end++ = ',';
            }
            end[-1] = ']';
            text.append(row, end - row);
        }
        return text;
    }

    /// Up to where the rows begin.
    QByteArray WriteHead() {
        for (const SoldAsset& asset : assets) {
            data.assetHashes << (asset.fields ? GuidTools::ToBase64(asset.fields->ID) : QString());
            data.assetTitles << (asset.fields ? asset.fields->Title : QString());
        }
        data.locations = locations.Labels<std::vector<QStringList>>(LocationEntry);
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
        // The page's rows.js looks for `sales` as it is spelled here, and takes no white space in its rows.
        // Statements come from outside, and nothing in them may ever read as markup.
        return API::Serialize(data).replace('<', "\\u003c").chopped(1) + R"(,"sales":[)";
    }
};

/// As QByteArrayList::join, but into huge pages: a million sales would mostly wait for page faults.
QByteArray Joined(const QByteArrayList& pieces) {
    qsizetype size = 0;
    for (const QByteArray& piece : pieces)
        size += piece.size();
    QByteArray whole;
    whole.reserve(size);
    ExpectFilling(whole.constData(), size_t(size));
    for (const QByteArray& piece : pieces)
        whole += piece;
    return whole;
}

} // namespace

Task<QByteArray> SaleStats::Create(ViewSectionID section, Scope scope) {
    auto build = std::make_shared<Build>(std::move(scope), Dbs::Sales().Values(), Dbs::Assets().Values());
    for (const auto& statement : Dbs::Statements())
        build->statements[statement->ID()] = {.period = statement->Data().Period,
                                              .isRegular = statement->Type() == StatementType::Regular};
    const auto& assetSet = build->scope.assetSet;
    build->data.assetCount = assetSet ? qint32(assetSet->size()) : build->scope.allAssets ? -1 : 0;
    build->data.hasSales = build->allSales.Count() > 0;
    build->data.hasSynced = Dbs::Admin().Data().LastSyncOn.has_value();
    build->data.options = StatsOptionJson::From(Dbs::Options().View(section).StatsOptions.Active());

    co_await OnPool([build] { build->Select(); });
    auto downloads = OnPool([build] { build->FindDownloads(); });
    co_await OnPool([build] { build->Index(); });
    co_await downloads;

    constexpr size_t RowsAtOnce = 50'000;
    std::vector<Task<QByteArray>> writing;
    writing.push_back(OnPool([build] { return build->WriteHead(); }));
    for (size_t from = 0, count = build->lines.size(); from < count; from += RowsAtOnce)
        writing.push_back(OnPool([=] { return build->WriteRows(from, std::min(from + RowsAtOnce, count)); }));
    QByteArrayList pieces;
    for (auto& piece : writing)
        pieces << co_await piece;
    pieces << "]}";
    writing.clear();
    const QByteArray json = co_await OnPool([pieces] { return Joined(pieces); });
    // Letting go of so much takes its time too.
    Forget(OnPool([pieces = std::move(pieces), build = std::move(build)]() mutable {
        build.reset();
        pieces.clear();
    }));
    co_return json;
}

} // namespace Velmora
