#include "StandIn/portal/Portal.h"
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
        agency_.RedirectClients();
        agency_.GetService<Portal>()->AddSampleBatches(AgencySite::Lumbre, 1, 3);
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

    void WaitForSync() {
        ASSERT_TRUE(RunUntil([this] {
            clock_.Advance(200);
            return !Macros::Sync().Running() && !Macros::ThumbsAreDownloading();
        }));
    }

    AgencyServer agency_;
};

TEST_F(SyncPaneTest, TheButtonStartsAndCancelsASyncAndTheHistoryShowsTheResult) {
    // This list must not contain the history of uploads.
    Dbs::History().Add(HistoryItem(HistoryItemType::Upload), "Not of the sync");
    agency_.InjectFault(1, ServiceFault::Stall, "portal/api/batches");
    SyncButton().click();
    ASSERT_TRUE(RunUntil([this] { return !agency_.GetRequestHitByInjectedFault().isEmpty(); }));
    EXPECT_EQ(SyncButton().text(), "Cancel Sync");
    EXPECT_EQ(Find<NSLabel>(Pane(), "syncProgressText").text(), "Getting batches…");
    const auto& bar = Find<QProgressBar>(Pane(), "syncProgress");
    EXPECT_EQ(bar.maximum(), 0) << "while a sync can't know its progress, the bar should only show that it is running";

    SyncButton().click();
    WaitForSync();
    ProcessChanges();
    EXPECT_EQ(SyncButton().text(), "Start Sync");
    EXPECT_TRUE(bar.maximum() > 0 && bar.value() == 0);
    auto& list = Find<NSVLTableView>(Pane(), "historyGrid");
    EXPECT_EQ(GetColumnTexts(list, "Result"), QStringList{"Canceled"});
    EXPECT_EQ(Dbs::Assets().Count(), 0);

    Dbs::Options().ChangeView(ViewSectionID::SyncHistory, [](ViewSection& section) {
        section.Settings.Active().Columns.Columns = {ViewColumn(ColumnID::HistoryResult)};
    });
    list.SelectRow(0);
    list.copy();
    EXPECT_EQ(Platform().clipboard, "Result\r\n\"Canceled\"") << "the copied text should have the columns of this list";
}

TEST_F(SyncPaneTest, TheSyncStartsAfterAFirstSignInThatReplacesThePane) {
    Dbs::Admin().Reset();
    // After the first sign-in, the window replaces the pane by one for Quarrin, the site of this account.
    const QPointer<QWidget> before = &Pane();
    Platform().onPreferencesOpened = [&] {
        SignIn(agency_, AgencySite::Quarrin);
        Macros::AfterLogin().SignedIn();
    };
    SyncButton().click();
    EXPECT_NE(&Pane(), before);
    EXPECT_EQ(SyncButton().text(), "Cancel Sync") << "the sync was not started after the sign-in";
    WaitForSync();
    EXPECT_TRUE(Find<NSLabel>(Pane(), "syncProgressText").text().startsWith("Sync ended"));
}

TEST_F(SyncPaneTest, TheResultOfTheSyncIsNotLostWhenPicturesArriveLater) {
    const auto& line = Find<NSLabel>(Pane(), "syncProgressText");
    const auto isRed = [&] { return line.palette().color(line.foregroundRole()) == Theme::Current().Error; };
    CheckBox("syncBriefs").click();
    agency_.InjectFault(1, ServiceFault::Nonsense, "portal/api/briefs");
    SyncButton().click();
    WaitForSync();
    Macros::DownloadAssetThumbs().ReportAction("A late picture");
    EXPECT_TRUE(line.text().startsWith("Sync ended – Error: ")) << line.text().toStdString();
    EXPECT_TRUE(isRed());

    SyncButton().click();
    WaitForSync();
    Macros::DownloadAssetThumbs().ReportAction("A late picture");
    EXPECT_EQ(line.text(), "A late picture");
    Macros::DownloadAssetThumbs().ReportAction({});
    EXPECT_EQ(line.text(), "Sync ended");
    EXPECT_FALSE(isRed());
}

TEST_F(SyncPaneTest, DeletingAllLocalDataClearsThePage) {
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

    const auto deleting = Dbs::DeleteAll();
    EXPECT_TRUE(RunUntil([&] { return !showsAsset() && deleting.isReady(); }));
    EXPECT_FALSE(CheckBox("autoSync").isChecked());
}

TEST_F(SyncPaneTest, ThePortfolioIsImportedOnceEvenIfThePaneIsReopenedDuringTheSync) {
    EXPECT_FALSE(CheckBox("syncPortfolio").isChecked());
    CheckBox("syncPortfolio").click();
    CheckBox("syncToKRT").click();
    SyncButton().click();
    GoTo(UISection::Assets);
    GoTo(UISection::Sync);
    EXPECT_EQ(SyncButton().text(), "Cancel Sync");
    WaitForSync();
    constexpr int PublishedAssetCount = 2;
    EXPECT_EQ(std::ranges::count_if(Dbs::Assets(), &Asset::PublishedLUMBRE), PublishedAssetCount);
    EXPECT_TRUE(IsFlagSet(AdminFlag::SyncToKRT) && CheckBox("syncToKRT").isChecked());

    // All assets are edited, but the portal accepts only the edit of the one that came back for revision.
    for (const auto& asset : Dbs::Assets())
        asset->SetStockDirty(true);
    GoTo(UISection::Assets);
    GoTo(UISection::Sync);
    EXPECT_TRUE(RunUntil([this] { return CheckBox("syncToKRT").text().endsWith("(Assets: 1)"); }));
    CheckBox("syncPortfolio").click();
    SyncButton().click();
    WaitForSync();
    EXPECT_TRUE(RunUntil([this] { return CheckBox("syncToKRT").text().endsWith("(Assets: 0)"); }));
    EXPECT_FALSE(IsFlagSet(AdminFlag::SyncPortfolio) || CheckBox("syncPortfolio").isChecked())
        << "the next sync would import the portfolio again";
}

} // namespace

} // namespace Velmora
