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
        agency_.RedirectClients();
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

    void QueueAll() {
        List("newGrid").selectAll();
        ClickButton("moveToQueue");
    }

    PauseSkippingClock pauseSkippingClock_;
    AgencyServer agency_;
    std::vector<std::shared_ptr<Asset>> photos_;
};

TEST_F(UploadPaneTest, AssetsOfTheActiveBatchCanBeMovedToTheQueueAndBack) {
    EXPECT_TRUE(WaitForLabel("newGridLabel", "3 new assets"));
    EXPECT_FALSE(Button("moveToQueue").isEnabled());
    QueueAll();
    EXPECT_TRUE(WaitForLabel("queueGridLabel", "3 assets in the queue"));
    EXPECT_FALSE(Button("moveToQueue").isEnabled());

    ClickRow(List("queueGrid"), "Quay");
    ClickButton("moveToNew");
    EXPECT_TRUE(WaitForLabel("newGridLabel", "1 new asset"));
    EXPECT_EQ(photos_[1]->Status(), AssetStatus::Ready);

    ClickRow(List("newGrid"), "Quay");
    QTest::keyClick(&List("newGrid"), Qt::Key_U, Qt::ControlModifier);
    EXPECT_TRUE(WaitForLabel("queueGridLabel", "3 assets in the queue"));

    Dbs::Options().ChangeView(ViewSectionID::UploadQueue, [](ViewSection& section) {
        section.Settings.Active().Columns.Columns = {ViewColumn(ColumnID::AssetTitle)};
    });
    ClickRow(List("queueGrid"), "Quay");
    List("queueGrid").copy();
    EXPECT_EQ(Platform().clipboard, "Title\r\n\"Quay\"") << "the copied text should have the columns of this list";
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

    Macros::UploadAssets().ReportAction(Env::rsc(Phrase::Canceled));
    photos_[0]->RemoveFromUploadQueue();
    ASSERT_TRUE(WaitForLabel("queueGridLabel", "2 assets in the queue"));
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::Canceled)));
}

TEST_F(UploadPaneTest, AWarningNamesKeywordsThatNeedAChoiceUntilTheUploadStarts) {
    SignIn(agency_);
    Macros::LookupKeywords().Request({"beach"});
    ASSERT_TRUE(RunUntil([] { return Dbs::Tags()["beach"] != nullptr; }));
    for (const auto& photo : photos_)
        photo->Change([](AssetFields& f) {
            for (const char* text : {"crane", "beach"})
                f.Keywords.Edit().Add(text, true);
        });
    QueueAll();
    ASSERT_TRUE(WaitForLabel("queueGridLabel", "3 assets in the queue"));
    ProcessChanges();
    EXPECT_TRUE(WaitForLabel("uploadProgressText", ""))
        << "\"beach\" has a single meaning, and \"crane\" has not been looked up yet";
    // The vocabulary doesn't contain "tidewatch", and "crane" has several meanings.
    photos_[0]->Change([](AssetFields& f) { f.Keywords.Edit().Add("tidewatch", true); });
    Macros::LookupKeywords().Request({"crane", "tidewatch"});
    EXPECT_TRUE(
        WaitForLabel("uploadProgressText", Env::rsc(Phrase::ManyKeywordsAwaitChoice, QString("crane, tidewatch"))));

    // The user chooses a meaning of "crane" for two of the three photos.
    for (const auto& photo : {photos_[0], photos_[1]}) {
        const auto edited = std::make_shared<Asset>(*photo);
        edited->Change([](AssetFields& f) {
            f.TermRefs.Add(Dbs::Tags()["crane"]->TermRefs().IDs[0]);
            f.Keywords.Edit().Remove("tidewatch");
        });
        Dbs::Assets().AddOrUpdate(edited, false);
    }
    const QString warning = Env::rsc(Phrase::OneKeywordAwaitsChoice, QString("crane"));
    EXPECT_TRUE(WaitForLabel("uploadProgressText", warning));
    window_.GoToUISection(UISection::Assets);
    window_.GoToUISection(UISection::Upload);
    EXPECT_TRUE(WaitForLabel("uploadProgressText", warning));
    EXPECT_EQ(Button("upload").toolTip(), warning);
    const auto restoreLightTheme = qScopeGuard([] { Theme::SetDark(false); });
    for (const bool isDark : {true, false}) {
        Theme::SetDark(isDark);
        EXPECT_EQ(GetTextColor("uploadProgressText"), Theme::Current().Warning)
            << (isDark ? "in the dark theme" : "in the light theme");
    }

    ProcessChanges();
    const QRect historyGeometry = List("historyGrid").geometry();
    // A file has changed, too, so there is a second warning.
    SampleUploads::WriteFile(GetTempPath("Boats.jpg"), "a larger photo");
    photos_[2]->SetFileOrigPath(GetTempPath("Boats.jpg"));
    ReturnToProgram();
    const QString bothWarnings = Env::rsc(Phrase::OneFileChanged, "Boats.jpg") + "\n" + warning;
    EXPECT_TRUE(WaitForLabel("uploadProgressText", bothWarnings));
    EXPECT_EQ(Button("upload").toolTip(), bothWarnings);
    ProcessChanges();
    EXPECT_EQ(List("historyGrid").geometry(), historyGeometry) << "the longer warning moved the widgets below it";

    ClickButton("upload");
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::StartingUpload) + "…"));
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::UploadEnded)));
    EXPECT_EQ(Button("upload").toolTip(), "");
    EXPECT_EQ(GetTextColor("uploadProgressText"), Theme::Current().Secondary);
}

