#include "appkit/NSComboBox.h"
#include "appkit/NSSegmentedControl.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "desktop/ListsTest.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macros.h"
#include "previews/WebViewHost.h"
#include "runtime/Deployment.h"
#include "settings/Admin.h"
#include "shell/NSVLViewController.h"
#include "shell/SourceList.h"
#include "shell/WindowShortcuts.h"
#include "submission/Batches.h"
#include "support/PauseSkippingClock.h"
#include "support/SampleUploads.h"
#include "support/SignedIn.h"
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

    /// Adds an uploaded asset that the user can queue to submit it.
    std::shared_ptr<Asset> AddReadyAsset(const QString& title) {
        const auto asset = AddAsset(title);
        asset->Change([](AssetFields& f) {
            f.KRTID = "1";
            f.Description = "A tree";
            f.ShootCountry = Refs::UnitedStates();
            f.TermRefs.IDs = {1, 2, 3, 4, 5};
            f.Status = AssetStatus::ReadySubmit;
        });
        return asset;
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

    /// The two pages of the section "Statistics".
    static constexpr int UploadsPage = 0, SalesPage = 1;

    void OpenStatisticsFromSidebar() {
        constexpr int StatisticsRow = 14;
        Find<SourceListView>(window_.Window(), "sourceList").SelectRow(StatisticsRow);
        ASSERT_EQ(window_.CurrentSection(), UISection::Stats);
        ProcessChanges();
    }

    /// So many selected assets that the form needs some time to show them.
    static constexpr int ManyAssets = 600;

    int GetPreviewMode() { return Find<NSSegmentedControl>(Pane(), "mode").SelectedSegment(); }

    static void PressKey(Qt::Key key, Qt::KeyboardModifiers modifiers) {
        QTest::keyClick(QApplication::focusWidget(), key, modifiers);
    }

    void ActivateWindow() {
        window_.Window().activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window_.Window()));
    }

    /// Uses all shortcuts that open the form: Ctrl+E opens it and closes it again, and Alt+K opens its tab for
    /// keywords.
    static void PressAllShortcutsOfForm() {
        PressKey(Qt::Key_E, Qt::ControlModifier);
        PressKey(Qt::Key_E, Qt::ControlModifier);
        PressKey(Qt::Key_K, Qt::AltModifier);
    }

    /// Sends a click to the window, as the window system does. QTest would not send it to a disabled widget.
    void ClickLikeAUser(const QWidget& widget) {
        QTest::mouseClick(window_.Window().windowHandle(), Qt::LeftButton, {},
                          widget.mapTo(&window_.Window(), widget.rect().center()));
    }

    /// Lets the pause pass after which fields store what the user has typed.
    void WaitForSave() {
        clock_.Advance(1000);
        ProcessChanges();
    }

    /// Opens the form for three selected assets with the titles "Ash", "Elm" and "Oak". A filter of the list hides
    /// submitted assets.
    std::array<std::shared_ptr<Asset>, 3> EditThreeAssets() {
        MakeTitlesEditable();
        const std::array assets = {AddAsset("Ash"), AddAsset("Elm"), AddAsset("Oak")};
        auto& list = Open(UISection::Assets);
        constexpr int InReview = 2;
        Click("status", InReview);
        ActivateWindow();
        ClickRow(list, "Ash");
        PressKey(Qt::Key_E, Qt::ControlModifier);
        list.selectAll();
        ProcessChanges();
        Find<NSComboBox>(Pane(), "title").setFocus();
        return assets;
    }

    /// Presses a key in the title field, and waits until the new title is stored.
    void PressInTitle(Qt::Key key) {
        QTest::keyClick(&Find<NSComboBox>(Pane(), "title"), key);
        WaitForSave();
    }

    /// Drags the divider between the list and the preview.
    void DragDivider(int distance) {
        QWidget* handle = Find<QSplitter>(Pane(), "mainSplitter").handle(1);
        const QPoint middle = handle->rect().center();
        QTest::mousePress(handle, Qt::LeftButton, {}, middle);
        QTest::mouseMove(handle, middle + QPoint(distance, 0));
        QTest::mouseRelease(handle, Qt::LeftButton, {}, middle);
    }

    const std::shared_ptr<Batch> batch_ = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
};

