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

    /// Adds a record of each kind, and stores this text in all of their fields that can contain a text.
    void AddRecordsWithText(const QString& text) {
        batch_->Change([&](BatchFields& f) { f.Name = f.Note = f.KRTID = f.BriefID = text; });
        const auto asset = AddAsset(text);
        asset->Change([&](AssetFields& f) {
            f.Description = f.MasterID = text;
            f.Keywords.Edit().Texts = {text};
        });
        asset->SetFileOrigPath(GetTempPath(QString(text).remove('/')));
        CreateFileOf(*asset);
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
    }

    /// Creates the original file of the asset, so that its page has links to the file.
    static void CreateFileOf(const Asset& asset) { ASSERT_TRUE(QFile(asset.FileOrigPath()).open(QFile::WriteOnly)); }

    /// Shows a page that tries to run scripts in four ways. Each of them would set the variable `hasRun`.
    void ShowPageWithScripts() {
        ShowAsset(AddAsset("Dune"));
        ASSERT_TRUE(WaitForText("Dune"));
        Host().NavigateToString(
            "<h1>Harmful</h1><script>hasRun=1</script><img src='/icons/No.svg' onerror='hasRun=1'>"
            "<iframe src='/pages/page.css'></iframe><a id=link href='javascript:hasRun=1'>link</a>");
        ASSERT_TRUE(WaitForText("Harmful"));
    }

    /// Waits until the program has handled all messages that the page has sent, such as clicks on links.
    bool WaitForMessages() {
        // The program reports this message to its backend. It handles messages in their order.
        Evaluate("app.event_('report:done')");
        return RunUntil([&] { return CountEvents(AppEvent::ChartPageReport) == 1; });
    }

    /// Shows another page, and then forgets the errors of the previous one. Otherwise the fixture would report them.
    void LeavePageWithErrors() {
        ShowAsset(AddAsset("Next"));
        EXPECT_TRUE(WaitForText("Next"));
        scriptErrors_.clear();
    }

    /// Selects the whole text of the page, as the user does with Ctrl+A.
    void SelectAllText() {
        window_.Window().activateWindow();
        Click("h1");
        ASSERT_TRUE(RunUntil([] { return View().focusProxy()->hasFocus(); }));
        QTest::keyClick(View().focusProxy(), Qt::Key_A, Qt::ControlModifier);
        ASSERT_TRUE(WaitForCondition("String(getSelection()).includes(document.querySelector('h1').innerText)"));
    }

    /// Opens the page of an asset with a description of so many lines that the page can scroll.
    std::shared_ptr<Asset> ShowAssetWithLongPage() {
        const auto asset = AddAsset("Dune");
        asset->SetDescription(QString("A long story.\n").repeated(200));
        asset->SetFileOrigPath(GetTempPath("dune.jpg"));
        CreateFileOf(*asset);
        ShowAsset(asset);
        EXPECT_TRUE(WaitForText("Dune"));
        return asset;
    }

    /// Gives the keyboard focus to a link of the page.
    void FocusLink(const QString& selector) {
        window_.Window().activateWindow();
        View().setFocus();
        const QString link = "document.querySelector('" + selector + "')";
        ASSERT_TRUE(WaitForCondition("document.hasFocus() && !!" + link));
        Evaluate(link + ".focus()");
    }

    /// Changes the title of an asset, and waits until its page shows the new one.
    bool ChangeTitle(Asset& asset, const QString& title) {
        asset.SetTitle(title);
        asset.NotifyCoreItemChanged();
        return WaitForText(title);
    }

    static std::string GetFocusedLink() {
        return Evaluate("document.activeElement.textContent").toString().toStdString();
    }

    /// True if the focused link has a frame that shows where the keyboard focus is.
    static bool HasFocusFrame() { return Evaluate("document.querySelectorAll(':focus-visible').length").toInt() > 0; }

    static constexpr auto EditLink = "a[href=\"#vl:Edit:\"]";

    /// Checks the page of a mode: screen readers must read the right title, and nobody can read pale texts.
    static void CheckTitleAndContrast(PreviewMode mode, const QString& title) {
        // This mode has a form instead of a page.
        if (mode == PreviewMode::Edit)
            return;
        const bool hasCharts = mode == PreviewMode::Charts;
        if (!hasCharts)
            EXPECT_EQ(Evaluate("document.title"), title) << "screen readers read a wrong title";
        EXPECT_EQ(FindLowContrastTexts(hasCharts ? WebViews::Charts : WebViews::Pages), "")
            << "these texts are hard to read";
    }

    /// Checks the pages that the open mode of a list shows for no, all and one of its records.
    void CheckPagesOfMode(UISection section, PreviewMode mode, const QString& title) {
        const int allRows = List().model()->rowCount();
        // Select nothing in between, so that a page can't be confused with the previous one.
        for (const int rows : {0, allRows, 0, 1}) {
            SCOPED_TRACE(testing::Message() << "section " << int(section) << ", mode " << int(mode) << ", " << rows
                                            << " selected records");
            // Otherwise, the next update of the batch list selects the active batch again.
            if (rows == 0)
                Dbs::Admin().SetActiveBatchID({});
            SelectRows(section, rows);
            ASSERT_TRUE(WaitForSelection(mode, rows)) << "the page doesn't appear";
            CheckTitleAndContrast(mode, title);
            // Show the next pages with the smallest or the largest pictures.
            if (auto& slider = Find<QSlider>(Pane(), "previewSlider"); rows > 0)
                QTest::keyClick(&slider, rows == 1 ? Qt::Key_End : Qt::Key_Home);
        }
    }

    /// Shows the map among the charts of a list. By default, it's hidden.
    static void ShowWorldMap(ViewSectionID list) {
        Dbs::Options().EditViewSettings(
            list, [](ViewSection& view) { view.StatsOptions.Active().charts[ChartID::WorldMap].show = true; });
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
    const auto press = [](Qt::Key key, Qt::KeyboardModifier modifier = Qt::NoModifier) {
        QTest::keyClick(QApplication::focusWidget(), key, modifier);
        return QApplication::focusWidget();
    };

    // Begin in the sidebar, and press Tab until the focus is in the page.
    auto& account = Find<QWidget>(window_.Window(), "account");
    account.setFocus();
    ASSERT_TRUE(RunUntil([&] { return account.hasFocus(); }));
    QStringList focusedWidgets;
    while (!View().hasFocus() && focusedWidgets.size() < 10)
        focusedWidgets << press(Qt::Key_Tab)->objectName();
    const QString nameOfPage;
    EXPECT_EQ(focusedWidgets,
              QStringList({"status", "type", "viewSelector", "header", "grid", "mode", "previewSlider", nameOfPage}));
    EXPECT_TRUE(WaitForCondition("document.activeElement.textContent === 'Edit'"))
        << "the first link of the page doesn't have the focus";

    // Go back from the first link of the page.
    press(Qt::Key_Tab, Qt::ShiftModifier);
    EXPECT_TRUE(RunUntil([&] { return Find<QWidget>(Pane(), "previewSlider").hasFocus(); }));

    // Leave the page after its last link.
    press(Qt::Key_Tab);
    ASSERT_TRUE(RunUntil([] { return View().hasFocus(); }));
    Evaluate("[...document.querySelectorAll('a[href]')].at(-1).focus()");
    press(Qt::Key_Tab);
    EXPECT_TRUE(RunUntil([] { return !View().hasFocus(); })) << "the focus can't leave the page";
}

