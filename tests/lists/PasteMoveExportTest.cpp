#include "appkit/NSComboBox.h"
#include "appkit/NSVLTableView.h"
#include "catalogue/AssetDeletion.h"
#include "catalogue/Assets.h"
#include "desktop/ListsTest.h"
#include "grids/AssetGrid.h"
#include "grids/BatchGrid.h"
#include "grids/BoardGrid.h"
#include "grids/ReleaseGrid.h"
#include "grids/SaleGrid.h"
#include "grids/StatementGrid.h"
#include "grids/TermGrid.h"
#include "operations/Macro_MoveAssets.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "support/SampleUploads.h"

#include <QPlainTextEdit>

namespace Velmora {

namespace {

class PasteMoveExportTest : public ListsTest {
protected:
    static std::shared_ptr<Asset> AddAsset(const QString& title, AssetType type = AssetType::Photo) {
        const auto asset = std::make_shared<Asset>(*Dbs::Batches().AddOrUpdate(std::make_shared<Batch>()));
        asset->SetTitle(title);
        asset->Change([&](AssetFields& f) { f.Type = type; });
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    /// Adds an asset that was uploaded. Moving it takes a moment, because its file must be copied.
    static std::shared_ptr<Asset> AddUploadedAsset(const QString& title, int fileSize = 9 << 20) {
        const auto asset = AddAsset(title);
        asset->Change([](AssetFields& f) {
            f.KRTID = "7";
            f.Status = AssetStatus::ReadySubmit;
        });
        SampleUploads::WriteFile(asset->LocalCopyFilePath(), QByteArray(fileSize, 'x'));
        return asset;
    }

    /// Checks the export command of a list. It needs selected records, exports them, and is counted under `event`.
    template <typename Grid, typename Command>
    void ExpectExport(ExportType type, UIEvent event) {
        EXPECT_FALSE(Grid::CommandAllow(Command::Export, {}).IsAllowed);
        const typename Grid::Selection two(2);
        EXPECT_TRUE(Grid::CommandAllow(Command::Export, two).IsAllowed);
        if constexpr (requires { Grid::CommandExec(Command::Export, MakeSharedList(two)); })
            Grid::CommandExec(Command::Export, MakeSharedList(two));
        else
            Grid::CommandExec(Command::Export, two);
        EXPECT_EQ(Platform().itemsToExport.Type(), type);
        EXPECT_EQ(Platform().itemsToExport.Count(), 2);
        EXPECT_EQ(Dbs::Admin().Data().Session.UIEvents[size_t(event)], 1);
    }
};

TEST_F(PasteMoveExportTest, PasteUsesTheLastAssetThatWasCopiedOnItsOwn) {
    // "Paste" copies the metadata of one asset into others. If the user copies several assets, for example for a
    // spreadsheet, "Paste" still uses the single one that was copied before.
    const auto oak = AddAsset("Oak");
    AddAsset("Ash");
    auto& list = Open(UISection::Assets);
    ClickRow(list, "Oak");
    list.copy();
    list.selectAll();
    list.copy();
    QTest::keyClick(&list, Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(Platform().pasteSource, oak);
    EXPECT_EQ(Platform().dialogAssets.size(), 2) << "the metadata isn't pasted into all selected assets";
}

TEST_F(PasteMoveExportTest, PasteDoesNothingWithoutACopiedAssetOrWithoutAnotherTarget) {
    AddAsset("Oak");
    auto& list = Open(UISection::Assets);
    ClickRow(list, "Oak");
    list.paste();
    EXPECT_TRUE(Platform().openedDialogs.isEmpty()) << "the dialog has opened, although no asset was copied";
    list.copy();
    list.paste();
    EXPECT_TRUE(Platform().openedDialogs.isEmpty()) << "the dialog would paste the asset into itself";
}

TEST_F(PasteMoveExportTest, PasteIsDisabledAfterTheCopiedAssetWasDeleted) {
    const auto oak = AddAsset("Oak"), ash = AddAsset("Ash");
    auto& list = Open(UISection::Assets);
    ClickRow(list, "Oak");
    list.copy();
    ASSERT_TRUE(AssetGrid::CommandAllow(AssetGridCommand::Paste, {ash}).IsAllowed);
    Dbs::Assets().Remove(oak);
    EXPECT_FALSE(AssetGrid::CommandAllow(AssetGridCommand::Paste, {ash}).IsAllowed);
}

TEST_F(PasteMoveExportTest, PhotosAndVideosCannotBeMovedTogether) {
    // A batch contains only one kind of media.
    AssetGrid::CommandExec(AssetGridCommand::Move, {AddAsset("Oak"), AddAsset("Elm", AssetType::Video)});
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::MoveMixedMedia)));
    EXPECT_TRUE(Platform().openedDialogs.isEmpty());
}

TEST_F(PasteMoveExportTest, TheMoveCommandIgnoresDeletedAssets) {
    const auto photo = AddAsset("Oak"), deleted = AddAsset("Ash", AssetType::EditorialPhoto);
    deleted->SetIsDeletedAndNotify(true);
    EXPECT_FALSE(AssetGrid::CommandAllow(AssetGridCommand::Move, {deleted}).IsAllowed);
    EXPECT_EQ(AssetGrid::CommandAllow(AssetGridCommand::Move, {photo, deleted}).Title, "Move 1 of 2");
    AssetGrid::CommandExec(AssetGridCommand::Move, {photo, deleted});
    EXPECT_EQ(Platform().openedDialogs, QStringList("Move"));
}

TEST_F(PasteMoveExportTest, MovedAssetsStaySelectedIfTheListShowsTheirNewBatch) {
    // The list shows the assets of the active batch. While the assets are being moved, the user may choose the new
    // batch as the active one.
    const auto newBatch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    for (const bool showsNewBatch : {true, false}) {
        SCOPED_TRACE(showsNewBatch ? "the list shows the new batch" : "the list shows the old batch");
        // "Oak" is only on this computer, so it is moved itself. The portal already has "Ash", so the new batch gets a
        // copy of it.
        const auto local = AddAsset("Oak");
        const auto oldBatch = local->Batch();
        const auto uploaded = std::make_shared<Asset>(*oldBatch);
        uploaded->Change([](AssetFields& f) {
            f.Title = "Ash";
            f.KRTID = "7";
            f.Status = AssetStatus::ReadySubmit;
        });
        Dbs::Assets().AddOrUpdate(uploaded, true);
        Dbs::Admin().SetActiveBatch(oldBatch);
        auto& list = Open(UISection::Assets);
        list.selectAll();
        ASSERT_EQ(list.SelectedRowCount(), 2);

        auto move = Macros::MoveAssets().MoveAsync({local, uploaded}, newBatch);
        if (showsNewBatch)
            Dbs::Admin().SetActiveBatch(newBatch);
        WaitFor(std::move(move));
        ProcessChanges();
        EXPECT_EQ(GetColumnTexts(list, "Title"), showsNewBatch ? QStringList({"Ash", "Oak"}) : QStringList());
        EXPECT_EQ(list.SelectedRowCount(), showsNewBatch ? 2 : 0);
        // Empty the new batch for the next case.
        WaitFor(DeleteAssets(QSet(newBatch->AssetIDs())));
    }
}

TEST_F(PasteMoveExportTest, TheAssetSelectedLastStaysSelectedWhenAnEarlierMoveEnds) {
    // The portal has both assets, so a move replaces each of them by a copy. When a move ends, the list selects this
    // copy, but only if the user hasn't selected another asset meanwhile. Here the user moves "Ash", and then selects
    // and moves "Oak" while the first move is still running.
    const auto target = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    constexpr int SmallFile = 1, LargeFile = 20 << 20;
    const auto quick = AddUploadedAsset("Ash", SmallFile), slow = AddUploadedAsset("Oak", LargeFile);
    auto& list = Open(UISection::Assets);
    const auto getSelectedTitles = [&] {
        QStringList titles;
        for (const int row : list.SelectedRows())
            titles << GetColumnTexts(list, "Title").value(row);
        return titles;
    };
    std::vector<Task<>> moves;
    for (const auto& asset : {quick, slow}) {
        ClickRow(list, asset->Title());
        moves.push_back(Macros::MoveAssets().MoveAsync({asset}, target));
    }
    for (Task<>& move : moves) {
        WaitFor(std::move(move));
        ProcessChanges();
        EXPECT_EQ(getSelectedTitles(), QStringList("Oak")) << "perhaps the end of the first move has selected \"Ash\"";
    }
}

TEST_F(PasteMoveExportTest, TextTypedDuringAMoveIsStoredInTheMovedAsset) {
    // The portal has this asset, so the move replaces it by a copy while the user is typing its title.
    Dbs::Admin().Change([](AdminFields& f) {
        for (const auto& [type, name] : EnumMembers<AssetAPIType>)
            f.FieldRestrictions.ByType[type].Fields = {{FieldDef::Title, {}}};
    });
    const auto target = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    const auto asset = AddUploadedAsset("Ash");
    auto& list = Open(UISection::Assets);
    ClickRow(list, "Ash");
    // Ctrl+E opens the form beside the list.
    QTest::keyClick(&list, Qt::Key_E, Qt::ControlModifier);
    auto& title = Find<NSComboBox>(Pane(), "title");
    auto move = Macros::MoveAssets().MoveAsync({asset}, target);
    title.setFocus();
    QTest::keyClick(&title, Qt::Key_End);
    QTest::keyClicks(&title, " in ");
    WaitFor(std::move(move));
    ProcessChanges();
    QTest::keyClicks(&title, "autumn");
    constexpr int LongerThanSaveDelay = 1000;
    clock_.Advance(LongerThanSaveDelay);
    ASSERT_EQ(target->Assets().size(), 1);
    EXPECT_EQ(target->Assets().front()->Title(), "Ash in autumn");
    EXPECT_EQ(title.currentText(), "Ash in autumn");
}

TEST_F(PasteMoveExportTest, AKeywordCanBeTypedToTheEndAfterASelectedAssetWasRemoved) {
    // Two assets are selected, and the user is typing a keyword for both. Then a sync removes one of them. The user
    // must be able to finish the word for the other one.
    AddAsset("Ash");
    const auto oak = AddAsset("Oak"), other = AddAsset("Elm");
    auto& list = Open(UISection::Assets);
    ClickRow(list, "Ash");
    ClickRow(list, "Oak", Qt::ControlModifier);
    // Alt+K opens the keywords beside the list.
    QTest::keyClick(&list, Qt::Key_K, Qt::AltModifier);
    auto& keywords = Find<QPlainTextEdit>(Pane(), "keywordField");
    QTest::keyClicks(&keywords, "sun");

    // In the difficult case, the list drops the removed asset before the form does:
    // - All the time, another asset keeps changing. Therefore, the list is updated only after 1500 ms.
    // - After 1450 ms, one of the selected assets is removed. The form would notice this 100 ms later.
    constexpr int ListUpdateMs = 1500, StepMs = 50, RemovalMs = ListUpdateMs - StepMs;
    for (int time = 0; time < ListUpdateMs + 3 * StepMs; time += StepMs) {
        if (time == RemovalMs)
            Dbs::Assets().Remove(oak);
        other->SetUploadOrderAndNotify(time);
        clock_.Advance(StepMs);
        ProcessDueEvents();
    }
    ASSERT_EQ(list.SelectedRowCount(), 1);
    QTest::keyClicks(&keywords, "set");
    EXPECT_EQ(keywords.toPlainText(), "sunset") << "the removal has emptied the field in the middle of the word";
}

TEST_F(PasteMoveExportTest, EachListExportsItsSelectedRecords) {
    // This function also checks that the command needs selected records and is counted under the given event.
    ExpectExport<AssetGrid, AssetGridCommand>(ExportType::Assets, UIEvent::ExportAssets);
    ExpectExport<ReleaseGrid, ReleaseGridCommand>(ExportType::Releases, UIEvent::ExportReleases);
    ExpectExport<BatchGrid, BatchGridCommand>(ExportType::Batches, UIEvent::ExportBatches);
    ExpectExport<TermGrid, TermGridCommand>(ExportType::Terms, UIEvent::ExportTerms);
    ExpectExport<BoardGrid, BoardGridCommand>(ExportType::Boards, UIEvent::ExportBoards);
    ExpectExport<StatementGrid, StatementGridCommand>(ExportType::Statements, UIEvent::ExportStatements);
    ExpectExport<SaleGrid, SaleGridCommand>(ExportType::Sales, UIEvent::ExportSales);
}

} // namespace

} // namespace Velmora
