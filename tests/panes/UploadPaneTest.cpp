#include "appkit/NSButton.h"
#include "appkit/StatusStrip.h"
#include "catalogue/Assets.h"
#include "catalogue/Tags.h"
#include "desktop/FileDrag.h"
#include "desktop/ListsTest.h"
#include "lists/GridModel.h"
#include "operations/Macro_AfterLogin.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macro_ReImportAsset.h"
#include "runtime/Phrase.h"
#include "settings/Options.h"
#include "submission/History.h"
#include "support/PauseSkippingClock.h"
#include "support/SampleUploads.h"
#include "support/SignedIn.h"
#include "upload/Macro_UploadAssets.h"

#include <QCheckBox>
#include <QScrollBar>
#include <gmock/gmock.h>

namespace Velmora {
namespace {

using testing::ElementsAre;

class UploadPaneTest : public ListsTest {
protected:
    UploadPaneTest() {
        agency_.RedirectProgramHere();
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
        const auto batch = SampleUploads::AddBatch("Photos");
        for (const char* title : {"Harbor", "Quay", "Boats"})
            photos_.push_back(SampleUploads::AddAsset(*batch, title, "photo"));
        SampleUploads::AddAsset(*SampleUploads::AddBatch("Other"), "Elsewhere", "photo");
        Dbs::Admin().SetActiveBatch(batch);
        window_.GoToUISection(UISection::Upload);
    }

    ~UploadPaneTest() override {
        EXPECT_TRUE(RunUntil([&] { return agency_.SendHeldAnswers(), !IsRunning(); }));
    }

    static bool IsRunning() { return Macros::UploadAssets().Running(); }

    NSVLTableView& List(const char* name) { return Find<NSVLTableView>(Pane(), name); }

    NSButton& Button(const char* name) { return Find<NSButton>(Pane(), name); }

    void ClickButton(const char* button) { QTest::mouseClick(&Button(button), Qt::LeftButton); }

    bool WaitForLabel(const char* label, const QString& text) {
        return RunUntil([&] { return Find<NSLabel>(Pane(), label).text() == text; });
    }

    /// Simulates that the user returns from another program.
    static void ReturnToProgram() { Q_EMIT qApp->applicationStateChanged(Qt::ApplicationActive); }

    QColor GetTextColor(const char* label) {
        const auto& line = Find<NSLabel>(Pane(), label);
        return line.palette().color(line.foregroundRole());
    }

    /// Moves all new assets to the queue, and waits until it has all three.
    void QueueAll() {
        List("newGrid").selectAll();
        ClickButton("moveToQueue");
        EXPECT_TRUE(WaitForLabel("queueGridLabel", "3 assets in the queue"));
    }

    /// Uploads all three photos. The user wants to submit them later.
    void UploadAllWithoutSubmitting() {
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
        SignIn(agency_);
        QueueAll();
        ClickButton("upload");
        ASSERT_TRUE(WaitForLabel("queueGridLabel", "0 assets in the queue"));
        ASSERT_TRUE(RunUntil([] { return !IsRunning(); }));
    }

    /// Queues the photos. One of them has the keyword "crane", which may mean a bird or a machine, and the user hasn't
    /// chosen yet. Returns the warning about this.
    QString QueuePhotosWithWarning() {
        SignIn(agency_);
        photos_[2]->Change([](AssetFields& f) { f.Keywords.Edit().Add("crane", true); });
        QueueAll();
        Macros::LookupKeywords().Request({"crane"});
        const QString warning = Env::rsc(Phrase::OneKeywordAwaitsChoice, QString("crane"));
        EXPECT_TRUE(WaitForLabel("uploadProgressText", warning));
        return warning;
    }

