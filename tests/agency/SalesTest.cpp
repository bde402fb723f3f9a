#include "agency/Sales.h"

#include "agency/Statements.h"
#include "catalogue/Assets.h"
#include "catalogue/FilterData.h"
#include "catalogue/Refs.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "settings/Options.h"
#include "submission/BatchStatistics.h"
#include "submission/Batches.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class SalesTest : public TestWorld {
protected:
    SalesTest() { Env::Init("Account3"); }

    static std::shared_ptr<Statement> AddStatement(StatementType type = StatementType::Regular) {
        const auto statement = std::make_shared<Statement>();
        statement->Change([&](StatementFields& f) {
            f.Type = type;
            f.Status = StatementStatus::Imported;
            f.ContractID = "C1";
            f.Period = DateTime(2021, 7, 1);
        });
        return Dbs::Statements().AddOrUpdate(statement);
    }

    template <typename Edit>
    static std::shared_ptr<Sale> AddSale(const std::shared_ptr<Statement>& statement, const QString& masterID,
                                         const char* royalty, Edit edit) {
        const auto sale = std::make_shared<Sale>();
        sale->Change([&](SaleFields& f) {
            if (statement)
                f.StatementID = statement->ID();
            f.AssetMasterID = masterID;
            f.GrossRoyalty = Money(Decimal::FromLiteral(royalty));
            f.InvoiceNumber = "I" + QString::number(Dbs::Sales().Count());
            f.SalesDate = DateTime(2021, 7, 2);
            edit(f);
        });
        return Dbs::Sales().AddOrUpdate(sale);
    }

    static std::shared_ptr<Sale> AddSale(const std::shared_ptr<Statement>& statement, const QString& masterID,
                                         const char* royalty) {
        return AddSale(statement, masterID, royalty, [](SaleFields&) {});
    }

    /// Loads both collections from their files. Call this first if a test saves them: only a collection that was loaded
    /// can be saved.
    static void LoadStatementsAndSales() {
        WaitFor(Dbs::Statements().UnpersistFromFile());
        WaitFor(Dbs::Sales().UnpersistFromFile());
    }

    static const AssetSaleAggregate& GetSaleAggregate(const QString& masterID) {
        return Dbs::Sales().AssetSaleAggregate(masterID);
    }

    template <typename Edit>
    static std::shared_ptr<Asset> AddAsset(const QString& masterID, Edit edit) {
        const auto asset = std::make_shared<Asset>();
        asset->Change([&](AssetFields& f) {
            f.MasterID = masterID;
            edit(f);
        });
        return Dbs::Assets().AddOrUpdate(asset, true);
    }
};

/// Writes a sale and reads it again, as if it came from a file with this version of the format.
SaleFields WriteAndRead(const SaleFields& sale, int minorVersion = PersistID::CurrentMinor) {
    BinaryWriter to;
    sale.PersistData(to);
    BinaryReader from(to.Bytes(), PersistID::Make(12, 1, minorVersion));
    SaleFields read;
    EXPECT_TRUE(read.UnpersistData(from));
    read.ID = sale.ID;
    return read;
}

TEST_F(SalesTest, ASaleIsStoredWithAllItsValues) {
    const auto sale = std::make_shared<Sale>();
    sale->SetRoyaltyRate(Decimal::FromLiteral("0.123456"));
    sale->SetPlace(Refs::UnitedStates(), Refs::USStates()[1]);
    sale->Change([](SaleFields& f) {
        f.StatementID = QUuid::createUuid();
        f.SalesDate = DateTime(2022, 2, 28);
        f.GrossRoyalty = Money(Decimal::FromLiteral("30000.5"));
        f.LicenseFee = Money(Decimal::FromLiteral("-0.000019"));
        f.InvoiceNumber = "INV-1";
        f.AssetMasterID = "ABC";
        f.Agent = "agent";
        f.RightsUsage = "usage";
        f.RightsTerritoryDuration = "world, a year";
        f.Collection = SaleCollection::Kestrel;
        f.Region = SaleRegion::US;
        f.ProductType = SaleProductType::Bonus;
        f.Site = SaleSite::Other;
        f.Exclusive = true;
        f.AssetType = AssetType::EditorialVideo;
    });
    EXPECT_EQ(WriteAndRead(sale->Data()), sale->Data());
    EXPECT_EQ(sale->GrossRoyaltyStr(), "30000.50000");
    EXPECT_EQ(sale->LicenseFeeStr(), "-0.00001") << "the sixth decimal place must be cut off, not rounded";
    EXPECT_EQ(sale->RoyaltyRate(), Decimal::FromLiteral("0.1234"));
    EXPECT_EQ(sale->Territory(), Refs::USStates()[1]->Name);
    EXPECT_EQ(sale->Place().country, Refs::UnitedStates());
}

