#include "agency/Activities.h"
#include "agency/Boards.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "catalogue/Assets.h"
#include "operations/Macro_AggregateAssetSales.h"
#include "operations/Macro_AggregateBoardSales.h"
#include "operations/Macro_AggregateTermSales.h"
#include "operations/Macro_RecalcStatements.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/BatchStatistics.h"
#include "submission/Batches.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

constexpr qint32 TermID = 7;

class AggregateTest : public TestWorld {
protected:
    AggregateTest() {
        Env::Init(Env::Current().AccountDirName);
        Macros::Init();
    }

    ~AggregateTest() override { Macros::Close(); }

    static std::shared_ptr<Sale> AddSale(const QString& masterID, int royalty) {
        const auto sale = std::make_shared<Sale>();
        sale->Change([&](SaleFields& f) {
            f.AssetMasterID = masterID;
            f.GrossRoyalty = Money(Decimal(royalty));
        });
        return Dbs::Sales().AddOrUpdate(sale);
    }

    /// Adds an asset that has the term TermID and was sold once. Returns a new board that contains this asset.
    static std::shared_ptr<Board> AddSoldAssetOnBoard() {
        const auto asset = std::make_shared<Asset>();
        asset->Change([](AssetFields& f) {
            f.MasterID = "1";
            f.TermRefs.IDs = {TermID};
        });
        Dbs::Assets().AddOrUpdate(asset, true);
        AddSale("1", 3);
        const auto board = std::make_shared<Board>();
        board->Change([](BoardFields& f) { f.AssetMasterIDs = {"1"}; });
        return Dbs::Boards().AddOrUpdate(board);
    }

    static Decimal GetRoyalty(const QString& masterID) {
        return Dbs::Sales().AssetSaleAggregate(masterID).Royalty.ToDecimal();
    }
};

TEST_F(AggregateTest, RequestsThatComeDuringARunShareTheNextOne) {
    WaitFor(Dbs::UnpersistFromFileAsync());
    auto& operation = Macros::AggregateAssetSales();
    int runCount = 0;
    const Connection onStatus = operation.StatusChanged.connect([&](bool isRunning) { runCount += isRunning; });
    AddSale("1", 3);
    const auto first = operation.AggregateAsync();
    // The first run may have missed this sale, so these two requests need another run.
    AddSale("1", 4);
    const auto second = operation.AggregateAsync();
    WaitFor(operation.AggregateAsync());
    EXPECT_TRUE(first.isReady() && second.isReady());
    EXPECT_EQ(runCount, 2);
    EXPECT_EQ(GetRoyalty("1"), Decimal(3 + 4));
}

TEST_F(AggregateTest, TheTotalsOfBoardsAreUpdatedAutomaticallyAfterThoseOfAssets) {
    WaitFor(Dbs::UnpersistFromFileAsync());
    const auto board = AddSoldAssetOnBoard();
    Macros::AggregateAssetSales().Aggregate();
    EXPECT_TRUE(RunUntil([&] { return Dbs::Sales().BoardSaleAggregate(board->ID()).SellingAssets == 1; }));
}

TEST_F(AggregateTest, TheTotalsOfTermsAreOnlyUpdatedOnRequest) {
    // At its start, the program adds up the sales of assets and then those of boards. It adds up those of terms only
    // when the user opens the list of terms, or exports it.
    WaitFor(Dbs::UnpersistFromFileAsync());
    const auto board = AddSoldAssetOnBoard();
    Macros::AggregateAssetSales().Aggregate();
    // The totals of boards are the last ones that are updated automatically.
    ASSERT_TRUE(RunUntil([&] { return Dbs::Sales().BoardSaleAggregate(board->ID()).SellingAssets == 1; }));
    EXPECT_EQ(Dbs::Sales().TermSaleAggregate(TermID).SellingAssets, 0);
    WaitFor(Macros::AggregateTermSales().AggregateAsync());
    EXPECT_EQ(Dbs::Sales().TermSaleAggregate(TermID).SellingAssets, 1);
}

TEST_F(AggregateTest, TheSumOfHugeViewCountsFromADamagedFileDoesNotOverflow) {
    WaitFor(Dbs::UnpersistFromFileAsync());
    constexpr qint32 MaxViews = std::numeric_limits<qint32>::max();
    const auto batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    for (int i = 0; i < 2; ++i) {
        const auto asset = std::make_shared<Asset>(*batch);
        asset->Change([](AssetFields& f) {
            f.TermRefs.IDs = {TermID};
            f.Statistics.Edit().RecentViews = MaxViews;
        });
        Dbs::Assets().AddOrUpdate(asset, true);
    }
    WaitFor(Macros::AggregateTermSales().AggregateAsync());
    EXPECT_EQ(Dbs::Sales().TermSaleAggregate(TermID).RecentViews, 2 * qint64(MaxViews));
    EXPECT_EQ(BatchStatistics::GetForBatch(*batch).RecentViews, 2 * qint64(MaxViews));

    // The entry of a day stores the views of all assets in 32 bits, so it has the largest possible number.
    Dbs::Activities().RegisterNewEntry(DateTime(2021, 1, 1), 0, 0, 0);
    EXPECT_EQ((*Dbs::Activities().begin())->Data().TotalViews(), MaxViews);
}

TEST_F(AggregateTest, ARequestBeforeTheCatalogueIsLoadedOnlyShowsAnAlert) {
    // This test doesn't load the catalogue, unlike the others.
    WaitFor(Macros::AggregateAssetSales().AggregateAsync());
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::CatalogStillLoading)));
}

TEST_F(AggregateTest, StatementsAreRecalculatedOnlyIfAFlagRequestsItAndThisClearsTheFlag) {
    WaitFor(Dbs::UnpersistFromFileAsync());
    const auto statement = Dbs::Statements().AddOrUpdate(std::make_shared<Statement>());
    AddSale("1", 3)->Change([&](SaleFields& f) { f.StatementID = statement->ID(); });
    auto& operation = Macros::RecalcStatements();
    operation.RequestIfNeeded();
    EXPECT_FALSE(operation.Running()) << "the statements are recalculated without the flag";

    // The program sets this flag when it loads statements of an older version, which have no totals.
    Dbs::Admin().Change([](AdminFields& f) { f.Flags.Set(AdminFlag::RecalcStatements, true); });
    operation.RequestIfNeeded();
    EXPECT_TRUE(RunUntil([&] { return !operation.Running(); }));
    EXPECT_EQ(statement->Data().Actual_GrossRoyalty, Decimal(3));
    EXPECT_FALSE(Dbs::Admin().Data().Flags.Is(AdminFlag::RecalcStatements))
        << "each start of the program would recalculate the statements";
}

} // namespace

} // namespace Velmora