    /// Overwrites a photo with a newer file, as an export from another program does.
    void ExportAgain(const QString& name, const QByteArray& bytes) const {
        SampleUploads::WriteFile(GetTempPath(name), bytes);
        QFile file(GetTempPath(name));
        EXPECT_TRUE(file.open(QFile::ReadWrite)
                    && file.setFileTime(QDateTime::currentDateTime().addSecs(60), QFile::FileModificationTime));
    }

    void AddToHistory(int count) {
        const int expected = CountRows(List("historyGrid")) + count;
        while (count-- > 0)
            Dbs::History().Add(HistoryItem(HistoryItemType::Upload), "OK");
        ASSERT_TRUE(RunUntil([&] { return CountRows(List("historyGrid")) == expected; }));
    }

    /// Lets the agency's storage never answer the second request of the next upload, so that the upload keeps running.
    void StallNextUpload() { agency_.InjectFault(2, ServiceFault::Stall, "storage/"); }

    bool WaitForStalledUpload() {
        return RunUntil([&] { return !agency_.GetRequestHitByInjectedFault().isEmpty(); });
    }

    /// Makes the window small, and queues the second photo. Returns this photo.
    const std::shared_ptr<Asset>& QueueOneInSmallWindow() {
        window_.Window().resize(1024, 640);
        ClickRow(List("newGrid"), "Quay");
        ClickButton("moveToQueue");
        EXPECT_TRUE(WaitForLabel("queueGridLabel", "1 asset in the queue"));
        return photos_[1];
    }

    /// Returns the cell with the status of the first asset.
    static QModelIndex GetStatusCell(const NSVLTableView& list) {
        const auto& model = static_cast<const GridModel&>(*list.model());
        int column = 0;
        while (model.Column(column).ID != ColumnID::AssetStatusStr)
            ++column;
        return model.index(0, column);
    }

    PauseSkippingClock pauseSkippingClock_;
    SimulatedAgency agency_;
    std::vector<std::shared_ptr<Asset>> photos_;
};

TEST_F(UploadPaneTest, AssetsOfTheActiveBatchCanBeMovedToTheQueueAndBack) {
    // The batch has three assets. The asset of another batch isn't listed.
    EXPECT_TRUE(WaitForLabel("newGridLabel", "3 assets not queued"));
    EXPECT_FALSE(Button("moveToQueue").isEnabled()) << "the button is enabled, although no asset is selected";
    QueueAll();
    EXPECT_TRUE(RunUntil([&] { return !Button("moveToQueue").isEnabled(); }))
        << "the button is enabled, although the list of new assets is empty";

    ClickRow(List("queueGrid"), "Quay");
    ClickButton("moveToNew");
    EXPECT_TRUE(WaitForLabel("newGridLabel", "1 asset not queued"));
    const auto& quay = photos_[1];
    EXPECT_EQ(quay->Status(), AssetStatus::Ready);
}

TEST_F(UploadPaneTest, ControlUMovesTheSelectedAssetToTheQueue) {
    ClickRow(List("newGrid"), "Quay");
    QTest::keyClick(&List("newGrid"), Qt::Key_U, Qt::ControlModifier);
    EXPECT_TRUE(WaitForLabel("queueGridLabel", "1 asset in the queue"));
}

TEST_F(UploadPaneTest, AssetsCopiedFromTheQueueHaveTheColumnsOfTheQueue) {
    Dbs::Options().EditViewSettings(ViewSectionID::UploadQueue, [](ViewSection& section) {
        section.Settings.Active().Columns.Columns = {ViewColumn(ColumnID::AssetTitle)};
    });
    QueueAll();
    ClickRow(List("queueGrid"), "Quay");
    List("queueGrid").copy();
    EXPECT_EQ(Platform().clipboard, "Title\r\n\"Quay\"");
}

TEST_F(UploadPaneTest, ShiftTabMovesTheFocusFromAListToItsHeader) {
    for (const char* name : {"newGrid", "queueGrid", "historyGrid"}) {
        auto& list = List(name);
        list.setFocus();
        ASSERT_TRUE(RunUntil([&] { return list.hasFocus(); }));
        QTest::keyClick(&list, Qt::Key_Tab, Qt::ShiftModifier);
        EXPECT_TRUE(RunUntil([&] { return list.Header().hasFocus(); })) << "in the list " << name;
    }
}

TEST_F(UploadPaneTest, TheMessageAboutAnEmptyQueueDisappearsWhenAssetsAreQueued) {
    SignIn(agency_);
    EXPECT_EQ(List("queueGrid").EmptyText(), Env::rsc(Phrase::EmptyQueueAdvice));
    ClickButton("upload");
    ASSERT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::NothingQueued)));
    QueueAll();
    EXPECT_TRUE(WaitForLabel("uploadProgressText", ""));
}