TEST_F(ListPreviewsTest, TypedTextIsStoredWhenTheUserLeavesTheAssetTheFormOrTheSection) {
    MakeTitlesEditable();
    const auto dune = AddAsset("Dune"), reef = AddAsset("Reef");
    auto& list = Open(UISection::Assets);
    ActivateWindow();
    ClickRow(list, "Dune");
    PressKey(Qt::Key_E, Qt::ControlModifier);
    ASSERT_EQ(GetPreviewMode(), Edit) << "Ctrl+E hasn't opened the form";
    auto& title = Find<NSComboBox>(Pane(), "title");
    const auto typeAtEnd = [&](const char* text) {
        title.setFocus();
        QTest::keyClick(&title, Qt::Key_End);
        QTest::keyClicks(&title, text);
    };

    typeAtEnd("s");
    ClickRow(list, "Reef");
    EXPECT_EQ(dune->Title(), "Dunes") << "clicking another asset has lost the typed text";
    EXPECT_EQ(title.currentText(), "Reef");

    typeAtEnd("s");
    PressKey(Qt::Key_E, Qt::ControlModifier);
    EXPECT_EQ(GetPreviewMode(), Info) << "Ctrl+E hasn't closed the form";
    EXPECT_TRUE(list.hasFocus());
    const auto& preview = static_cast<WebViewHost&>(Find<QWidget>(Pane(), "previewPage"));
    EXPECT_TRUE(preview.GetPageHTML().contains("<h1>Reefs<")) << "the preview doesn't show the typed text";

    PressKey(Qt::Key_E, Qt::ControlModifier);
    typeAtEnd("!");
    Open(UISection::Batches);
    EXPECT_EQ(reef->Title(), "Reefs!") << "opening another section has lost the typed text";
}

TEST_F(ListPreviewsTest, AShortcutOpensEachTabOfTheFormAndFocusesItsField) {
    // By default, a new account has no editable fields, and the shortcuts would have nothing to focus.
    Dbs::Admin().Change([](AdminFields& f) {
        for (const auto& [type, name] : EnumMembers<AssetAPIType>)
            f.FieldRestrictions.ByType[type].Fields = {{FieldDef::Title, {}}, {FieldDef::Keywords, {}}};
    });
    AddAsset("Dune");
    auto& list = Open(UISection::Assets);
    ActivateWindow();
    ClickRow(list, "Dune");
    // The form and its tabs are created when the form is opened for the first time. Ctrl+E opens it and closes it
    // again.
    PressKey(Qt::Key_E, Qt::ControlModifier);
    PressKey(Qt::Key_E, Qt::ControlModifier);
    ASSERT_EQ(GetPreviewMode(), Info);
    const auto& tabs = *Pane().findChild<QTabWidget*>();

    const struct {
        Qt::Key keyWithAlt;
        int tab;
        const char* field;
    } cases[] = {
        {.keyWithAlt = Qt::Key_R, .tab = 2, .field = "releaseGrid"},
        {.keyWithAlt = Qt::Key_K, .tab = 1, .field = "keywordField"},
        {.keyWithAlt = Qt::Key_G, .tab = 0, .field = "title"},
    };

    for (const auto& [keyWithAlt, tab, field] : cases) {
        EXPECT_EQ(tabs.tabToolTip(tab), QKeySequence(QKeyCombination(Qt::AltModifier, keyWithAlt)).toString());
        for (const char* stateBefore : {"another tab is open", "the tab is open"}) {
            SCOPED_TRACE(testing::Message() << field << ", " << stateBefore);
            list.setFocus();
            PressKey(keyWithAlt, Qt::AltModifier);
            EXPECT_EQ(GetPreviewMode(), Edit);
            EXPECT_EQ(tabs.currentIndex(), tab);
            EXPECT_EQ(QApplication::focusWidget()->objectName(), field);
        }
    }
}

TEST_F(ListPreviewsTest, WhileThePreviewHasTheFocusKeysStillSelectTheNextAssetAndQueueIt) {
    std::map<QString, std::shared_ptr<Asset>> assets;
    for (const char* title : {"Ash", "Elm"})
        assets[title] = AddReadyAsset(title);
    auto& list = Open(UISection::Assets);
    ActivateWindow();
    const QStringList titles = GetColumnTexts(list, "Title");
    ClickRow(list, titles[0]);
    Find<QWidget>(Pane(), "previewSlider").setFocus();
    PressKey(Qt::Key_Right, Qt::AltModifier);
    PressKey(Qt::Key_U, Qt::ControlModifier);
    EXPECT_TRUE(RunUntil([&] { return assets[titles[1]]->IsInQueue(); }));
    EXPECT_FALSE(assets[titles[0]]->IsInQueue());
    PressKey(Qt::Key_Left, Qt::AltModifier);
    EXPECT_EQ(list.currentIndex().row(), 0);
}