TEST_F(PreviewTest, EveryModeOfEveryListHasAReadablePageForNoneOneAndSeveralSelectedRecords) {
    // Beside each list, the program shows a page about the selected records. The user can switch between several modes,
    // such as information, statistics and charts. This test opens all these pages. It checks that each one appears,
    // that its texts have enough contrast, and that the program reports no failure.
    SampleCatalogue catalogue({.assets = 200, .sales = 200});
    catalogue.Fill();
    WaitFor(Dbs::Sales().AggregateAssetSales());
    WaitFor(Dbs::Sales().AggregateBoardSales());
    std::vector<int> reportedFailures;
    const Connection onReported = VL::Reported.connect([&](AppEvent event, auto&&...) {
        // Events with higher numbers are not failures.
        if (int(event) < 4000)
            reportedFailures.push_back(int(event));
    });
    using Id = ViewSectionID;
    using enum UISection;
    const std::pair<UISection, Id> lists[] = {
        {Batches, Id::Batches}, {Assets, Id::Assets},         {Releases, Id::Releases},
        {Reviews, Id::Reviews}, {Briefs, Id::Briefs},         {Terms, Id::Terms},
        {Boards, Id::Boards},   {Statements, Id::Statements}, {Sales, Id::Sales}};
    // Every other list is shown in the dark theme.
    bool isDark = false;
    const auto restoreLightTheme = qScopeGuard([] { Theme::SetDark(false); });
    for (const auto& [section, id] : lists) {
        // While a batch is active, some lists show only its records.
        Dbs::Admin().SetActiveBatchID({});
        // Selecting two rows opens the list, and waits until it's filled.
        SelectRows(section, 2);
        const auto modes = PreviewModeSelectorVM::GetSegments(id);
        for (int segment = 0; segment < int(modes.size()); ++segment) {
            // The map is the chart that fails most easily.
            if (modes[segment].mode == PreviewMode::Charts)
                ShowWorldMap(id);
            if (modes.size() > 1)
                ChooseMode(segment);
            CheckPagesOfMode(section, modes[segment].mode, Env::rsc(modes[segment].label));
            if (HasFatalFailure())
                return;
        }
        Theme::SetDark(isDark = !isDark);
    }
    EXPECT_THAT(reportedFailures, testing::IsEmpty()) << "the program has reported these failures to its backend";
}