TEST_F(UploadPaneTest, TheMessageThatAnUploadWasCanceledStaysWhenTheQueueChanges) {
    SignIn(agency_);
    QueueAll();
    Macros::UploadAssets().ReportAction(Env::rsc(Phrase::Canceled));
    photos_[0]->RemoveFromUploadQueue();
    ASSERT_TRUE(WaitForLabel("queueGridLabel", "2 assets in the queue"));
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::Canceled)));
}

TEST_F(UploadPaneTest, AfterAnUploadAMessageCountsTheAssetsThatTheUserStillHasToSubmit) {
    UploadAllWithoutSubmitting();
    const QString ended = Env::rsc(Phrase::UploadEnded);
    EXPECT_TRUE(WaitForLabel("uploadProgressText", ended + '\n' + Env::rsc(Phrase::NotSubmittedYet, 3)));
    // The user queues the assets again to submit them.
    ClickRow(List("newGrid"), "Quay");
    ClickButton("moveToQueue");
    EXPECT_TRUE(WaitForLabel("uploadProgressText", ended + '\n' + Env::rsc(Phrase::NotSubmittedYet, 2)));
    QueueAll();
    EXPECT_TRUE(WaitForLabel("uploadProgressText", ended));
}

TEST_F(UploadPaneTest, TheMessageAboutAnUploadStaysAfterANewSignIn) {
    UploadAllWithoutSubmitting();
    // A new sign-in cancels a running upload. But this one has already ended.
    Macros::UploadAssets().CancelButKeepQueue();
    // The page updates the message when the queue changes.
    ClickRow(List("newGrid"), "Quay");
    ClickButton("moveToQueue");
    EXPECT_TRUE(
        WaitForLabel("uploadProgressText", Env::rsc(Phrase::UploadEnded) + '\n' + Env::rsc(Phrase::NotSubmittedYet, 2)))
        << "the message says that the upload was cancelled";
}

TEST_F(UploadPaneTest, AWarningNamesTheKeywordsWhoseMeaningTheUserMustChoose) {
    // The agency gets only terms of its vocabulary. If a keyword has a single meaning there, the program chooses this
    // term. If it has several meanings or none, the user must decide, or else the keyword isn't sent.
    SignIn(agency_);
    Macros::LookupKeywords().Request({"beach"});
    ASSERT_TRUE(RunUntil([] { return Dbs::Tags()["beach"] != nullptr; }));
    for (const auto& photo : photos_)
        photo->Change([](AssetFields& f) {
            for (const char* text : {"crane", "beach"})
                f.Keywords.Edit().Add(text, true);
        });
    QueueAll();
    ProcessChanges();
    EXPECT_TRUE(WaitForLabel("uploadProgressText", ""))
        << "\"beach\" has a single meaning, and \"crane\" has not been looked up yet";

    // The vocabulary doesn't contain "tidewatch", and "crane" has several meanings.
    photos_[0]->Change([](AssetFields& f) { f.Keywords.Edit().Add("tidewatch", true); });
    Macros::LookupKeywords().Request({"crane", "tidewatch"});
    EXPECT_TRUE(
        WaitForLabel("uploadProgressText", Env::rsc(Phrase::ManyKeywordsAwaitChoice, QString("crane, tidewatch"))));

    // The user removes "tidewatch", and chooses a meaning of "crane" for the first two photos, but not for the third.
    for (const auto& photo : {photos_[0], photos_[1]}) {
        const auto edited = std::make_shared<Asset>(*photo);
        edited->Change([](AssetFields& f) {
            f.TermRefs.Add(Dbs::Tags()["crane"]->TermRefs().IDs[0]);
            f.Keywords.Edit().Remove("tidewatch");
        });
        Dbs::Assets().AddOrUpdate(edited, false);
    }
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::OneKeywordAwaitsChoice, QString("crane"))))
        << "\"crane\" still needs a choice in the third photo, and \"tidewatch\" is gone";
}