TEST_F(ListPreviewsTest, CtrlUInTheFormQueuesTheAssetWithWhatTheUserHasJustTyped) {
    const WindowShortcuts keys;
    Dbs::Admin().Change([](AdminFields& f) {
        for (const auto& [type, name] : EnumMembers<AssetAPIType>)
            f.FieldRestrictions.ByType[type].Fields = {{FieldDef::Title, {FieldRestriction::Required}},
                                                       {FieldDef::Keywords, {}}};
    });
    const auto asset = AddReadyAsset("Ash");
    auto& list = Open(UISection::Assets);
    ActivateWindow();
    ClickRow(list, "Ash");
    PressKey(Qt::Key_G, Qt::AltModifier);
    auto& title = Find<NSComboBox>(Pane(), "title");
    title.lineEdit()->selectAll();
    QTest::keyClick(&title, Qt::Key_Delete);
    PressKey(Qt::Key_U, Qt::ControlModifier);
    EXPECT_TRUE(RunUntil([&] { return !Platform().alerts.isEmpty(); })) << "no alert says that the title is missing";
    EXPECT_FALSE(asset->IsInQueue());

    QTest::keyClicks(&title, "Elm");
    PressKey(Qt::Key_K, Qt::AltModifier);
    QTest::keyClicks(QApplication::focusWidget(), "forest");
    PressKey(Qt::Key_U, Qt::ControlModifier);
    EXPECT_TRUE(RunUntil([&] { return asset->IsInQueue(); }));
    EXPECT_EQ(asset->Title(), "Elm");
    EXPECT_TRUE(asset->Keywords().Exists("forest"));
}

TEST_F(ListPreviewsTest, CtrlUQueuesAnAssetThatTheUserHasJustCompletedWithItsLastKeywords) {
    const WindowShortcuts keys;
    const PauseSkippingClock clock;
    SimulatedAgency agency;
    agency.RedirectProgramHere();
    SignIn(agency);
    const auto asset = AddReadyAsset("Ash");
    asset->Change([](AssetFields& f) { f.TermRefs = {}; });
    auto& list = Open(UISection::Assets);
    ActivateWindow();
    ClickRow(list, "Ash");
    PressKey(Qt::Key_K, Qt::AltModifier);
    QTest::keyClicks(QApplication::focusWidget(), "forest, sea, beach, sunset, boat");
    PressKey(Qt::Key_U, Qt::ControlModifier);
    EXPECT_TRUE(RunUntil([&] { return asset->IsInQueue(); })) << Platform().alerts.join('\n').toStdString();
}

TEST_F(ListPreviewsTest, CtrlUDoesNotWaitWhileTheKeywordsOfOtherAssetsAreLookedUp) {
    SimulatedAgency agency;
    agency.RedirectProgramHere();
    SignIn(agency);
    // The user selects two assets. Neither of them has keywords that the portal still has to look up. So Ctrl+U must
    // not wait for a lookup that belongs to an import, although one of the assets has errors.
    const auto complete = AddReadyAsset("Ash");
    AddAsset("This asset lacks nearly everything");
    auto& list = Open(UISection::Assets);
    ActivateWindow();
    list.selectAll();
    agency.InjectFault(1, ServiceFault::Stall, "portal/api/keywords/");
    Macros::LookupKeywords().Request({"crane"});
    ASSERT_TRUE(RunUntil([&] { return !agency.GetRequestHitByInjectedFault().isEmpty(); }));
    PressKey(Qt::Key_U, Qt::ControlModifier);
    constexpr int Seconds = 10;
    EXPECT_TRUE(RunUntil([&] { return complete->IsInQueue(); }, Seconds))
        << "nothing is queued while an import looks up keywords";
}

TEST_F(ListPreviewsTest, WithoutAssetsTheShortcutsOfTheFormDoNotMoveTheFocus) {
    // While there are no assets, their list and the form are hidden.
    Open(UISection::Assets);
    ActivateWindow();
    auto& sidebar = Find<QWidget>(window_.Window(), "sourceList");
    sidebar.setFocus();
    PressAllShortcutsOfForm();
    EXPECT_TRUE(sidebar.hasFocus()) << "a hidden control of the list or the form has the focus";
}

