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
    /// The average length of a month, with which the program calculates.
    static constexpr double DaysPerMonth = 30.4375;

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
}

TEST_F(SalesTest, AmountsAreCutOffAfterFiveDecimalsAndRatesAfterFour) {
    // Adding up a million sales must be fast. So the program stores amounts as whole numbers, in units of 0.00001, and
    // rates in units of 0.0001.
    Sale sale;
    sale.SetRoyaltyRate(Decimal::FromLiteral("0.123456"));
    sale.Change([](SaleFields& f) {
        f.GrossRoyalty = Money(Decimal::FromLiteral("30000.5"));
        f.LicenseFee = Money(Decimal::FromLiteral("-0.000019"));
    });
    EXPECT_EQ(sale.RoyaltyRate(), Decimal::FromLiteral("0.1234"));
    EXPECT_EQ(sale.GrossRoyaltyStr(), "30000.50000");
    EXPECT_EQ(sale.LicenseFeeStr(), "-0.00001");
}

TEST_F(SalesTest, TheTerritoryOfASaleInAUSStateIsThisState) {
    Sale sale;
    const Country* state = Refs::USStates()[1];
    sale.SetPlace(Refs::UnitedStates(), state);
    EXPECT_EQ(sale.Territory(), state->Name);
    EXPECT_EQ(sale.Place().country, Refs::UnitedStates());
}

TEST_F(SalesTest, SalesAreReadFromFilesOfOlderVersions) {
    // Older files store amounts in 32 bits, and the agency's IDs of assets as numbers.
    SaleFields sale;
    sale.GrossRoyalty = Money(Decimal::FromLiteral("0.0025"));
    sale.AssetMasterID = "987";
    constexpr int VersionWith32BitAmounts = 16, VersionWithNumericIDs = 22, LaterVersion = 38;
    for (const int minorVersion : {VersionWith32BitAmounts, VersionWithNumericIDs, LaterVersion}) {
        const SaleFields read = WriteAndRead(sale, minorVersion);
        EXPECT_EQ(read.GrossRoyalty, sale.GrossRoyalty) << "in version " << minorVersion;
        EXPECT_EQ(read.AssetMasterID, "987") << "in version " << minorVersion;
    }

    // An ID that is no number is missing in such a file.
    sale.AssetMasterID = "ABC";
    EXPECT_EQ(WriteAndRead(sale, VersionWithNumericIDs).AssetMasterID, "");

    // The next version stored amounts in 64 bits, so that they could be higher.
    const Money amountOver32Bits(Decimal(30000));
    sale.GrossRoyalty = amountOver32Bits;
    EXPECT_EQ(WriteAndRead(sale, VersionWith32BitAmounts + 1).GrossRoyalty, amountOver32Bits);
}

TEST_F(SalesTest, ARoyaltyRateThatIsTooLargeBecomesTheMaximumAndIsReported) {
    Sale sale;
    sale.SetRoyaltyRate(Decimal(7));
    const Decimal maxRate = Decimal::FromLiteral("6.5535");
    EXPECT_EQ(sale.RoyaltyRate(), maxRate);
    EXPECT_EQ(CountEvents(AppEvent::UnknownSaleText), 1);
}

TEST_F(SalesTest, AnAmountThatIsTooLargeBecomesTheMaximumAndIsReported) {
    constexpr qint64 MaxUnits = std::numeric_limits<qint64>::max();
    Money amount(Decimal::FromLiteral("100000000000000000"));
    EXPECT_EQ(amount.Units(), MaxUnits);
    EXPECT_EQ(CountEvents(AppEvent::UnknownSaleText), 1);
    amount += amount;
    EXPECT_EQ(amount.Units(), MaxUnits) << "the sum of two large amounts has overflowed";
}

