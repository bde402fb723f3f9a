#include "appkit/NSComboBox.h"
#include "appkit/NSSegmentedControl.h"
#include "catalogue/Assets.h"
#include "desktop/ListsTest.h"
#include "previews/WebViewHost.h"
#include "runtime/Deployment.h"
#include "settings/Admin.h"
#include "shell/NSVLViewController.h"
#include "shell/SourceList.h"
#include "submission/Batches.h"
#include "support/SampleUploads.h"
#include "undo/UndoHandler.h"

#include <QAccessible>
#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QScrollArea>
#include <QScrollBar>
#include <QSplitter>
#include <QTabBar>
#include <QTabWidget>

namespace Velmora {

namespace {

/// Tests of the preview beside the lists. They need no web engine.
class ListPreviewsTest : public ListsTest {
protected:
    std::shared_ptr<Asset> AddAsset(const QString& title) {
        const auto asset = std::make_shared<Asset>(*batch_);
        asset->SetTitle(title);
        return Dbs::Assets().AddOrUpdate(asset, false);
    }

    /// Makes titles editable. By default, a new account has no editable fields.
    static void MakeTitlesEditable() {
        Dbs::Admin().Change([](AdminFields& f) {
            for (const auto& [type, name] : EnumMembers<AssetAPIType>)
                f.FieldRestrictions.ByType[type].Fields = {{FieldDef::Title, {}}};
        });
    }

    /// Segments of the selector for the preview's mode, in the list of assets.
    enum ModeSegment { Info = 0, Edit = 3 };

    /// So many selected assets that the form needs some time to show them.
    static constexpr int ManyAssets = 600;

    int GetPreviewMode() { return Find<NSSegmentedControl>(Pane(), "mode").SelectedSegment(); }

    static void PressKey(Qt::Key key, Qt::KeyboardModifiers modifiers) {
        QTest::keyClick(QApplication::focusWidget(), key, modifiers);
    }

    const std::shared_ptr<Batch> batch_ = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
};

TEST_F(ListPreviewsTest, TypedTextIsStoredWhenTheUserLeavesTheAssetTheFormOrTheSection) {
    Dbs::Admin().Change([](AdminFields& f) {
        for (const auto& [type, name] : EnumMembers<AssetAPIType>)
            f.FieldRestrictions.ByType[type].Fields = {{FieldDef::Title, {}}, {FieldDef::Keywords, {}}};
    });
    const auto dune = AddAsset("Dune"), reef = AddAsset("Reef");
    auto& list = Open(UISection::Assets);
    window_.Window().activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window_.Window()));
    ClickRow(list, "Dune");
    PressKey(Qt::Key_E, Qt::ControlModifier);
    ASSERT_EQ(GetPreviewMode(), Edit);

    auto& title = Find<NSComboBox>(Pane(), "title");
    const auto type = [&](const char* text) {
        title.setFocus();
        QTest::keyClick(&title, Qt::Key_End);
        QTest::keyClicks(&title, text);
    };
    type("s");
    ClickRow(list, "Reef");
    EXPECT_EQ(dune->Title(), "Dunes");
    EXPECT_EQ(title.currentText(), "Reef");

    type("s");
    PressKey(Qt::Key_E, Qt::ControlModifier);
    EXPECT_EQ(GetPreviewMode(), Info);
    EXPECT_TRUE(list.hasFocus());
    EXPECT_TRUE(static_cast<WebViewHost&>(Find<QWidget>(Pane(), "previewPage")).GetPageHTML().contains("<h1>Reefs<"));

    const auto& tabs = *Pane().findChild<QTabWidget*>();
    for (const auto& [key, tab, field] :
         {std::tuple(Qt::Key_R, 2, "releaseGrid"), {Qt::Key_K, 1, "keywordField"}, {Qt::Key_G, 0, "title"}}) {
        EXPECT_EQ(tabs.tabToolTip(tab), QKeySequence(QKeyCombination(Qt::AltModifier, key)).toString());
        for (const char* initialState : {"another tab is open", "the tab is open"}) {
            SCOPED_TRACE(initialState);
            list.setFocus();
            PressKey(key, Qt::AltModifier);
            EXPECT_EQ(GetPreviewMode(), Edit);
            EXPECT_EQ(tabs.currentIndex(), tab);
            EXPECT_EQ(QApplication::focusWidget()->objectName(), field);
        }
    }
    type("!");
    Open(UISection::Batches);
    EXPECT_EQ(reef->Title(), "Reefs!");
}