TEST_F(UploadPaneTest, AWarningReturnsWithThePageAndIsVisibleInBothThemes) {
    const QString warning = QueuePhotosWithWarning();
    window_.GoToUISection(UISection::Assets);
    window_.GoToUISection(UISection::Upload);
    EXPECT_TRUE(WaitForLabel("uploadProgressText", warning));
    EXPECT_EQ(Button("upload").toolTip(), warning) << "the button doesn't warn the user before the click";
    const auto restoreLightTheme = qScopeGuard([] { Theme::SetDark(false); });
    for (const bool isDark : {true, false}) {
        Theme::SetDark(isDark);
        EXPECT_EQ(GetTextColor("uploadProgressText"), Theme::Current().Warning)
            << (isDark ? "in the dark theme" : "in the light theme");
    }
}

TEST_F(UploadPaneTest, ASecondWarningDoesNotMoveTheWidgetsBelow) {
    const QString warning = QueuePhotosWithWarning();
    ProcessChanges();
    const QRect historyGeometry = List("historyGrid").geometry();
    // The file of a queued photo has changed.
    SampleUploads::WriteFile(GetTempPath("Boats.jpg"), "a larger photo");
    photos_[2]->SetFileOrigPath(GetTempPath("Boats.jpg"));
    ReturnToProgram();
    const QString bothWarnings = Env::rsc(Phrase::OneFileChanged, "Boats (Boats.jpg)") + "\n" + warning;
    EXPECT_TRUE(WaitForLabel("uploadProgressText", bothWarnings));
    EXPECT_EQ(Button("upload").toolTip(), bothWarnings);
    ProcessChanges();
    EXPECT_EQ(List("historyGrid").geometry(), historyGeometry);
}

TEST_F(UploadPaneTest, AllWarningsFitBesideTheButton) {
    auto& label = Find<NSLabel>(Pane(), "uploadProgressText");
    const QString longWarning = QStringLiteral("Harbor.jpg, ").repeated(15), shortWarning = "crane";
    label.setText(QStringList{longWarning, longWarning, longWarning, longWarning, shortWarning}.join('\n'));
    EXPECT_TRUE(RunUntil([&] { return label.height() >= label.heightForWidth(label.width()); }));
}

TEST_F(UploadPaneTest, AWarningDisappearsWhenTheUploadStarts) {
    QueuePhotosWithWarning();
    ClickButton("upload");
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::StartingUpload) + "…"));
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::UploadEnded)));
    EXPECT_EQ(Button("upload").toolTip(), "");
    EXPECT_EQ(GetTextColor("uploadProgressText"), Theme::Current().Secondary) << "the result looks like a warning";
}

