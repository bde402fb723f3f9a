/*
 * Drives a preview pane through fake controls and checks what it sends to two fake browsers and
 * what it stores in the databases. The fixture loads and activates the pane with nothing selected.
 * A test then selects assets, moves a control or raises a browser event, and reads what the fakes
 * recorded. Updates after a change in the catalogue need WaitForUpdates, which moves a manual
 * clock. Pages built in the thread pool also need RunUntil or WaitForPoolWork before they can be
 * checked.
 */
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "base/Json.h"
#include "catalogue/CatalogueTest.h"
#include "operations/Macros.h"
#include "previews/AssetPreviewVM.h"
#include "previews/StatsOptionJson.h"
#include "previews/StatsPreviewVM.h"
#include "runtime/AppEvent.h"
#include "submission/Reasons.h"
#include "submission/Reviews.h"

namespace Velmora {

namespace {

// Both setters only store the index and raise no signal. A test that plays the user must raise
// SelectionChanged itself, as OpenCharts does.
struct Choice final : IChoiceVM {
    int SelectedIndex() const override { return index; }

    void SetSelectedIndex(int newIndex) override { index = newIndex; }

    void SetSilentSelectedIndex(int newIndex) override { index = newIndex; }

    int ItemCount() const override { return 0; }

    void SetText(int, const QString&) override {}

    int index = -1;
};

// Values that the pane writes are only stored, by both setters alike. Changed is raised by Drag
// alone, so it always stands for a move by the user.
struct Slider final : ISliderVM {
    double Value() const override { return value; }

    void SetValue(double newValue) override { value = newValue; }

    void SetSilentValue(double newValue) override { value = newValue; }

    double Minimum() const override { return 0; }

    void SetMinimum(double) override {}

    double Maximum() const override { return 100; }

    void SetMaximum(double) override {}

    void SetVisible(bool visible) override { isVisible = visible; }

    // The value is stored before the signal, so that a handler that calls Value() already gets the
    // new one.
    void Drag(double to) {
        value = to;
        Changed();
    }

    double value = 0;
    // Starts as true, so a test that finds false right after the setup knows that the pane has
    // hidden the slider.
    bool isVisible = true;
};

struct Tabs final : ITabContainerVM {
    int SelectedIndex() const override { return index; }

    void SetSelectedIndex(int newIndex) override { index = newIndex; }

    // Starts at 0, so the 1 that the test of the charts expects can only come from the pane.
    int index = 0;
};

// Segment 0 is on and the others are off, whatever SetState is told. That fixed choice is enough
// for the one test that builds a StatsPreviewVM.
struct Segments final : ISegmentsMultiVM {
    void SetState(int, bool) override {}

    bool GetState(int segment) const override { return segment == 0; }

    void SetText(int, const QString&) override {}

    void SetTooltip(int, const QString&) override {}

    void SetVisible(bool) override {}
};

struct Browser final : WebBrowserVM {
    // A load is started here but never completed. A test that needs a loaded page must call
    // OnLoadCompleted itself, which lets it act in the time between.
    void NavigateToString(const QString& html) override {
        OnLoadStarted();
        pages << html;
    }

    // Leaves the recorded pages alone, so an empty list means that NavigateToString wasn't called,
    // not that the page was cleared.
    void ClearPage() override {}

    // No script runs. The calls are kept in their order, because a test checks that the size
    // arrives before the data.
    void SendInvokeScript(const QString& function, const QByteArray& argument) override {
        calls.emplace_back(function, argument);
    }

    QStringList pages;
    std::vector<std::pair<QString, QByteArray>> calls;
};

class PreviewPaneVMTest : public CatalogueTest {
protected:
    PreviewPaneVMTest() {
        Macros::Init();
        pane_->Load();
        pane_->OnActivate();
    }

    // Work in the pool must end before the macros are closed and before the members that it may
    // use are destroyed.
    ~PreviewPaneVMTest() override {
        WaitForPoolWork();
        Macros::Close();
    }

    // The title is also the master ID, so AddSale("Dune") creates a sale of the asset that was
    // added as "Dune".
    std::shared_ptr<Asset> AddTitledAsset(const QString& title) {
        return AddAsset(batch_, [&](AssetFields& f) { f.Title = f.MasterID = title; });
    }

    // Each sale gets a new statement of its own, which is stored first because the sale needs its
    // ID.
    static void AddSale(const QString& masterID) {
        const auto sale = std::make_shared<Sale>();
        sale->Change([&](SaleFields& f) {
            f.AssetMasterID = masterID;
            f.StatementID = Dbs::Statements().AddOrUpdate(std::make_shared<Statement>())->ID();
        });
        Dbs::Sales().AddOrUpdate(sale);
    }

