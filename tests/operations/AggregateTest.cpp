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

    static std::shared_ptr<Sale> AddSale(const QString& masterID) {
        const auto sale = std::make_shared<Sale>();
        sale->Change([&](SaleFields& f) {
            f.AssetMasterID = masterID;
            f.GrossRoyalty = Money(Decimal(3));
        });
        return Dbs::Sales().AddOrUpdate(sale);
    }

    static Decimal GetRoyalty(const QString& masterID) {
        return Dbs::Sales().AssetSaleAggregate(masterID).Royalty.ToDecimal();
    }
};

TEST_F(AggregateTest, RequestsDuringARunShareOneMoreRun) {
    WaitFor(Dbs::UnpersistFromFileAsync());
    auto& assets = Macros::AggregateAssetSales();
    int runs = 0;
    const Connection onStatus = assets.StatusChanged.connect([&](bool running) { runs += running; });
    AddSale("1");
    auto first = assets.AggregateAsync();
    AddSale("1");
    auto second = assets.AggregateAsync();
    WaitFor(assets.AggregateAsync());
    EXPECT_EQ(GetRoyalty("1"), Decimal(6));
    EXPECT_TRUE(first.isReady() && second.isReady());
    EXPECT_EQ(runs, 2);
}

TEST_F(AggregateTest, TheTotalsOfBoardsAreUpdatedAfterThoseOfAssets) {
    WaitFor(Dbs::UnpersistFromFileAsync());
    const auto asset = std::make_shared<Asset>();
    asset->Change([](AssetFields& f) {
        f.MasterID = "1";
        f.TermRefs.IDs = {TermID};
    });
    Dbs::Assets().AddOrUpdate(asset, true);
    const auto board = std::make_shared<Board>();
    board->Change([](BoardFields& f) { f.AssetMasterIDs = {"1"}; });
    Dbs::Boards().AddOrUpdate(board);
    AddSale("1");
    Macros::AggregateAssetSales().Aggregate();
    EXPECT_TRUE(RunUntil([&] { return Dbs::Sales().BoardSaleAggregate(board->ID()).SellingAssets == 1; }));
    EXPECT_EQ(Dbs::Sales().TermSaleAggregate(TermID).SellingAssets, 0);
    WaitFor(Macros::AggregateTermSales().AggregateAsync());
    EXPECT_EQ(Dbs::Sales().TermSaleAggregate(TermID).SellingAssets, 1);
}

TEST_F(AggregateTest, HugeNumbersFromADamagedFileCauseNoOverflow) {
    WaitFor(Dbs::UnpersistFromFileAsync());
    constexpr qint32 MaxCount = std::numeric_limits<qint32>::max();
    const auto batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    for (int i = 0; i < 2; ++i) {
        const auto asset = std::make_shared<Asset>(*batch);
        asset->Change([](AssetFields& f) {
            f.TermRefs.IDs = {TermID};
            f.Statistics.Edit().RecentViews = MaxCount;
        });
        Dbs::Assets().AddOrUpdate(asset, true);
    }
    WaitFor(Macros::AggregateTermSales().AggregateAsync());
    EXPECT_EQ(Dbs::Sales().TermSaleAggregate(TermID).RecentViews, 2 * qint64(MaxCount));
    EXPECT_EQ(BatchStatistics::GetForBatch(*batch).RecentViews, 2 * qint64(MaxCount));
    Dbs::Activities().RegisterNewEntry(DateTime(2021, 1, 1), 0, 0, 0);
    EXPECT_EQ((*Dbs::Activities().begin())->Data().TotalViews(), MaxCount);
}

TEST_F(AggregateTest, NoSalesAreAddedUpBeforeTheCatalogueIsLoaded) {
    WaitFor(Macros::AggregateAssetSales().AggregateAsync());
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::CatalogStillLoading)));
}

TEST_F(AggregateTest, StatementsAreRecalculatedOnceIfTheirFlagIsSet) {
    WaitFor(Dbs::UnpersistFromFileAsync());
    const auto statement = Dbs::Statements().AddOrUpdate(std::make_shared<Statement>());
    const auto sale = AddSale("1");
    sale->Change([&](SaleFields& f) { f.StatementID = statement->ID(); });
    auto& recalc = Macros::RecalcStatements();
    const auto isFlagSet = [] { return Dbs::Admin().Data().Flags.Is(AdminFlag::RecalcStatements); };
    recalc.RequestIfNeeded();
    EXPECT_FALSE(recalc.Running());
    Dbs::Admin().Change([](AdminFields& f) { f.Flags.Set(AdminFlag::RecalcStatements, true); });
    recalc.RequestIfNeeded();
    EXPECT_TRUE(RunUntil([&] { return !recalc.Running(); }));
    EXPECT_EQ(statement->Data().Actual_GrossRoyalty, Decimal(3));
    EXPECT_FALSE(isFlagSet());
}

} // namespace

} // namespace Velmora