TEST_F(ListPreviewsTest, WithoutASelectedAssetScreenReadersReadWhatToDo) {
    // While no asset is selected, the form shows only a help text. So the shortcuts can't focus any field. Instead, the
    // form itself gets the focus, and its name for screen readers is the help text.
    AddAsset("Dune");
    Open(UISection::Assets);
    ActivateWindow();
    Find<QWidget>(window_.Window(), "sourceList").setFocus();
    PressAllShortcutsOfForm();
    const QString spoken = QAccessible::queryAccessibleInterface(QApplication::focusWidget())->text(QAccessible::Name);
    EXPECT_EQ(spoken, "Select one or more assets to edit them.");
}

TEST_F(ListPreviewsTest, TheTabKeyGoesFromTheTabsOfTheFormToAVisibleField) {
    // The window is so low that the form must scroll to its first field.
    MakeTitlesEditable();
    AddAsset("Dune");
    auto& list = Open(UISection::Assets);
    window_.Window().resize(1400, 500);
    ActivateWindow();
    ClickRow(list, "Dune");
    PressKey(Qt::Key_E, Qt::ControlModifier);
    auto& tabs = *Pane().findChild<QTabWidget*>();
    auto& scrollBar = *Find<QScrollArea>(Pane(), "scroll").verticalScrollBar();
    for (const auto& [tab, firstField] : {std::pair(0, "title"), {1, "keywordField"}}) {
        tabs.setCurrentIndex(tab);
        scrollBar.setValue(scrollBar.maximum());
        Find<QWidget>(Pane(), "previewSlider").setFocus();
        PressKey(Qt::Key_Tab, {});
        EXPECT_EQ(QApplication::focusWidget(), tabs.tabBar());
        PressKey(Qt::Key_Tab, {});
        EXPECT_EQ(QApplication::focusWidget()->objectName(), firstField);
        EXPECT_FALSE(QApplication::focusWidget()->visibleRegion().isEmpty()) << "the form hasn't scrolled to the field";
    }
}

TEST_F(ListPreviewsTest, TextTypedBeforeTheFormShowsTheNewSelectionIsDropped) {
    // The form needs a moment to show hundreds of assets. Until then, it shows the asset that was selected before,
    // which the user doesn't want to edit any more.
    MakeTitlesEditable();
    const auto ash = AddAsset("Ash");
    for (int i = 0; i < ManyAssets; ++i)
        AddAsset("Fir");
    auto& list = Open(UISection::Assets);
    ClickRow(list, "Ash");
    // Ctrl+E opens the form. Its first tab shows the title "Ash".
    PressKey(Qt::Key_E, Qt::ControlModifier);

    // Alt+K opens the form's tab for keywords. Select all assets there, and wait until this tab shows them.
    PressKey(Qt::Key_K, Qt::AltModifier);
    list.selectAll();
    const auto& count = Find<QLabel>(Pane(), "selectedFileCount");
    ASSERT_TRUE(RunUntil(
        [&] { return clock_.Advance(100), count.text() == QStringLiteral("%1 selected").arg(ManyAssets + 1); }));

    // Return to the first tab, and type at once.
    constexpr int FirstTab = 0;
    Find<QTabWidget>(Pane(), "tabPanel").setCurrentIndex(FirstTab);
    auto& title = Find<NSComboBox>(Pane(), "title");
    ASSERT_EQ(title.currentText(), "Ash") << "this tab already shows the new selection, so this checks nothing";
    QTest::keyClicks(&title, "x");
    // The selected assets have different titles, so the field gets empty when the form shows them.
    EXPECT_TRUE(RunUntil([&] { return clock_.Advance(100), title.currentText().isEmpty(); }));
    EXPECT_EQ(ash->Title(), "Ash");
}