TEST_F(UploadPaneTest, AWarningNamesQueuedPhotosWhoseFilesHaveChanged) {
    // The user has edited photos in another program after adding them here. The upload would send the old versions.
    const QByteArray oldContent = "photo", changedContent = "PHOTO", longerContent = "a larger photo";
    for (const auto& photo : photos_)
        photo->SetFileOrigPath(GetTempPath(photo->Title() + ".jpg"));
    // Harbor.jpg has a new date but the same content, and Quay.jpg doesn't exist any more. Neither counts as changed.
    ExportAgain("Harbor.jpg", oldContent);
    ExportAgain("Boats.jpg", changedContent);
    QueueAll();
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::OneFileChanged, "Boats (Boats.jpg)")));

    ExportAgain("Harbor.jpg", longerContent);
    ReturnToProgram();
    EXPECT_TRUE(WaitForLabel("uploadProgressText",
                             Env::rsc(Phrase::ManyFilesChanged, "Boats (Boats.jpg), Harbor (Harbor.jpg)")));

    // The user lets the program replace "Boats" by its new version.
    const auto& boats = photos_[2];
    PaintPhoto(GetTempPath("Boats.jpg"));
    Macros::ReImportAsset().Request(boats->ID(), GetTempPath("Boats.jpg"));
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::OneFileChanged, "Harbor (Harbor.jpg)")));
    EXPECT_TRUE(WaitForLabel("queueGridLabel", "3 assets in the queue")) << "the replaced photo has left the queue";

    // The user restores the old version of the other file.
    ExportAgain("Harbor.jpg", oldContent);
    ReturnToProgram();
    EXPECT_TRUE(WaitForLabel("uploadProgressText", ""));
}

TEST_F(UploadPaneTest, TheTooltipOfTheButtonNamesAllChangedFilesThatAClickAccepts) {
    const auto batch = photos_[0]->Batch();
    QStringList names;
    for (int i = 10; i < 35; ++i) {
        // The photos of a day often have the same title.
        const QString fileName = QStringLiteral("DSC_%1.jpg").arg(i);
        names << "Harbor (" + fileName + ")";
        const auto photo = SampleUploads::AddAsset(*batch, "Harbor", "photo");
        photo->SetFileOrigPath(GetTempPath(fileName));
        ExportAgain(fileName, "a larger photo");
        photo->MoveToUploadQueue(true);
    }
    EXPECT_TRUE(
        WaitForLabel("uploadProgressText", Env::rsc(Phrase::ManyFilesChanged, names.first(20).join(", ") + ", +5")));
    EXPECT_EQ(Button("upload").toolTip(), Env::rsc(Phrase::ManyFilesChanged, names.join(", ")));
}

TEST_F(UploadPaneTest, TheWarningAboutAChangedFileDependsOnWhatTheUserCanStillDo) {
    const auto& harbor = photos_[0];
    harbor->SetFileOrigPath(GetTempPath("Harbor.jpg"));
    ExportAgain("Harbor.jpg", "a larger photo");
    QueueAll();
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::OneFileChanged, "Harbor (Harbor.jpg)")));
    // The photo is already uploaded. Only the submission is left.
    harbor->SetKRTID("4711");
    harbor->SetStatusAndNotify(AssetStatus::QueuedSubmit);
    EXPECT_TRUE(RunUntil([&] { return harbor->AllowReImport(); })) << "the user can't replace the file";
    EXPECT_TRUE(harbor->IsInQueue());
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::OneFileChanged, "Harbor (Harbor.jpg)")));
    // The reviewers have sent the asset back, and the user submits it again. By then, the program has deleted its copy.
    QFile::remove(harbor->LocalCopyFilePath());
    harbor->SetStatusAndNotify(AssetStatus::QueuedResubmit);
    EXPECT_TRUE(
        WaitForLabel("uploadProgressText", Env::rsc(Phrase::OneFileChangedBeforeResubmission, "Harbor (Harbor.jpg)")));
}