TEST_F(ListPreviewsTest, ShortcutsOfTheFormFocusOnlyVisibleControlsThatScreenReadersCanName) {
    Open(UISection::Assets);
    window_.Window().activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window_.Window()));
    const auto pressAllShortcuts = [] {
        for (const auto& [key, modifier] : {std::pair(Qt::Key_E, Qt::ControlModifier),
                                            {Qt::Key_E, Qt::ControlModifier},
                                            {Qt::Key_K, Qt::AltModifier}})
            PressKey(key, modifier);
    };
    auto& sidebar = Find<QWidget>(window_.Window(), "sourceList");
    sidebar.setFocus();
    pressAllShortcuts();
    EXPECT_TRUE(sidebar.hasFocus()) << "a hidden control of the list or the form has the focus";

    AddAsset("Dune");
    ProcessChanges();
    pressAllShortcuts();
    const QString spoken = QAccessible::queryAccessibleInterface(QApplication::focusWidget())->text(QAccessible::Name);
    EXPECT_EQ(spoken, "Select one or more assets to edit them.");
}

TEST_F(ListPreviewsTest, TheTabKeyGoesFromTheTabsOfTheFormToAVisibleField) {
    MakeTitlesEditable();
    AddAsset("Dune");
    auto& list = Open(UISection::Assets);
    window_.Window().resize(1400, 500);
    window_.Window().activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window_.Window()));
    ClickRow(list, "Dune");
    PressKey(Qt::Key_E, Qt::ControlModifier);
    auto& tabs = *Pane().findChild<QTabWidget*>();
    auto& scrollBar = *Find<QScrollArea>(Pane(), "scroll").verticalScrollBar();
    for (const auto& [tab, field] : {std::pair(0, "title"), {1, "keywordField"}}) {
        tabs.setCurrentIndex(tab);
        scrollBar.setValue(scrollBar.maximum());
        Find<QWidget>(Pane(), "previewSlider").setFocus();
        PressKey(Qt::Key_Tab, {});
        EXPECT_EQ(QApplication::focusWidget(), tabs.tabBar());
        PressKey(Qt::Key_Tab, {});
        EXPECT_EQ(QApplication::focusWidget()->objectName(), field);
        EXPECT_FALSE(QApplication::focusWidget()->visibleRegion().isEmpty());
    }
}

TEST_F(ListPreviewsTest, TextTypedBeforeTheFormShowsTheNewSelectionIsDropped) {
    MakeTitlesEditable();
    const auto ash = AddAsset("Ash");
    for (int i = 0; i < ManyAssets; ++i)
        AddAsset("Fir");
    auto& list = Open(UISection::Assets);
    ClickRow(list, "Ash");
    PressKey(Qt::Key_E, Qt::ControlModifier);
    PressKey(Qt::Key_K, Qt::AltModifier);
    list.selectAll();
    const auto& count = Find<QLabel>(Pane(), "selectedFileCount");
    ASSERT_TRUE(RunUntil(
        [&] { return clock_.Advance(100), count.text() == QStringLiteral("%1 selected").arg(ManyAssets + 1); }));
    Find<QTabWidget>(Pane(), "tabPanel").setCurrentIndex(0);
    auto& title = Find<NSComboBox>(Pane(), "title");
    ASSERT_EQ(title.currentText(), "Ash") << "the form already shows the new selection, so this checks nothing";
    QTest::keyClicks(&title, "x");
    EXPECT_TRUE(RunUntil([&] { return clock_.Advance(100), title.currentText().isEmpty(); }));
    EXPECT_EQ(ash->Title(), "Ash");
}