TEST_F(ListPreviewsTest, AClickOnADisabledFieldTakesTheFocusFromTheList) {
    // If the list kept the focus, a Backspace meant for the field would delete the selected assets.
    MakeTitlesEditable();
    AddAsset("Ash")->SetStatusAndNotify(AssetStatus::Submitted);
    for (int i = 0; i < ManyAssets; ++i)
        AddAsset("Fir");
    auto& list = Open(UISection::Assets);
    ActivateWindow();
    ClickRow(list, "Ash");
    PressKey(Qt::Key_E, Qt::ControlModifier);
    auto& title = Find<NSComboBox>(Pane(), "title");
    for (const char* reason : {"the asset is submitted", "the form doesn't show the new selection yet"}) {
        ASSERT_FALSE(title.isEnabled()) << reason;
        ASSERT_TRUE(list.hasFocus());
        ClickLikeAUser(title);
        EXPECT_FALSE(list.hasFocus()) << reason;
        // Prepare the second case: select so many assets that the form needs a moment to show them.
        list.setFocus();
        list.selectAll();
    }
}

TEST_F(ListPreviewsTest, AfterAClickOnADeleteButtonNoKeyDeletesMoreKeywordsOrAssets) {
    // If the list had the focus after the click, the next Backspace would delete the selected asset. If the button had
    // it, the next Space would press it again. So the focus must leave both.
    Keywords keywords;
    keywords.Add("sand", false);
    AddAsset("Dune")->SetKeywords(keywords);
    auto& list = Open(UISection::Assets);
    ActivateWindow();
    ClickRow(list, "Dune");
    // Alt+K opens the keywords of the asset, with these buttons.
    PressKey(Qt::Key_K, Qt::AltModifier);
    for (const char* name : {"deleteAllTerms", "deleteAllTags"}) {
        auto& button = Find<QAbstractButton>(Pane(), name);
        for (QWidget* focusedBefore : std::initializer_list<QWidget*>{&list, &button}) {
            focusedBefore->setFocus();
            ClickLikeAUser(button);
            EXPECT_FALSE(list.hasFocus()) << name;
            EXPECT_FALSE(button.hasFocus()) << name;
        }
    }
}

TEST_F(ListPreviewsTest, ATitleCanBeTypedForManyAssetsWhileTheListIsSortedByTitle) {
    // After the first pause, the first half of the title is stored in all assets. So many changes reload and sort the
    // list, which must not interrupt the user.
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
        WaitForSave();
    }
    for (const auto& asset : Dbs::Assets())
        ASSERT_EQ(asset->Title(), "Sunset");
}

TEST_F(ListPreviewsTest, ATitleCanBeTypedToTheEndAfterTheSearchNoLongerFindsIt) {
    // The user has searched for "draft" and types another title for an asset that was found. At each pause in typing,
    // the title is stored, and the search no longer finds the asset. It must stay in the list until the user selects
    // another asset, or else the form would close in the middle of the title.
    MakeTitlesEditable();
    auto& list = Open(UISection::Assets);
    Find<QLineEdit>(window_.Window(), "searchField").setText("draft");
    for (const bool isQueued : {false, true}) {
        SCOPED_TRACE(isQueued ? "the asset is in the upload queue" : "the asset is new");
        const auto draft = SampleUploads::AddAsset(*batch_, "draft", "photo");
        if (isQueued)
            draft->MoveToUploadQueue(true);
        // The user selects this asset at the end.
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
            // The user pauses.
            WaitForSave();
            EXPECT_EQ(CountRows(list), 2) << "the asset disappeared while its title was being typed";
        }
        EXPECT_EQ(draft->Title(), "Rainbow colours");
        EXPECT_EQ(draft->Status() == AssetStatus::Queued, isQueued) << "the new title has changed the asset's status";

        ClickRow(list, "draft of a reef");
        WaitForSave();
        EXPECT_EQ(CountRows(list), 1) << "the search should hide the asset after the user has left it";
        Dbs::Assets().Clear();
    }
}

TEST_F(ListPreviewsTest, BackspaceRestoresTheDifferentTitlesAlthoughOneAssetWasSubmittedMeanwhile) {
    // Three assets with different titles are selected. The user types a letter by mistake, which replaces all titles.
    // When the user deletes the letter, each asset gets its old title back. Usually, this works only until the
    // selection changes. But here the selection changes only because a filter hides the submitted asset.
    const auto [ash, elm, oak] = EditThreeAssets();
    PressInTitle(Qt::Key_W);
    // Submit "Elm", as an upload does. The first call asks the form to store what the user has typed.
    Dbs::UndoHandler().FinalCommitRequested(elm->ID());
    elm->SetStatusAndNotify(AssetStatus::Submitted);
    WaitForSave();
    ASSERT_EQ(CountRows(Find<NSVLTableView>(Pane(), "grid")), 2) << "the filter should hide the submitted asset";
    PressInTitle(Qt::Key_Backspace);
    EXPECT_EQ(ash->Title(), "Ash");
    EXPECT_EQ(oak->Title(), "Oak");
    EXPECT_EQ(elm->Title(), "w") << "the submitted asset has changed";
}