TEST_F(UploadPaneTest, AWarningNamesQueuedPhotosWhoseFilesAreMissingUntilTheUserConnectsTheirDrive) {
    const auto& harbor = photos_[0];
    harbor->SetFileOrigPath(GetTempPath("drive/DSC0815.jpg"));
    QueueAll();
    // Without the copy, the program needs the original.
    ASSERT_TRUE(QDir().mkpath(GetTempPath("drive")) && QFile::rename(harbor->LocalCopyFilePath(), GetTempPath("card")));
    ReturnToProgram();
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::OneFileMissing, "Harbor (DSC0815.jpg)")));
    ASSERT_TRUE(QFile::rename(GetTempPath("card"), harbor->FileOrigPath()));
    EXPECT_TRUE(WaitForLabel("uploadProgressText", "")) << "the page still says that the file is missing";
}

TEST_F(UploadPaneTest, IfTheUserIgnoresTheWarningAboutAChangedPhotoItsOldVersionIsSubmitted) {
    SignIn(agency_);
    const auto& harbor = photos_[0];
    harbor->SetFileOrigPath(GetTempPath("Harbor.jpg"));
    ExportAgain("Harbor.jpg", "a larger photo");
    QueueAll();
    ASSERT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::OneFileChanged, "Harbor (Harbor.jpg)")));
    ClickButton("upload");
    EXPECT_TRUE(RunUntil([&] { return harbor->Status() == AssetStatus::Submitted; }));
}

TEST_F(UploadPaneTest, IfAPhotoChangesTooLateForAWarningItIsNotSubmittedBeforeTheNextClick) {
    SignIn(agency_);
    const auto& harbor = photos_[0];
    harbor->SetFileOrigPath(GetTempPath("Harbor.jpg"));
    QueueAll();
    // The user exports the photo just before the click.
    ExportAgain("Harbor.jpg", "a larger photo");
    ClickButton("upload");
    ASSERT_TRUE(RunUntil([&] { return harbor->Status() == AssetStatus::Ready && !IsRunning(); }))
        << "the old version was submitted without a warning";
    // Now the page can warn.
    harbor->MoveToUploadQueue(true);
    ASSERT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::OneFileChanged, "Harbor (Harbor.jpg)")));
    ClickButton("upload");
    EXPECT_TRUE(RunUntil([&] { return harbor->Status() == AssetStatus::Submitted; }));
}

TEST_F(UploadPaneTest, TheHistoryShowsItsNewestLineEvenIfTheMouseRestsOnTheOneBefore) {
    // Other lists keep the row under the mouse in its place. In the history, the newest line is at the top.
    auto& history = List("historyGrid");
    AddToHistory(30);
    QTest::mouseMove(history.viewport(), QPoint(50, history.RowHeight() / 2));
    ASSERT_EQ(history.HoveredRow(), 0);
    AddToHistory(1);
    EXPECT_EQ(history.verticalScrollBar()->value(), 0) << "the new line is above the visible part";
}

TEST_F(UploadPaneTest, ANewLineOfTheHistoryDoesNotMoveOlderLinesThatTheUserIsReading) {
    auto& scrollBar = *List("historyGrid").verticalScrollBar();
    AddToHistory(30);
    constexpr int OlderLines = 10;
    scrollBar.setValue(OlderLines);
    AddToHistory(1);
    // The new line is above the others, so the list must scroll down for them to stay in place.
    EXPECT_GT(scrollBar.value(), OlderLines);
}

TEST_F(UploadPaneTest, FiltersOfTheAssetListDoNotHideAssetsOnTheUploadPage) {
    QueueAll();
    photos_[0]->RemoveFromUploadQueue();
    // Turn off every status and every type in the filters.
    constexpr qint32 AllBits = -1;
    for (const FlagBank filter : {FlagBank::AssetListStatus, FlagBank::AssetListType})
        Dbs::Options().SetFlag(filter, false, AllBits);
    window_.GoToUISection(UISection::Assets);
    ASSERT_EQ(CountRows(List("grid")), 0);
    window_.GoToUISection(UISection::Upload);
    EXPECT_TRUE(WaitForLabel("queueGridLabel", "2 assets in the queue"));
    EXPECT_TRUE(WaitForLabel("newGridLabel", "1 asset not queued"));
}

