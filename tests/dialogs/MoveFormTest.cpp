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

TEST_F(MoveFormTest, SubmittedAssetsStayInTheirBatchAndAMessageSaysSo) {
    const auto fresh = AddAsset(harbour_), rejected = AddAsset(harbour_, AssetStatus::Rejected, "7"),
               submitted = AddAsset(harbour_, AssetStatus::Submitted, "8");
    OpenOnTab(NewBatchTab, {fresh, rejected, submitted});
    EXPECT_EQ(Text("moveCount"), "Assets to move: 2 of 3");
    EXPECT_EQ(Text("errors"), Env::rsc(Phrase::SubmittedAssetsNotMovable));
    ChooseType(TypeSegment::EditorialPhoto);
    ASSERT_TRUE(Confirm());

    const auto newBatch = Dbs::Admin().ActiveBatch();
    ASSERT_TRUE(newBatch && newBatch != harbour_);
    EXPECT_TRUE(RunUntil([&] { return newBatch->LocalAssetCount() == 2; }));
    EXPECT_EQ(fresh->Type(), AssetType::EditorialPhoto) << "the asset doesn't have the type of its new batch";
    // The portal can't move an asset. So the new batch gets a copy, and the original is deleted.
    EXPECT_TRUE(rejected->IsDeleted()) << "an asset on the portal was moved itself instead of a copy";
    EXPECT_EQ(submitted->Batch(), harbour_);
}

TEST_F(MoveFormTest, ANewBatchGetsTheNoteOfTheOldOneAndASimilarName) {
    OpenOnTab(NewBatchTab, {AddAsset(harbour_)});
    ASSERT_TRUE(Confirm());
    const auto newBatch = Dbs::Admin().ActiveBatch();
    ASSERT_TRUE(newBatch && newBatch != harbour_);
    EXPECT_TRUE(newBatch->Name().startsWith("Harbour") && newBatch->Name() != "Harbour");
    EXPECT_EQ(newBatch->Note(), "About Harbour");
    EXPECT_EQ(newBatch->Status(), BatchStatus::Ready);
}

TEST_F(MoveFormTest, PhotosCannotGoIntoANewBatchForVideosOrForATypeThatTheAccountMayNotUpload) {
    // The account may upload photos, editorial photos and videos.
    OpenOnTab(NewBatchTab, {AddAsset(harbour_)});
    ChooseType(TypeSegment::LumbreIllustration);
    EXPECT_EQ(Text("errors"), Env::rsc(Phrase::CannotUploadType));
    EXPECT_FALSE(Button("ok").isEnabled());
    ChooseType(TypeSegment::Video);
    EXPECT_TRUE(Text("errors").contains("cannot go into a batch of type"));
    EXPECT_FALSE(Button("ok").isEnabled());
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
        window.reject();
    });
    dialog.RunModal();
}

TEST_F(MoveFormTest, TabVisitsTheFieldsFromTopToBottomAndThenTheButtons) {
    MoveFormController dialog({AddAsset(harbour_)});
    QDialog& window = dialog.Window();
    QTimer::singleShot(0, [&] {
        for (const char* expected :
             {"name", "briefOrEventID", "note", "setBatchActive", "cancel", "ok", "qt_tabwidget_tabbar"}) {
            EXPECT_EQ(window.focusWidget()->objectName(), expected);
            QTest::keyClick(window.focusWidget(), Qt::Key_Tab);
        }
        window.reject();
    });
    dialog.RunModal();
}

TEST_F(MoveFormTest, ANewBatchGetsTheNextFreeNumberInItsName) {
    AddBatch("Harbour 2");
    OpenOnTab(NewBatchTab, {AddAsset(harbour_)});
    ASSERT_TRUE(Confirm());
    EXPECT_EQ(Dbs::Admin().ActiveBatch()->Name(), "Harbour 3");
}

TEST_F(MoveFormTest, ANewBatchGetsTheEventIDOfTheOldOneOnlyIfBothAreEditorial) {
    // Only editorial batches have an event ID. The others have a brief ID, which means something else.
    const auto regatta = AddBatch("Regatta", BatchType::EditorialPhoto);
    regatta->SetBriefOrEventID("1234567");

    const struct {
        int newType;
        QString expectedEventID;
    } cases[] = {{TypeSegment::Photo, ""}, {TypeSegment::EditorialPhoto, "1234567"}};

    for (const auto& [newType, expectedEventID] : cases) {
        OpenOnTab(NewBatchTab, {AddAsset(regatta)});
        ChooseType(newType);
        ASSERT_TRUE(Confirm());
        const auto& newBatch = Dbs::Admin().ActiveBatch()->Data();
        EXPECT_EQ(newBatch.EventID, expectedEventID);
        EXPECT_EQ(newBatch.BriefID, "") << "the event ID is used as a brief ID";
    }
}