TEST_F(SalesTest, SalesAreReadFromFilesOfOlderVersions) {
    SaleFields sale;
    sale.GrossRoyalty = Money::FromUnits(250);
    sale.AssetMasterID = "987";
    constexpr int VersionWith32BitAmounts = 16, VersionWithNumericIDs = 22, LaterVersion = 38;
    for (const int minorVersion : {VersionWith32BitAmounts, VersionWithNumericIDs, LaterVersion}) {
        const SaleFields read = WriteAndRead(sale, minorVersion);
        EXPECT_EQ(read.GrossRoyalty.ToDecimal(), Decimal::FromLiteral("0.0025")) << minorVersion;
        EXPECT_EQ(read.AssetMasterID, "987") << minorVersion;
    }
    sale.AssetMasterID = "ABC";
    EXPECT_EQ(WriteAndRead(sale, VersionWithNumericIDs).AssetMasterID, "");
    const Money amountOver32Bits(Decimal(30000));
    sale.GrossRoyalty = amountOver32Bits;
    EXPECT_EQ(WriteAndRead(sale, VersionWith32BitAmounts + 1).GrossRoyalty, amountOver32Bits);
}

TEST_F(SalesTest, AValueThatIsTooLargeBecomesTheMaximumAndIsReported) {
    Sale sale;
    sale.SetRoyaltyRate(Decimal(7));
    EXPECT_EQ(sale.RoyaltyRate(), Decimal::FromLiteral("6.5535"));
    constexpr qint64 MaxUnits = std::numeric_limits<qint64>::max();
    Money money(Decimal::FromLiteral("100000000000000000"));
    EXPECT_EQ(money.Units(), MaxUnits);
    money += money;
    EXPECT_EQ(money.Units(), MaxUnits);
    EXPECT_EQ(CountEvents(AppEvent::UnknownSaleText), 2);
}

TEST_F(SalesTest, SalesWithoutAStatementAreRemovedAfterLoading) {
    LoadStatementsAndSales();
    const auto kept = AddStatement();
    const auto incomplete = AddStatement();
    AddSale(kept, "1", "1");
    AddSale(incomplete, "2", "1");
    AddSale(nullptr, "3", "1");
    // A statement with this status was never imported completely, and isn't loaded.
    incomplete->Change([](StatementFields& f) { f.Status = StatementStatus::New; });
    ASSERT_TRUE(WaitFor(Dbs::Statements().PersistToFile()));
    ASSERT_TRUE(WaitFor(Dbs::Sales().PersistToFile()));

    Dbs::Close();
    LoadStatementsAndSales();
    WaitFor(Dbs::Sales().RemoveOrphans());
    EXPECT_EQ(Dbs::Statements().Count(), 1) << "the incomplete statement was loaded";
    ASSERT_EQ(Dbs::Sales().Count(), 1);
    const auto sale = *Dbs::Sales().begin();
    EXPECT_EQ(sale->Data().AssetMasterID, "1");
    EXPECT_EQ(sale->RoyaltyMonthStr(), "2021-07");
    EXPECT_EQ(sale->ContractID(), "C1");
}

