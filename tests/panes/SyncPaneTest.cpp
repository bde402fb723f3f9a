#include "StandIn/portal/SimulatedPortal.h"
#include "appkit/NSButton.h"
#include "appkit/NSLabel.h"
#include "catalogue/Assets.h"
#include "desktop/ListsTest.h"
#include "operations/Macro_AfterLogin.h"
#include "previews/WebViewHost.h"
#include "settings/Options.h"
#include "submission/History.h"
#include "support/SignedIn.h"
#include "sync/Macro_DownloadAssetThumbs.h"
#include "sync/Macro_Sync.h"

#include <QCheckBox>
#include <QProgressBar>

namespace Velmora {

namespace {

class SyncPaneTest : public ListsTest {
protected:
    SyncPaneTest() {
        agency_.RedirectProgramHere();
        agency_.GetService<SimulatedPortal>()->AddSampleBatches(AgencySite::Lumbre, 1, 3);
        SignIn(agency_);
        GoTo(UISection::Sync);
    }

    void GoTo(UISection section) {
        window_.GoToUISection(section);
        ProcessChanges();
    }

    NSButton& SyncButton() { return Find<NSButton>(Pane(), "sync"); }

    QCheckBox& CheckBox(const char* name) { return Find<QCheckBox>(Pane(), name); }

    static bool IsFlagSet(AdminFlag flag) { return Dbs::Admin().Data().Flags.Is(flag); }

    bool IsProgressTextRed() {
        const auto& line = Find<NSLabel>(Pane(), "syncProgressText");
        return line.palette().color(line.foregroundRole()) == Theme::Current().Error;
    }

    /// The status line changes at most once within this time. Only results appear at once.
    void WaitForStatusLine() { clock_.Advance(500); }

    void WaitForSync() {
        ASSERT_TRUE(RunUntil([this] {
            clock_.Advance(200);
            return !Macros::Sync().Running() && !Macros::ThumbsAreDownloading();
        }));
    }

