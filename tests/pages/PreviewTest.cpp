#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "appkit/Theme.h"
#include "catalogue/Assets.h"
#include "pages/PagesTest.h"
#include "previews/PreviewModeSelectorVM.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "submission/Reasons.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"
#include "support/SampleCatalogue.h"

#include <QAbstractButton>
#include <QApplication>
#include <QClipboard>
#include <QFileInfo>
#include <QScopeGuard>
#include <QSlider>
#include <gmock/gmock.h>

#include <csignal>

namespace Velmora {

namespace {

class PreviewTest : public PagesTest {
protected:
    template <typename T, typename Collection, typename Edit>
    static std::shared_ptr<T> AddRecord(Collection& collection, Edit edit) {
        const auto record = std::make_shared<T>();
        record->Change(edit);
        return collection.AddOrUpdate(record);
    }

    std::shared_ptr<Asset> AddAsset(const QString& title) {
        const auto asset = std::make_shared<Asset>(*batch_);
        asset->SetTitle(title);
        return Dbs::Assets().AddOrUpdate(asset, false);
    }

    void ShowAsset(const std::shared_ptr<Asset>& asset) { window_.GoToUISection(UISection::Assets, asset->ID()); }

    /// Opens a list and selects its first `rows` rows.
    void SelectRows(UISection section, int rows) {
        OpenSection(section);
        ASSERT_TRUE(RunUntil([&] { return List().model()->rowCount() >= rows; })) << int(section);
        const auto* model = List().model();
        List().selectionModel()->select(rows ? QItemSelection(model->index(0, 0), model->index(rows - 1, 0))
                                             : QItemSelection(),
                                        QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    }

    /// Waits until the pane shows the selected rows in this mode. `rows` is their number, which must differ from the
    /// previous one. If there are several rows, some of them must have sales.
    bool WaitForSelection(PreviewMode mode, int rows) {
        if (mode == PreviewMode::Edit)
            return RunUntil([&] { return Find<QWidget>(Pane(), "title").isVisible() == (rows > 0); });
        if (mode != PreviewMode::Charts)
            return rows == 1 ? WaitForCondition("!!document.querySelector('h1')?.innerText")
                             : WaitForText(rows ? QString::number(rows) + " selected" : "Nothing is selected");
        const QString state = rows > 1 ? "charts" : rows ? "charts|nothing-chosen" : "nothing-chosen";
        if (!WaitForCondition("/" + state + "/.test(document.body?.dataset.state) && sums !== window.seen",
                              WebViews::Charts))
            return false;
        // This observer is called after the one of the charts, because it's newer.
        Evaluate("seen = sums; isLaidOut = false; new ResizeObserver(() => isLaidOut = true).observe(document.body)",
                 WebViews::Charts);
        return WaitForCondition("isLaidOut", WebViews::Charts);
    }

    QColor GetPageColor() { return Host().grab().toImage().pixelColor(4, 4); }

    const std::shared_ptr<Batch> batch_ = AddRecord<Batch>(Dbs::Batches(), [](BatchFields& f) {
        f.Name = "Coast";
        f.Status = BatchStatus::Ready;
    });
};

TEST_F(PreviewTest, TheTabKeyMovesFromTheSidebarThroughTheListIntoThePageAndBack) {
    OpenSection(UISection::Batches);
    ShowAsset(AddAsset("Lighthouse"));
    ASSERT_TRUE(WaitForText("Lighthouse"));
    window_.Window().activateWindow();
    auto& account = Find<QWidget>(window_.Window(), "account");
    account.setFocus();
    ASSERT_TRUE(RunUntil([&] { return account.hasFocus(); }));
    const auto press = [](Qt::Key key, Qt::KeyboardModifier modifier = Qt::NoModifier) {
        QTest::keyClick(QApplication::focusWidget(), key, modifier);
        return QApplication::focusWidget();
    };
    QStringList stops;
    while (!View().hasFocus() && stops.size() < 10)
        stops << press(Qt::Key_Tab)->objectName();
    EXPECT_EQ(stops.join(' '), "status type viewSelector header grid mode previewSlider ");
    EXPECT_TRUE(WaitForCondition("document.activeElement.textContent === 'Edit'"));

    press(Qt::Key_Tab, Qt::ShiftModifier);
    EXPECT_TRUE(RunUntil([&] { return Find<QWidget>(Pane(), "previewSlider").hasFocus(); }));
    press(Qt::Key_Tab);
    ASSERT_TRUE(RunUntil([] { return View().hasFocus(); }));
    Evaluate("[...document.querySelectorAll('a[href]')].at(-1).focus()");
    press(Qt::Key_Tab);
    EXPECT_TRUE(RunUntil([] { return !View().hasFocus(); }));
}

TEST_F(PreviewTest, EveryModeOfEveryListHasAPageForNoneOneAndSeveralRecords) {
    SampleCatalogue catalogue({.assets = 200, .sales = 200});
    catalogue.Fill();
    WaitFor(Dbs::Sales().AggregateAssetSales());
    WaitFor(Dbs::Sales().AggregateBoardSales());
    std::vector<int> failures;
    const Connection onReported = VL::Reported.connect([&](AppEvent event, auto&&...) {
        // Events with higher numbers are not failures.
        if (int(event) < 4000)
            failures.push_back(int(event));
    });
    const auto light = qScopeGuard([] { Theme::SetDark(false); });
    using Id = ViewSectionID;
    using enum UISection;
    const std::pair<UISection, Id> lists[] = {
        {Batches, Id::Batches}, {Assets, Id::Assets},         {Releases, Id::Releases},
        {Reviews, Id::Reviews}, {Briefs, Id::Briefs},         {Terms, Id::Terms},
        {Boards, Id::Boards},   {Statements, Id::Statements}, {Sales, Id::Sales}};
    bool isDark = false;
    for (const auto& [section, id] : lists) {
        Dbs::Admin().SetActiveBatchID({});
        SelectRows(section, 2);
        const int all = List().model()->rowCount();
        const auto segments = PreviewModeSelectorVM::GetSegments(id);
        for (int index = 0; const auto& segment : segments) {
            // Show the map, too, because it's the chart that fails most easily.
            if (segment.mode == PreviewMode::Charts)
                Dbs::Options().ChangeView(
                    id, [](ViewSection& view) { view.StatsOptions.Active().charts[ChartID::WorldMap].show = true; });
            if (segments.size() > 1)
                ChooseMode(index++);
            for (const int rows : {0, all, 0, 1}) {
                SCOPED_TRACE(testing::Message() << int(section) << ", mode " << int(segment.mode) << ", " << rows);
                // Otherwise, the next update of the batch list selects the active batch again.
                if (rows == 0)
                    Dbs::Admin().SetActiveBatchID({});
                SelectRows(section, rows);
                ASSERT_TRUE(WaitForSelection(segment.mode, rows));
                if (!IsOneOf(segment.mode, {PreviewMode::Charts, PreviewMode::Edit}))
                    EXPECT_EQ(Evaluate("document.title"), Env::rsc(segment.label))
                        << "screen readers read a wrong title";
                if (segment.mode != PreviewMode::Edit)
                    EXPECT_EQ(
                        FindLowContrastTexts(segment.mode == PreviewMode::Charts ? WebViews::Charts : WebViews::Pages),
                        "");
                if (auto& slider = Find<QSlider>(Pane(), "previewSlider"); rows > 0)
                    QTest::keyClick(&slider, rows == 1 ? Qt::Key_End : Qt::Key_Home);
            }
        }
        Theme::SetDark(isDark = !isDark);
    }
    Dbs::Admin().Change([](AdminFields& f) { f.LastSyncOn = DateTime::Now(); });
    // In the light theme, the cards of this page have the lowest contrast.
    Theme::SetDark(false);
    OpenSection(Sync);
    for (int index = 0; const auto& segment : PreviewModeSelectorVM::GetSegments(Id::SyncHistory)) {
        ChooseMode(index++);
        EXPECT_TRUE(
            WaitForCondition("document.querySelector('h1')?.innerText.startsWith('" + Env::rsc(segment.label) + "')"));
        EXPECT_EQ(FindLowContrastTexts(), "") << Env::rsc(segment.label).toStdString();
    }
    EXPECT_THAT(failures, testing::IsEmpty());
}

TEST_F(PreviewTest, TheErrorsOfAnAssetAreVisibleEvenIfItsDetailsFillTheWindow) {
    const auto asset = AddAsset("Reef");
    asset->SetDescription(QString("A fact.\n").repeated(60));
    ShowAsset(asset);
    ASSERT_TRUE(WaitForText(Env::rsc(Phrase::Errors)));
    const auto isInSight = [](const QString& selector) {
        return Evaluate("{ const {top, bottom} = document.querySelector('" + selector
                        + "').getBoundingClientRect(); top >= 0 && bottom <= innerHeight }")
            .toBool();
    };
    EXPECT_TRUE(isInSight(".panel")) << "the errors are not visible at the top of the page";
    EXPECT_TRUE(isInSight(".stage"));
    Evaluate("scrollTo(0, document.body.scrollHeight)");
    EXPECT_TRUE(isInSight(".panel")) << "the errors are not visible at the end of the page";
}

TEST_F(PreviewTest, MarkupAndScriptsInTextsAppearAsPlainText) {
    const QString text =
        R"x("'></script><script>hit=1</script><img src=x onerror="hit=1">{0}{})x"
        R"x(<a href="javascript:hit=1">j</a><a href="#vl:Delete:">d</a><a href="file:///bin/sh">f</a>)x";
    batch_->Change([&](BatchFields& f) { f.Name = f.Note = f.KRTID = f.BriefID = text; });
    const auto asset = AddAsset(text);
    asset->Change([&](AssetFields& f) {
        f.Description = f.MasterID = text;
        f.Keywords.Edit().Texts = {text};
    });
    asset->SetFileOrigPath(GetTempPath(QString(text).remove('/')));
    ASSERT_TRUE(QFile(asset->FileOrigPath()).open(QFile::WriteOnly));
    AddRecord<Release>(Dbs::Releases(), [&](ReleaseFields& f) { f.Name = f.FilePath = text; });
    const auto review = AddRecord<Review>(Dbs::Reviews(), [&](ReviewFields& f) {
        f.BatchID = batch_->ID();
        f.AssetIDs = {asset->ID()};
        f.Note = text;
    });
    AddRecord<Reason>(Dbs::Reasons(), [&](ReasonFields& f) {
        f.ReviewID = review->ID();
        f.Title = f.Description = text;
    });
    AddRecord<Brief>(Dbs::Briefs(),
                     [&](BriefFields& f) { f.Title = f.MEID = f.Regions = f.Body = f.ExampleImages = text; });
    AddRecord<Board>(Dbs::Boards(), [&](BoardFields& f) {
        f.Type = BoardType::Own;
        f.Name = text;
        f.AssetMasterIDs = {text};
    });
    const auto statement =
        AddRecord<Statement>(Dbs::Statements(), [&](StatementFields& f) { f.ContractName = f.ContractID = text; });
    AddRecord<Sale>(Dbs::Sales(), [&](SaleFields& f) {
        f.StatementID = statement->ID();
        f.InvoiceNumber = f.AssetMasterID = text;
    });
    HistoryItem job(HistoryItemType::Upload);
    job.Action = job.Result = job.BatchName = text;
    Dbs::History().Add(job);

    using enum UISection;
    for (const UISection section : {Batches, Assets, Releases, Reviews, Briefs, Boards, Statements, Sales, History}) {
        SCOPED_TRACE(int(section));
        SelectRows(section, 1);
        ASSERT_TRUE(WaitForText(text));
        EXPECT_EQ(
            Evaluate(
                R"x(typeof hit + document.querySelectorAll('body script, [onerror], img[src="x"],)x"
                R"x( a[href^="javascript"], a[href="file:///bin/sh"], a[href="#vl:Delete:"]:not(.button)').length)x"),
            "undefined0");
    }
}

TEST_F(PreviewTest, ScriptsInsideAPageCannotRunAndItsLinksCannotLeaveIt) {
    ShowAsset(AddAsset("Dune"));
    ASSERT_TRUE(WaitForText("Dune"));
    Host().NavigateToString("<h1>Raw</h1><script>hit=1</script><img src='/icons/No.svg' onerror='hit=1'>"
                            "<iframe src='/pages/page.css'></iframe><a id=j href='javascript:hit=1'>j</a>");
    ASSERT_TRUE(WaitForText("Raw"));
    Click("#j");
    Evaluate("document.body.insertAdjacentHTML('beforeend', '<a id=f href=\"file:///bin/sh\">f</a>');"
             "f.click(); location.href = '/pages/page.css'; app.event_('report:done')");
    ASSERT_TRUE(RunUntil([&] { return CountEvents(AppEvent::ChartPageReport) == 1; }));
    EXPECT_EQ(Evaluate("typeof hit + document.querySelector('h1').innerText"), "undefinedRaw");
    EXPECT_TRUE(Platform().openedPaths.isEmpty());
    EXPECT_TRUE(scriptErrors_.join(' ').contains("Content Security Policy"));

    ShowAsset(AddAsset("Next"));
    EXPECT_TRUE(WaitForText("Next"));
    scriptErrors_.clear();
}

TEST_F(PreviewTest, LinksRunTheirCommandsButDisabledLinksAreGrayAndDoNothing) {
    const auto asset = AddAsset("Dune");
    asset->SetFileOrigPath(GetTempPath("a+b #1%.jpg"));
    ASSERT_TRUE(QFile(asset->FileOrigPath()).open(QFile::WriteOnly));
    ShowAsset(asset);
    ASSERT_TRUE(WaitForText("Dune"));
    EXPECT_TRUE(Evaluate("{ const color = (it) => getComputedStyle(document.querySelector(it)).color;"
                         "color('a[href=\"#\"]') !== color('a[href=\"#vl:Edit:\"]') }")
                    .toBool());
    Click("a[title='View on Portal']");
    // Wait after each click. Otherwise, the engine may report two clicks in the wrong order.
    const auto hasOpened = [&](qsizetype count) {
        return RunUntil([&] { return Platform().openedPaths.size() == count; });
    };
    Click("a[href^='file:']");
    ASSERT_TRUE(hasOpened(1));
    Click("a.quiet[href^='file:']");
    ASSERT_TRUE(hasOpened(2));
    Click("a[href='#vl:Edit:']");
    ASSERT_TRUE(RunUntil([&] { return !Platform().openedDialogs.isEmpty(); }));
    EXPECT_EQ(Platform().openedDialogs, QStringList{"Assets"});
    EXPECT_EQ(Platform().openedPaths, QStringList({asset->FileOrigPath(), QFileInfo(asset->FileOrigPath()).path()}));
    EXPECT_TRUE(Platform().openedAddresses.isEmpty());

    AddRecord<Brief>(Dbs::Briefs(),
                     [](BriefFields& f) { f.Body = "<a href='https://a.example/#vl:Delete:' target=_blank>Read</a>"; });
    SelectRows(UISection::Briefs, 1);
    ASSERT_TRUE(WaitForText("Not Interested"));
    Click(".prose a");
    ASSERT_TRUE(RunUntil([&] { return !Platform().openedAddresses.isEmpty(); }));
    Click("a[href='#vl:Interested:']");
    EXPECT_TRUE(WaitForCondition("!!document.querySelector('a[href=\"#vl:NotInterested:\"]')"));
    EXPECT_EQ(Platform().openedAddresses, QStringList{"https://a.example/#vl:Delete:"});
    EXPECT_TRUE(Platform().questions.isEmpty());
}

TEST_F(PreviewTest, TheTextOfAPageCanBeCopied) {
    ShowAsset(AddAsset("Dune"));
    ASSERT_TRUE(WaitForText("Dune"));
    window_.Window().activateWindow();
    Click("h1");
    ASSERT_TRUE(RunUntil([] { return View().focusProxy()->hasFocus(); }));
    QTest::keyClick(View().focusProxy(), Qt::Key_A, Qt::ControlModifier);
    ASSERT_TRUE(WaitForCondition("String(getSelection()).includes('Dune')"));
    QTest::keyClick(View().focusProxy(), Qt::Key_C, Qt::ControlModifier);
    EXPECT_TRUE(RunUntil([] { return QGuiApplication::clipboard()->text().contains("Dune"); }));
    ShowAsset(AddAsset("Reef"));
    ASSERT_TRUE(WaitForText("Reef"));
    EXPECT_EQ(Evaluate("String(getSelection())"), "") << "the next page is selected, too";
}

TEST_F(PreviewTest, APaneNeverShowsThePageOfAnotherPaneAndNeverFlashesWhite) {
    Theme::SetDark(true);
    const auto light = qScopeGuard([] { Theme::SetDark(false); });
    const auto asset = AddAsset("Dune");
    SelectRows(UISection::Batches, 1);
    ASSERT_TRUE(WaitForText("Coast"));

    // Color this page, so that it can't be confused with another one.
    Evaluate("document.body.style.background = 'red'");
    ASSERT_TRUE(RunUntil([&] { return GetPageColor() == Qt::red; }));

    ShowAsset(asset);
    EXPECT_TRUE(RunUntil([&] {
        const QColor color = GetPageColor();
        EXPECT_TRUE(color == Theme::Current().Content || !Host().isVisible()) << color.name().toStdString();
        return Host().IsPainted();
    }));
    EXPECT_TRUE(Evaluate("document.querySelector('h1').innerText === 'Dune'").toBool());
    EXPECT_EQ(GetPageColor(), Theme::Current().Content);

    // Both web views have loaded their first page in the light theme, so they must change their colors now.
    const QString isDark = "getComputedStyle(document.documentElement).getPropertyValue('--dark') == 1";
    ChooseMode(ChartsSegment);
    EXPECT_TRUE(WaitForCondition(isDark, WebViews::Charts));
    ChooseMode(InformationSegment);
    EXPECT_TRUE(WaitForCondition(isDark));
    Theme::SetDark(false);
    EXPECT_TRUE(RunUntil([&] { return GetPageColor() == Theme::Current().Content; }));
}

TEST_F(PreviewTest, TheSliderResizesPicturesAndAnEditKeepsTheScrollPosition) {
    const auto asset = AddAsset("Dune");
    asset->SetDescription(QString("A long story.\n").repeated(200));
    QImage picture(800, 800, QImage::Format_RGB32);
    picture.fill(Qt::red);
    QDir().mkpath(Img::GetFilePathForImgSize(ImgSize::Large));
    ASSERT_TRUE(picture.save(asset->LargeThumbFilePath()));
    const auto next = AddAsset("Next");
    next->SetDescription(asset->Description());
    ShowAsset(asset);
    ASSERT_TRUE(WaitForCondition("document.images[0]?.naturalWidth === 800"));
    const int height = Evaluate("document.images[0].height").toInt();
    QTest::keyClick(&Find<QSlider>(Pane(), "previewSlider"), Qt::Key_Right);
    EXPECT_TRUE(WaitForCondition("document.images[0].height > " + QString::number(height)));

    Evaluate("scrollTo(0, 500)");
    asset->SetDescription(asset->Description() + "The end.");
    asset->NotifyCoreItemChanged();
    ASSERT_TRUE(WaitForText("The end."));
    EXPECT_EQ(Evaluate("scrollY"), 500);
    ShowAsset(next);
    ASSERT_TRUE(WaitForText("Next"));
    EXPECT_EQ(Evaluate("scrollY"), 0);
}

TEST_F(PreviewTest, TheSpaceKeyPressesLinksThatLookLikeButtonsAndOtherwiseScrolls) {
    const auto asset = AddAsset("Dune");
    asset->SetDescription(QString("A long story.\n").repeated(200));
    asset->SetFileOrigPath(GetTempPath("dune.jpg"));
    ASSERT_TRUE(QFile(asset->FileOrigPath()).open(QFile::WriteOnly));
    ShowAsset(asset);
    ASSERT_TRUE(WaitForText("Dune"));
    window_.Window().activateWindow();
    View().setFocus();
    ASSERT_TRUE(WaitForCondition("document.hasFocus()"));
    Evaluate("document.querySelector('a[href=\"#vl:Edit:\"]').focus()");
    QTest::keyClick(View().focusProxy(), Qt::Key_Space);
    ASSERT_TRUE(RunUntil([&] { return !Platform().openedDialogs.isEmpty(); }));
    EXPECT_EQ(Evaluate("scrollY"), 0);

    Evaluate("document.querySelector('a[href^=\"file:\"]').focus()");
    QTest::keyClick(View().focusProxy(), Qt::Key_Space);
    EXPECT_TRUE(WaitForCondition("scrollY > 0"));
    EXPECT_TRUE(Platform().openedPaths.isEmpty());
}

TEST_F(PreviewTest, TheFocusStaysOnTheLinkWhoseDialogChangedThePage) {
    const auto asset = AddAsset("Dune");
    ShowAsset(asset);
    ASSERT_TRUE(WaitForText("Dune"));
    window_.Window().activateWindow();
    const auto changeTitle = [&](const QString& title) {
        asset->SetTitle(title);
        asset->NotifyCoreItemChanged();
        return WaitForText(title);
    };
    const QString focused = "document.activeElement.textContent + document.querySelectorAll(':focus-visible').length";
    Click("a[href='#vl:Edit:']");
    ASSERT_TRUE(RunUntil([&] { return !Platform().openedDialogs.isEmpty(); }));
    ASSERT_TRUE(changeTitle("Reef"));
    EXPECT_EQ(Evaluate(focused), "Edit0") << "the link has a focus frame after a click";
    QTest::keyClick(View().focusProxy(), Qt::Key_Tab);
    ASSERT_TRUE(WaitForCondition(focused + " === 'Move1'"));
    ASSERT_TRUE(changeTitle("Cliff"));
    EXPECT_EQ(Evaluate(focused), "Move1");
}

TEST_F(PreviewTest, AVeryLongPageIsShownAndSoIsTheLastOfAQuickSeriesOfPages) {
    const auto large = AddAsset("Large");
    large->SetDescription(QString("é").repeated(20).append(' ').repeated(60'000) + "The end.");
    std::vector<std::shared_ptr<Asset>> assets{large};
    for (int i = 0; i < 20; ++i)
        assets.push_back(AddAsset("Number " + QString::number(i)));
    ShowAsset(large);
    ASSERT_TRUE(WaitForText("éé The end."));
    for (const auto& asset : assets)
        ShowAsset(asset);
    EXPECT_TRUE(WaitForText("Number 19"));
    ShowAsset(large);
    EXPECT_TRUE(WaitForText("éé The end."));
}

TEST_F(PreviewTest, ThePageIsShownAgainAfterTheWebEngineHasCrashed) {
    const auto first = AddAsset("First"), second = AddAsset("Second");
    const auto killEngine = [] {
        const qint64 process = View().page()->renderProcessPid();
        ASSERT_GT(process, 1);
        bool hasDied = false;
        const QObject watcher;
        QObject::connect(&View(), &QWebEngineView::renderProcessTerminated, &watcher, [&] { hasDied = true; });
        kill(pid_t(process), SIGKILL);
        ASSERT_TRUE(RunUntil([&] { return hasDied; }));
    };
    ShowAsset(first);
    ASSERT_TRUE(WaitForText("First"));
    bool isBack = false;
    const Connection onPainted = View().Painted.connect([&] { isBack = true; });
    killEngine();
    ASSERT_TRUE(RunUntil([&] { return isBack; }));
    EXPECT_TRUE(WaitForText("First"));
    killEngine();
    ShowAsset(second);
    EXPECT_TRUE(WaitForText("Second"));
}

} // namespace

} // namespace Velmora
