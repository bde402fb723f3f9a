#include "DialogTest.h"
#include "appkit/NSSegmentedControl.h"
#include "appkit/NSVLTableView.h"
#include "desktop/Menus.h"
#include "dialogs/BatchFormController.h"
#include "dialogs/MoveFormController.h"
#include "grids/AssetGrid.h"
#include "store/RootFiles.h"
#include "support/FullDisk.h"
#include "undo/UndoEntry.h"

#include <QLineEdit>
#include <QScreen>
#include <QTabWidget>
#include <QTimer>

namespace Velmora {

namespace {

class MoveFormTest : public DialogTest {
protected:
    static constexpr int NewBatchTab = 0, ExistingBatchTab = 1;

    MoveFormTest() {
        Dbs::Admin().Change(
            [](AdminFields& f) { f.Roles.ReadFromKRT({"lumbre_photo", "lumbre_editorial_photo", "lumbre_video"}); });
    }

    static std::shared_ptr<Batch> AddBatch(const QString& name, BatchType type = BatchType::Photo) {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) {
            f.Type = type;
            f.Name = name;
            f.Note = "About " + name;
            f.Status = BatchStatus::Ready;
        });
        return Dbs::Batches().AddOrUpdate(batch);
    }

    /// Adds an asset. If it has an ID on the portal, there is also a copy of its file.
    static std::shared_ptr<Asset> AddAsset(const std::shared_ptr<Batch>& batch, AssetStatus status = AssetStatus::New,
                                           const QString& krtID = {}) {
        const auto asset = std::make_shared<Asset>(*batch);
        asset->SetStatus(status);
        asset->Change([&](AssetFields& f) { f.KRTID = krtID; });
        if (!krtID.isEmpty())
            WriteFileAtomically(asset->LocalCopyFilePath(), "photo");
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    void OpenOnTab(int tab, const AssetList& assets) {
        Open<MoveFormController>(assets);
        Find<QTabWidget>(Window(), "actionTabs").setCurrentIndex(tab);
    }

    void ChooseType(int segment) {
        QTest::mouseClick(Find<NSSegmentedControl>(Window(), "type").findChildren<QAbstractButton*>()[segment],
                          Qt::LeftButton);
    }

    NSVLTableView& List() { return Find<NSVLTableView>(Window(), "batchGrid"); }

    const std::shared_ptr<Batch> harbour_ = AddBatch("Harbour");
};

TEST_F(MoveFormTest, MovableAssetsGoToANewBatchAndAMessageExplainsWhyOthersStay) {
    const AssetList assets = {AddAsset(harbour_), AddAsset(harbour_, AssetStatus::Rejected, "7"),
                              AddAsset(harbour_, AssetStatus::Submitted, "8")};
    OpenOnTab(NewBatchTab, assets);
    EXPECT_EQ(Text("moveCount"), "Assets to move: 2 of 3");
    EXPECT_EQ(Text("errors"), Env::rsc(Phrase::SubmittedAssetsNotMovable));

    ChooseType(TypeSegment::LumbreIllustration);
    EXPECT_EQ(Text("errors"), Env::rsc(Phrase::CannotUploadType));
    EXPECT_FALSE(Button("ok").isEnabled());
    ChooseType(TypeSegment::Video);
    EXPECT_TRUE(Text("errors").contains("cannot go into a batch of type"));
    EXPECT_FALSE(Button("ok").isEnabled());
    ChooseType(TypeSegment::EditorialPhoto);
    ASSERT_TRUE(Confirm());

    const auto target = Dbs::Admin().ActiveBatch();
    ASSERT_TRUE(target && target != harbour_);
    EXPECT_TRUE(target->Name().startsWith("Harbour") && target->Name() != "Harbour");
    EXPECT_EQ(target->Note(), "About Harbour");
    EXPECT_EQ(target->Status(), BatchStatus::Ready);
    EXPECT_TRUE(RunUntil([&] { return target->LocalAssetCount() == 2; }));
    EXPECT_EQ(assets[0]->Type(), AssetType::EditorialPhoto);
    EXPECT_TRUE(assets[1]->IsDeleted()) << "an asset on the portal was moved itself instead of a copy";
    EXPECT_EQ(assets[2]->Batch(), harbour_);
}

TEST_F(MoveFormTest, OnASmallScreenTheFormScrollsAndTheButtonsStayVisible) {
    MoveFormController dialog({AddAsset(harbour_)});
    QDialog& window = dialog.Window();
    // Make the form higher than the screen.
    Find<NSLabel>(window, "errors").setMinimumHeight(window.screen()->size().height());
    QTimer::singleShot(0, [&] {
        const auto& ok = Find<QAbstractButton>(window, "ok");
        EXPECT_LT(window.height(), window.screen()->availableSize().height());
        EXPECT_TRUE(window.rect().contains(ok.geometry()) && ok.isVisible());
        QStringList stops;
        for (int i = 0; i < 7; ++i) {
            stops << window.focusWidget()->objectName();
            QTest::keyClick(window.focusWidget(), Qt::Key_Tab);
        }
        EXPECT_EQ(stops, (QStringList{"name", "briefOrEventID", "note", "setBatchActive", "cancel", "ok",
                                      "qt_tabwidget_tabbar"}));
        window.reject();
    });
    dialog.RunModal();
}

TEST_F(MoveFormTest, ANewBatchGetsAUniqueName) {
    AddBatch("Harbour 2");
    OpenOnTab(NewBatchTab, {AddAsset(harbour_)});
    ASSERT_TRUE(Confirm());
    EXPECT_EQ(Dbs::Admin().ActiveBatch()->Name(), "Harbour 3");
}

TEST_F(MoveFormTest, AnEventIDIsNotUsedAsABriefID) {
    const auto event = AddBatch("Regatta", BatchType::EditorialPhoto);
    event->SetBriefOrEventID("1234567");
    for (const bool isPhoto : {true, false}) {
        OpenOnTab(NewBatchTab, {AddAsset(event)});
        if (isPhoto)
            ChooseType(TypeSegment::Photo);
        ASSERT_TRUE(Confirm());
        const auto& newBatch = Dbs::Admin().ActiveBatch()->Data();
        EXPECT_EQ(newBatch.BriefID, "");
        EXPECT_EQ(newBatch.EventID, isPhoto ? "" : "1234567");
    }
}

TEST_F(MoveFormTest, OnlyBatchesThatAcceptTheAssetAreListed) {
    const AssetList assets = {AddAsset(harbour_)};
    AddBatch("Films", BatchType::Video);
    OpenOnTab(ExistingBatchTab, assets);
    EXPECT_EQ(List().model()->rowCount(), 0);
    EXPECT_TRUE(Find<QWidget>(Window(), "noTargetBatches").isVisible());

    const auto boats = AddBatch("Boats");
    OpenOnTab(ExistingBatchTab, assets);
    ASSERT_EQ(List().model()->rowCount(), 1);
    EXPECT_EQ(Text("errors"), Env::rsc(Phrase::SelectBatch));
    EXPECT_FALSE(Button("ok").isEnabled());
    List().SelectRow(0);
    Click({"setBatchActive"});
    QTest::keyClick(&List(), Qt::Key_Return);
    EXPECT_FALSE(Window().isVisible());
    EXPECT_TRUE(RunUntil([&] { return assets[0]->Batch() == boats; }));
    EXPECT_FALSE(Dbs::Admin().ActiveBatch());
    EXPECT_FALSE(Dbs::Options().Is(MiscFlag::MakeNewBatchActive));
}

TEST_F(MoveFormTest, ADoubleClickOnABatchMovesTheAssetThere) {
    const auto asset = AddAsset(harbour_);
    const auto boats = AddBatch("Boats");
    OpenOnTab(ExistingBatchTab, {asset});
    DoubleClick(*List().viewport(), List().visualRect(List().model()->index(0, 0)).center());
    EXPECT_FALSE(Window().isVisible());
    EXPECT_TRUE(RunUntil([&] { return asset->Batch() == boats; }));
    EXPECT_TRUE(Platform().openedSections.empty()) << "the double click has opened the batch in the main window";
}

TEST_F(MoveFormTest, AnAssetThatMayHaveBeenSubmittedCannotBeMovedBeforeASync) {
    const auto asset = AddAsset(harbour_, AssetStatus::ReadySubmit, "7");
    // The answer to the submission was lost.
    asset->SetCoreSubmissionInDoubt(true);
    EXPECT_TRUE(AssetGrid::CommandAllow(AssetGridCommand::Move, {asset}).IsAllowed)
        << "the command is disabled, so the user can't open the dialog that explains why";
    OpenOnTab(NewBatchTab, {asset});
    EXPECT_EQ(Text("errors"), Env::rsc(Phrase::MoveNeedsSync));
    EXPECT_FALSE(Button("ok").isEnabled());
    // The portal has reported a status that this version of the program doesn't know. The asset may be in review.
    asset->SetCoreSubmissionInDoubt(false);
    asset->SetCoreStatus(AssetStatus::Unknown);
    OpenOnTab(NewBatchTab, {asset});
    EXPECT_EQ(Text("errors"), Env::rsc(Phrase::MoveNeedsSync));
}

TEST_F(MoveFormTest, AMessageSaysIfThePortalKeepsTheUploadsOfMovedAssets) {
    const auto uploaded = AddAsset(harbour_, AssetStatus::ReadySubmit, "7");
    const auto halfUploaded = AddAsset(harbour_, AssetStatus::Ready, "8");
    halfUploaded->SetCorePartlyUploaded(true);
    const auto submitted = AddAsset(harbour_, AssetStatus::Submitted, "9");
    const AssetList others = {AddAsset(harbour_), AddAsset(harbour_, AssetStatus::Rejected, "10"), halfUploaded};
    OpenOnTab(NewBatchTab, others);
    EXPECT_EQ(Text("errors"), "");
    OpenOnTab(NewBatchTab, {others[0], others[1], uploaded, submitted});
    EXPECT_EQ(Text("errors"),
              Env::rsc(Phrase::SubmittedAssetsNotMovable) + '\n' + Env::rsc(Phrase::PortalKeepsUploads));
}

TEST_F(MoveFormTest, AMessageSaysIfAnAssetNeedsAMissingFileAfterTheMove) {
    const auto addWithoutFile = [this](AssetStatus status, const QString& krtID) {
        const auto asset = AddAsset(harbour_, status, krtID);
        QFile::remove(asset->LocalCopyFilePath());
        return asset;
    };

    const struct {
        const char* when;
        std::shared_ptr<Asset> asset;
        QString notes;
    } cases[] = {
        {"the portal has the asset's file", addWithoutFile(AssetStatus::Revise, "7"),
         Env::rsc(Phrase::PortalKeepsUploads) + '\n' + Env::rsc(Phrase::FilesNeededAfterMove)},
        {"the asset needs the file even if it isn't moved", addWithoutFile(AssetStatus::New, {}), ""},
        {"the asset can't be moved", addWithoutFile(AssetStatus::Submitted, "8"),
         Env::rsc(Phrase::SubmittedAssetsNotMovable)},
    };

    for (const auto& [when, asset, notes] : cases) {
        SCOPED_TRACE(when);
        OpenOnTab(NewBatchTab, {asset});
        WaitForPoolWork();
        EXPECT_EQ(Text("errors"), notes);
    }
}

TEST_F(MoveFormTest, AMoveOfTooManyAssetsCreatesNoBatch) {
    constexpr size_t MaxAssetsPerBatch = 100;
    AssetList assets;
    while (assets.size() <= MaxAssetsPerBatch)
        assets.push_back(AddAsset(harbour_, AssetStatus::Queued));
    OpenOnTab(NewBatchTab, assets);
    ASSERT_TRUE(Confirm());
    EXPECT_EQ(Platform().alerts.size(), 1);
    EXPECT_EQ(Dbs::Batches().Count(), 1) << "an empty batch has been created";

    // Without the last asset, the others fit into a batch.
    assets.pop_back();
    OpenOnTab(NewBatchTab, assets);
    ASSERT_TRUE(Confirm());
    EXPECT_TRUE(RunUntil([&] { return harbour_->LocalAssetCount() == 1; }));
}

TEST_F(MoveFormTest, ANewBatchIsDeletedIfTheDiskIsTooFullForItsAssets) {
    Dbs::Admin().SetActiveBatch(harbour_);
    const auto asset = AddAsset(harbour_, AssetStatus::Rejected, "7");
    WriteFileAtomically(asset->LocalCopyFilePath(), QByteArray(5000, 'x'));
    OpenOnTab(NewBatchTab, {asset});
    {
        const FullDisk disk(1000);
        ASSERT_TRUE(Confirm());
        EXPECT_TRUE(RunUntil([&] { return !Platform().alerts.empty(); }));
    }
    EXPECT_EQ(asset->Batch(), harbour_);
    EXPECT_EQ(Dbs::Batches().Count(), 1);
    EXPECT_EQ(Dbs::Admin().ActiveBatch(), harbour_);
}

TEST_F(MoveFormTest, AMoveOfManyAssetsContinuesAfterTheDialogHasClosed) {
    AssetList assets;
    while (assets.size() < 1500)
        assets.push_back(AddAsset(harbour_));
    assets.front()->SetCoreIsDeleted(true);
    OpenOnTab(NewBatchTab, assets);
    ASSERT_TRUE(Confirm());
    EXPECT_TRUE(RunUntil([&] { return harbour_->LocalAssetCount() == 1; }));
    EXPECT_EQ(assets.front()->Batch(), harbour_) << "a deleted asset was moved";
    EXPECT_EQ(assets.back()->Batch(), Dbs::Admin().ActiveBatch());
    EXPECT_EQ(assets.back()->Batch()->Status(), BatchStatus::Ready);
}

TEST_F(MoveFormTest, AnAssetOfThePortfolioMovesToAPortfolioBatch) {
    harbour_->Change([](BatchFields& f) { f.Status = BatchStatus::Closed; });
    const auto asset = AddAsset(harbour_, AssetStatus::Active);
    OpenOnTab(NewBatchTab, {asset});
    ASSERT_TRUE(Confirm());
    EXPECT_TRUE(RunUntil([&] { return asset->Batch() != harbour_; }));
    EXPECT_TRUE(asset->Batch()->IsPortfolio());
}

TEST_F(MoveFormTest, TheBatchDialogOffersToMoveAssetsIfTheTypeCannotChange) {
    harbour_->Change([](BatchFields& f) { f.KRTID = "77"; });
    AddAsset(harbour_);
    AddAsset(harbour_, AssetStatus::Submitted, "8");
    Open<BatchFormController>(Batch::PrepareBatch(harbour_));
    for (const auto& [segment, isOffered] :
         {std::pair(TypeSegment::Photo, false), {TypeSegment::Video, false}, {TypeSegment::EditorialPhoto, true}}) {
        ChooseType(segment);
        EXPECT_EQ(Button("move").isVisible(), isOffered) << segment;
    }
    Click({"move"});
    EXPECT_FALSE(Window().isVisible());
    EXPECT_TRUE(RunUntil([this] { return Platform().openedDialogs.contains("Move"); }));
    EXPECT_EQ(Platform().dialogAssets.size(), 2);
    EXPECT_EQ(harbour_->Type(), BatchType::Photo);
}

} // namespace

} // namespace Velmora