TEST_F(MoveFormTest, AMessageSaysIfNoOtherBatchAcceptsTheAsset) {
    AddBatch("Films", BatchType::Video);
    const auto photo = AddAsset(harbour_);
    OpenOnTab(ExistingBatchTab, {photo});
    EXPECT_EQ(List().model()->rowCount(), 0);
    EXPECT_TRUE(Find<QWidget>(Window(), "noTargetBatches").isVisible());
}

TEST_F(MoveFormTest, ReturnMovesTheAssetToTheBatchThatIsSelectedInTheList) {
    const auto photo = AddAsset(harbour_);
    AddBatch("Films", BatchType::Video);
    const auto boats = AddBatch("Boats");
    OpenOnTab(ExistingBatchTab, {photo});
    ASSERT_EQ(List().model()->rowCount(), 1) << "the list doesn't show just the other batch for photos";
    EXPECT_EQ(Text("errors"), Env::rsc(Phrase::SelectBatch));
    EXPECT_FALSE(Button("ok").isEnabled()) << "OK is enabled, although no batch is selected";
    List().SelectRow(0);
    QTest::keyClick(&List(), Qt::Key_Return);
    EXPECT_FALSE(Window().isVisible());
    EXPECT_TRUE(RunUntil([&] { return photo->Batch() == boats; }));
}