TEST_F(SalesTest, SeveralThreadsReadALargeFileWithoutChangingTheOrderOfSales) {
    LoadStatementsAndSales();
    const auto statement = AddStatement();
    constexpr int SaleCount = 13'000, AssetCount = 7;
    QStringList written;
    for (int i = 0; i < SaleCount; ++i)
        written << AddSale(statement, QString::number(i % AssetCount), "1")->Data().InvoiceNumber;
    ASSERT_TRUE(WaitFor(Dbs::Statements().PersistToFile()));
    ASSERT_TRUE(WaitFor(Dbs::Sales().PersistToFile()));

    Dbs::Close();
    LoadStatementsAndSales();
    QStringList read;
    for (const auto& sale : Dbs::Sales()) {
        ASSERT_EQ(Dbs::Sales()[sale->ID()], sale);
        ASSERT_EQ(sale->AssetMasterID(), QString::number(read.size() % AssetCount));
        read << sale->Data().InvoiceNumber;
    }
    EXPECT_TRUE(read == written) << "sales are missing or in another order";
}

TEST_F(SalesTest, DeletingAStatementDeletesItsSales) {
    const auto one = AddStatement();
    const auto other = AddStatement();
    AddSale(one, "1", "1");
    AddSale(other, "2", "1");
    AddSale(one, "3", "1");
    WaitFor(one->Delete());
    EXPECT_EQ(Dbs::Statements().AsList(), (std::vector{other}));
    ASSERT_EQ(Dbs::Sales().Count(), 1);
    EXPECT_EQ((*Dbs::Sales().begin())->Statement(), other);
}

TEST_F(SalesTest, SalesAreAddedUpByRegionLicenceAndSite) {
    const auto statement = AddStatement();
    const auto connect = AddStatement(StatementType::Connect);
    AddSale(statement, "1", "0.10001", [](SaleFields& f) {
        f.Region = SaleRegion::US;
        f.ProductType = SaleProductType::Premium;
        f.Site = SaleSite::Quarrin;
        f.SalesDate = DateTime(2021, 8, 1);
    });
    AddSale(statement, "1", "0.2", [](SaleFields& f) {
        f.ProductType = SaleProductType::SubscriptionTeam;
        f.Site = SaleSite::Other;
    });
    AddSale(connect, "1", "0.3");
    AddSale(connect, "1", "0.4");
    // A payment from DACS counts under the common ID "DACS", whatever ID the statement contains.
    AddSale(statement, "any", "5", [](SaleFields& f) {
        f.ProductType = SaleProductType::DACSPayment;
        f.Site = SaleSite::PartnerPortal;
    });
    EXPECT_EQ(GetSaleAggregate("1").Downloads, 0) << "the sales are counted before AggregateAssetSales";
    WaitFor(Dbs::Sales().AggregateAssetSales());

    const AssetSaleAggregate& total = GetSaleAggregate("1");
    EXPECT_EQ(total.LastDownloadedAt, DateTime(2021, 8, 1));
    EXPECT_EQ(total.Downloads, 2);
    EXPECT_EQ(total.ConnectTransactions, 2);
    EXPECT_EQ(total.Royalty.ToDecimal(), Decimal::FromLiteral("1.00001"));
    EXPECT_EQ(total.RoyaltyConnect.ToDecimal(), Decimal::FromLiteral("0.7"));
    EXPECT_EQ(total.RPD(), Decimal::FromLiteral("0.500005"));
    EXPECT_EQ(total.DownloadsUS, 1);
    EXPECT_EQ(total.RoyaltyPremium.ToDecimal(), Decimal::FromLiteral("0.10001"));
    EXPECT_EQ(total.DownloadsSubscription, 1);
    EXPECT_EQ(total.DownloadsQuarrin, 1);
    EXPECT_EQ(total.DownloadsNonUS + total.DownloadsCredits + total.DownloadsLumbre, 0);
    EXPECT_EQ(GetSaleAggregate("DACS").DownloadsPartnerPortal, 1);
    EXPECT_EQ(GetSaleAggregate("DACS").RoyaltyCredits.ToDecimal(), Decimal(5));
    EXPECT_EQ(GetSaleAggregate("any").Downloads, 0);
}