TEST_F(SalesTest, SalesWithoutAStatementAreRemovedAfterLoading) {
    LoadStatementsAndSales();
    const auto complete = AddStatement(), incomplete = AddStatement();
    AddSale(complete, "asset of the complete statement", "1");
    AddSale(incomplete, "asset of the incomplete statement", "1");
    AddSale(nullptr, "asset without a statement", "1");
    // A statement with this status was never imported completely, and isn't loaded.
    incomplete->Change([](StatementFields& f) { f.Status = StatementStatus::New; });
    ASSERT_TRUE(WaitFor(Dbs::Statements().PersistToFile()));
    ASSERT_TRUE(WaitFor(Dbs::Sales().PersistToFile()));

    Dbs::Close();
    LoadStatementsAndSales();
    WaitFor(Dbs::Sales().RemoveSalesWithoutStatementAndViceVersa());
    EXPECT_EQ(Dbs::Statements().Count(), 1) << "the incomplete statement was loaded";
    ASSERT_EQ(Dbs::Sales().Count(), 1);
    EXPECT_EQ((*Dbs::Sales().begin())->AssetMasterID(), "asset of the complete statement");
}

TEST_F(SalesTest, ASaleHasTheMonthAndTheContractOfItsStatement) {
    const auto statement = AddStatement();
    statement->Change([](StatementFields& f) {
        f.Period = DateTime(2021, 7, 1);
        f.ContractID = "C1";
    });
    const auto sale = AddSale(statement, "1", "1");
    EXPECT_EQ(sale->RoyaltyMonthStr(), "2021-07");
    EXPECT_EQ(sale->ContractID(), "C1");
}

TEST_F(SalesTest, SeveralThreadsReadALargeFileWithoutChangingTheOrderOfSales) {
    // The file is so large that the program divides it among several threads. AddSale numbers the invoices.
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
        ASSERT_EQ(Dbs::Sales()[sale->ID()], sale) << "the sale can't be found by its ID";
        ASSERT_EQ(sale->AssetMasterID(), QString::number(read.size() % AssetCount)) << "this asset wasn't sold here";
        read << sale->Data().InvoiceNumber;
    }
    EXPECT_TRUE(read == written) << "sales are missing or in another order";
}

TEST_F(SalesTest, DeletingAStatementDeletesItsSales) {
    const auto deleted = AddStatement(), other = AddStatement();
    AddSale(deleted, "1", "1");
    AddSale(other, "2", "1");
    AddSale(deleted, "3", "1");
    WaitFor(deleted->Delete());
    EXPECT_EQ(Dbs::Statements().AsList(), std::vector{other});
    ASSERT_EQ(Dbs::Sales().Count(), 1);
    EXPECT_EQ((*Dbs::Sales().begin())->Statement(), other);
}

TEST_F(SalesTest, AnAssetHasTheSumsOfItsSales) {
    // The lines of a Connect statement bring royalties, but aren't downloads.
    const auto regular = AddStatement(StatementType::Regular), connect = AddStatement(StatementType::Connect);
    const DateTime july2(2021, 7, 2), august1(2021, 8, 1);
    AddSale(regular, "1", "0.10001", [&](SaleFields& f) { f.SalesDate = august1; });
    AddSale(regular, "1", "0.2", [&](SaleFields& f) { f.SalesDate = july2; });
    AddSale(connect, "1", "0.3");
    AddSale(connect, "1", "0.4");
    AddSale(regular, "another asset", "5");
    EXPECT_EQ(GetSaleAggregate("1").Downloads, 0) << "the sales are counted before AggregateAssetSales";
    WaitFor(Dbs::Sales().AggregateAssetSales());

    const AssetSaleAggregate& total = GetSaleAggregate("1");
    EXPECT_EQ(total.Downloads, 2);
    EXPECT_EQ(total.ConnectTransactions, 2);
    EXPECT_EQ(total.Royalty.ToDecimal(), Decimal::FromLiteral("1.00001"));
    EXPECT_EQ(total.RoyaltyConnect.ToDecimal(), Decimal::FromLiteral("0.7"));
    EXPECT_EQ(total.RPD(), Decimal::FromLiteral("0.500005")) << "the royalty per download is wrong";
    EXPECT_EQ(total.LastDownloadedAt, august1);
}