TEST_F(PreviewTest, EveryModeOfTheSyncSectionHasAReadablePage) {
    SampleCatalogue({.assets = 200, .sales = 200}).Fill();
    Dbs::Admin().Change([](AdminFields& f) { f.LastSyncOn = DateTime::Now(); });
    OpenSection(UISection::Sync);
    for (int index = 0; const auto& segment : PreviewModeSelectorVM::GetSegments(ViewSectionID::SyncHistory)) {
        ChooseMode(index++);
        const QString title = Env::rsc(segment.label);
        EXPECT_TRUE(WaitForCondition("document.querySelector('h1')?.innerText.startsWith('" + title + "')"));
        EXPECT_EQ(FindLowContrastTexts(), "") << "these texts are hard to read on the page " << title.toStdString();
    }
}

TEST_F(PreviewTest, TheErrorsOfAnAssetStayVisibleWhenTheUserScrollsThroughALongDescription) {
    const auto asset = AddAsset("Reef");
    asset->SetDescription(QString("A fact.\n").repeated(60));
    ShowAsset(asset);
    ASSERT_TRUE(WaitForText(Env::rsc(Phrase::Errors)));
    const auto isInsideWindow = [](const QString& selector) {
        return Evaluate("{ const {top, bottom} = document.querySelector('" + selector
                        + "').getBoundingClientRect(); top >= 0 && bottom <= innerHeight }")
            .toBool();
    };
    const QString errors = ".panel", picture = ".stage";
    EXPECT_TRUE(isInsideWindow(errors)) << "the errors are not visible at the top of the page";
    EXPECT_TRUE(isInsideWindow(picture)) << "the picture is not visible at the top of the page";
    Evaluate("scrollTo(0, document.body.scrollHeight)");
    EXPECT_TRUE(isInsideWindow(errors)) << "the errors are not visible at the end of the page";
}