TEST_F(UploadPaneTest, AWarningNamesChangedFilesUntilTheUserReplacesThem) {
    /// Overwrites a photo with a newer file, as an export from another program does.
    const auto exportAgain = [&](const QString& name, const QByteArray& bytes) {
        SampleUploads::WriteFile(GetTempPath(name), bytes);
        QFile file(GetTempPath(name));
        EXPECT_TRUE(file.open(QFile::ReadWrite)
                    && file.setFileTime(QDateTime::currentDateTime().addSecs(60), QFile::FileModificationTime));
    };
    for (const auto& photo : photos_)
        photo->SetFileOrigPath(GetTempPath(photo->Title() + ".jpg"));
    exportAgain("Harbor.jpg", "photo");
    exportAgain("Boats.jpg", "PHOTO");
    QueueAll();
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::OneFileChanged, "Boats.jpg")))
        << "Harbor.jpg has a new date but the same content, and Quay.jpg doesn't exist any more";

    exportAgain("Harbor.jpg", "a larger photo");
    ReturnToProgram();
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::ManyFilesChanged, "Boats.jpg, Harbor.jpg")));

    PaintPhoto(GetTempPath("Boats.jpg"));
    Macros::ReImportAsset().Request(photos_[2]->ID(), GetTempPath("Boats.jpg"));
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::OneFileChanged, "Harbor.jpg")));
    EXPECT_TRUE(WaitForLabel("queueGridLabel", "3 assets in the queue"));
    photos_[0]->SetCoreStatus(AssetStatus::QueuedSubmit);
    EXPECT_TRUE(WaitForLabel("uploadProgressText", ""))
        << "the file has been uploaded, so the user can't replace it any more";
    photos_[0]->SetCoreStatus(AssetStatus::Queued);
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::OneFileChanged, "Harbor.jpg")));
    photos_[0]->SetCoreStatus(AssetStatus::QueuedResubmit);
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::OneFileChangedBeforeResubmission, "Harbor.jpg")));
    exportAgain("Harbor.jpg", "photo");
    ReturnToProgram();
    EXPECT_TRUE(WaitForLabel("uploadProgressText", ""));
}

