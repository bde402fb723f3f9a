/*
 * Checks the commands of the statement list and the sale list, above all what a deleted statement
 * takes with it: its sales, its copied file and its share of an asset's royalties. The fixture
 * loads the databases and starts the macros, and static helpers add linked statements, sales,
 * assets and batches. Commands run through CommandExec, and answers for their questions have to be
 * queued in Platform().answers beforehand. Part of the work after a deletion finishes later, so
 * tests wait for it with RunUntil.
 */
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "catalogue/Assets.h"
#include "grids/SaleGrid.h"
#include "grids/StatementGrid.h"
#include "media/Img.h"
#include "operations/Macro_AggregateAssetSales.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

// Fixture with running macros, which the test of the royalties works with.
class StatementSaleCommandsTest : public TestWorld {
protected:
    // The order matters: the environment is set first, then the test waits until the databases are
    // loaded, and only then do the macros start.
    StatementSaleCommandsTest() {
        Env::Init("Account3");
        WaitFor(Dbs::UnpersistFromFileAsync());
        Macros::Init();
    }

    // This runs before the destructor of TestWorld, so the macros are closed while the world they
    // work in still exists.
    ~StatementSaleCommandsTest() override { Macros::Close(); }

    // The statement is added first, because its sales refer to its ID. These sales have no asset.
    static std::shared_ptr<Statement> AddStatement(int saleCount) {
        const auto statement = Dbs::Statements().AddOrUpdate(std::make_shared<Statement>());
        for (int i = 0; i < saleCount; ++i)
            AddSale({}, statement);
        return statement;
    }

    // A sale refers to its asset by the MasterID and to its statement by the ID. Without them the
    // fields hold an empty text and a null ID. Each sale brings 2, which the test of the royalties
    // adds up.
    static std::shared_ptr<Sale> AddSale(const std::shared_ptr<Asset>& asset,
                                         const std::shared_ptr<Statement>& statement = {}) {
        const auto sale = std::make_shared<Sale>();
        sale->Change([&](SaleFields& f) {
            f.AssetMasterID = asset ? asset->MasterID() : QString();
            f.StatementID = statement ? statement->ID() : QUuid();
            f.GrossRoyalty = Money(Decimal(2));
        });
        return Dbs::Sales().AddOrUpdate(sale);
    }

    static std::shared_ptr<Batch> AddBatch(const QString& name) {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) { f.Name = name; });
        return Dbs::Batches().AddOrUpdate(batch);
    }

    static std::shared_ptr<Asset> AddAsset(const std::shared_ptr<Batch>& batch) {
        const auto asset = std::make_shared<Asset>();
        asset->Change([&](AssetFields& f) {
            // The count doesn't include this asset yet. With an empty database the first asset
            // gets "100" and the next one "101", so the IDs differ as long as a test only adds
            // assets. Two assets with one MasterID would share their sales.
            f.MasterID = QString::number(100 + Dbs::Assets().Count());
            f.BatchID = batch ? batch->ID() : QUuid();
        });
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    /// Returns how often the user has run a command.
    static quint32 Count(UIEvent event) { return Dbs::Admin().Data().Session.UIEvents[size_t(event)]; }
};

TEST_F(StatementSaleCommandsTest, StatementsAreDeletedOnlyIfTheUserAgrees) {
    using enum StatementGridCommand;
    const auto july = AddStatement(/*saleCount*/ 1), august = AddStatement(/*saleCount*/ 1);
    EXPECT_EQ(StatementGrid::CommandAllow(Delete, {july}).Title, "Delete…");
    EXPECT_EQ(StatementGrid::CommandAllow(Delete, {july, august}).Title, "Delete 2 Items…");
    const bool confirmsDeletion = false;
    // The no is queued explicitly. One question covers both statements.
    Platform().answers = {confirmsDeletion};
    StatementGrid::CommandExec(Delete, {july, august});
    EXPECT_EQ(Platform().questions.size(), 1);
    EXPECT_EQ(Dbs::Statements().Count(), 2);
}

TEST_F(StatementSaleCommandsTest, DeletingStatementsAlsoDeletesTheirSalesAndFiles) {
    // 42 sales are to be deleted and 3 have to remain. The number is this large so that an event
    // for each sale would be noticed.
    const auto july = AddStatement(/*saleCount*/ 40), august = AddStatement(/*saleCount*/ 2),
               september = AddStatement(/*saleCount*/ 3);
    const QString copiedFile = Img::GetFilePathForImage(ImgSize::Statement, july->ID(), ImgType::dat);
    // QFile doesn't create missing folders, so mkpath comes first. The temporary QFile is closed
    // at the end of the statement and leaves an empty file behind.
    ASSERT_TRUE(QDir().mkpath(QFileInfo(copiedFile).path()) && QFile(copiedFile).open(QFile::WriteOnly));
    int saleEvents = 0;
    // Connected after the records were added and before the command runs, so that the count is
    // about the deletion. The unthrottled signal is used because a throttled one could hide
    // repeated events.
    const Connection onSalesChanged =
        Dbs::Sales().CollectionChangedUnthrottled.connect([&](const auto&) { ++saleEvents; });

    const bool confirmsDeletion = true;
    Platform().answers = {confirmsDeletion};
    StatementGrid::CommandExec(StatementGridCommand::Delete, {july, august});
    // The statements have to be gone when CommandExec returns. The file and the sales may follow
    // later, so the next lines wait for them.
    EXPECT_EQ(Dbs::Statements().AsList(), std::vector{september});
    EXPECT_TRUE(RunUntil([&] { return !QFile::exists(copiedFile); }));
    ASSERT_TRUE(RunUntil([&] { return saleEvents > 0; }));
    ASSERT_EQ(Dbs::Sales().Count(), 3) << "not only the sales of September remain";
    for (const auto& sale : Dbs::Sales())
        EXPECT_EQ(sale->Statement(), september);
    EXPECT_EQ(saleEvents, 1) << "each deleted sale has raised an event, which would block the lists if there were many";
    EXPECT_EQ(Count(UIEvent::DeleteStatements), 1U);
}