TEST_F(SalesTest, SalesAreAlsoAddedUpByRegionLicenceAndSite) {
    const auto statement = AddStatement();
    AddSale(statement, "1", "0.1", [](SaleFields& f) {
        f.Region = SaleRegion::US;
        f.ProductType = SaleProductType::Premium;
        f.Site = SaleSite::Quarrin;
    });
    AddSale(statement, "1", "0.2", [](SaleFields& f) {
        f.ProductType = SaleProductType::SubscriptionTeam;
        f.Site = SaleSite::Other;
    });
    WaitFor(Dbs::Sales().AggregateAssetSales());
    const AssetSaleAggregate& total = GetSaleAggregate("1");
    EXPECT_EQ(total.DownloadsUS, 1);
    EXPECT_EQ(total.DownloadsNonUS, 0);
    EXPECT_EQ(total.RoyaltyPremium.ToDecimal(), Decimal::FromLiteral("0.1"));
    EXPECT_EQ(total.DownloadsSubscription, 1);
    EXPECT_EQ(total.DownloadsCredits, 0);
    EXPECT_EQ(total.DownloadsQuarrin, 1);
    EXPECT_EQ(total.DownloadsLumbre, 0);
}

TEST_F(SalesTest, PaymentsFromDacsAreAddedUpUnderACommonID) {
    // DACS is a society that collects fees for all works of an artist. So its payments belong to no single asset, and
    // the ID in the statement means nothing.
    AddSale(AddStatement(), "any", "5", [](SaleFields& f) {
        f.ProductType = SaleProductType::DACSPayment;
        f.Site = SaleSite::PartnerPortal;
    });
    WaitFor(Dbs::Sales().AggregateAssetSales());
    EXPECT_EQ(GetSaleAggregate("DACS").DownloadsPartnerPortal, 1);
    EXPECT_EQ(GetSaleAggregate("DACS").RoyaltyCredits.ToDecimal(), Decimal(5));
    EXPECT_EQ(GetSaleAggregate("any").Downloads, 0);
}

TEST_F(SalesTest, OnlyTheFirstLineOfAnInvoiceCountsAsADownload) {
    // An invoice is one download, even if it has several lines. It counts for the asset in the first line: the one with
    // the earliest date, and on the same date the one with the lowest ID. In invoice 1, that is asset A. The royalties
    // of all lines count.
    const auto statement = AddStatement();
    const auto addLine = [&](const char* asset, const char* invoice, int day) {
        AddSale(statement, asset, "1", [=](SaleFields& f) {
            f.InvoiceNumber = invoice;
            f.SalesDate = DateTime(2021, 7, day);
        });
    };
    addLine("C", "invoice 1", 5);
    addLine("B", "invoice 1", 4);
    addLine("A", "invoice 1", 4);
    addLine("D", "invoice 2", 9);
    WaitFor(Dbs::Sales().AggregateAssetSales());
    EXPECT_EQ(GetSaleAggregate("A").Downloads, 1);
    EXPECT_EQ(GetSaleAggregate("B").Downloads, 0);
    EXPECT_EQ(GetSaleAggregate("C").Downloads, 0);
    EXPECT_EQ(GetSaleAggregate("C").Royalty.ToDecimal(), Decimal(1));
    EXPECT_EQ(GetSaleAggregate("D").Downloads, 1);
}

TEST_F(SalesTest, ALineOfAConnectStatementNeverCountsAsADownload) {
    // Each invoice counts as one download, for the asset that was sold first. Connect statements only list further
    // royalties, so their assets don't count, even if they have the earliest date.
    const auto setInvoiceAndDay = [](int day) {
        return [=](SaleFields& f) {
            f.InvoiceNumber = "same invoice";
            f.SalesDate = DateTime(2021, 7, day);
        };
    };
    AddSale(AddStatement(StatementType::Connect), "connect", "1", setInvoiceAndDay(1));
    AddSale(AddStatement(StatementType::Regular), "regular", "1", setInvoiceAndDay(4));
    WaitFor(Dbs::Sales().AggregateAssetSales());
    EXPECT_EQ(GetSaleAggregate("connect").Downloads, 0);
    EXPECT_EQ(GetSaleAggregate("regular").Downloads, 1);
}

