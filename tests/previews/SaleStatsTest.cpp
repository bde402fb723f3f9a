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

    /// Returns a row with these values. All other columns have the number 0.
    static json MakeRow(const std::vector<std::pair<SaleStats::Field, qint64>>& values) {
        std::vector<qint64> row(SaleStats::FieldCount);
        for (const auto& [field, value] : values)
            row[field] = value;
        return row;
    }

    const QUuid regularStatement = AddStatement(StatementType::Regular);
};

TEST_F(SaleStatsTest, ARowContainsTheDataOfASaleAndOfItsAsset) {
    AddAsset(AddBatch(BatchType::Video), [](AssetFields& f) {
        f.MasterID = "7";
        f.KRTID = "k";
        f.Status = AssetStatus::Active;
        f.RawUploadedAt = DateTime(2019, 3, 4);
        f.Set(AssetFlag::HasRelease, true);
    });
    AddSale({.StatementID = regularStatement,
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
    // The catalogue has no assets at all, so the program knows only what the statement says about the sold one. The
    // charts then show a dash for the upload date and for the release.
    AddSale({.StatementID = regularStatement,
             .SalesDate = DateTime(2021, 5, 1),
             .AssetMasterID = "9",
             .AssetType = AssetType::Illustration});
    using enum SaleStats::Field;
    constexpr int NoDate = 0, UnknownRelease = 2, Illustration = 3;
    const json row = CreateStats()["sales"][0];
    for (const SaleStats::Field datePart : {UploadYear, UploadMonth, UploadDay})
        EXPECT_EQ(row[datePart], NoDate);
    EXPECT_EQ(row[HasRelease], UnknownRelease);
    EXPECT_EQ(row[Type], Illustration) << "not the type that the statement names";
    EXPECT_EQ(row[SalesYear], 2021) << "the date of the sale is missing, too";
    EXPECT_EQ(row[IsDownload], 1);
}

TEST_F(SaleStatsTest, ARefundHasANegativeRoyalty) {
    AddSale({.StatementID = regularStatement, .GrossRoyalty = Money(Decimal::FromLiteral("-1.5"))});
    // Royalties are in 1/100,000 of a dollar.
    EXPECT_EQ(GetColumn(CreateStats(), SaleStats::Royalty), json::array({-150'000}));
}

TEST_F(SaleStatsTest, RowsReferToTheirTextsByNumber) {
    // A million sales share a few texts. So the data contain each text only once, in a list, and a row has the text's
    // position in this list.
    AddSale({.StatementID = regularStatement,
             .AssetMasterID = "7",
             .Territory = Refs::GetUnifiedCountryStateIndex(Refs::UnitedStates(), Refs::USStates()[1]),
             .RoyaltyRate = 1000,
             .Collection = SaleCollection::Altamar,
             .Region = SaleRegion::US,
             .Site = SaleSite::Quarrin});
    AddSale({.StatementID = regularStatement,
             .AssetMasterID = "9",
             .RoyaltyRate = 2000,
             .Collection = SaleCollection::Unknown,
             .Region = SaleRegion::Unknown,
             .Site = SaleSite::Lumbre});

    const json stats = CreateStats();
    using enum SaleStats::Field;
    for (const SaleStats::Field field : {AssetIndex, Region, Rate, Collection, Location, Site})
        EXPECT_EQ(GetColumn(stats, field), json({0, 1})) << "column " << int(field);
    EXPECT_EQ(stats["assetIDs"], json({"7", "9"}));
    EXPECT_EQ(GetLabels(stats, Rate), json({"10%", "20%"}));
    EXPECT_EQ(GetLabels(stats, Site), json({"Quarrin", "Lumbre"}));
}

TEST_F(SaleStatsTest, ChartsCombineSimilarRatesRareCollectionsAndSitesAndAllTypesOfVideoSales) {
    // Otherwise, a chart would have too many bars. The second and the third sale have different values, but in charts
    // they belong to the same rate, collection and site.
    AddSale({.StatementID = regularStatement,
             .RoyaltyRate = 1250,
             .Collection = SaleCollection::Altamar,
             .ProductType = SaleProductType::Video4K,
             .Site = SaleSite::Quarrin});
    AddSale({.StatementID = regularStatement,
             .RoyaltyRate = 1350,
             .Collection = SaleCollection::Inkwell,
             .ProductType = SaleProductType::VideoWeb,
             .Site = SaleSite::Other});
    AddSale({.StatementID = regularStatement,
             .RoyaltyRate = 1410,
             .Collection = SaleCollection::Unknown,
             .ProductType = SaleProductType::VideoHD,
             .Site = SaleSite::Unknown});

    const json stats = CreateStats();
    EXPECT_EQ(GetLabels(stats, SaleStats::Rate), json({"12%", "14%"}))
        << "12.5, 13.5 and 14.1 % are not rounded to whole percent, and halves to the even number";
    EXPECT_EQ(GetLabels(stats, SaleStats::Collection), json({"Altamar", "Other"}));
    EXPECT_EQ(GetLabels(stats, SaleStats::Site), json({"Quarrin", "Other"}));
    EXPECT_EQ(GetColumn(stats, SaleStats::TransactionType), json({0, 0, 0}))
        << "the video sales don't have the same type";
}

TEST_F(SaleStatsTest, TheDataContainTheIDsOfSoldAssetsSoThatChartsCanShowTheirPictures) {
    // The program stores the pictures under these IDs. For an asset that the catalogue lacks, it has no picture, so the
    // ID is empty.
    const auto asset = AddAsset(AddBatch(BatchType::Video), [](AssetFields& f) { f.MasterID = "7"; });
    const char* notInCatalogue = "9";
    AddSale({.StatementID = regularStatement, .AssetMasterID = "7"});
    AddSale({.StatementID = regularStatement, .AssetMasterID = notInCatalogue});
    const std::string id = GuidTools::ToBase64(asset->ID()).toStdString();
    EXPECT_EQ(CreateStats()["assetHashes"], json({id, ""}));
}

TEST_F(SaleStatsTest, TheLocationOfASaleHasTheCodesThatTheMapNeeds) {
    AddSale({.StatementID = regularStatement,
             .Territory = Refs::GetUnifiedCountryStateIndex(Refs::UnitedStates(), Refs::USStates()[1])});
    constexpr qint16 UnknownTerritory = -1;
    AddSale({.StatementID = regularStatement, .Territory = UnknownTerritory});
    const json locations = CreateStats()["locations"];
    const json& state = locations[0];
    EXPECT_EQ(state.size(), 3u) << "not the name, the code of the country and the code of the state";
    EXPECT_EQ(state[1], "US");
    EXPECT_EQ(locations[1], json::array({"Unknown", ""})) << "an unknown place has a code";
}

TEST_F(SaleStatsTest, OfTheSalesOnOneInvoiceOnlyTheEarliestCountsAsADownload) {
    // The agency counts each invoice as one download, even if a customer has bought several assets with it. Here, the
    // second sale is the earlier one.
    const QString invoice = "A";
    AddSale({.StatementID = regularStatement,
             .SalesDate = DateTime(2021, 6, 30),
             .InvoiceNumber = invoice,
             .AssetMasterID = "7"});
    AddSale({.StatementID = regularStatement,
             .SalesDate = DateTime(2021, 5, 1),
             .InvoiceNumber = invoice,
             .AssetMasterID = "9"});
    EXPECT_EQ(GetColumn(CreateStats(), SaleStats::IsDownload), json({0, 1}));
}

TEST_F(SaleStatsTest, TheDataContainTheDatesOfTheFirstSaleAndTheFirstUploadAndTheDayAfterTheLatestDate) {
    AddAsset(AddBatch(BatchType::Video), [](AssetFields& f) {
        f.MasterID = "7";
        f.KRTID = "k";
        f.Status = AssetStatus::Active;
        f.RawUploadedAt = DateTime(2019, 3, 4);
    });
    AddSale({.StatementID = regularStatement, .SalesDate = DateTime(2021, 6, 30), .AssetMasterID = "7"});
    AddSale({.StatementID = regularStatement, .SalesDate = DateTime(2021, 5, 1), .AssetMasterID = "9"});
    // The latest date is that of the statement: July 1, 2021. Each date has three numbers: the year, the month from 0
    // to 11, and the day.
    EXPECT_EQ(CreateStats()["dates"],
              json({/*first sale*/ 2021, 4, 1, /*first upload*/ 2019, 2, 4, /*day after the latest date*/ 2021, 6, 2}));
}

TEST_F(SaleStatsTest, WithoutSalesThePeriodOfTheChartsContainsNoDay) {
    // The data always contain a first and a last date. Without sales, the first one is the last possible day, and the
    // last one is near the beginning of the calendar, so no day lies between them. The date of the first upload has a
    // default. Each date has three numbers: the year, the month from 0 to 11, and the day.
    EXPECT_EQ(CreateStats()["dates"],
              json({/*first date*/ 9999, 11, 31, /*first upload*/ 2000, 0, 1, /*last date*/ 1, 0, 2}));
}

TEST_F(SaleStatsTest, TheNumberOfAssetsIsMinusOneIfTheChartsAreAboutAllAssets) {
    EXPECT_EQ(CreateStats({.allAssets = true})["assetCount"], -1);
}

TEST_F(SaleStatsTest, MarkupInATextIsEscaped) {
    // The page that receives the data would otherwise run scripts in them.
    AddSale({.StatementID = regularStatement, .AssetMasterID = "</script>"});
    EXPECT_EQ(CreateStats()["assetIDs"], json::array({"</script>"}));
    EXPECT_FALSE(CreateText().contains('<'));
}

TEST_F(SaleStatsTest, TheScopeSelectsTheSales) {
    // Statements are of two types, "regular" and "Connect". The type of its statement decides the type of a sale.
    const QUuid connect = AddStatement(StatementType::Connect), noStatement;
    // The royalties 1, 2 and 3 identify the sales below.
    const auto addSale = [](QUuid statement, const char* masterID, int royalty) {
        return AddSale(
            {.StatementID = statement, .GrossRoyalty = Money::FromUnits(royalty), .AssetMasterID = masterID});
    };
    addSale(regularStatement, "1", 1);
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
         .scope = {.statements = QSet{regularStatement}, .includeConnect = true},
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

TEST_F(SaleStatsTest, TheDataContainTheUsersSettingsForTheCharts) {
    Dbs::Options().EditViewSettings(ViewSectionID::Stats, [](ViewSection& view) {
        view.StatsOptions.Active().charts[ChartID::BestAssets].maxItems = 7;
    });
    const auto options = Json::Read<StatsOptionJson>(QByteArray::fromStdString(CreateStats()["options"].dump()));
    EXPECT_EQ(options.ToOption().charts[ChartID::BestAssets].maxItems, 7);
    EXPECT_EQ(options.ToOption(), Dbs::Options().View(ViewSectionID::Stats).StatsOptions.Active());
}

TEST_F(SaleStatsTest, InvalidOptionsOfAChartAreReplacedByItsDefaults) {
    const auto invalid = Json::Read<StatsOptionJson>(R"({"charts": {"3": {"xMetricID": 99, "yMetricIDs": null}}})");
    const auto chart = ChartID(3);
    EXPECT_EQ(invalid.ToOption().charts.at(chart), ChartOptions());
}

} // namespace

} // namespace Velmora