    /// Selects these assets in the list. The pane then shows a page about them.
    void Select(std::vector<std::shared_ptr<Asset>> assets) {
        // The same asset may be passed twice. The pane then treats the selection as several
        // records.
        pane_->SelectionChanged(MakeSharedList<Asset>(std::move(assets)));
    }

    /// Shows statistics. The thread pool builds these pages if the catalogue has a sale, so they are finished later.
    void UsePagesThatAreFinishedLater() {
        AddSale("First");
        pane_->SetPreviewMode(PreviewMode::Stats);
    }

    /// Opens the page of charts, as a click on its button does.
    void OpenCharts() {
        // The fake raises no signal by itself, and the index must be set before the signal so that
        // the pane reads the new mode.
        modes_.index = int(PreviewMode::Charts);
        modes_.SelectionChanged();
    }

    // The return type "auto" makes a copy, so a test can keep the result as a snapshot while the
    // stored sizes change.
    static auto GetStoredSizes() { return Dbs::Options().View(ViewSectionID::Assets).PreviewSizes; }

    static StatsOption GetStoredChartOptions() {
        return Dbs::Options().View(ViewSectionID::Assets).StatsOptions.Active();
    }

    /// Makes the pane update its page, if a change since the last call needs that.
    void WaitForUpdates() {
        // The clock moves first, so that delayed updates are due when the events are processed.
        // This doesn't wait for the thread pool: a page built there needs WaitForPoolWork
        // afterwards.
        clock_.Advance(500);
        ProcessDueEvents();
    }