TEST_F(SalesTest, OnlyTheFirstLineOfAnInvoiceCountsAsADownload) {
    const auto statement = AddStatement();
    const auto connect = AddStatement(StatementType::Connect);
    const auto setInvoiceAndDay = [](int day, const char* invoice = "same") {
        return [=](SaleFields& f) {
            f.InvoiceNumber = invoice;
            f.SalesDate = DateTime(2021, 7, day);
        };
    };
    // The first line of the invoice is that of asset A: the earliest date comes first, and on the same date the lowest
    // ID. Lines of Connect statements never count as downloads.
    AddSale(statement, "C", "1", setInvoiceAndDay(5));
    AddSale(statement, "B", "1", setInvoiceAndDay(4));
    AddSale(statement, "A", "1", setInvoiceAndDay(4));
    AddSale(connect, "D", "1", setInvoiceAndDay(1));
    AddSale(statement, "E", "1", setInvoiceAndDay(9, "other"));
    WaitFor(Dbs::Sales().AggregateAssetSales());
    EXPECT_EQ(GetSaleAggregate("A").Downloads, 1);
    EXPECT_EQ(GetSaleAggregate("B").Downloads + GetSaleAggregate("C").Downloads + GetSaleAggregate("D").Downloads, 0);
    EXPECT_EQ(GetSaleAggregate("C").Royalty.ToDecimal(), Decimal(1));
    EXPECT_EQ(GetSaleAggregate("E").Downloads, 1);
}

TEST_F(SalesTest, MonthlyAveragesOfManyAssetsAddUpWithoutRoundingErrors) {
    const ManualClock clock;
    // The royalty is 1 in seven months. So the royalty per month has an infinite number of decimal places.
    constexpr double DaysPerMonth = 30.4375;
    const auto asset = AddAsset("1", [](AssetFields& f) {
        f.KRTID = "k";
        f.RawUploadedAt = DateTime::Now().AddDays(-DaysPerMonth * 7);
    });
    AddSale(AddStatement(), "1", "1");
    WaitFor(Dbs::Sales().AggregateAssetSales());
    const AssetsSaleAggregate one(asset->Data(), &Dbs::Sales().AssetSaleAggregate("1"));
    constexpr int AssetCount = 100'000, BatchAssetCount = 100;
    AssetsSaleAggregate sum;
    for (int i = 0; i < AssetCount; ++i)
        sum.Add(one);
    EXPECT_EQ(sum.RoyaltyPerMonth.ToDecimal().ToString(2), (asset->RoyaltyPerMonth() * AssetCount).ToString(2));

    const auto batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    for (int i = 0; i < BatchAssetCount; ++i)
        AddAsset("1", [&](AssetFields& f) {
            f.BatchID = batch->ID();
            f.KRTID = "k";
            f.RawUploadedAt = asset->Data().RawUploadedAt;
        });
    EXPECT_EQ(BatchStatistics::GetForBatch(*batch).RoyaltyPerMonth.ToDecimal().ToString(5),
              (asset->RoyaltyPerMonth() * BatchAssetCount).ToString(5));
}

