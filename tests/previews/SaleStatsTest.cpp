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

    /// Returns the list of texts to which the numbers in this column refer.
    static json GetLabels(const json& stats, SaleStats::Field field) { return stats["fields"][std::to_string(field)]; }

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
    AddAsset(AddBatch(BatchType::Video), [](AssetFields& f) {
        f.MasterID = "7";
        f.KRTID = "k";
        f.Status = AssetStatus::Active;
        f.RawUploadedAt = DateTime(2019, 3, 4);
        f.Set(AssetFlag::HasRelease, true);
    });
    AddSale({.StatementID = regular,
             .SalesDate = DateTime(2021, 6, 30),
             .GrossRoyalty = Money(Decimal::FromLiteral("30000.12345")),
             .AssetMasterID = "7",
             .Exclusive = true});

    using enum SaleStats::Field;
    // The statement is from July 2021. The scripts that read the rows count months from 0. Royalties are in 1/100,000
    // of a dollar.
    const json stats = CreateStats();
    EXPECT_EQ(stats["sales"][0], MakeRow({{RoyaltyYear, 2021},
                                          {RoyaltyMonth, 6},
                                          {SalesYear, 2021},
                                          {SalesMonth, 5},
                                          {SalesDay, 30},
                                          {Royalty, 3'000'012'345},
                                          {Type, 2},
                                          {Exclusive, 1},
                                          {IsDownload, 1},
                                          {UploadYear, 2019},
                                          {UploadMonth, 2},
                                          {UploadDay, 4},
                                          {HasRelease, 1}}));
    EXPECT_EQ(GetLabels(stats, Type)[2], "Video");
}

