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

struct Choice final : IChoiceVM {
    int SelectedIndex() const override { return index; }

    void SetSelectedIndex(int newIndex) override { index = newIndex; }

    void SetSilentSelectedIndex(int newIndex) override { index = newIndex; }

    int ItemCount() const override { return 0; }

    void SetText(int, const QString&) override {}

    int index = -1;
};

struct Slider final : ISliderVM {
    double Value() const override { return value; }

    void SetValue(double newValue) override { value = newValue; }

    void SetSilentValue(double newValue) override { value = newValue; }

    double Minimum() const override { return 0; }

    void SetMinimum(double) override {}

    double Maximum() const override { return 100; }

    void SetMaximum(double) override {}

    void SetVisible(bool visible) override { isVisible = visible; }

    void Drag(double to) {
        value = to;
        Changed();
    }

    double value = 0;
    bool isVisible = true;
};

struct Tabs final : ITabContainerVM {
    int SelectedIndex() const override { return index; }

    void SetSelectedIndex(int newIndex) override { index = newIndex; }

    int index = 0;
};

struct Segments final : ISegmentsMultiVM {
    void SetState(int, bool) override {}

    bool GetState(int segment) const override { return segment == 0; }

    void SetText(int, const QString&) override {}

    void SetTooltip(int, const QString&) override {}

    void SetVisible(bool) override {}
};

struct Browser final : WebBrowserVM {
    void NavigateToString(const QString& html) override {
        OnLoadStarted();
        pages << html;
    }

    void ClearPage() override {}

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

    ~PreviewPaneVMTest() override { Macros::Close(); }

    std::shared_ptr<Asset> AddTitledAsset(const QString& title) {
        return AddAsset(batch_, [&](AssetFields& f) { f.Title = f.MasterID = title; });
    }

    static void AddSale(const QString& masterID) {
        const auto sale = std::make_shared<Sale>();
        sale->Change([&](SaleFields& f) {
            f.AssetMasterID = masterID;
            f.StatementID = Dbs::Statements().AddOrUpdate(std::make_shared<Statement>())->ID();
        });
        Dbs::Sales().AddOrUpdate(sale);
    }

    void WaitForUpdates() {
        clock_.Advance(500);
        ProcessDueEvents();
    }

    ManualClock clock_;
    const std::shared_ptr<Batch> batch_ = AddBatch(BatchType::Photo);
    Choice modes_;
    Slider slider_;
    Browser page_, charts_;
    Tabs tabs_;
    std::unique_ptr<AssetPreviewVM> pane_ =
        std::make_unique<AssetPreviewVM>(PreviewPaneVM::Controls{modes_, slider_, page_, charts_, tabs_});
};

TEST_F(PreviewPaneVMTest, AnActivePaneLoadsItsPageAgainOnlyWhenItsRecordChanges) {
    const auto asset = AddTitledAsset("Dune");
    pane_->SelectionChanged(MakeSharedList<Asset>({asset}));
    // The first page said that nothing is selected.
    ASSERT_EQ(page_.pages.size(), 2);
    AddTitledAsset("Another");
    WaitForUpdates();
    EXPECT_EQ(page_.pages.size(), 2);

    for (const char* title : {"Sa", "San", "Sand"}) {
        asset->SetTitle(title);
        asset->NotifyCoreItemChanged();
    }
    WaitForUpdates();
    ASSERT_EQ(page_.pages.size(), 3);
    EXPECT_TRUE(page_.pages.last().contains("<h1>Sand<"));

    pane_->OnDeactivate();
    asset->SetTitle("Unseen");
    asset->NotifyCoreItemChanged();
    WaitForUpdates();
    EXPECT_EQ(page_.pages.size(), 3);
}