    ManualClock clock_;
    const std::shared_ptr<Batch> batch_ = AddBatch(BatchType::Photo);
    Choice modes_;
    Slider slider_;
    Browser page_, charts_;
    Tabs tabs_;
    // Declared last, so it is created after the controls that it uses and destroyed before them.
    // It is a pointer so that a test can close the pane early with reset().
    std::unique_ptr<AssetPreviewVM> pane_ =
        std::make_unique<AssetPreviewVM>(PreviewPaneVM::Controls{modes_, slider_, page_, charts_, tabs_});
};

TEST_F(PreviewPaneVMTest, SeveralQuickEditsOfTheSelectedAssetUpdateThePageOnce) {
    const auto asset = AddTitledAsset("Dune");
    Select({asset});
    // Removes the page that the selection itself has caused, so that only updates are counted
    // below.
    page_.pages.clear();
    for (const char* title : {"Sa", "San", "Sand"}) {
        asset->SetTitle(title);
        asset->NotifyCoreItemChanged();
    }
    WaitForUpdates();
    ASSERT_EQ(page_.pages.size(), 1);
    // The "<" after the title makes the match cover its end too, so a longer title wouldn't pass.
    EXPECT_TRUE(page_.pages.last().contains("<h1>Sand<"));
}

TEST_F(PreviewPaneVMTest, ThePageIsNotLoadedAgainWhenOnlyAnotherAssetChanges) {
    Select({AddTitledAsset("Dune")});
    page_.pages.clear();
    AddTitledAsset("Another");
    WaitForUpdates();
    EXPECT_EQ(page_.pages, QStringList());
}

TEST_F(PreviewPaneVMTest, AnInactivePaneDoesNotUpdateItsPage) {
    const auto asset = AddTitledAsset("Dune");
    Select({asset});
    page_.pages.clear();
    pane_->OnDeactivate();
    asset->SetTitle("Unseen");
    asset->NotifyCoreItemChanged();
    // Lets the time for an update pass. Without this, the list would be empty even if the pane had
    // reacted.
    WaitForUpdates();
    EXPECT_EQ(page_.pages, QStringList());
}

TEST_F(PreviewPaneVMTest, ThePageOfAnAssetIsUpdatedWhenItsReviewOrAReasonOfTheReviewChanges) {
    const auto asset = AddTitledAsset("Dune");
    Select({asset});

    const auto review = std::make_shared<Review>();
    review->Change([&](ReviewFields& f) {
        f.BatchID = batch_->ID();
        f.AssetIDs = {asset->ID()};
        f.Status = ReviewStatus::ToRevise;
        f.Note = "Nearly there";
    });
    Dbs::Reviews().AddOrUpdate(review);
    WaitForUpdates();
    EXPECT_TRUE(page_.pages.last().contains("Nearly there")) << "the new review doesn't appear";

    // The reason knows only the review, not the asset. The pane has to find its way from the
    // reason through the review to the selected asset.
    const auto reason = std::make_shared<Reason>();
    reason->Change([&](ReasonFields& f) {
        f.ReviewID = review->ID();
        f.Title = "Too dark";
    });
    Dbs::Reasons().AddOrUpdate(reason);
    WaitForUpdates();
    EXPECT_TRUE(page_.pages.last().contains("Too dark")) << "the new reason doesn't appear";

    Dbs::Reasons().Remove(reason);
    WaitForUpdates();
    EXPECT_FALSE(page_.pages.last().contains("Too dark")) << "the removed reason is still there";
}

TEST_F(PreviewPaneVMTest, IfTheSelectionChangesQuicklyOnlyItsLastPageIsShown) {
    const auto first = AddTitledAsset("First"), second = AddTitledAsset("Second"), third = AddTitledAsset("Third");
    UsePagesThatAreFinishedLater();
    page_.pages.clear();
    for (const auto& asset : {first, second, third})
        Select({asset});
    ASSERT_TRUE(RunUntil([&] { return !page_.pages.isEmpty(); }));
    // Checks the first page that arrives, not the last, so a page of "First" or "Second" that is
    // shown briefly would fail the test.
    EXPECT_TRUE(page_.pages.first().contains("<h1>Third<"));
}

// The link "Delete:" names no asset, so it can only apply to the current selection. That is
// already the second asset, which the user doesn't see yet.
TEST_F(PreviewPaneVMTest, LinksDoNothingWhileTheNextPageIsBeingBuilt) {
    const auto first = AddTitledAsset("First"), second = AddTitledAsset("Second");
    UsePagesThatAreFinishedLater();
    Select({first});
    Select({second});
    // The user still sees the previous page and clicks "Delete" there.
    page_.Navigating("Delete:");
    EXPECT_TRUE(Platform().questions.isEmpty()) << "the program wants to delete the newly selected asset";
    WaitForPoolWork();
}

TEST_F(PreviewPaneVMTest, APaneThatIsClosedMeanwhileShowsNoPage) {
    const auto asset = AddTitledAsset("First");
    UsePagesThatAreFinishedLater();
    // The change to statistics may have started a page of its own. It has to be finished before
    // the list is cleared, or it could be mistaken for the page of the asset.
    WaitForPoolWork();
    page_.pages.clear();
    Select({asset});
    // The pane closes while the page of the asset is still being built.
    pane_.reset();
    // The work now ends without its pane. Its result must be dropped and not reach the browser,
    // which still exists.
    WaitForPoolWork();
    EXPECT_EQ(page_.pages, QStringList());
}

TEST_F(PreviewPaneVMTest, TheSizeSliderIsHiddenWhileNothingIsSelected) {
    EXPECT_FALSE(slider_.isVisible);
    Select({AddTitledAsset("Dune")});
    EXPECT_TRUE(slider_.isVisible);
}

TEST_F(PreviewPaneVMTest, TheSizeSliderChangesThePageInStepsOfTen) {
    // The slider above the page sets the size of its texts and pictures, from 0 to 100. The page uses the nearest
    // multiple of ten, so 96.5 is as good as 100.
    const auto asset = AddTitledAsset("Dune");
    Select({asset});
    const auto hasLargestTextAndPicture = [&] { return page_.pages.last().contains("--font:17px;--picture:550px"); };
    slider_.Drag(100);
    ASSERT_TRUE(hasLargestTextAndPicture());
    // Another size in between makes sure that the last check can't succeed with the page from the
    // first drag.
    slider_.Drag(50);
    ASSERT_FALSE(hasLargestTextAndPicture());
    slider_.Drag(96.5);
    EXPECT_TRUE(hasLargestTextAndPicture());

    // 96.5 is stored as the whole number 96. Only the page rounds to tens: 96 is nearest to 100,
    // which the slider shows after the next selection.
    EXPECT_EQ(GetStoredSizes()[size_t(PreviewSizeID::InfoSingle)], 96) << "the stored size isn't that of the slider";
    Select({asset});
    EXPECT_EQ(slider_.value, 100) << "after a new selection, the slider doesn't show the size that the page really has";
}

TEST_F(PreviewPaneVMTest, EachModeStoresOneSizeForASingleRecordAndOneForSeveral) {
    // The slider above the page sets the size of its texts and pictures. The user may want large pictures of a single
    // asset, but small ones of several.
    const auto asset = AddTitledAsset("Dune");
    // A snapshot in which each drag changes a single entry. The comparison at the end therefore
    // also proves that no drag has altered the size of another mode or selection.
    auto expectedSizes = GetStoredSizes();
    const int defaultForSeveral = expectedSizes[size_t(PreviewSizeID::InfoMulti)];
    const auto dragTo = [&](int size, PreviewSizeID changedSize) {
        slider_.Drag(size);
        expectedSizes[size_t(changedSize)] = size;
    };
    Select({asset});
    dragTo(90, PreviewSizeID::InfoSingle);
    Select({asset, asset});
    EXPECT_EQ(slider_.value, defaultForSeveral) << "the size of a single record is also used for several";
    dragTo(0, PreviewSizeID::InfoMulti);
    // Two records are still selected, so the next drag belongs to the size for several records in
    // this mode.
    pane_->SetPreviewMode(PreviewMode::Stats);
    dragTo(70, PreviewSizeID::StatsMulti);

    pane_->SetPreviewMode(PreviewMode::Info);
    Select({asset});
    EXPECT_EQ(slider_.value, 90) << "the first size doesn't come back";

    pane_.reset();
    Restart();
    EXPECT_EQ(GetStoredSizes(), expectedSizes) << "not all sizes are the same after a new start of the program";
}

TEST_F(PreviewPaneVMTest, ALinkRunsNoCommandIfItsNameIsWrongOrTheCommandIsNotAllowed) {
    Select({AddTitledAsset("Dune")});
    // Names must match exactly: a different case, a trailing space or a number instead of the name
    // is refused.
    for (const char* wrongName : {"", "2", "delete", "Delete ", "NoSuch:1"})
        page_.Navigating(wrongName);
    // The asset isn't on the portal, and it isn't deleted.
    for (const char* notAllowed : {"ViewOnKRTSite:", "Undelete:"})
        page_.Navigating(notAllowed);
    EXPECT_TRUE(Platform().questions.isEmpty());
    EXPECT_TRUE(Platform().openedAddresses.isEmpty());
    // Undeleting an asset that isn't deleted might leave no other trace, so the counter of uses
    // shows whether the command was started.
    EXPECT_EQ(Dbs::Admin().Data().Session.UIEvents[size_t(UIEvent::UndeleteAssets)], 0)
        << "the program has counted a use of the command \"Undelete\"";
}

TEST_F(PreviewPaneVMTest, LinksRunTheCommandsOfTheList) {
    // This asset is not selected, so the section that is opened for it at the end can only come
    // from the argument of the link.
    const auto other = AddTitledAsset("Other");
    Select({AddTitledAsset("Dune")});
    page_.Navigating("Edit");
    EXPECT_EQ(Platform().openedDialogs, QStringList{"Assets"});
    page_.Navigating("Delete:");
    EXPECT_EQ(Platform().questions.size(), 1) << "the program doesn't ask whether to delete the asset";
    // A link has only one argument, so the text after the next colon is ignored.
    page_.Navigating("GoToBatch:" + other->ID().toString(QUuid::WithoutBraces) + ":ignored");
    EXPECT_EQ(Platform().openedSections, (std::vector{std::pair(UISection::Assets, other->ID())}));
}

TEST_F(PreviewPaneVMTest, AClickIsIgnoredWhileTheCommandOfAnotherLinkRuns) {
    Select({AddTitledAsset("Dune")});
    const bool confirmsDeletion = true;
    // Answers the question in advance, so that the deletion really happens and the catalogue
    // reports it.
    Platform().answers = {confirmsDeletion};
    // The catalogue reports the deletion while the command "Delete" is still running. Then click another link.
    const Connection clickMeanwhile =
        Dbs::Assets().CollectionChangedUnthrottled.connect([&](const auto&) { page_.Navigating("Edit:"); });
    page_.Navigating("Delete:");
    EXPECT_EQ(Platform().questions.size(), 1);
    EXPECT_TRUE(Platform().openedDialogs.isEmpty()) << "the second command ran during the first one";

    // The same link that was ignored before now works, so the block ends together with the
    // command.
    page_.Navigating("Edit:");
    EXPECT_EQ(Platform().openedDialogs, QStringList{"Assets"}) << "links still do nothing after the command";
}

TEST_F(PreviewPaneVMTest, ThePageOfChartsGetsItsLatestSizeAndItsDataWhenItHasLoaded) {
    // While the page of charts is loading, its functions can't be called yet.
    AddSale("Dune");
    // A sale of an asset outside the selection is needed to show that the data are filtered.
    AddSale("Elsewhere");
    Select({AddTitledAsset("Dune")});
    OpenCharts();
    const int tabWithCharts = 1;
    EXPECT_EQ(tabs_.index, tabWithCharts);
    slider_.Drag(30);
    slider_.Drag(60);
    EXPECT_TRUE(charts_.calls.empty()) << "the pane calls functions of a page that hasn't loaded yet";

    charts_.OnLoadCompleted();
    // The data may come later than the size, so the test waits for both calls. The two drags
    // before loading lead to one call with 60, and the 30 is never sent.
    ASSERT_TRUE(RunUntil([&] { return charts_.calls.size() == 2; }));
    EXPECT_EQ(charts_.calls[0], std::pair(QString("setSize"), QByteArray("60")));
    const auto& [function, data] = charts_.calls[1];
    EXPECT_EQ(function, "setData");
    EXPECT_TRUE(data.contains("Dune"));
    EXPECT_FALSE(data.contains("Elsewhere")) << "the data contain the sale of an asset that isn't selected";
    EXPECT_EQ(charts_.pages.size(), 1) << "the page was loaded more than once";
}

TEST_F(PreviewPaneVMTest, OptionsThatTheUserChangesOnThePageOfChartsAreStored) {
    Select({AddTitledAsset("Dune")});
    OpenCharts();
    // Starts from the stored options and changes one number, so the message is complete and
    // differs from what is stored. The options must contain at least one chart.
    StatsOptionJson changedOptions = StatsOptionJson::FromOption(GetStoredChartOptions());
    changedOptions.charts.begin()->second.maxItems = 7;
    // The page sends this message after every change.
    charts_.OnBrowserScriptEvent("options:" + QString::fromUtf8(Json::Write(changedOptions)));
    EXPECT_EQ(GetStoredChartOptions(), changedOptions.ToOption());
}

TEST_F(PreviewPaneVMTest, InvalidMessagesFromThePageOfChartsDoNotChangeItsOptions) {
    Select({AddTitledAsset("Dune")});
    OpenCharts();
    const StatsOption before = GetStoredChartOptions();
    const QString withoutOptions = "options", ofUnknownKind = "other:{}",
                  incomplete = "options:{\"type\":", failureReport = "report:a:b";
    for (const QString& message : {withoutOptions, ofUnknownKind, incomplete, failureReport})
        charts_.OnBrowserScriptEvent(message);
    ProcessDueEvents();
    EXPECT_EQ(GetStoredChartOptions(), before);
    // The count covers all four messages: a missing colon and an unknown kind are ignored without
    // this event, and only the broken JSON causes it.
    EXPECT_EQ(CountEvents(AppEvent::ChartOptionsRefused), 1) << "the incomplete options were not reported once";
    EXPECT_EQ(CountEvents(AppEvent::ChartPageReport), 1) << "the page's own failure report wasn't passed on";
}

TEST_F(PreviewPaneVMTest, AChangedAssetUpdatesTheChartsOfAllSalesOnlyIfItHasSales) {
    // An upload changes many assets one after the other. These have no sales yet, so the charts needn't be drawn again.
    pane_.reset();
    const auto sold = AddTitledAsset("Sold"), uploading = AddTitledAsset("Uploading");
    AddSale("Sold");
    // The sales must be summed up per asset before the view model starts, so that "Sold" already
    // counts as an asset with sales.
    WaitFor(Dbs::Sales().AggregateAssetSales());
    Segments segments;
    // Uses the same fakes as the pane that was closed above, so every recorded call comes from
    // this view model. Nothing is selected, so its charts cover all sales.
    StatsPreviewVM statistics({modes_, slider_, page_, charts_, tabs_}, segments);
    statistics.Load();
    statistics.OnActivate();
    charts_.OnLoadCompleted();
    WaitForUpdates();
    // The first drawing has to be finished here, or it would be counted as a result of the first
    // change below.
    WaitForPoolWork();

    // The update is triggered first and its work in the pool awaited second, since the work may
    // start only with the update. Other calls, such as "setSize", aren't counted.
    const auto countDrawingsAfterChange = [&](const std::shared_ptr<Asset>& changed) {
        charts_.calls.clear();
        changed->NotifyCoreItemChanged();
        WaitForUpdates();
        WaitForPoolWork();
        return std::ranges::count(charts_.calls, "setData", &std::pair<QString, QByteArray>::first);
    };
    EXPECT_EQ(countDrawingsAfterChange(uploading), 0);
    // This also shows that the 0 before it isn't due to a setup in which charts are never drawn.
    EXPECT_EQ(countDrawingsAfterChange(sold), 1);
}

} // namespace

} // namespace Velmora