TEST_F(SaleStatsTest, TheRowOfASaleWhoseAssetTheCatalogueLacksHasNoUploadDate) {
    AddSale({.StatementID = regular,
             .SalesDate = DateTime(2021, 5, 1),
             .GrossRoyalty = Money(Decimal::FromLiteral("-1.5")),
             .AssetMasterID = "9",
             .AssetType = AssetType::Illustration});
    using enum SaleStats::Field;
    constexpr int Illustration = 3, UnknownRelease = 2;
    EXPECT_EQ(CreateStats()["sales"][0], MakeRow({{RoyaltyYear, 2021},
                                                  {RoyaltyMonth, 6},
                                                  {SalesYear, 2021},
                                                  {SalesMonth, 4},
                                                  {SalesDay, 1},
                                                  {Royalty, -150'000},
                                                  {Type, Illustration},
                                                  {IsDownload, 1},
                                                  {HasRelease, UnknownRelease}}));
}

TEST_F(SaleStatsTest, RowsReferToTheirTextsByNumber) {
    const auto asset = AddAsset(AddBatch(BatchType::Video), [](AssetFields& f) { f.MasterID = "7"; });
    AddSale({.StatementID = regular,
             .AssetMasterID = "7",
             .Territory = Refs::GetUnifiedCountryStateIndex(Refs::UnitedStates(), Refs::USStates()[1]),
             .RoyaltyRate = 1250,
             .Collection = SaleCollection::Altamar,
             .Region = SaleRegion::US,
             .ProductType = SaleProductType::Video4K,
             .Site = SaleSite::Quarrin});
    AddSale({.StatementID = regular,
             .AssetMasterID = "9",
             .RoyaltyRate = 1350,
             .Collection = SaleCollection::Inkwell,
             .ProductType = SaleProductType::VideoWeb,
             .Site = SaleSite::Other});

    const json stats = CreateStats();
    using enum SaleStats::Field;
    // The texts of the first sale have the number 0 and those of the second one the number 1.
    for (const SaleStats::Field field : {AssetIndex, Region, Rate, Collection, Location, Site})
        EXPECT_EQ(GetColumn(stats, field), json({0, 1})) << "column " << int(field);
    EXPECT_EQ(GetColumn(stats, TransactionType), json({0, 0})) << "charts distinguish between types of video sales";
    EXPECT_EQ(GetLabels(stats, Rate), json({"12%", "14%"})) << "12.5 and 13.5 % are not rounded to the even number";
    EXPECT_EQ(GetLabels(stats, Collection), json({"Altamar", "Other"}));
    EXPECT_EQ(GetLabels(stats, Site), json({"Quarrin", "Other"}));
    EXPECT_EQ(stats["assetIDs"], json({"7", "9"}));
    EXPECT_EQ(stats["assetHashes"], json({GuidTools::ToBase64(asset->ID()).toStdString(), ""}))
        << "only the first asset is in the catalogue";
    const json& state = stats["locations"][0];
    EXPECT_EQ(state.size(), 3u) << "not the name, the code of the country and the code of the state";
    EXPECT_EQ(state[1], "US");
    EXPECT_EQ(stats["locations"][1], json::array({"Unknown", ""}));
}

TEST_F(SaleStatsTest, OfTheSalesOnOneInvoiceOnlyTheEarliestCountsAsADownload) {
    AddSale({.StatementID = regular, .SalesDate = DateTime(2021, 6, 30), .InvoiceNumber = "A", .AssetMasterID = "7"});
    AddSale({.StatementID = regular, .SalesDate = DateTime(2021, 5, 1), .InvoiceNumber = "A", .AssetMasterID = "9"});
    EXPECT_EQ(GetColumn(CreateStats(), SaleStats::IsDownload), json({0, 1}));
}

TEST_F(SaleStatsTest, ThePeriodBeginsWithTheFirstSaleAndUploadAndEndsAfterTheLatestDate) {
    AddAsset(AddBatch(BatchType::Video), [](AssetFields& f) {
        f.MasterID = "7";
        f.KRTID = "k";
        f.Status = AssetStatus::Active;
        f.RawUploadedAt = DateTime(2019, 3, 4);
    });
    // The latest date is that of the statement: July 1, 2021.
    AddSale({.StatementID = regular, .SalesDate = DateTime(2021, 6, 30), .AssetMasterID = "7"});
    AddSale({.StatementID = regular, .SalesDate = DateTime(2021, 5, 1), .AssetMasterID = "9"});
    // Each date has three numbers: the year, the month from 0 to 11, and the day.
    EXPECT_EQ(CreateStats()["dates"],
              json({/*first sale*/ 2021, 4, 1, /*first upload*/ 2019, 2, 4, /*end*/ 2021, 6, 2}));
}

TEST_F(SaleStatsTest, WithoutSalesThePeriodStillHasValidDates) {
    EXPECT_EQ(CreateStats()["dates"],
              json({/*first sale*/ 9999, 11, 31, /*first upload*/ 2000, 0, 1, /*end*/ 1, 0, 2}));
}

TEST_F(SaleStatsTest, TheNumberOfAssetsIsMinusOneIfTheChartsAreAboutAllAssets) {
    EXPECT_EQ(CreateStats({.allAssets = true})["assetCount"], -1);
}

TEST_F(SaleStatsTest, MarkupInATextIsEscaped) {
    // The page that receives the data would otherwise run scripts in them.
    AddSale({.StatementID = regular, .AssetMasterID = "</script>"});
    EXPECT_EQ(CreateStats()["assetIDs"], json::array({"</script>"}));
    EXPECT_FALSE(CreateText().contains('<'));
}

TEST_F(SaleStatsTest, TheScopeSelectsTheSales) {
    const QUuid connect = AddStatement(StatementType::Connect), noStatement;
    // The royalties identify the sales below.
    const auto addSale = [](QUuid statement, const char* masterID, int royalty) {
        return AddSale(
            {.StatementID = statement, .GrossRoyalty = Money::FromUnits(royalty), .AssetMasterID = masterID});
    };
    addSale(regular, "1", 1);
    const auto connectSale = addSale(connect, "1", 2);
    addSale(noStatement, "2", 3);

    const struct {
        const char* label;
        Scope scope;
        json royalties;
    } cases[] = {
        {.label = "by default, only regular sales. One without a statement counts as regular.",
         .scope = {},
         .royalties = {1, 3}},
        {.label = "also Connect sales", .scope = {.includeConnect = true}, .royalties = {1, 2, 3}},
        {.label = "neither regular nor Connect sales", .scope = {.includeRegular = false}, .royalties = json::array()},
        {.label = "a list of sales",
         .scope = {.sales = std::vector{connectSale}, .includeConnect = true},
         .royalties = json::array({2})},
        {.label = "the sales of one statement",
         .scope = {.statements = QSet{regular}, .includeConnect = true},
         .royalties = json::array({1})},
        {.label = "the sales of one asset", .scope = {.assetSet = QSet<QString>{"2"}}, .royalties = json::array({3})},
        {.label = "the sales of no asset", .scope = {.assetSet = QSet<QString>()}, .royalties = json::array()},
    };

    for (const auto& [label, scope, royalties] : cases)
        EXPECT_EQ(GetColumn(CreateStats(scope), SaleStats::Royalty), royalties) << label;
}

TEST_F(SaleStatsTest, TheRowsOfAnAssetHaveTheSameRoyaltiesAsTheAssetInLists) {
    SampleCatalogue({.assets = 400, .sales = 1500}).Fill();
    WaitFor(Dbs::Sales().AggregateAssetSales());
    const json stats = CreateStats({.includeConnect = true});
    ASSERT_EQ(qsizetype(stats["sales"].size()), Dbs::Sales().Count());
    std::map<size_t, qint64> royaltiesByAsset;
    for (const json& row : stats["sales"])
        royaltiesByAsset[row[SaleStats::AssetIndex]] += row[SaleStats::Royalty].get<qint64>();
    for (const auto& [assetIndex, royalties] : royaltiesByAsset) {
        const QString masterID = QString::fromStdString(stats["assetIDs"][assetIndex]);
        EXPECT_EQ(Dbs::Sales().AssetSaleAggregate(masterID).Royalty.Units(), royalties);
    }
}

TEST_F(SaleStatsTest, TheDataContainTheOptionsOfTheCharts) {
    const auto options = Json::Read<StatsOptionJson>(QByteArray::fromStdString(CreateStats()["options"].dump()));
    EXPECT_EQ(options.ToOption(), Dbs::Options().View(ViewSectionID::Stats).StatsOptions.Active());
}

TEST_F(SaleStatsTest, InvalidOptionsOfAChartAreReplacedByItsDefaults) {
    const auto invalid = Json::Read<StatsOptionJson>(R"({"charts": {"3": {"xMetricID": 99, "yMetricIDs": null}}})");
    const auto chart = ChartID(3);
    EXPECT_EQ(invalid.ToOption().charts.at(chart), ChartOptions());
}

} // namespace

} // namespace Velmora
