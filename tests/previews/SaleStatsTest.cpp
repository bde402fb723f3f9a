#include "previews/SaleStats.h"

#include "agency/Sales.h"
#include "agency/Statements.h"
#include "base/Json.h"
#include "catalogue/CatalogueTest.h"
#include "catalogue/Refs.h"
#include "previews/StatsOptionJson.h"
#include "store/GuidTools.h"
#include "support/SampleCatalogue.h"

namespace Velmora {

namespace {

using nlohmann::json;
using Scope = SaleStats::Scope;

class SaleStatsTest : public CatalogueTest {
protected:
    static QUuid AddStatement(StatementType type) {
        const auto statement = std::make_shared<Statement>();
        statement->Change([&](StatementFields& f) {
            f.Type = type;
            f.Period = DateTime(2021, 7, 1);
        });
        return Dbs::Statements().AddOrUpdate(statement)->ID();
    }

    static std::shared_ptr<const SaleFields> AddSale(SaleFields fields) {
        const auto sale = std::make_shared<const SaleFields>(std::move(fields));
        WaitFor(Dbs::Sales().Add({sale}));
        return sale;
    }

    static QByteArray CreateText(Scope scope = {}) {
        return WaitFor(SaleStats::Create(ViewSectionID::Stats, std::move(scope)));
    }

    static json CreateStats(Scope scope = {}) { return json::parse(CreateText(std::move(scope)).toStdString()); }

    static json GetColumn(const json& stats, SaleStats::Field field) {
        json values = json::array();
        for (const json& row : stats["sales"])
            values.push_back(row[field]);
        return values;
    }

    /// Returns a row with these values. All others are 0.
    static json MakeRow(const std::vector<std::pair<SaleStats::Field, qint64>>& values) {
        std::vector<qint64> row(SaleStats::FieldCount);
        for (const auto& [field, value] : values)
            row[field] = value;
        return row;
    }