TEST_F(PreviewTest, MarkupAndScriptsInTheTextsOfRecordsAppearAsPlainText) {
    // This text would run a script in several ways, run the command "Delete" or open a file.
    const QString harmfulText =
        R"x("'></script><script>hasRun=1</script><img src=x onerror="hasRun=1">{0}{})x"
        R"x(<a href="javascript:hasRun=1">j</a><a href="#vl:Delete:">d</a><a href="file:///bin/sh">f</a>)x";
    AddRecordsWithText(harmfulText);
    using enum UISection;
    for (const UISection section : {Batches, Assets, Releases, Reviews, Briefs, Boards, Statements, Sales, History}) {
        SCOPED_TRACE("section " + std::to_string(int(section)));
        SelectRows(section, 1);
        ASSERT_TRUE(WaitForText(harmfulText)) << "the page doesn't show the text as it is";
        EXPECT_EQ(Evaluate("typeof hasRun"), "undefined") << "a script has run";
        EXPECT_EQ(
            Evaluate(R"x(document.querySelectorAll('body script, [onerror], img[src="x"], a[href^="javascript"],)x"
                     R"x( a[href="file:///bin/sh"], a[href="#vl:Delete:"]:not(.button)').length)x"),
            0)
            << "the page has created elements from the text";
    }
}

TEST_F(PreviewTest, ScriptsInTheContentOfAPageCannotRun) {
    ShowPageWithScripts();
    Click("#link");
    ASSERT_TRUE(WaitForMessages());
    EXPECT_EQ(Evaluate("typeof hasRun"), "undefined") << "a script of the page has run";
    EXPECT_TRUE(scriptErrors_.join(' ').contains("Content Security Policy")) << "the web engine has blocked nothing";
    LeavePageWithErrors();
}

TEST_F(PreviewTest, APageCannotOpenFilesOrLoadAnotherAddress) {
    // This page has the heading "Harmful".
    ShowPageWithScripts();
    // If one of its scripts could run in spite of all protection, it would try this.
    Evaluate("document.body.insertAdjacentHTML('beforeend', '<a id=program href=\"file:///bin/sh\">program</a>');"
             "program.click(); location.href = '/pages/page.css'");
    // The page reports the click on its link to the program. Wait until the program has handled that.
    ASSERT_TRUE(WaitForMessages());
    EXPECT_TRUE(Platform().openedPaths.isEmpty()) << "the page has opened a file";
    EXPECT_EQ(Evaluate("document.querySelector('h1').innerText"), "Harmful") << "the page has loaded another address";
    // The web engine has reported the refused scripts as errors. Here they are no reason to let the test fail.
    LeavePageWithErrors();
}

TEST_F(PreviewTest, ADisabledLinkHasAnotherColorAndDoesNothing) {
    // The portal doesn't have this asset yet, so its page can't open the portal.
    ShowAsset(AddAsset("Dune"));
    ASSERT_TRUE(WaitForText("Dune"));
    const QString disabledLink = "a[title=\"View on Portal\"]";
    const auto getColor = [](const QString& selector) {
        return Evaluate("getComputedStyle(document.querySelector('" + selector + "')).color").toString();
    };
    EXPECT_NE(getColor(disabledLink), getColor(EditLink));
    Click(disabledLink);
    // Wait for the effect of a second click. By then, the first one would have had its effect, too.
    Click(EditLink);
    ASSERT_TRUE(RunUntil([&] { return !Platform().openedDialogs.isEmpty(); }));
    EXPECT_TRUE(Platform().openedAddresses.isEmpty()) << "the disabled link has opened the portal";
}

TEST_F(PreviewTest, ALinkRunsItsCommand) {
    ShowAsset(AddAsset("Dune"));
    ASSERT_TRUE(WaitForText("Dune"));
    Click(EditLink);
    ASSERT_TRUE(RunUntil([&] { return !Platform().openedDialogs.isEmpty(); }));
    EXPECT_EQ(Platform().openedDialogs, QStringList{"Assets"}) << "not the window for editing assets";
}

TEST_F(PreviewTest, ThePageOfAnAssetHasLinksToItsFileAndToTheFolderOfTheFile) {
    const auto asset = AddAsset("Dune");
    // The name contains characters that have a special meaning in addresses.
    asset->SetFileOrigPath(GetTempPath("a+b #1%.jpg"));
    CreateFileOf(*asset);
    ShowAsset(asset);
    ASSERT_TRUE(WaitForText("Dune"));
    // Wait after each click. Otherwise, the engine may report two clicks in the wrong order.
    const auto hasOpened = [&](qsizetype count) {
        return RunUntil([&] { return Platform().openedPaths.size() == count; });
    };
    const QString linkToFile = "a[href^='file:']", linkToFolder = "a.quiet[href^='file:']";
    Click(linkToFile);
    ASSERT_TRUE(hasOpened(1));
    Click(linkToFolder);
    ASSERT_TRUE(hasOpened(2));
    EXPECT_EQ(Platform().openedPaths, QStringList({asset->FileOrigPath(), QFileInfo(asset->FileOrigPath()).path()}));
}

TEST_F(PreviewTest, ALinkInTheTextOfABriefOpensTheBrowserAndCannotRunACommand) {
    // The agency writes the text of a brief. The end of this address looks like the program's command "Delete".
    const QString address = "https://a.example/#vl:Delete:";
    AddRecord<Brief>(Dbs::Briefs(),
                     [&](BriefFields& f) { f.Body = "<a href='" + address + "' target=_blank>Read</a>"; });
    SelectRows(UISection::Briefs, 1);
    ASSERT_TRUE(WaitForText("Read"));
    Click(".prose a");
    ASSERT_TRUE(RunUntil([&] { return !Platform().openedAddresses.isEmpty(); }));
    EXPECT_EQ(Platform().openedAddresses, QStringList{address});
    EXPECT_TRUE(Platform().questions.isEmpty()) << "the program asks whether to delete the brief";
}

TEST_F(PreviewTest, AfterACommandThePageShowsTheNewStateOfTheBrief) {
    // The page of a brief says whether the user is interested in it. A link beside this text changes that.
    AddRecord<Brief>(Dbs::Briefs(), [](BriefFields& f) { f.Title = "Herons"; });
    SelectRows(UISection::Briefs, 1);
    ASSERT_TRUE(WaitForText("Not Interested"));
    const QString linkThatShowsInterest = "a[href='#vl:Interested:']";
    Click(linkThatShowsInterest);
    EXPECT_TRUE(WaitForCondition("document.body?.innerText.includes('Not Interested') === false"))
        << "the page still says that the user isn't interested";
    EXPECT_TRUE(WaitForCondition("!!document.querySelector('a[href=\"#vl:NotInterested:\"]')"))
        << "the page has no link that takes the interest back";
}

TEST_F(PreviewTest, TheTextOfAPageCanBeCopied) {
    ShowAsset(AddAsset("Dune"));
    ASSERT_TRUE(WaitForText("Dune"));
    SelectAllText();
    QTest::keyClick(View().focusProxy(), Qt::Key_C, Qt::ControlModifier);
    EXPECT_TRUE(RunUntil([] { return QGuiApplication::clipboard()->text().contains("Dune"); }));
}

TEST_F(PreviewTest, IfTheWholePageIsSelectedTheNextPageIsNot) {
    ShowAsset(AddAsset("Dune"));
    ASSERT_TRUE(WaitForText("Dune"));
    SelectAllText();
    ShowAsset(AddAsset("Reef"));
    ASSERT_TRUE(WaitForText("Reef"));
    EXPECT_EQ(Evaluate("String(getSelection())"), "") << "a text of the next page is selected";
}

TEST_F(PreviewTest, APaneNeverShowsThePageOfAnotherPaneAndNeverFlashesWhite) {
    // All panes share one web view.
    Theme::SetDark(true);
    const auto restoreLightTheme = qScopeGuard([] { Theme::SetDark(false); });
    const auto asset = AddAsset("Dune");
    SelectRows(UISection::Batches, 1);
    ASSERT_TRUE(WaitForText("Coast"));
    // Color this page, so that it can't be confused with another one.
    Evaluate("document.body.style.background = 'red'");
    ASSERT_TRUE(RunUntil([&] { return GetPageColor() == Qt::red; }));

    ShowAsset(asset);
    EXPECT_TRUE(RunUntil([&] {
        const QColor color = GetPageColor();
        EXPECT_TRUE(color == Theme::Current().Content || !Host().isVisible())
            << "the pane isn't dark while it's waiting for its page, but " << color.name().toStdString();
        return Host().IsPainted();
    }));
    EXPECT_EQ(Evaluate("document.querySelector('h1').innerText"), "Dune");
    EXPECT_EQ(GetPageColor(), Theme::Current().Content);
}

TEST_F(PreviewTest, TheTextAndThePictureOfAnAssetAppearTogether) {
    const auto asset = AddAsset("Dune");
    // Decoding this picture takes much longer than a frame.
    QImage picture(5000, 5000, QImage::Format_RGB32);
    picture.fill(Qt::black);
    QDir().mkpath(Img::GetFilePathForImgSize(ImgSize::Large));
    ASSERT_TRUE(picture.save(asset->LargeThumbFilePath()));
    ShowAsset(AddAsset("Reef"));
    ASSERT_TRUE(WaitForText("Reef"));
    // Color this page, so that it can't be confused with the next one.
    Evaluate("document.body.style.background = 'red'");
    ASSERT_TRUE(RunUntil([&] { return GetPageColor() == Qt::red; }));
    // If a picture loads slowly, the text appears without it after a while. Prevent this here, because the machine may
    // be busy.
    Evaluate("setTimeout = () => {}");

    ShowAsset(asset);
    QImage firstFrame;
    ASSERT_TRUE(RunUntil([&] {
        firstFrame = Host().grab().toImage();
        return firstFrame.pixelColor(4, 4) != Qt::red;
    }));
    const QVariantList center = Evaluate("{ const box = document.images[0].getBoundingClientRect();"
                                         "[box.x + box.width / 2, box.y + box.height / 2] }")
                                    .toList();
    EXPECT_EQ(firstFrame.pixelColor(center.value(0).toInt(), center.value(1).toInt()), Qt::black)
        << "the text appears without the picture";
}

TEST_F(PreviewTest, AChangeOfTheThemeAlsoChangesTheWebViewsThatAreAlreadyLoaded) {
    // Load a page into both web views: the one for charts and the one for all other pages.
    ShowAsset(AddAsset("Dune"));
    ASSERT_TRUE(WaitForText("Dune"));
    ChooseMode(ChartsSegment);
    const QString isDark = "getComputedStyle(document.documentElement).getPropertyValue('--dark') == 1";
    ASSERT_TRUE(WaitForCondition("!(" + isDark + ')', WebViews::Charts));

    const auto restoreLightTheme = qScopeGuard([] { Theme::SetDark(false); });
    Theme::SetDark(true);
    EXPECT_TRUE(WaitForCondition(isDark, WebViews::Charts));
    ChooseMode(InformationSegment);
    EXPECT_TRUE(WaitForCondition(isDark));
    Theme::SetDark(false);
    EXPECT_TRUE(RunUntil([&] { return GetPageColor() == Theme::Current().Content; }));
}

TEST_F(PreviewTest, TheSliderResizesThePictureOfAnAsset) {
    const auto asset = AddAsset("Dune");
    QImage picture(800, 800, QImage::Format_RGB32);
    picture.fill(Qt::red);
    QDir().mkpath(Img::GetFilePathForImgSize(ImgSize::Large));
    ASSERT_TRUE(picture.save(asset->LargeThumbFilePath()));
    ShowAsset(asset);
    ASSERT_TRUE(WaitForCondition("document.images[0]?.naturalWidth === 800")) << "the picture isn't loaded";
    const int heightBefore = Evaluate("document.images[0].height").toInt();
    QTest::keyClick(&Find<QSlider>(Pane(), "previewSlider"), Qt::Key_Right);
    EXPECT_TRUE(WaitForCondition("document.images[0].height > " + QString::number(heightBefore)));
}

TEST_F(PreviewTest, ThePageKeepsItsScrollPositionWhenItsAssetChanges) {
    const auto asset = ShowAssetWithLongPage();
    Evaluate("scrollTo(0, 500)");
    asset->SetDescription(asset->Description() + "The end.");
    asset->NotifyCoreItemChanged();
    ASSERT_TRUE(WaitForText("The end."));
    EXPECT_EQ(Evaluate("scrollY"), 500);
}

TEST_F(PreviewTest, ThePageOfAnotherAssetBeginsAtItsTop) {
    const auto asset = ShowAssetWithLongPage();
    Evaluate("scrollTo(0, 500)");
    const auto next = AddAsset("Next");
    next->SetDescription(asset->Description());
    ShowAsset(next);
    ASSERT_TRUE(WaitForText("Next"));
    EXPECT_EQ(Evaluate("scrollY"), 0);
}

TEST_F(PreviewTest, TheStatisticsOfAnAssetBeginAtTheTopAfterItsInformationWasScrolled) {
    const auto asset = ShowAssetWithLongPage();
    asset->Change([](AssetFields& f) { f.MasterID = "1"; });
    const auto statement = AddRecord<Statement>(Dbs::Statements(), [](StatementFields&) {});
    for (int sales = 0; sales < 100; ++sales)
        AddRecord<Sale>(Dbs::Sales(), [&](SaleFields& f) {
            f.StatementID = statement->ID();
            f.AssetMasterID = "1";
        });
    Evaluate("scrollTo(0, 500)");
    constexpr int Statistics = 1;
    ChooseMode(Statistics);
    ASSERT_TRUE(WaitForCondition("document.title === 'Statistics'"));
    EXPECT_EQ(Evaluate("scrollY"), 0);
    EXPECT_EQ(Evaluate("scrollTo(0, 500); scrollY"), 500) << "the page is too short to scroll, so this tests nothing";
}

TEST_F(PreviewTest, TheSpaceKeyPressesALinkThatLooksLikeAButton) {
    ShowAssetWithLongPage();
    FocusLink(EditLink);
    QTest::keyClick(View().focusProxy(), Qt::Key_Space);
    ASSERT_TRUE(RunUntil([&] { return !Platform().openedDialogs.isEmpty(); }));
    EXPECT_EQ(Evaluate("scrollY"), 0) << "the page has also scrolled";
}

TEST_F(PreviewTest, TheSpaceKeyScrollsThePageIfAnOrdinaryLinkHasTheFocus) {
    ShowAssetWithLongPage();
    FocusLink("a[href^=\"file:\"]");
    QTest::keyClick(View().focusProxy(), Qt::Key_Space);
    EXPECT_TRUE(WaitForCondition("scrollY > 0"));
    EXPECT_TRUE(Platform().openedPaths.isEmpty()) << "the key has also opened the file";
}

TEST_F(PreviewTest, AfterAMouseClickOnALinkTheListHasTheFocusAgain) {
    ShowAsset(AddAsset("Dune"));
    ASSERT_TRUE(WaitForText("Dune"));
    window_.Window().activateWindow();
    List().setFocus();
    Click(EditLink);
    ASSERT_TRUE(RunUntil([&] { return !Platform().openedDialogs.isEmpty(); }));
    EXPECT_TRUE(List().hasFocus()) << "Ctrl+A would select the text of the page instead of all rows";
}

TEST_F(PreviewTest, TheFocusStaysOnTheLinkWhoseDialogChangedThePage) {
    const auto asset = AddAsset("Dune");
    ShowAsset(asset);
    ASSERT_TRUE(WaitForText("Dune"));
    // The user opens a dialog with the keyboard, and changes the title there.
    FocusLink(EditLink);
    QTest::keyClick(View().focusProxy(), Qt::Key_Space);
    ASSERT_TRUE(RunUntil([&] { return !Platform().openedDialogs.isEmpty(); }));
    ASSERT_TRUE(ChangeTitle(*asset, "Reef"));
    EXPECT_EQ(GetFocusedLink(), "Edit");
    EXPECT_TRUE(HasFocusFrame()) << "the frame has disappeared with the old page";
}

TEST_F(PreviewTest, TheLastOfAQuickSeriesOfPagesIsShownEvenIfTheFirstOneIsVeryLong) {
    // The user goes quickly from one asset to the next. The program sends the first, very long text to the page in
    // another way, which takes longer.
    const auto large = AddAsset("Large");
    large->SetDescription(QString("é").repeated(20).append(' ').repeated(60'000) + "The end.");
    std::vector<std::shared_ptr<Asset>> series{large};
    for (int i = 0; i < 20; ++i)
        series.push_back(AddAsset("Number " + QString::number(i)));
    ShowAsset(large);
    ASSERT_TRUE(WaitForText("éé The end."));
    for (const auto& asset : series)
        ShowAsset(asset);
    EXPECT_TRUE(WaitForText("Number 19"));
    ShowAsset(large);
    EXPECT_TRUE(WaitForText("éé The end.")) << "the long page can't be shown a second time";
}

TEST_F(PreviewTest, ThePageIsShownAgainAfterTheWebEngineHasCrashed) {
    const auto first = AddAsset("First"), second = AddAsset("Second");
    const auto killWebEngine = [] {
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
    bool isPaintedAgain = false;
    const Connection onPainted = View().Painted.connect([&] { isPaintedAgain = true; });
    killWebEngine();
    ASSERT_TRUE(RunUntil([&] { return isPaintedAgain; }));
    EXPECT_TRUE(WaitForText("First"));

    // The program loads a page again only once, since the page itself may have caused the crash. But after a second
    // crash, it can still show other pages.
    killWebEngine();
    ShowAsset(second);
    EXPECT_TRUE(WaitForText("Second"));
}

} // namespace

} // namespace Velmora