    SimulatedAgency agency_;
};

TEST_F(SyncPaneTest, TheButtonStartsAndCancelsASync) {
    // The portal never answers the request for batches, so the sync is still running when the user cancels it.
    agency_.InjectFault(1, ServiceFault::Stall, "portal/api/batches");
    SyncButton().click();
    ASSERT_TRUE(RunUntil([this] { return !agency_.GetRequestHitByInjectedFault().isEmpty(); }));
    EXPECT_EQ(SyncButton().text(), "Cancel Sync");
    WaitForStatusLine();
    EXPECT_EQ(Find<NSLabel>(Pane(), "syncProgressText").text(), "Getting batches…");
    const auto& bar = Find<QProgressBar>(Pane(), "syncProgress");
    EXPECT_TRUE(bar.isVisible());
    EXPECT_EQ(bar.maximum(), 0) << "while a sync can't know its progress, the bar should only show that it is running";

    SyncButton().click();
    WaitForSync();
    ProcessChanges();
    EXPECT_EQ(SyncButton().text(), "Start Sync");
    EXPECT_FALSE(bar.isVisible()) << "the bar still shows that a sync is running";
    EXPECT_EQ(GetColumnTexts(Find<NSVLTableView>(Pane(), "historyGrid"), "Result"), QStringList{"Canceled"});
    EXPECT_EQ(Dbs::Assets().Count(), 0) << "the cancelled sync has imported assets";
}

TEST_F(SyncPaneTest, TheHistoryShowsTheResultsOfSyncsButNotThoseOfUploads) {
    constexpr auto Upload = HistoryItemType::Upload, Sync = HistoryItemType::Download;
    Dbs::History().Add(HistoryItem(Upload), "Uploaded");
    Dbs::History().Add(HistoryItem(Sync), "Canceled");
    ProcessChanges();
    EXPECT_EQ(GetColumnTexts(Find<NSVLTableView>(Pane(), "historyGrid"), "Result"), QStringList{"Canceled"});
}

TEST_F(SyncPaneTest, TextCopiedFromTheHistoryHasTheColumnsOfThisList) {
    // The user can choose other columns for this list than for the other lists of the history.
    Dbs::Options().EditViewSettings(ViewSectionID::SyncHistory, [](ViewSection& section) {
        section.Settings.Active().Columns.Columns = {ViewColumn(ColumnID::HistoryResult)};
    });
    constexpr auto Sync = HistoryItemType::Download;
    Dbs::History().Add(HistoryItem(Sync), "Canceled");
    ProcessChanges();
    auto& history = Find<NSVLTableView>(Pane(), "historyGrid");
    history.SelectRow(0);
    history.copy();
    EXPECT_EQ(Platform().clipboard, "Result\r\n\"Canceled\"");
}

TEST_F(SyncPaneTest, TheSyncStartsAfterAFirstSignInThatReplacesThePane) {
    // Nobody is signed in, so the button opens the preferences, where the user signs in. The window then replaces this
    // pane by one for Quarrin, the site of this account.
    Dbs::Admin().Reset();
    const QPointer<QWidget> before = &Pane();
    Platform().onPreferencesOpened = [&] {
        SignIn(agency_, AgencySite::Quarrin);
        Macros::AfterLogin().SignedIn();
    };
    SyncButton().click();
    EXPECT_NE(&Pane(), before) << "the pane wasn't replaced, so this checks nothing";
    EXPECT_EQ(SyncButton().text(), "Cancel Sync") << "the sync was not started after the sign-in";
    WaitForSync();
    EXPECT_TRUE(Find<NSLabel>(Pane(), "syncProgressText").text().startsWith("Sync ended"));
}

TEST_F(SyncPaneTest, TheErrorOfASyncStaysVisibleWhenPicturesArriveLater) {
    CheckBox("syncBriefs").click();
    agency_.InjectFault(1, ServiceFault::Nonsense, "portal/api/briefs");
    SyncButton().click();
    WaitForSync();
    // The program downloads pictures after the sync, and shows this progress in the same line.
    Macros::DownloadAssetThumbs().ReportAction("A late picture");
    WaitForStatusLine();
    const QString text = Find<NSLabel>(Pane(), "syncProgressText").text();
    EXPECT_TRUE(text.startsWith("Sync ended – Error: ")) << text.toStdString();
    EXPECT_TRUE(IsProgressTextRed());
    // Start the next sync as the program does after a sign-in, without the button.
    Forget(Macros::Sync().StartAsync());
    WaitForStatusLine();
    EXPECT_FALSE(IsProgressTextRed()) << "the status of the next sync looks like an error";
    WaitForSync();
}

TEST_F(SyncPaneTest, TheStatusLineChangesRarelyDuringASyncButShowsTheResultAtOnce) {
    // Each change is an event for screen readers. If they get too many, they drop the message at the end of the sync.
    const auto& line = Find<NSLabel>(Pane(), "syncProgressText");
    SyncButton().click();
    const QString first = line.text();
    Macros::Sync().ReportAction("An early step");
    Macros::Sync().ReportAction("A later step");
    EXPECT_EQ(line.text(), first);
    WaitForStatusLine();
    EXPECT_EQ(line.text(), "A later step");
    Macros::Sync().ReportAction("The last step");
    ASSERT_TRUE(RunUntil([this] {
        clock_.Advance(200);
        return !Macros::Sync().Running();
    }));
    EXPECT_EQ(line.text(), "Sync ended");
}

TEST_F(SyncPaneTest, TheResultOfASuccessfulSyncReturnsAfterLaterPictures) {
    // The program downloads pictures after the sync, and shows this progress in the same line.
    const auto& line = Find<NSLabel>(Pane(), "syncProgressText");
    SyncButton().click();
    WaitForSync();
    Macros::DownloadAssetThumbs().ReportAction("A late picture");
    WaitForStatusLine();
    EXPECT_EQ(line.text(), "A late picture");
    const QString downloadsEnded;
    Macros::DownloadAssetThumbs().ReportAction(downloadsEnded);
    WaitForStatusLine();
    EXPECT_EQ(line.text(), "Sync ended");
    EXPECT_FALSE(IsProgressTextRed()) << "the result looks like an error";
}

TEST_F(SyncPaneTest, DeletingAllLocalDataRemovesTheAssetsFromThePageAndResetsTheOptions) {
    const auto showsAsset = [this] {
        clock_.Advance(200);
        return static_cast<WebViewHost&>(Find<QWidget>(Pane(), "previewPage")).GetPageHTML().contains("picture 1");
    };
    CheckBox("autoSync").click();
    SyncButton().click();
    WaitForSync();
    // Reopen the pane, so that its page shows the latest changes.
    GoTo(UISection::Assets);
    GoTo(UISection::Sync);
    ASSERT_TRUE(RunUntil(showsAsset));

    const auto deletion = Dbs::DeleteAll();
    EXPECT_TRUE(RunUntil([&] { return !showsAsset() && deletion.isReady(); }));
    EXPECT_FALSE(CheckBox("autoSync").isChecked());
}

TEST_F(SyncPaneTest, ThePortfolioIsImportedEvenIfThePaneIsReopenedDuringTheSync) {
    // The portfolio consists of the assets that the agency has published.
    EXPECT_FALSE(CheckBox("syncPortfolio").isChecked());
    CheckBox("syncPortfolio").click();
    SyncButton().click();
    GoTo(UISection::Assets);
    GoTo(UISection::Sync);
    EXPECT_EQ(SyncButton().text(), "Cancel Sync") << "the reopened pane doesn't show that a sync is running";
    WaitForSync();
    constexpr int PublishedAssetCount = 2;
    EXPECT_EQ(std::ranges::count_if(Dbs::Assets(), &Asset::PublishedLUMBRE), PublishedAssetCount);
}

TEST_F(SyncPaneTest, TheUserMustChooseThePortfolioAgainForEachSync) {
    // Importing the portfolio takes long, so the program must not repeat it with every sync.
    CheckBox("syncPortfolio").click();
    SyncButton().click();
    WaitForSync();
    EXPECT_TRUE(RunUntil([this] { return !CheckBox("syncPortfolio").isChecked(); }));
    EXPECT_FALSE(IsFlagSet(AdminFlag::SyncPortfolio)) << "the next sync would import the portfolio again";
}

TEST_F(SyncPaneTest, TheOptionToSendEditsStaysOnForTheNextSync) {
    CheckBox("syncToKRT").click();
    SyncButton().click();
    WaitForSync();
    EXPECT_TRUE(IsFlagSet(AdminFlag::SyncToKRT) && CheckBox("syncToKRT").isChecked());
}

TEST_F(SyncPaneTest, ACheckBoxCountsTheEditedAssetsThatTheNextSyncWillSend) {
    // The portal has three assets. Two are published, and the third one came back for revision. The first sync fetches
    // all of them.
    CheckBox("syncPortfolio").click();
    CheckBox("syncToKRT").click();
    SyncButton().click();
    WaitForSync();

    // All assets are edited, but the portal accepts only the edit of the one that came back for revision.
    for (const auto& asset : Dbs::Assets())
        asset->SetStockDirty(true);
    // The pane counts the edited assets when it is opened.
    GoTo(UISection::Assets);
    GoTo(UISection::Sync);
    EXPECT_TRUE(RunUntil([this] { return CheckBox("syncToKRT").text().endsWith("(Assets: 1)"); }));
    SyncButton().click();
    WaitForSync();
    EXPECT_TRUE(RunUntil([this] { return CheckBox("syncToKRT").text().endsWith("(Assets: 0)"); }))
        << "the asset is still counted, although the sync has sent its edits";
}

} // namespace

} // namespace Velmora