TEST_F(UploadPaneTest, ADoubleClickOnUploadDoesNotCancelTheUpload) {
    // The first click starts the upload. The same button then cancels it.
    SignIn(agency_);
    QueueAll();
    StallNextUpload();
    ProcessDueEvents();
    const QPoint buttonPosition = Button("upload").mapToGlobal(QPoint());
    ClickButton("upload");
    QTest::mouseDClick(&Button("upload"), Qt::LeftButton);
    QTest::mouseRelease(&Button("upload"), Qt::LeftButton);
    ASSERT_TRUE(WaitForStalledUpload());
    EXPECT_TRUE(IsRunning());
    EXPECT_TRUE(Find<QWidget>(Pane(), "uploadProgress").isVisible());
    EXPECT_EQ(Button("upload").mapToGlobal(QPoint()), buttonPosition) << "the button moved away from the mouse";
}

TEST_F(UploadPaneTest, AnUploadContinuesWhileThePageIsClosedAndCanBeCanceledLater) {
    SignIn(agency_);
    QueueAll();
    StallNextUpload();
    ClickButton("upload");
    ASSERT_TRUE(WaitForStalledUpload());

    window_.GoToUISection(UISection::Assets);
    auto& strip = Find<StatusStrip>(window_.Window(), "uploadStatus");
    EXPECT_TRUE(strip.isVisible()) << "the other pages don't show that an upload is running";
    EXPECT_TRUE(strip.ActionLabel().text().startsWith("Uploading: "));

    window_.GoToUISection(UISection::Upload);
    EXPECT_EQ(Button("upload").text(), Env::rsc(Phrase::CancelUpload));
    EXPECT_TRUE(RunUntil([&] { return Find<QWidget>(Pane(), "uploadProgress").isVisible(); }))
        << "the pane does not show the progress of the upload";
    ClickButton("upload");
    ASSERT_TRUE(RunUntil([] { return !IsRunning(); }));
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::Canceled)));
    EXPECT_TRUE(strip.isHidden());
}

TEST_F(UploadPaneTest, AfterACanceledUploadTheUserCanQueueAndUploadTheAssetsAgain) {
    SignIn(agency_);
    QueueAll();
    StallNextUpload();
    ClickButton("upload");
    ASSERT_TRUE(WaitForStalledUpload());
    // The same button cancels the upload.
    ClickButton("upload");
    ASSERT_TRUE(RunUntil([] { return !IsRunning(); }));
    EXPECT_TRUE(WaitForLabel("newGridLabel", "1 asset not queued"))
        << "the asset whose upload was canceled is still in the queue";

    QueueAll();
    ClickButton("upload");
    EXPECT_TRUE(WaitForLabel("queueGridLabel", "0 assets in the queue"));
    for (const auto& photo : photos_)
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted);
    constexpr int Uploads = 3, Submissions = 3, NewBatches = 1, CanceledUploads = 1;
    EXPECT_TRUE(RunUntil([&] {
        return CountRows(List("historyGrid")) == Uploads + Submissions + NewBatches + CanceledUploads;
    })) << "the history doesn't have an entry for each of these";
    EXPECT_TRUE(Platform().alerts.isEmpty());
}

TEST_F(UploadPaneTest, TheComputerIsShutDownAfterTheUploadIfTheUserWantsThat) {
    SignIn(agency_);
    QueueAll();
    QTest::keyClick(&Find<QCheckBox>(Pane(), "shutdownAfterUpload"), Qt::Key_Space);
    ClickButton("upload");
    ASSERT_TRUE(RunUntil([&] { return Platform().shutdowns == 1; }));
    EXPECT_TRUE(WaitForLabel("queueGridLabel", "0 assets in the queue"));
}