TEST_F(ListPreviewsTest, AClickOnADisabledFieldTakesTheFocusFromTheList) {
    MakeTitlesEditable();
    AddAsset("Ash")->SetCoreStatus(AssetStatus::Submitted);
    for (int i = 0; i < ManyAssets; ++i)
        AddAsset("Fir");
    auto& list = Open(UISection::Assets);
    window_.Window().activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window_.Window()));
    ClickRow(list, "Ash");
    PressKey(Qt::Key_E, Qt::ControlModifier);
    auto& title = Find<NSComboBox>(Pane(), "title");
    // If the list kept the focus, a Backspace meant for the field would delete the selected assets.
    for (const char* reason : {"the asset is submitted", "the form doesn't show the new selection yet"}) {
        ASSERT_FALSE(title.isEnabled()) << reason;
        ASSERT_TRUE(list.hasFocus());
        // Send the click to the window, as the window system does. QTest would not send it to a disabled field.
        QTest::mouseClick(window_.Window().windowHandle(), Qt::LeftButton, {},
                          title.mapTo(&window_.Window(), title.rect().center()));
        EXPECT_FALSE(list.hasFocus()) << reason;
        list.setFocus();
        list.selectAll();
    }
}

TEST_F(ListPreviewsTest, AfterAClickOnADeleteButtonNoKeyDeletesMoreKeywordsOrAssets) {
    Keywords keywords;
    keywords.Add("sand", false);
    AddAsset("Dune")->SetKeywords(keywords);
    auto& list = Open(UISection::Assets);
    window_.Window().activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window_.Window()));
    ClickRow(list, "Dune");
    PressKey(Qt::Key_K, Qt::AltModifier);
    for (const char* name : {"deleteAllTerms", "deleteAllTags"}) {
        auto& button = Find<QAbstractButton>(Pane(), name);
        for (QWidget* focused : std::initializer_list<QWidget*>{&list, &button}) {
            focused->setFocus();
            QTest::mouseClick(window_.Window().windowHandle(), Qt::LeftButton, {},
                              button.mapTo(&window_.Window(), button.rect().center()));
            EXPECT_FALSE(list.hasFocus() || button.hasFocus()) << name;
        }
    }
}

TEST_F(ListPreviewsTest, ATitleCanBeTypedForManyAssetsWhileTheListIsSortedByTitle) {
    MakeTitlesEditable();
    for (int i = 0; i < 120; ++i)
        AddAsset(QString::number(i % 7));
    auto& list = Open(UISection::Assets);
    QTest::mouseClick(list.Header().viewport(), Qt::LeftButton, {}, GetHeaderPosition(list, "Title"));
    ClickRow(list, "0");
    PressKey(Qt::Key_E, Qt::ControlModifier);
    list.selectAll();
    ProcessChanges();
    auto& title = Find<NSComboBox>(Pane(), "title");
    title.setFocus();
    for (const char* part : {"Sun", "set"}) {
        QTest::keyClicks(&title, part);
        clock_.Advance(1000);
        ProcessChanges();
    }
    for (const auto& asset : Dbs::Assets())
        ASSERT_EQ(asset->Title(), "Sunset");
}

TEST_F(ListPreviewsTest, ATitleCanBeTypedToTheEndAfterTheSearchNoLongerFindsIt) {
    MakeTitlesEditable();
    auto& list = Open(UISection::Assets);
    Find<QLineEdit>(window_.Window(), "searchField").setText("draft");
    for (const bool isQueued : {false, true}) {
        const auto draft = SampleUploads::AddAsset(*batch_, "draft", "photo");
        if (isQueued)
            draft->MoveToUploadQueue(true);
        AddAsset("draft of a reef");
        window_.CurrentPane()->Refresh();
        ProcessChanges();
        ClickRow(list, "draft");
        if (GetPreviewMode() != Edit)
            PressKey(Qt::Key_E, Qt::ControlModifier);
        auto& title = Find<NSComboBox>(Pane(), "title");
        title.setFocus();
        title.lineEdit()->selectAll();
        for (const char* part : {"Rain", "bow", " colours"}) {
            QTest::keyClicks(&title, part);
            clock_.Advance(1000);
            ProcessChanges();
            EXPECT_EQ(CountRows(list), 2) << "the asset disappeared while its title was being typed";
        }
        EXPECT_EQ(draft->Title(), "Rainbow colours");
        EXPECT_EQ(draft->Status() == AssetStatus::Queued, isQueued);
        ClickRow(list, "draft of a reef");
        clock_.Advance(1000);
        ProcessChanges();
        EXPECT_EQ(CountRows(list), 1) << "the search should hide the asset after the user has left it";
        Dbs::Assets().Clear();
    }
}