    const QUuid regular = AddStatement(StatementType::Regular);
};

TEST_F(SaleStatsTest, ARowContainsTheDataOfASaleAndOfItsAsset) {
    const auto asset = AddAsset(AddBatch(BatchType::Video), [](AssetFields& f) {
        f.MasterID = "7";
        f.KRTID = "k";
        f.Status = AssetStatus::Active;
        f.RawUploadedAt = DateTime(2019, 3, 4);
        f.Set(AssetFlag::HasRelease, true);
    });
    AddSale({.StatementID = regular,
             .SalesDate = DateTime(2021, 6, 30),
             .GrossRoyalty = Money(Decimal::FromLiteral("30000.12345")),
             .InvoiceNumber = "A",
             .AssetMasterID = "7",
             .Territory = Refs::GetUnifiedCountryStateIndex(Refs::UnitedStates(), Refs::USStates()[1]),
             .RoyaltyRate = 1250,
             .Collection = SaleCollection::Altamar,
             .Region = SaleRegion::US,
             .ProductType = SaleProductType::Video4K,
             .Site = SaleSite::Quarrin,
             .Exclusive = true});
    AddSale({.StatementID = regular,
             .SalesDate = DateTime(2021, 5, 1),
             .GrossRoyalty = Money(Decimal::FromLiteral("-1.5")),
             .InvoiceNumber = "A",
             .AssetMasterID = "</script>",
             .RoyaltyRate = 1350,
             .Collection = SaleCollection::Inkwell,
             .ProductType = SaleProductType::VideoWeb,
             .Site = SaleSite::Other,
             .AssetType = AssetType::Illustration});

    const json stats = CreateStats({.allAssets = true});
    using enum SaleStats::Field;
    EXPECT_EQ(stats["sales"][0], MakeRow({{RoyaltyYear, 2021},
                                          {RoyaltyMonth, 6},
                                          {SalesYear, 2021},
                                          {SalesMonth, 5},
                                          {SalesDay, 30},
                                          {Royalty, 3'000'012'345},
                                          {Type, 2},
                                          {Exclusive, 1},
                                          {UploadYear, 2019},
                                          {UploadMonth, 2},
                                          {UploadDay, 4},
                                          {HasRelease, 1}}));
    EXPECT_EQ(stats["sales"][1], MakeRow({{RoyaltyYear, 2021},
                                          {RoyaltyMonth, 6},
                                          {SalesYear, 2021},
                                          {SalesMonth, 4},
                                          {SalesDay, 1},
                                          {AssetIndex, 1},
                                          {Region, 1},
                                          {Royalty, -150'000},
                                          {Rate, 1},
                                          {Collection, 1},
                                          {Location, 1},
                                          {Type, 3},
                                          {Site, 1},
                                          {IsDownload, 1},
                                          {HasRelease, 2}}))
        << "the earliest line of the invoice doesn't count as its download";
    EXPECT_EQ(stats["assetCount"], -1);
    // The first day of the sales, that of the uploads, and the day after the latest date. January is month 0.
    EXPECT_EQ(stats["dates"], json({2021, 4, 1, 2019, 2, 4, 2021, 6, 2}));
    EXPECT_EQ(stats["assetIDs"], json({"7", "</script>"}));
    EXPECT_EQ(stats["assetHashes"], json({GuidTools::ToBase64(asset->ID()).toStdString(), ""}));
    EXPECT_EQ(stats["locations"][0].size(), 3u);
    EXPECT_EQ(stats["locations"][0][1], "US");
    EXPECT_EQ(stats["locations"][1], json::array({"Unknown", ""}));
    const auto getLabels = [&](SaleStats::Field field) { return stats["fields"][std::to_string(field)]; };
    EXPECT_EQ(getLabels(Rate), json({"12%", "14%"}));
    EXPECT_EQ(getLabels(Collection), json({"Altamar", "Other"}));
    EXPECT_EQ(getLabels(Site), json({"Quarrin", "Other"}));
    EXPECT_EQ(getLabels(Type)[2], "Video");
    EXPECT_FALSE(CreateText().contains('<'));
}

TEST_F(SaleStatsTest, TheScopeSelectsTheSales) {
    const QUuid connect = AddStatement(StatementType::Connect);
    const auto add = [](QUuid statement, const char* masterID, int units) {
        return AddSale({.StatementID = statement, .GrossRoyalty = Money::FromUnits(units), .AssetMasterID = masterID});
    };
    add(regular, "1", 1);
    const auto second = add(connect, "1", 2);
    // A sale without a statement counts as a regular one.
    add({}, "2", 3);

    const struct {
        Scope scope;
        json royalties;
    } cases[] = {
        {.scope = {}, .royalties = {1, 3}},
        {.scope = {.includeConnect = true}, .royalties = {1, 2, 3}},
        {.scope = {.includeRegular = false}, .royalties = json::array()},
        {.scope = {.sales = std::vector{second}, .includeConnect = true}, .royalties = json::array({2})},
        {.scope = {.statements = QSet{regular}, .includeConnect = true}, .royalties = json::array({1})},
        {.scope = {.assetSet = QSet<QString>{"2"}}, .royalties = json::array({3})},
        {.scope = {.assetSet = QSet<QString>()}, .royalties = json::array()},
    };

    for (const auto& [scope, royalties] : cases)
        EXPECT_EQ(GetColumn(CreateStats(scope), SaleStats::Royalty), royalties);
    EXPECT_EQ(CreateStats({.includeRegular = false})["dates"], json({9999, 11, 31, 2000, 0, 1, 1, 0, 2}))
        << "without sales, the dates are not the default ones";
}

TEST_F(SaleStatsTest, TheRowsHaveTheSameSumsAsTheLists) {
    SampleCatalogue({.assets = 400, .sales = 1500}).Fill();
    WaitFor(Dbs::Sales().AggregateAssetSales());
    const json stats = CreateStats({.includeConnect = true});
    ASSERT_EQ(qsizetype(stats["sales"].size()), Dbs::Sales().Count());
    std::map<size_t, qint64> royalties;
    for (const json& row : stats["sales"])
        royalties[row[SaleStats::AssetIndex]] += row[SaleStats::Royalty].get<qint64>();
    for (const auto& [asset, units] : royalties)
        EXPECT_EQ(Dbs::Sales().AssetSaleAggregate(QString::fromStdString(stats["assetIDs"][asset])).Royalty.Units(),
                  units);
}

TEST_F(SaleStatsTest, ChartOptionsSurviveJsonAndUnknownNumbersAreReplaced) {
    const auto sent = Json::Read<StatsOptionJson>(QByteArray::fromStdString(CreateStats()["options"].dump()));
    EXPECT_EQ(sent.ToOption(), Dbs::Options().View(ViewSectionID::Stats).StatsOptions.Active());

    const auto odd = Json::Read<StatsOptionJson>(R"({"charts": {"3": {"xMetricID": 99, "yMetricIDs": null}}})");
    EXPECT_EQ(odd.ToOption().charts.at(ChartID::SeveralLines), ChartOptions());
}

} // namespace

} // namespace Velmora