TEST_F(UploadPaneTest, AfterAnUploadTheEmptyQueueExplainsTheReviewsUntilTheNextSync) {
    SignIn(agency_);
    QueueAll();
    ClickButton("upload");
    ASSERT_TRUE(WaitForLabel("queueGridLabel", "0 assets in the queue"));
    ASSERT_TRUE(RunUntil([] { return !IsRunning(); }));
    ProcessChanges();
    EXPECT_EQ(List("queueGrid").EmptyText(), Env::rsc(Phrase::AgencyReviewsSubmitted));
    Dbs::Admin().Change([](AdminFields& f) { f.LastSyncOn = DateTime::UtcNow(); });
    window_.GoToUISection(UISection::Sync);
    window_.GoToUISection(UISection::Upload);
    EXPECT_EQ(List("queueGrid").EmptyText(), Env::rsc(Phrase::EmptyQueueAdvice));
}

TEST_F(UploadPaneTest, TheStatusOfEachAssetIsVisibleInASmallWindow) {
    const auto& quay = QueueOneInSmallWindow();
    for (auto* list : {&List("newGrid"), &List("queueGrid")})
        EXPECT_TRUE(list->viewport()->rect().contains(list->visualRect(GetStatusCell(*list))));

    // This status is a longer text.
    quay->SetStatusAndNotify(AssetStatus::QueuedResubmit);
    auto& queue = List("queueGrid");
    const auto status = GetStatusCell(queue);
    const int textWidth = queue.fontMetrics().horizontalAdvance(quay->StatusStr());
    EXPECT_TRUE(RunUntil([&] { return queue.columnWidth(status.column()) > textWidth; }))
        << "the longer status is cut off";
    EXPECT_TRUE(queue.viewport()->rect().contains(queue.visualRect(status)));
}

TEST_F(UploadPaneTest, TheStatusOfAnAssetShowsTheProgressOfItsUpload) {
    const auto& quay = QueueOneInSmallWindow();
    const auto status = GetStatusCell(List("queueGrid"));
    int shownPercentage = 0;
    QObject listener;
    QObject::connect(status.model(), &GridModel::dataChanged, &listener,
                     [&] { shownPercentage = status.data(GridModel::ProgressRole).toInt(); });
    quay->SetUploadPercentageAndNotify(1);
    ASSERT_TRUE(RunUntil([&] { return status.data() == Env::rsc(Phrase::Uploading); }));
    quay->SetUploadPercentageAndNotify(40);
    EXPECT_EQ(shownPercentage, 40);
    quay->SetUploadPercentageAndNotify(0);
}

TEST_F(UploadPaneTest, StartingAnUploadWithoutSignInOpensThePreferences) {
    QueueAll();
    ClickButton("upload");
    ASSERT_TRUE(RunUntil([&] { return !Platform().alerts.isEmpty(); }));
    EXPECT_THAT(Platform().openedDialogs, ElementsAre("Preferences"));
    EXPECT_EQ(Button("upload").text(), Env::rsc(Phrase::StartUpload)) << "the upload has started without a sign-in";
}

TEST_F(UploadPaneTest, TheUploadStartsAfterAFirstSignInThatReplacesThePane) {
    // Nobody is signed in, so the button opens the preferences, where the user signs in. The window then replaces this
    // pane by one for Quarrin, the site of this account.
    QueueAll();
    // The upload must not end before the checks.
    StallNextUpload();
    const QPointer<QWidget> before = &Pane();
    Platform().onPreferencesOpened = [&] {
        SignIn(agency_, AgencySite::Quarrin);
        Macros::AfterLogin().SignedIn();
    };
    ClickButton("upload");
    EXPECT_NE(&Pane(), before) << "the pane wasn't replaced, so this checks nothing";
    EXPECT_TRUE(IsRunning());
    EXPECT_EQ(Button("upload").text(), Env::rsc(Phrase::CancelUpload));
}

} // namespace
} // namespace Velmora