TEST_F(UploadPaneTest, TheHistoryScrollsToItsNewestLineUnlessTheUserReadsOlderOnes) {
    auto& history = List("historyGrid");
    const auto add = [&](int count) {
        const int expected = CountRows(history) + count;
        while (count-- > 0)
            Dbs::History().Add(HistoryItem(HistoryItemType::Upload), "OK");
        ASSERT_TRUE(RunUntil([&] { return CountRows(history) == expected; }));
    };
    add(30);
    // The newest line is at the top. The mouse rests on it.
    QTest::mouseMove(history.viewport(), QPoint(50, history.RowHeight() / 2));
    ASSERT_EQ(history.HoveredRow(), 0);
    add(1);
    EXPECT_EQ(history.verticalScrollBar()->value(), 0) << "the new line is above the visible part";

    constexpr int OlderLines = 10;
    history.verticalScrollBar()->setValue(OlderLines);
    add(1);
    EXPECT_GT(history.verticalScrollBar()->value(), OlderLines)
        << "a new line moved the older lines that the user was reading";
}

TEST_F(UploadPaneTest, FiltersOfTheAssetListDoNotHideAssetsOnTheUploadPage) {
    QueueAll();
    ASSERT_TRUE(WaitForLabel("queueGridLabel", "3 assets in the queue"));
    photos_[0]->RemoveFromUploadQueue();
    for (const FlagBank bank : {FlagBank::AssetListStatus, FlagBank::AssetListType})
        Dbs::Options().SetFlag(bank, false, -1);
    window_.GoToUISection(UISection::Assets);
    ASSERT_EQ(CountRows(List("grid")), 0);
    window_.GoToUISection(UISection::Upload);
    EXPECT_TRUE(WaitForLabel("queueGridLabel", "2 assets in the queue"));
    EXPECT_TRUE(WaitForLabel("newGridLabel", "1 new asset"));
}

TEST_F(UploadPaneTest, AnUploadContinuesWhileThePageIsClosedAndCanBeCanceledLater) {
    SignIn(agency_);
    auto& strip = Find<StatusStrip>(window_.Window(), "uploadStatus");
    QueueAll();
    agency_.InjectFault(2, ServiceFault::Stall, "storage/");
    ProcessDueEvents();
    const QPoint buttonPosition = Button("upload").mapToGlobal(QPoint());
    ClickButton("upload");
    // The user has clicked twice. The second click must not cancel the upload.
    QTest::mouseDClick(&Button("upload"), Qt::LeftButton);
    QTest::mouseRelease(&Button("upload"), Qt::LeftButton);
    ASSERT_TRUE(RunUntil([&] { return !agency_.GetRequestHitByInjectedFault().isEmpty(); }));
    EXPECT_EQ(Button("upload").mapToGlobal(QPoint()), buttonPosition) << "the button moved away from the mouse";
    EXPECT_TRUE(Find<QWidget>(Pane(), "uploadProgress").isVisible());

    window_.GoToUISection(UISection::Assets);
    EXPECT_TRUE(strip.isVisible());
    EXPECT_TRUE(strip.ActionLabel().text().startsWith("Uploading: "));
    window_.GoToUISection(UISection::Upload);
    EXPECT_EQ(Button("upload").text(), Env::rsc(Phrase::CancelUpload));
    EXPECT_TRUE(RunUntil([&] { return Find<QWidget>(Pane(), "uploadProgress").isVisible(); }))
        << "the pane does not show the progress of the upload";
    ClickButton("upload");
    ASSERT_TRUE(RunUntil([] { return !Macros::UploadAssets().Running(); }));
    EXPECT_TRUE(WaitForLabel("uploadProgressText", Env::rsc(Phrase::Canceled)));
    EXPECT_TRUE(strip.isHidden());
    EXPECT_TRUE(WaitForLabel("newGridLabel", "1 new asset"));

    QueueAll();
    QTest::keyClick(&Find<QCheckBox>(Pane(), "shutdownAfterUpload"), Qt::Key_Space);
    ClickButton("upload");
    ASSERT_TRUE(RunUntil([&] { return Platform().shutdowns == 1; }));
    EXPECT_TRUE(WaitForLabel("queueGridLabel", "0 assets in the queue"));
    // Each asset was uploaded and submitted. The history also has the new batch and the canceled upload.
    constexpr int HistoryRowCount = 3 + 3 + 1 + 1;
    EXPECT_TRUE(RunUntil([&] { return CountRows(List("historyGrid")) == HistoryRowCount; }));
    for (const auto& photo : photos_)
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted);
    EXPECT_TRUE(Platform().alerts.isEmpty());

    const auto getAdvice = [this] { return List("queueGrid").EmptyText(); };
    EXPECT_EQ(getAdvice(), Env::rsc(Phrase::AgencyReviewsSubmitted));
    Dbs::Admin().Change([](AdminFields& f) { f.LastSyncOn = DateTime::UtcNow(); });
    window_.GoToUISection(UISection::Sync);
    window_.GoToUISection(UISection::Upload);
    EXPECT_EQ(getAdvice(), Env::rsc(Phrase::EmptyQueueAdvice));
}