TEST_F(MoveFormTest, TheDialogRemembersThatTheOtherBatchShouldNotBecomeActive) {
    AddBatch("Boats");
    OpenOnTab(ExistingBatchTab, {AddAsset(harbour_)});
    List().SelectRow(0);
    // This check box is checked at first.
    Click({"setBatchActive"});
    QTest::keyClick(&List(), Qt::Key_Return);
    EXPECT_FALSE(Window().isVisible());
    EXPECT_FALSE(Dbs::Admin().ActiveBatch()) << "the batch has become the active one";
    EXPECT_FALSE(Dbs::Options().Is(MiscFlag::MakeNewBatchActive)) << "the check box will be checked again";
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

TEST_F(MoveFormTest, AnAssetWhoseSubmissionWasNotAnsweredCannotBeMovedBeforeASync) {
    // The answer to the submission was lost. Only a sync can find out whether the asset is in review.
    const auto asset = AddAsset(harbour_, AssetStatus::ReadySubmit, "7");
    asset->SetSubmissionInDoubtAndNotify(true);
    EXPECT_TRUE(AssetGrid::CommandAllow(AssetGridCommand::Move, {asset}).IsAllowed)
        << "the command is disabled, so the user can't open the dialog that explains why";
    OpenOnTab(NewBatchTab, {asset});
    EXPECT_EQ(Text("errors"), Env::rsc(Phrase::MoveNeedsSync));
    EXPECT_FALSE(Button("ok").isEnabled());
}

TEST_F(MoveFormTest, AnAssetWithAnUnknownStatusCannotBeMovedBeforeASync) {
    // The portal has reported a status that this version of the program doesn't know. The asset may be in review.
    const auto asset = AddAsset(harbour_, AssetStatus::ReadySubmit, "7");
    asset->SetStatusAndNotify(AssetStatus::Unknown);
    OpenOnTab(NewBatchTab, {asset});
    EXPECT_EQ(Text("errors"), Env::rsc(Phrase::MoveNeedsSync));
}

TEST_F(MoveFormTest, AMessageWarnsThatThePortalKeepsAnUploadThatWasNotSubmitted) {
    // The portal can't move an uploaded asset. The program uploads a copy to the other batch, and the first upload
    // stays on the portal. It can still be submitted from another computer.
    const auto uploaded = AddAsset(harbour_, AssetStatus::ReadySubmit, "7");
    const auto submitted = AddAsset(harbour_, AssetStatus::Submitted, "9");
    OpenOnTab(NewBatchTab, {AddAsset(harbour_), uploaded, submitted});
    EXPECT_EQ(Text("errors"),
              Env::rsc(Phrase::SubmittedAssetsNotMovable) + '\n' + Env::rsc(Phrase::PortalKeepsUploads));
}

TEST_F(MoveFormTest, NoMessageWarnsAboutAssetsThatCannotBeSubmittedOnThePortal) {
    // If the user moves an uploaded asset, its upload stays on the portal. The dialog warns of this only if somebody
    // could still submit that upload there. A new asset isn't on the portal yet, a rejected one can't be submitted
    // again, and a half uploaded one isn't complete.
    const auto fresh = AddAsset(harbour_), rejected = AddAsset(harbour_, AssetStatus::Rejected, "10"),
               halfUploaded = AddAsset(harbour_, AssetStatus::Ready, "8");
    halfUploaded->SetPartlyUploadedAndNotify(true);
    OpenOnTab(NewBatchTab, {fresh, rejected, halfUploaded});
    const QString warning = Text("errors");
    EXPECT_EQ(warning, "");
}

TEST_F(MoveFormTest, AMessageWarnsThatAnAssetNeedsItsMissingFileAfterTheMove) {
    // The portal can't move an uploaded asset. The program uploads it again to the other batch, and needs its file.
    const auto addWithoutFile = [this](AssetStatus status, const QString& krtID) {
        const auto asset = AddAsset(harbour_, status, krtID);
        QFile::remove(asset->LocalCopyFilePath());
        return asset;
    };

    const struct {
        const char* what;
        std::shared_ptr<Asset> asset;
        QString expected;
    } cases[] = {
        {.what = "an asset whose file is on the portal",
         .asset = addWithoutFile(AssetStatus::Revise, "7"),
         .expected = Env::rsc(Phrase::PortalKeepsUploads) + '\n' + Env::rsc(Phrase::FilesNeededAfterMove)},
        {.what = "an asset that needs its file even without the move",
         .asset = addWithoutFile(AssetStatus::New, {}),
         .expected = ""},
        {.what = "an asset that can't be moved",
         .asset = addWithoutFile(AssetStatus::Submitted, "8"),
         .expected = Env::rsc(Phrase::SubmittedAssetsNotMovable)},
    };

    for (const auto& [what, asset, expected] : cases) {
        OpenOnTab(NewBatchTab, {asset});
        // The dialog looks for missing files in the background.
        WaitForPoolWork();
        EXPECT_EQ(Text("errors"), expected) << what;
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
    // The portal has this asset, so the move makes a copy of it and of its file.
    const auto asset = AddAsset(harbour_, AssetStatus::Rejected, "7");
    WriteFileAtomically(asset->LocalCopyFilePath(), QByteArray(5000, 'x'));
    OpenOnTab(NewBatchTab, {asset});
    {
        const FullDisk disk(1000);
        ASSERT_TRUE(Confirm());
        EXPECT_TRUE(RunUntil([&] { return !Platform().alerts.empty(); })) << "no alert says that the move has failed";
    }
    EXPECT_EQ(asset->Batch(), harbour_);
    EXPECT_EQ(Dbs::Batches().Count(), 1) << "the new batch is still there, although it is empty";
    EXPECT_EQ(Dbs::Admin().ActiveBatch(), harbour_);
}

TEST_F(MoveFormTest, AMoveOfManyAssetsContinuesAfterTheDialogHasClosed) {
    AssetList assets;
    while (assets.size() < 1500)
        assets.push_back(AddAsset(harbour_));
    const auto deleted = assets.front();
    deleted->SetIsDeletedAndNotify(true);
    OpenOnTab(NewBatchTab, assets);
    ASSERT_TRUE(Confirm());
    EXPECT_TRUE(RunUntil([&] { return harbour_->LocalAssetCount() == 1; }))
        << "not all assets but the deleted one have left their old batch";
    EXPECT_EQ(deleted->Batch(), harbour_) << "a deleted asset was moved";
    const auto newBatch = assets.back()->Batch();
    EXPECT_EQ(newBatch, Dbs::Admin().ActiveBatch());
    EXPECT_EQ(newBatch->Status(), BatchStatus::Ready);
}

TEST_F(MoveFormTest, TheNewBatchOfAPublishedAssetIsAPortfolioBatch) {
    // The portfolio consists of the assets that the agency has published. Its batches are closed, and exist only here,
    // not on the portal.
    harbour_->Change([](BatchFields& f) { f.Status = BatchStatus::Closed; });
    const auto published = AddAsset(harbour_, AssetStatus::Active);
    OpenOnTab(NewBatchTab, {published});
    ASSERT_TRUE(Confirm());
    EXPECT_TRUE(RunUntil([&] { return published->Batch() != harbour_; }));
    EXPECT_TRUE(published->Batch()->IsPortfolio());
}

TEST_F(MoveFormTest, TheBatchDialogOffersToMoveTheAssetsIfTheirBatchCannotGetTheChosenType) {
    // The portal has this batch, so its type can't be changed any more.
    harbour_->Change([](BatchFields& f) { f.KRTID = "77"; });
    AddAsset(harbour_);
    AddAsset(harbour_, AssetStatus::Submitted, "8");
    Open<BatchFormController>(Batch::PrepareBatch(harbour_));

    const struct {
        const char* what;
        int type;
        bool isMoveOffered;
    } cases[] = {
        {.what = "the batch already has this type", .type = TypeSegment::Photo, .isMoveOffered = false},
        {.what = "photos can't go into a batch for videos", .type = TypeSegment::Video, .isMoveOffered = false},
        {.what = "photos can become editorial", .type = TypeSegment::EditorialPhoto, .isMoveOffered = true},
    };

    for (const auto& [what, type, isMoveOffered] : cases) {
        ChooseType(type);
        EXPECT_EQ(Button("move").isVisible(), isMoveOffered) << what;
    }
    Click({"move"});
    EXPECT_FALSE(Window().isVisible());
    EXPECT_TRUE(RunUntil([this] { return Platform().openedDialogs.contains("Move"); }));
    EXPECT_EQ(Platform().dialogAssets.size(), 2) << "the dialog for moving doesn't get both assets of the batch";
    EXPECT_EQ(harbour_->Type(), BatchType::Photo);
}

} // namespace

} // namespace Velmora