TEST_F(ListPreviewsTest, BackspaceRestoresNoTitlesAfterTheUserHasSelectedOtherAssets) {
    // Three assets with different titles are selected. If the user types a letter, it replaces all three titles. If the
    // user then deletes the letter, the program takes it for a mistake and restores the old titles. But after a change
    // of the selection, the letter is a title like any other, and deleting it leaves an empty title.
    const auto [ash, elm, oak] = EditThreeAssets();
    PressInTitle(Qt::Key_W);
    // Each row shows the title "w" now. This click deselects the first one.
    ClickRow(Find<NSVLTableView>(Pane(), "grid"), "w", Qt::ControlModifier);
    PressInTitle(Qt::Key_Backspace);
    QStringList titles{ash->Title(), elm->Title(), oak->Title()};
    titles.sort();
    EXPECT_EQ(titles, QStringList({"", "", "w"})) << "not exactly the two selected assets have an empty title";
}

TEST_F(ListPreviewsTest, AnEmptyListOfBoardsHasAButtonThatOpensTheHelp) {
    Open(UISection::Boards);
    auto& helpButton = Find<QWidget>(Pane(), "moreInformation");
    ASSERT_TRUE(RunUntil([&] { return helpButton.isVisible(); }));
    QTest::mouseClick(&helpButton, Qt::LeftButton);
    EXPECT_EQ(Platform().openedAddresses, QStringList{Deployment::Current().pages.Help});
}

TEST_F(ListPreviewsTest, NeitherTheListNorThePreviewCanBeMadeTooNarrow) {
    AddAsset("Dune");
    const auto& list = Open(UISection::Assets);
    DragDivider(-1000);
    EXPECT_EQ(list.width(), 300) << "the list isn't as narrow as its minimum width allows";
    DragDivider(2000);
    EXPECT_EQ(Find<QWidget>(Pane(), "preview").width(), 280)
        << "the preview isn't as narrow as its minimum width allows";
}

TEST_F(ListPreviewsTest, TheDividerBetweenListAndPreviewHasItsOwnPlaceInEachSection) {
    AddAsset("Dune");
    const int widthOfBatches = Open(UISection::Batches).width();
    const auto& assets = Open(UISection::Assets);
    DragDivider(-100);
    const int widthOfAssets = assets.width();
    EXPECT_EQ(Open(UISection::Batches).width(), widthOfBatches) << "the divider has also moved in this section";
    EXPECT_NEAR(Open(UISection::Assets).width(), widthOfAssets, 1) << "the section has forgotten the divider's place";
}

TEST_F(ListPreviewsTest, TheStatisticsShowSalesIfOpenedFromTheSidebarAndUploadsIfOpenedFromALink) {
    OpenStatisticsFromSidebar();
    EXPECT_EQ(GetPreviewMode(), SalesPage);
    // A link to the statistics calls this function.
    window_.GoToUISection(UISection::Stats);
    EXPECT_EQ(GetPreviewMode(), UploadsPage);
}

TEST_F(ListPreviewsTest, AChangeOfTheLanguageKeepsThePageOfTheStatistics) {
    OpenStatisticsFromSidebar();
    // This sets the texts of all controls again, also of the one that chooses the page.
    window_.Localize();
    ProcessChanges();
    EXPECT_EQ(GetPreviewMode(), SalesPage);
}

TEST_F(ListPreviewsTest, OnlyThePageOfSalesLetsTheUserChooseTypesOfSales) {
    OpenStatisticsFromSidebar();
    const auto& saleTypes = Find<NSSegmentedControl>(Pane(), "type");
    constexpr int Regular = 0, Connect = 1;
    EXPECT_TRUE(saleTypes.isVisible());
    EXPECT_TRUE(saleTypes.IsSelected(Regular) && !saleTypes.IsSelected(Connect))
        << "at first, not only regular sales are chosen";
    // A link to the statistics opens the page of uploads.
    window_.GoToUISection(UISection::Stats);
    EXPECT_FALSE(saleTypes.isVisible());
}

} // namespace

} // namespace Velmora