TEST_F(UploadPaneTest, TheStatusOfEachAssetIsVisibleInASmallWindow) {
    window_.Window().resize(1024, 640);
    ClickRow(List("newGrid"), "Quay");
    ClickButton("moveToQueue");
    ASSERT_TRUE(WaitForLabel("queueGridLabel", "1 asset in the queue"));
    const auto statusCell = [](NSVLTableView& list) {
        const auto& model = static_cast<const GridModel&>(*list.model());
        int column = 0;
        while (model.Column(column).ID != ColumnID::AssetStatusStr)
            ++column;
        return model.index(0, column);
    };
    for (auto* list : {&List("newGrid"), &List("queueGrid")})
        EXPECT_TRUE(list->viewport()->rect().contains(list->visualRect(statusCell(*list))));

    const auto cell = statusCell(List("queueGrid"));
    int shown = 0;
    QObject listener;
    QObject::connect(cell.model(), &GridModel::dataChanged, &listener,
                     [&] { shown = cell.data(GridModel::ProgressRole).toInt(); });
    photos_[1]->SetCoreUploadPercentage(1);
    ASSERT_TRUE(RunUntil([&] { return cell.data() == Env::rsc(Phrase::Uploading); }));
    photos_[1]->SetCoreUploadPercentage(40);
    EXPECT_EQ(shown, 40);
    photos_[1]->SetCoreUploadPercentage(0);

    photos_[1]->SetCoreStatus(AssetStatus::QueuedResubmit);
    auto& queue = List("queueGrid");
    const int needed = queue.fontMetrics().horizontalAdvance(photos_[1]->StatusStr());
    EXPECT_TRUE(RunUntil([&] { return queue.columnWidth(cell.column()) > needed; }));
    EXPECT_TRUE(queue.viewport()->rect().contains(queue.visualRect(cell)));
}

TEST_F(UploadPaneTest, StartingAnUploadWithoutSignInOpensThePreferences) {
    QueueAll();
    ClickButton("upload");
    ASSERT_TRUE(RunUntil([&] { return !Platform().alerts.isEmpty(); }));
    EXPECT_THAT(Platform().openedDialogs, ElementsAre("Preferences"));
    EXPECT_EQ(Button("upload").text(), Env::rsc(Phrase::StartUpload));
}

TEST_F(UploadPaneTest, TheUploadStartsAfterAFirstSignInThatReplacesThePane) {
    QueueAll();
    ASSERT_TRUE(WaitForLabel("queueGridLabel", "3 assets in the queue"));
    agency_.InjectFault(2, ServiceFault::Stall, "storage/");
    // After the first sign-in, the window replaces the pane by one for Quarrin, the site of this account.
    const QPointer<QWidget> before = &Pane();
    Platform().onPreferencesOpened = [&] {
        SignIn(agency_, AgencySite::Quarrin);
        Macros::AfterLogin().SignedIn();
    };
    ClickButton("upload");
    EXPECT_NE(&Pane(), before);
    EXPECT_TRUE(IsRunning());
    EXPECT_EQ(Button("upload").text(), Env::rsc(Phrase::CancelUpload));
}

} // namespace
} // namespace Velmora