TEST_F(ListPreviewsTest, BackspaceRestoresTheOtherTitlesAfterOneAssetWasSubmittedMeanwhile) {
    MakeTitlesEditable();
    const auto ash = AddAsset("Ash"), elm = AddAsset("Elm"), oak = AddAsset("Oak");
    auto& list = Open(UISection::Assets);
    constexpr int InReview = 2;
    Click("status", InReview);
    window_.Window().activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window_.Window()));
    ClickRow(list, "Ash");
    PressKey(Qt::Key_E, Qt::ControlModifier);
    list.selectAll();
    ProcessChanges();
    auto& title = Find<NSComboBox>(Pane(), "title");
    title.setFocus();
    const auto press = [&](Qt::Key key) {
        QTest::keyClick(&title, key);
        clock_.Advance(1000);
        ProcessChanges();
    };
    press(Qt::Key_W);
    Dbs::UndoHandler().FinalCommitRequested(elm->ID());
    elm->SetCoreStatus(AssetStatus::Submitted);
    clock_.Advance(1000);
    ProcessChanges();
    ASSERT_EQ(CountRows(list), 2) << "the filter should hide the submitted asset";
    press(Qt::Key_Backspace);
    EXPECT_EQ(ash->Title() + oak->Title(), "AshOak");

    press(Qt::Key_W);
    ClickRow(list, "w", Qt::ControlModifier);
    press(Qt::Key_Backspace);
    EXPECT_EQ(ash->Title() + oak->Title(), "w")
        << "after a change of the selection, Backspace must not restore the old titles";
}

TEST_F(ListPreviewsTest, AnEmptyListOfBoardsHasAButtonThatOpensTheHelp) {
    Open(UISection::Boards);
    auto& helpButton = Find<QWidget>(Pane(), "moreInformation");
    ASSERT_TRUE(RunUntil([&] { return helpButton.isVisible(); }));
    QTest::mouseClick(&helpButton, Qt::LeftButton);
    EXPECT_EQ(Platform().openedAddresses, QStringList{Deployment::Current().pages.Help});
}

TEST_F(ListPreviewsTest, TheDividerHasLimitsAndKeepsItsPlaceForEachList) {
    AddAsset("Dune");
    const auto drag = [&](int distance) {
        QWidget* handle = Find<QSplitter>(Pane(), "mainSplitter").handle(1);
        const QPoint middle = handle->rect().center();
        QTest::mousePress(handle, Qt::LeftButton, {}, middle);
        QTest::mouseMove(handle, middle + QPoint(distance, 0));
        QTest::mouseRelease(handle, Qt::LeftButton, {}, middle);
    };
    const int batchListWidth = Open(UISection::Batches).width();
    const auto& assets = Open(UISection::Assets);
    drag(-1000);
    EXPECT_EQ(assets.width(), 300) << "the list isn't as narrow as its minimum width allows";
    drag(2000);
    EXPECT_EQ(Find<QWidget>(Pane(), "preview").width(), 280)
        << "the preview isn't as narrow as its minimum width allows";
    drag(-100);
    const int assetListWidth = assets.width();
    EXPECT_EQ(Open(UISection::Batches).width(), batchListWidth);
    EXPECT_NEAR(Open(UISection::Assets).width(), assetListWidth, 1);
}

TEST_F(ListPreviewsTest, TheStatisticsOpenWithChartsFromTheSidebarAndWithoutThemFromALink) {
    constexpr int StatisticsRow = 14, Uploads = 0, SalesCharts = 1;
    Find<SourceListView>(window_.Window(), "sourceList").SelectRow(StatisticsRow);
    ASSERT_EQ(window_.CurrentSection(), UISection::Stats);
    window_.Localize();
    ProcessChanges();
    EXPECT_EQ(GetPreviewMode(), SalesCharts);
    auto& types = Find<NSSegmentedControl>(Pane(), "type");
    EXPECT_TRUE(types.isVisible() && types.IsSelected(0) && !types.IsSelected(1));
    window_.GoToUISection(UISection::Stats);
    EXPECT_EQ(GetPreviewMode(), Uploads);
    EXPECT_FALSE(types.isVisible());
}

} // namespace

} // namespace Velmora