TEST_F(SalesTest, MonthlyAveragesOfManyAssetsAddUpWithoutRoundingErrors) {
    // The asset has earned 1 dollar in seven months. So its royalty per month has an infinite number of decimals, and
    // must not be rounded before it is added to the total. The rounding errors of so many assets would add up to 71
    // cents.
    const ManualClock clock;
    constexpr int AssetCount = 100'000;
    const auto asset =
        AddAsset("1", [](AssetFields& f) { f.RawUploadedAt = DateTime::Now().AddDays(-7 * DaysPerMonth); });
    AddSale(AddStatement(), "1", "1");
    WaitFor(Dbs::Sales().AggregateAssetSales());
    const AssetsSaleAggregate totalOfOne(asset->Data(), &GetSaleAggregate("1"));
    AssetsSaleAggregate totalOfAll;
    for (int i = 0; i < AssetCount; ++i)
        totalOfAll.Add(totalOfOne);
    EXPECT_EQ(totalOfAll.RoyaltyPerMonth.ToDecimal().ToString(2), (asset->RoyaltyPerMonth() * AssetCount).ToString(2));
}

TEST_F(SalesTest, TheMonthlyAverageOfABatchHasNoRoundingErrors) {
    // Each asset of the batch has earned 1 dollar in seven months. So its royalty per month has an infinite number of
    // decimals. The program adds up these monthly royalties of all assets, and must round only the total.
    const ManualClock clock;
    constexpr int AssetCount = 100;
    // The agency's ID of the sold asset. All assets have the same one here, so a single sale is enough.
    const QString masterID = "1";
    const auto batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    std::shared_ptr<Asset> asset;
    for (int i = 0; i < AssetCount; ++i)
        asset = AddAsset(masterID, [&](AssetFields& f) {
            f.BatchID = batch->ID();
            f.RawUploadedAt = DateTime::Now().AddDays(-7 * DaysPerMonth);
        });
    AddSale(AddStatement(), masterID, "1");
    WaitFor(Dbs::Sales().AggregateAssetSales());
    EXPECT_EQ(BatchStatistics::GetForBatch(*batch).RoyaltyPerMonth.ToDecimal().ToString(5),
              (asset->RoyaltyPerMonth() * AssetCount).ToString(5));
}

TEST_F(SalesTest, ATermHasTheTotalSalesOfItsAssets) {
    constexpr qint32 Sea = 7, UsersOwnTerm = -8, UnusedTerm = 9;
    AddAsset("1", [&](AssetFields& f) {
        f.RawUploadedAt = DateTime::Now().AddDays(-10 * DaysPerMonth);
        f.TermRefs.IDs = {Sea, UsersOwnTerm};
        f.Statistics.Edit().RecentViews = 3;
    });
    AddAsset("2", [](AssetFields& f) { f.TermRefs.IDs = {Sea}; });
    const auto statement = AddStatement();
    AddSale(statement, "1", "10");
    AddSale(statement, "1", "20");
    WaitFor(Dbs::Sales().AggregateAssetSales());
    WaitFor(Dbs::Sales().AggregateTermSales());

    const AssetsSaleAggregate& sea = Dbs::Sales().TermSaleAggregate(Sea);
    EXPECT_EQ(sea.AssetCount, 2);
    EXPECT_EQ(sea.SellingAssets, 1);
    EXPECT_EQ(sea.RecentViews, 3);
    EXPECT_EQ(sea.RPI(), Decimal(15)) << "the royalty per asset is wrong";
    EXPECT_EQ(sea.STR(), Decimal::FromLiteral("0.5")) << "the fraction of sold assets is wrong";
    // The asset was uploaded ten months ago.
    EXPECT_EQ(sea.RoyaltyPerMonth.ToDecimal().ToString(2), "3.00");
    EXPECT_EQ(sea.DownloadsPerMonth.ToDecimal().ToString(2), "0.20");
    EXPECT_EQ(Dbs::Sales().TermSaleAggregate(UsersOwnTerm).Downloads, 2);
    EXPECT_EQ(Dbs::Sales().TermSaleAggregate(UnusedTerm).AssetCount, 0);
}