TEST_F(PreviewPaneVMTest, ThePageOfAnAssetIsUpdatedWhenItsReviewOrAReasonChanges) {
    const auto asset = AddTitledAsset("Dune");
    pane_->SelectionChanged(MakeSharedList<Asset>({asset}));
    const auto review = std::make_shared<Review>();
    review->Change([&](ReviewFields& f) {
        f.BatchID = batch_->ID();
        f.AssetIDs = {asset->ID()};
        f.Status = ReviewStatus::ToRevise;
        f.Note = "Nearly there";
    });
    Dbs::Reviews().AddOrUpdate(review);
    WaitForUpdates();
    EXPECT_TRUE(page_.pages.last().contains("Nearly there"));

    const auto reason = std::make_shared<Reason>();
    reason->Change([&](ReasonFields& f) {
        f.ReviewID = review->ID();
        f.Title = "Too dark";
    });
    Dbs::Reasons().AddOrUpdate(reason);
    WaitForUpdates();
    EXPECT_TRUE(page_.pages.last().contains("Too dark"));
    Dbs::Reasons().Remove(reason);
    WaitForUpdates();
    EXPECT_FALSE(page_.pages.last().contains("Too dark"));
}

TEST_F(PreviewPaneVMTest, APageIsNotShownIfTheSelectionChangesOrThePaneClosesBeforeItIsFinished) {
    const auto first = AddTitledAsset("First"), second = AddTitledAsset("Second"), third = AddTitledAsset("Third");
    AddSale("First");
    pane_->SetPreviewMode(PreviewMode::Stats);
    page_.pages.clear();
    for (const auto& asset : {first, second, third})
        pane_->SelectionChanged(MakeSharedList<Asset>({asset}));
    page_.Navigating("Delete:");
    EXPECT_TRUE(Platform().questions.isEmpty()) << "a link of the previous page ran its command";
    ASSERT_TRUE(RunUntil([&] { return !page_.pages.isEmpty(); }));
    EXPECT_TRUE(page_.pages.first().contains("<h1>Third<"));

    pane_->SelectionChanged(MakeSharedList<Asset>({first}));
    pane_.reset();
    WaitForPoolWork();
    EXPECT_EQ(page_.pages.size(), 1);
}

TEST_F(PreviewPaneVMTest, EachModeStoresOneSizeForASingleRecordAndOneForSeveral) {
    const auto asset = AddTitledAsset("Dune");
    EXPECT_FALSE(slider_.isVisible);
    pane_->SelectionChanged(MakeSharedList<Asset>({asset}));
    EXPECT_TRUE(slider_.isVisible);
    // The page and the slider use the nearest multiple of ten, which is 100.
    slider_.Drag(96.5);
    EXPECT_TRUE(page_.pages.last().contains("--font:17px;--picture:550px"));
    pane_->SelectionChanged(MakeSharedList<Asset>({asset, asset}));
    EXPECT_EQ(slider_.value, 20);
    slider_.Drag(0);
    pane_->SetPreviewMode(PreviewMode::Stats);
    slider_.Drag(71);
    pane_->SetPreviewMode(PreviewMode::Info);
    pane_->SelectionChanged(MakeSharedList<Asset>({asset}));
    EXPECT_EQ(slider_.value, 100);

    pane_.reset();
    Restart();
    // In the order of PreviewSizeID. The user has changed the first, second and fourth.
    EXPECT_EQ(Dbs::Options().View(ViewSectionID::Assets).PreviewSizes, (std::array{96, 0, 40, 71, 20, 50}));
}

TEST_F(PreviewPaneVMTest, ALinkRunsACommandOnlyIfItsNameIsExactAndTheCommandIsAllowed) {
    const auto asset = AddTitledAsset("Dune"), other = AddTitledAsset("Other");
    pane_->SelectionChanged(MakeSharedList<Asset>({asset}));
    for (const char* target : {"", "2", "delete", "Delete ", "ViewOnKRTSite:", "Undelete:", "NoSuch:1"})
        page_.Navigating(target);
    EXPECT_TRUE(Platform().questions.isEmpty() && Platform().openedAddresses.isEmpty());
    EXPECT_EQ(Dbs::Admin().Data().Session.UIEvents[size_t(UIEvent::UndeleteAssets)], 0);

    page_.Navigating("Edit");
    EXPECT_EQ(Platform().openedDialogs, QStringList{"Assets"});
    page_.Navigating("Delete:");
    EXPECT_EQ(Platform().questions.size(), 1);
    // A link has only one argument, so the text after the next colon is ignored.
    page_.Navigating("GoToBatch:" + other->ID().toString(QUuid::WithoutBraces) + ":dropped");
    EXPECT_EQ(Platform().openedSections, (std::vector{std::pair(UISection::Assets, other->ID())}));
}