TEST_F(StatementSaleCommandsTest, AnAssetLosesTheRoyaltiesOfADeletedStatement) {
    const auto july = AddStatement(/*saleCount*/ 0), september = AddStatement(/*saleCount*/ 0);
    const auto soldAsset = AddAsset({});
    // Each sale has brought $2.
    AddSale(soldAsset, july);
    AddSale(soldAsset, september);
    // AddSale doesn't set the sum of the asset, so it has to be calculated once before the
    // deletion: 2 + 2 = 4.
    WaitFor(Macro_AggregateAssetSales::AggregateAllAsync());
    EXPECT_EQ(soldAsset->Sales().Royalty.ToDecimal(), Decimal(4));
    const bool confirmsDeletion = true;
    Platform().answers = {confirmsDeletion};
    StatementGrid::CommandExec(StatementGridCommand::Delete, {july});
    // The test doesn't start the calculation again. The deletion has to bring it about, and 4 - 2
    // = 2 remains.
    EXPECT_TRUE(RunUntil([&] { return soldAsset->Sales().Royalty.ToDecimal() == Decimal(2); }));
}

TEST_F(StatementSaleCommandsTest, AnAlertSaysThatASaleCanOnlyBeDeletedWithItsStatement) {
    const auto sale = AddSale({});
    // The command is enabled although it deletes nothing, because a disabled one couldn't explain
    // why.
    EXPECT_TRUE(SaleGrid::CommandAllow(SaleGridCommand::Delete, {sale}).IsAllowed) << "the user can't see the alert";
    SaleGrid::CommandExec(SaleGridCommand::Delete, MakeSharedList<Sale>({sale}));
    EXPECT_EQ(Platform().alerts.size(), 1);
    EXPECT_EQ(Dbs::Sales().Count(), 1) << "the sale was deleted";
}

TEST_F(StatementSaleCommandsTest, GoToBatchIsEnabledIfTheSoldAssetsHaveACommonBatch) {
    // The program looks for the first sold asset with a batch, and compares all later ones with it. So a sale without a
    // batch only prevents the command if it comes later. This difference has no purpose of its own.
    const auto sea = AddBatch("Sea"), hills = AddBatch("Hills");
    // Every sale has an asset of its own, so the first two have only the batch in common. A batch
    // can be missing in two ways: the asset has none, or the sale has no asset.
    const auto saleInSea = AddSale(AddAsset(sea)), otherSaleInSea = AddSale(AddAsset(sea)),
               saleInHills = AddSale(AddAsset(hills)), saleWithoutBatch = AddSale(AddAsset({})),
               saleWithoutAsset = AddSale({});

    const struct {
        const char* label;
        SaleGrid::Selection sales;
        bool isAllowed;
    } cases[] = {
        {.label = "one batch", .sales = {saleInSea, otherSaleInSea}, .isAllowed = true},
        {.label = "the sales without a batch come first",
         .sales = {saleWithoutAsset, saleWithoutBatch, otherSaleInSea},
         .isAllowed = true},
        {.label = "the sale without a batch comes later", .sales = {saleInSea, saleWithoutAsset}, .isAllowed = false},
        {.label = "two batches", .sales = {saleInSea, saleInHills}, .isAllowed = false},
        {.label = "no batch", .sales = {saleWithoutBatch}, .isAllowed = false},
        {.label = "no sale", .sales = {}, .isAllowed = false},
    };

    for (const auto& [label, sales, isAllowed] : cases) {
        const auto state = SaleGrid::CommandAllow(SaleGridCommand::GoToBatch, sales);
        EXPECT_EQ(state.IsAllowed, isAllowed) << label;
        EXPECT_EQ(state.Title, isAllowed ? "Go to Batch “Sea”" : "") << label;
    }
}

TEST_F(StatementSaleCommandsTest, GoToBatchMakesTheBatchOfASoldAssetActiveAndSelectsTheAssetThere) {
    const auto sea = AddBatch("Sea");
    const auto saleInSea = AddSale(AddAsset(sea)), saleWithoutAsset = AddSale({});
    // The first sale leads nowhere, so the command has to go on to the second. The asset to select
    // is then the one of that sale, not of the first in the list.
    SaleGrid::CommandExec(SaleGridCommand::GoToBatch, MakeSharedList<Sale>({saleWithoutAsset, saleInSea}));
    EXPECT_EQ(Dbs::Admin().ActiveBatchID(), sea->ID());
    EXPECT_EQ(Platform().openedSections, (std::vector{std::pair(UISection::Assets, saleInSea->Asset()->ID())}));
    SaleGrid::CommandExec(SaleGridCommand::GoToBatch, MakeSharedList<Sale>({saleWithoutAsset}));
    EXPECT_EQ(Dbs::Admin().ActiveBatchID(), sea->ID()) << "the active batch changed although there was none to go to";
}

} // namespace

} // namespace Velmora