TEST_F(SalesTest, TheAssetsOfATermAreSortedByTheirRoyalties) {
    constexpr qint32 Sea = 7;
    const auto setTerm = [](AssetFields& f) { f.TermRefs.IDs = {Sea}; };
    const auto unsold = AddAsset("1", setTerm), best = AddAsset("2", setTerm);
    AddSale(AddStatement(), "2", "10");
    WaitFor(Dbs::Sales().AggregateAssetSales());
    WaitFor(Dbs::Sales().AggregateTermSales());
    constexpr size_t MaxCount = 10;
    EXPECT_EQ(WaitFor(Dbs::Sales().FindAssetsWithTermSortedByRoyalty(Sea, MaxCount)), (std::vector{best, unsold}));
    EXPECT_EQ(WaitFor(Dbs::Sales().FindAssetsWithTermSortedByRoyalty(Sea, 1)), std::vector{best});
}

TEST_F(SalesTest, TheSumsOfAStatementAreCalculatedFromItsSales) {
    const auto statement = AddStatement(), withoutSales = AddStatement();
    AddSale(statement, "1", "1.5", [](SaleFields& f) { f.LicenseFee = Money(Decimal(4)); });
    AddSale(statement, "2", "2.25");
    WaitFor(Dbs::Sales().RecalcStatements());
    EXPECT_EQ(statement->Data().Actual_GrossRoyalty, Decimal::FromLiteral("3.75"));
    EXPECT_EQ(statement->Data().Actual_LicenseFee, Decimal(4));
    EXPECT_EQ(withoutSales->Data().Actual_GrossRoyalty, Decimal(0));
}

TEST_F(SalesTest, AStatementThatIsImportedDuringTheCalculationKeepsItsSums) {
    // The import of a statement stores the sums of its sales. RecalcStatements calculates them again for all statements
    // that exist when it starts.
    AddSale(AddStatement(), "1", "1.5");
    auto calculation = Dbs::Sales().RecalcStatements();
    const auto imported = AddStatement();
    imported->Change([](StatementFields& f) { f.Actual_GrossRoyalty = Decimal(7); });
    WaitFor(std::move(calculation));
    EXPECT_EQ(imported->Data().Actual_GrossRoyalty, Decimal(7))
        << "the calculation has replaced the sum, although it doesn't know the new sales";
}

TEST_F(SalesTest, ASearchFindsASaleOnlyIfItHasAllWords) {
    const auto sale = AddSale(AddStatement(StatementType::Connect), "4711", "0",
                              [](SaleFields& f) { f.ProductType = SaleProductType::VideoHD; });
    for (const char* text : {"", "471", "video 2021-07", "connect"})
        EXPECT_TRUE(sale->PassesFilter(FilterData(text))) << text;
    EXPECT_FALSE(sale->PassesFilter(FilterData("video nowhere"))) << "not all words match";
}

TEST_F(SalesTest, ASearchForIncomeFindsOnlySalesWithARoyalty) {
    // No sale contains this word. In a search, it stands for all sales with a royalty.
    const auto statement = AddStatement();
    EXPECT_FALSE(AddSale(statement, "1", "0")->PassesFilter(FilterData("income")));
    EXPECT_TRUE(AddSale(statement, "1", "2")->PassesFilter(FilterData("income")));
}

TEST_F(SalesTest, TheListOfSalesHidesTypesThatTheUserHasSwitchedOff) {
    const auto sale = AddSale(AddStatement(StatementType::Connect), "4711", "0",
                              [](SaleFields& f) { f.AssetType = AssetType::EditorialPhoto; });
    constexpr qint32 EditorialPhotos = 0x8, ConnectSales = 0x2;
    Dbs::Options().SetFlag(FlagBank::SaleListAssetType, false, EditorialPhotos);
    EXPECT_FALSE(sale->PassesFilter({})) << "the user has hidden sales of editorial photos";
    AddAsset("4711", [](AssetFields& f) { f.Type = AssetType::Photo; });
    EXPECT_TRUE(sale->PassesFilter({})) << "the type in the catalogue must count, not the type in the statement";
    Dbs::Options().SetFlag(FlagBank::SaleListType, false, ConnectSales);
    EXPECT_FALSE(sale->PassesFilter({})) << "the user has hidden sales of Connect statements";
}

} // namespace

} // namespace Velmora