TEST_F(PreviewPaneVMTest, AClickIsIgnoredWhileTheCommandOfAnotherLinkRuns) {
    pane_->SelectionChanged(MakeSharedList<Asset>({AddTitledAsset("Dune")}));
    Platform().answers = {true};
    const Connection meanwhile =
        Dbs::Assets().CollectionChangedUnthrottled.connect([&](const auto&) { page_.Navigating("Edit:"); });
    page_.Navigating("Delete:");
    EXPECT_EQ(Platform().questions.size(), 1);
    EXPECT_TRUE(Platform().openedDialogs.isEmpty());
    page_.Navigating("Edit:");
    EXPECT_EQ(Platform().openedDialogs, QStringList{"Assets"});
}

TEST_F(PreviewPaneVMTest, ThePageOfChartsGetsItsSizeAndDataAfterLoadingAndItsOptionsAreStored) {
    AddSale("Dune");
    AddSale("Elsewhere");
    pane_->SelectionChanged(MakeSharedList<Asset>({AddTitledAsset("Dune")}));
    modes_.index = int(PreviewMode::Charts);
    modes_.SelectionChanged();
    EXPECT_EQ(tabs_.index, 1) << "the pane doesn't show the tab with the charts";
    slider_.Drag(30);
    slider_.Drag(60);
    EXPECT_TRUE(charts_.calls.empty());
    charts_.OnLoadCompleted();
    ASSERT_TRUE(RunUntil([&] { return charts_.calls.size() == 2; }));
    EXPECT_EQ(charts_.calls[0], std::pair(QString("setSize"), QByteArray("60")));
    EXPECT_EQ(charts_.calls[1].first, "setData");
    EXPECT_TRUE(charts_.calls[1].second.contains("Dune") && !charts_.calls[1].second.contains("Elsewhere"));
    EXPECT_EQ(charts_.pages.size(), 1);

    const auto stored = [] { return Dbs::Options().View(ViewSectionID::Assets).StatsOptions.Active(); };
    const StatsOption before = stored();
    // None of these messages from the page contains valid options.
    for (const char* message : {"options", "other:{}", "options:{\"type\":", "report:a:b"})
        charts_.OnBrowserScriptEvent(message);
    ProcessDueEvents();
    EXPECT_EQ(stored(), before);
    EXPECT_EQ(CountEvents(AppEvent::ChartOptionsRefused), 1);
    EXPECT_EQ(CountEvents(AppEvent::ChartPageReport), 1);

    StatsOptionJson changedOptions = StatsOptionJson::FromOption(before);
    changedOptions.charts.begin()->second.maxItems = 7;
    charts_.OnBrowserScriptEvent("options:" + QString::fromUtf8(Json::Write(changedOptions)));
    EXPECT_EQ(stored(), changedOptions.ToOption());
}

TEST_F(PreviewPaneVMTest, AChangedAssetUpdatesTheChartsOfAllSalesOnlyIfItHasSales) {
    pane_.reset();
    const auto sold = AddTitledAsset("Sold"), uploading = AddTitledAsset("Uploading");
    AddSale("Sold");
    WaitFor(Dbs::Sales().AggregateAssetSales());
    Segments segments;
    StatsPreviewVM statistics({modes_, slider_, page_, charts_, tabs_}, segments);
    statistics.Load();
    statistics.OnActivate();
    charts_.OnLoadCompleted();
    WaitForUpdates();
    WaitForPoolWork();

    const auto countDrawingsAfterChange = [&](const std::shared_ptr<Asset>& changed) {
        charts_.calls.clear();
        changed->NotifyCoreItemChanged();
        WaitForUpdates();
        WaitForPoolWork();
        return std::ranges::count(charts_.calls, "setData", &std::pair<QString, QByteArray>::first);
    };
    EXPECT_EQ(countDrawingsAfterChange(uploading), 0);
    EXPECT_EQ(countDrawingsAfterChange(sold), 1);
}

} // namespace

} // namespace Velmora