TEST_F(SalesTest, ATermHasTheTotalSalesOfItsAssets) {
    const QUuid batch = QUuid::createUuid();
    constexpr qint32 Sea = 7, Sky = -8, UnusedTerm = 9;
    constexpr double DaysPerMonth = 30.4375;
    const auto best = AddAsset("1", [&](AssetFields& f) {
        f.BatchID = batch;
        f.KRTID = "k";
        f.RawUploadedAt = DateTime::Now().AddDays(-DaysPerMonth * 10);
        f.TermRefs.IDs = {Sea, Sky};
        f.Statistics.Edit().RecentViews = 3;
    });
    const auto unsold = AddAsset("2", [](AssetFields& f) { f.TermRefs.IDs = {Sea}; });
    const auto statement = AddStatement();
    AddSale(statement, "1", "10");
    AddSale(statement, "1", "20");
    WaitFor(Dbs::Sales().AggregateAssetSales());
    WaitFor(Dbs::Sales().AggregateTermSales());

    const AssetsSaleAggregate& term = Dbs::Sales().TermSaleAggregate(Sea);
    EXPECT_EQ(term.UseCount(), 2);
    EXPECT_EQ(term.SellingAssets, 1);
    EXPECT_EQ(term.RecentViews, 3);
    EXPECT_EQ(term.RPI(), Decimal(15));
    EXPECT_EQ(term.STR(), Decimal::FromLiteral("0.5"));
    EXPECT_EQ(term.RoyaltyPerMonth.ToDecimal().ToString(2), "3.00");
    EXPECT_EQ(term.DownloadsPerMonth.ToDecimal().ToString(2), "0.20");
    EXPECT_EQ(WaitFor(Dbs::Sales().SortedAssetsOfTerm(Sea, 10)), (std::vector{best, unsold}));
    EXPECT_EQ(WaitFor(Dbs::Sales().SortedAssetsOfTerm(Sea, 1)), std::vector{best});
    EXPECT_EQ(Dbs::Sales().TermSaleAggregate(Sky).Downloads, 2);
    EXPECT_EQ(Dbs::Sales().TermSaleAggregate(UnusedTerm).UseCount(), 0);
}

TEST_F(SalesTest, TheSumsOfAStatementAreCalculatedFromItsSales) {
    const auto statement = AddStatement();
    const auto empty = AddStatement();
    AddSale(statement, "1", "1.5", [](SaleFields& f) { f.LicenseFee = Money(Decimal(4)); });
    AddSale(statement, "2", "2.25");
    WaitFor(Dbs::Sales().RecalcStatements());
    EXPECT_EQ(statement->AmountStr(&StatementFields::Actual_GrossRoyalty), "3.75000");
    EXPECT_EQ(statement->Data().Actual_LicenseFee, Decimal(4));
    EXPECT_TRUE(empty->Data().Actual_GrossRoyalty.IsZero());

    auto running = Dbs::Sales().RecalcStatements();
    const auto late = AddStatement();
    late->Change([](StatementFields& f) { f.Actual_GrossRoyalty = Decimal(7); });
    WaitFor(std::move(running));
    EXPECT_EQ(Dbs::Statements()[late->ID()]->Data().Actual_GrossRoyalty, Decimal(7))
        << "the sum of a statement that was imported during the calculation has changed";
}

TEST_F(SalesTest, TheSaleListFiltersByTypeAndWords) {
    const auto connect = AddStatement(StatementType::Connect);
    const auto sale = AddSale(connect, "4711", "0", [](SaleFields& f) {
        f.ProductType = SaleProductType::VideoHD;
        f.AssetType = AssetType::EditorialPhoto;
    });
    // The search for "income" finds only sales with a royalty. This sale has none.
    const std::pair<const char*, bool> Cases[] = {
        {"", true},        {"471", true},    {"video 2021-07", true}, {"video nowhere", false},
        {"income", false}, {"connect", true}};
    for (const auto& [text, passes] : Cases)
        EXPECT_EQ(sale->PassesFilter(FilterData(text)), passes) << text;
    constexpr qint32 EditorialPhotos = 0x8, ConnectSales = 0x2;
    Dbs::Options().SetFlag(FlagBank::SaleListAssetType, false, EditorialPhotos);
    EXPECT_FALSE(sale->PassesFilter({}));
    AddAsset("4711", [](AssetFields& f) { f.Type = AssetType::Photo; });
    EXPECT_TRUE(sale->PassesFilter({})) << "the type in the catalogue must count, not the type in the statement";
    Dbs::Options().SetFlag(FlagBank::SaleListType, false, ConnectSales);
    EXPECT_FALSE(sale->PassesFilter({}));
}

} // namespace

} // namespace Velmora
