#include "shell/MainWindowController.h"

#include "appkit/MessageBar.h"
#include "appkit/NSComboBox.h"
#include "appkit/NSLabel.h"
#include "appkit/NSSearchField.h"
#include "appkit/NSToolbar.h"
#include "appkit/NSVLTableView.h"
#include "appkit/WindowNote.h"
#include "catalogue/AssetDigest.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "desktop/DesktopTest.h"
#include "editing/UndoStrip.h"
#include "operations/Macro_AfterLogin.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "shell/NSVLViewController.h"
#include "shell/SourceList.h"
#include "shell/WindowShortcuts.h"
#include "sync/Macro_Sync.h"
#include "undo/UndoAssetField.h"
#include "undo/UndoHandler.h"

#include <QClipboard>
#include <QDir>
#include <QEventLoop>
#include <QPushButton>
#include <QScreen>
#include <QTimer>

namespace Velmora {

namespace {

class MainWindowTest : public DesktopTest {
protected:
    MainWindowTest() {
        window().resize(1200, 800);
        window().show();
    }

    QWidget& window() { return controller_.Window(); }

    /// Clicks the row of the sidebar that has this title.
    void Click(const QString& title) {
        auto& list = Find<SourceListView>(window(), "sourceList");
        const auto rows = list.model()->match(list.model()->index(0, 0, {}), Qt::DisplayRole, title, -1,
                                              Qt::MatchExactly | Qt::MatchRecursive);
        ASSERT_FALSE(rows.isEmpty()) << title.toStdString();
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.visualRect(rows.last()).center());
    }

    quint32 GetUseCount(UIEvent event) const { return Dbs::Admin().Data().Session.UIEvents[size_t(event)]; }

    MainWindowController controller_;
    NSSearchField& search_ = Find<NSSearchField>(window(), "searchField");
};

TEST_F(MainWindowTest, AClickOnASectionShowsItsPane) {
    controller_.Activate();
    EXPECT_EQ(controller_.CurrentSection(), UISection::Batches);
    const QPointer<QWidget> first = controller_.CurrentPane()->View();

    Click("Keywords");
    EXPECT_EQ(controller_.CurrentSection(), UISection::Terms);
    ProcessDueEvents();
    EXPECT_TRUE(controller_.CurrentPane()->View()->isVisible());
    EXPECT_EQ(controller_.CurrentPane()->View()->size(), Find<QWidget>(window(), "mainArea").size());
    EXPECT_EQ(search_.placeholderText(), "Search keywords");
    EXPECT_EQ(search_.accessibleName(), "Search keywords");
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(first);

    const auto* pane = controller_.CurrentPane();
    Click("Keywords");
    Click("Catalog"); // This is a heading.
    EXPECT_EQ(controller_.CurrentPane(), pane);
    EXPECT_EQ(GetUseCount(UIEvent::GoToKeywords), 1U);
}

TEST_F(MainWindowTest, APaneIsDeletedOnlyAfterItsDialogHasReturned) {
    controller_.Activate();
    const QPointer<QWidget> pane = controller_.CurrentPane()->View();
    bool existsAfterDialog = false;
    QEventLoop mainLoop, dialogLoop;
    // A double click in a list, for example, opens a dialog in this way.
    QTimer::singleShot(0, &mainLoop, [&] {
        QTimer::singleShot(0, &dialogLoop, [&] { controller_.GoToUISection(UISection::Assets); });
        QTimer::singleShot(50, &dialogLoop, &QEventLoop::quit);
        dialogLoop.exec();
        existsAfterDialog = pane;
    });
    QTimer poll;
    QObject::connect(&poll, &QTimer::timeout, &mainLoop, [&] {
        if (!pane)
            mainLoop.quit();
    });
    poll.start(10);
    QTimer::singleShot(5'000, &mainLoop, &QEventLoop::quit);
    mainLoop.exec();
    EXPECT_TRUE(existsAfterDialog);
    EXPECT_FALSE(pane);
}

TEST_F(MainWindowTest, SidebarAndPaneShowTheSameSection) {
    controller_.Activate();
    auto& list = Find<SourceListView>(window(), "sourceList");
    // The sidebar's row of each section. The missing rows are headings.
    const int rows[] = {1, 2, 3, 4, 5, 6, 7, 9, 10, 12, 13, 14, 16};
    for (size_t section = 0; section < std::size(rows); ++section) {
        controller_.GoToUISection(UISection(section));
        EXPECT_EQ(controller_.CurrentSection(), UISection(section));
        EXPECT_EQ(list.SelectedRow(), rows[section]);
    }
    list.setFocus();
    QTest::keyClick(&list, Qt::Key_Up);
    EXPECT_EQ(controller_.CurrentSection(), UISection::Stats) << "the key must skip the heading";
}

TEST_F(MainWindowTest, TheSearchFieldIsShownOnlyForListsAndKeepsItsText) {
    Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    controller_.Activate();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window()));
    controller_.GoToUISection(UISection::Assets);
    controller_.FocusSearchField();
    QTest::keyClicks(&search_, "\"red car\" sky");
    QTest::keyClick(&search_, Qt::Key_Return);
    EXPECT_EQ(GetUseCount(UIEvent::Search), 1U);
    EXPECT_EQ(controller_.GetFilterData().Words(), QStringList({"red car", "sky"}));
    EXPECT_EQ(window().focusWidget(), &search_) << "Return has moved the focus, so the next keys could delete records";
    QTest::keyClick(&search_, Qt::Key_Down);
    EXPECT_EQ(window().focusWidget(), controller_.CurrentPane()->View()->findChild<NSVLTableView*>());

    Click("Sync");
    EXPECT_FALSE(search_.isVisible());
    auto& sections = Find<QWidget>(window(), "sourceList");
    sections.setFocus();
    controller_.FocusSearchField();
    QTest::keyClick(&sections, Qt::Key_Up);
    EXPECT_TRUE(search_.isVisible());
    EXPECT_EQ(window().focusWidget(), &sections) << "the search field was hidden when it should have got the focus";
    Click("Reviews");
    EXPECT_FALSE(controller_.GetFilterData().IsEmpty());
    QTest::keyClick(&search_, Qt::Key_Escape);
    EXPECT_TRUE(controller_.GetFilterData().IsEmpty());
}

TEST_F(MainWindowTest, AChangeOfLanguageUpdatesMenusToolbarAndSidebar) {
    controller_.Activate();
    controller_.GoToUISection(UISection::Terms);
    const auto* pane = controller_.CurrentPane();
    constexpr int PhraseCount = 1320;
    QStringList texts(PhraseCount);
    texts[int(Phrase::FileMenu)] = "Datei";
    texts[int(Phrase::CreateBatch)] = "Paket anlegen";
    texts[int(Phrase::Keywords)] = "Stichwörter";
    texts[int(Phrase::SearchKeywords)] = "Stichwörter suchen";
    QFile file(GetTempPath("textde.txt"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(texts.join('\n').toUtf8());
    file.close();
    ASSERT_TRUE(QFile::copy(Env::GetResourcePath("texten.txt"), GetTempPath("texten.txt")));
    const QString resources = std::exchange(Env::Current().ResourcePath, GetTempPath());

    Refs::Phrases().Reset("de");
    EXPECT_EQ(Find<QMenuBar>(window(), "menuBar").actions().constFirst()->text(), "&Datei");
    EXPECT_EQ(Find<NSToolbarItem>(window(), "toolCreateBatch").text(), "Paket anlegen");
    EXPECT_EQ(search_.placeholderText(), "Stichwörter suchen");
    EXPECT_EQ(controller_.CurrentPane(), pane);
    Click("Stichwörter");

    Env::Current().ResourcePath = resources;
    Refs::Phrases().Reset("en");
    Click("Keywords");
}

TEST_F(MainWindowTest, AMessageIsShownWhileChangesCannotBeSaved) {
    controller_.Activate();
    auto& message = Find<MessageBar>(window(), "saveTrouble");
    EXPECT_FALSE(message.isVisible());

    // Create a folder with the name of the file to be written. Then not even root can save.
    QDir().mkpath(Dbs::Admin().NewPath());
    Dbs::Admin().NotifyChanged();
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    EXPECT_TRUE(message.isVisible());
    EXPECT_TRUE(RunUntil([&] { return message.height() < 100; })) << "the message leaves too little space for the list";

    QDir().rmdir(Dbs::Admin().NewPath());
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    EXPECT_FALSE(message.isVisible());
}

TEST_F(MainWindowTest, MenuAndToolbarNameTheEditThatUndoReverts) {
    controller_.Menu().StartUpdatingUndoItems();
    auto& undo = controller_.Menu().Item(MenuCommand::Undo);
    EXPECT_FALSE(undo.isEnabled());
    const auto asset = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    Dbs::UndoHandler().PushAndDo(
        std::make_unique<UndoAssetField>(AssetDigest::AssetList{asset}, FieldDef::Title, QStringLiteral("Oak")));
    EXPECT_EQ(undo.text(), "Undo “Changed the title of 1 asset”");
    const auto& undoText = Find<QLabel>(window(), "undoText");
    EXPECT_EQ(undoText.text(), "Changed the title of 1 asset");
    EXPECT_TRUE(undoText.isVisible() && undoText.width() >= undoText.sizeHint().width())
        << "the text is hidden or cut off";

    const auto buttons = Find<UndoStrip>(window(), "undoStrip").findChildren<QToolButton*>();
    ASSERT_EQ(buttons.size(), 2);
    EXPECT_FALSE(buttons[1]->isVisible()) << "there is nothing to redo yet";
    QTest::mouseClick(buttons[0], Qt::LeftButton);
    EXPECT_EQ(asset->Title(), "");
    EXPECT_FALSE(undo.isEnabled());
    EXPECT_EQ(controller_.Menu().Item(MenuCommand::Redo).text(), "Redo “Changed the title of 1 asset”");
}

TEST_F(MainWindowTest, ANoteDisappearsAfterFiveSecondsAndDoesNotCoverTheUndoText) {
    ManualClock clock;
    const auto asset = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    window().resize(window().minimumSize());
    Dbs::UndoHandler().PushAndDo(
        std::make_unique<UndoAssetField>(AssetDigest::AssetList{asset}, FieldDef::Title, QStringLiteral("Oak")));
    controller_.ShowNote("1 release added");
    const auto& note = Find<QLabel>(window(), "note");
    const auto& undo = Find<QLabel>(window(), "undoText");
    const auto isAtFoot = [this](const QLabel& label) { return label.y() > window().height() / 2; };
    ASSERT_TRUE(note.isVisible() && isAtFoot(note) && undo.isVisible() && isAtFoot(undo));
    EXPECT_FALSE(note.geometry().intersects(undo.geometry()));

    window().resize(1200, 800);
    EXPECT_TRUE(isAtFoot(note) && !isAtFoot(undo));
    clock.Advance(WindowNote::ShownMilliseconds);
    EXPECT_FALSE(note.isVisible());
}

TEST_F(MainWindowTest, CutAndPasteOfTheMenuBarWorkInAComboBox) {
    NSComboBox title(&window());
    title.setEditText("Harbour");
    title.show();
    title.setFocus();
    ASSERT_TRUE(RunUntil([&] { return title.hasFocus(); }));
    const auto choose = [&](MenuCommand command) { controller_.Menu().Item(command).trigger(); };
    choose(MenuCommand::SelectAll);
    choose(MenuCommand::Cut);
    EXPECT_EQ(title.currentText(), "");
    choose(MenuCommand::Paste);
    choose(MenuCommand::Paste);
    EXPECT_EQ(title.currentText(), "HarbourHarbour");
}

TEST_F(MainWindowTest, ClosingAMenuReturnsTheFocusToTheFormerWidget) {
    const WindowShortcuts keys;
    controller_.Activate();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window()));
    const auto press = [](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        auto* popup = QApplication::activePopupWidget();
        QTest::keyClick(popup ? popup : QApplication::focusWidget(), key, modifiers);
    };
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"Alt", [&] { press(Qt::Key_Alt, Qt::AltModifier); }},
        {"Alt+F", [&] { press(Qt::Key_F, Qt::AltModifier); }},
        {"F10", [&] { press(Qt::Key_F10); }},
        {"Alt and Alt+F",
         [&] {
             press(Qt::Key_Alt, Qt::AltModifier);
             press(Qt::Key_F, Qt::AltModifier);
         }},
    };
    for (const auto& [name, open] : cases) {
        SCOPED_TRACE(name);
        search_.setFocus();
        ASSERT_TRUE(search_.hasFocus());
        open();
        if (QApplication::activePopupWidget())
            press(Qt::Key_Escape);
        EXPECT_FALSE(search_.hasFocus());
        press(Qt::Key_Escape);
        EXPECT_TRUE(search_.hasFocus());
    }
}

TEST_F(MainWindowTest, ALetterSelectsTheNextMenuEntryThatBeginsWithIt) {
    const WindowShortcuts keys;
    QMenu menu;
    for (const char* entry : {"Name of the batch", "Thumbnail", "Date added", "Title"})
        menu.addAction(entry);
    menu.popup({});
    for (const char* next : {"Thumbnail", "Title", "Thumbnail"}) {
        QTest::keyClick(&menu, Qt::Key_T);
        EXPECT_EQ(menu.activeAction()->text(), next);
    }
    menu.close();

    QLineEdit field("Oak");
    field.selectAll();
    const std::unique_ptr<QMenu> commands(field.createStandardContextMenu());
    commands->popup({});
    QTest::keyClick(commands.get(), Qt::Key_C);
    EXPECT_EQ(QApplication::clipboard()->text(), "Oak")
        << "the underlined letter of Copy must run it, although Cut comes first";
}

TEST_F(MainWindowTest, AnAltKeyThatAScreenReaderHasDelayedOpensAndClosesNoMenu) {
    controller_.Activate();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window()));
    search_.setFocus();
    QWindow* receiver = window().windowHandle();
    // The screen reader gets each key first, so the press of Alt reaches the window after the letter.
    const auto pressWithLateAlt = [&](Qt::Key key) {
        QTest::keyPress(receiver, Qt::Key_Alt, Qt::AltModifier);
        QTest::keyClick(receiver, key, Qt::AltModifier);
        QKeyEvent late(QEvent::KeyPress, Qt::Key_Alt, Qt::AltModifier);
        QApplication::sendEvent(receiver, &late);
        QTest::keyRelease(receiver, Qt::Key_Alt);
    };
    pressWithLateAlt(Qt::Key_K);
    EXPECT_TRUE(search_.hasFocus());
    pressWithLateAlt(Qt::Key_F);
    ASSERT_TRUE(QApplication::activePopupWidget());
    QApplication::activePopupWidget()->close();
}

TEST_F(MainWindowTest, GoingToASectionMovesTheFocusToItsList) {
    controller_.Activate();
    controller_.FocusSearchField();
    controller_.GoToUISection(UISection::Assets);
    EXPECT_EQ(window().focusWidget(), &Find<QWidget>(window(), "sourceList"))
        << "an empty list is hidden and can't have the focus";

    Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    controller_.GoToUISection(UISection::Batches);
    controller_.FocusSearchField();
    controller_.GoToUISection(UISection::Assets);
    EXPECT_EQ(window().focusWidget(), controller_.CurrentPane()->View()->findChild<NSVLTableView*>());
}

TEST_F(MainWindowTest, TheFirstSignInUpdatesTheOpenSectionForTheUsersSite) {
    controller_.Activate();
    const auto help = [this] { return controller_.CurrentPane()->View()->findChild<QPushButton*>("moreInformation"); };
    const auto picture = [this] { return Find<QWidget>(*controller_.CurrentPane()->View(), "type").grab().toImage(); };
    const QImage before = picture();
    EXPECT_FALSE(help());
    Dbs::Admin().Change([](AdminFields& f) { f.Domain = Literals::QuarrinDomain.toString(); });
    Macros::AfterLogin().SignedIn();
    EXPECT_EQ(controller_.CurrentSection(), UISection::Batches);
    EXPECT_TRUE(help());
    EXPECT_NE(picture(), before) << "the filter lacks the media type that only Quarrin has";
    const auto& columns = Dbs::Options().View(ViewSectionID::Assets).Settings.Active().Columns;
    EXPECT_TRUE(columns.ColumnExists(ColumnID::AssetQuarrinCollectionName));
}

TEST_F(MainWindowTest, EmptySectionsLeadNewUsersFromTheSignInToTheirFirstSync) {
    const auto signIn = [](const QString& name) {
        Dbs::Admin().Change([&](AdminFields& f) { f.LoginData.UserName = name; });
        Dbs::Admin().SetLogin("handle", name.isEmpty() ? QString() : "token");
    };
    const auto sync = [](std::optional<DateTime> time) {
        Dbs::Admin().Change([&](AdminFields& f) { f.LastSyncOn = time; });
        Macros::Sync().StatusChanged(false);
    };
    const auto button = [this]() -> QPushButton& {
        return Find<QPushButton>(*controller_.CurrentPane()->View(), "firstStep");
    };
    const auto step = [&] { return button().isHidden() ? QString() : button().text(); };
    controller_.Activate();

    // The title of the button in each section: for new users, after the sign-in, and after the first sync.
    const struct {
        UISection section;
        QString newUser, signedIn, synced;
    } cases[] = {
        {.section = UISection::Batches, .newUser = "Sign In", .signedIn = "Sync", .synced = ""},
        {.section = UISection::Assets, .newUser = "Sign In", .signedIn = "Sync", .synced = ""},
        {.section = UISection::Terms, .newUser = "Sign In", .signedIn = "Sync", .synced = ""},
        {.section = UISection::Briefs, .newUser = "Sign In", .signedIn = "Sync", .synced = "Sync"},
        {.section = UISection::History, .newUser = "Sign In", .signedIn = "Sync", .synced = ""},
        {.section = UISection::Sales,
         .newUser = "Import Statements",
         .signedIn = "Import Statements",
         .synced = "Import Statements"},
    };

    for (const auto& [section, newUser, signedIn, synced] : cases) {
        controller_.GoToUISection(section);
        EXPECT_EQ(step(), newUser) << int(section);
        signIn("mara");
        EXPECT_EQ(step(), signedIn) << int(section);
        sync(DateTime::UtcNow());
        EXPECT_EQ(step(), synced) << int(section);
        sync({});
        signIn({});
    }

    // If the account belongs to the other site, the sign-in replaces the pane while the click on its button is still
    // being handled.
    controller_.GoToUISection(UISection::Batches);
    Platform().onPreferencesOpened = [&] {
        signIn("jonas");
        Dbs::Admin().Change([](AdminFields& f) { f.Domain = Literals::QuarrinDomain.toString(); });
        Macros::AfterLogin().SignedIn();
    };
    QTest::mouseClick(&button(), Qt::LeftButton);
    EXPECT_EQ(step(), "Sync");
    QTest::mouseClick(&button(), Qt::LeftButton);
    EXPECT_EQ(Platform().openedSections.back().first, UISection::Sync);
}

TEST_F(MainWindowTest, TheWindowOpensWhereItWasAndFitsOnTheScreen) {
    const auto reopenAt = [&](QRect geometry) {
        window().setGeometry(geometry);
        controller_.StoreWindowGeometry();
        MainWindowController next;
        next.ShowWindow();
        return next.Window().geometry();
    };
    EXPECT_EQ(reopenAt({40, 50, 700, 500}), QRect(40, 50, 700, 500));
    const QRect screenArea = window().screen()->availableGeometry();
    EXPECT_TRUE(screenArea.adjusted(5, 20, -5, -5).contains(reopenAt({300, 200, 3000, 2000})))
        << "the window and its frame don't fit on the screen";
    const QRect fullHeight(0, 40, 700, screenArea.height() - 40);
    EXPECT_EQ(reopenAt(fullHeight), fullHeight) << "a window that fits on the screen was moved or resized";
}

/// Tests of the main window and its sidebar before the catalogue is loaded.
class EarlyWindowTest : public TestWorld {
protected:
    EarlyWindowTest() { Macros::Init(); }

    ~EarlyWindowTest() override { Macros::Close(); }
};

TEST_F(EarlyWindowTest, ASectionThatIsChosenTooEarlyIsShownOnceTheCatalogueIsLoaded) {
    Env::Init("Account3");
    MainWindowController controller;
    controller.Window().show();
    controller.GoToUISection(UISection::Batches);
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::CatalogStillLoading)));
    EXPECT_FALSE(controller.CurrentPane());

    WaitFor(Dbs::UnpersistFromFileAsync());
    controller.Activate();
    EXPECT_TRUE(controller.CurrentPane());
}

TEST_F(EarlyWindowTest, ASectionThatFailsToOpenIsReportedAndOthersStillOpen) {
    SourceListView list;
    auto& group = list.DataSource().AddGroup(Phrase::Catalog);
    int clicks = 0;
    group.AddItem(Phrase::Batches, "Batches", [] { throw Exception("No pane"); });
    group.AddItem(Phrase::AssetsSection, "Assets", [&] { ++clicks; });
    list.ReloadAndExpandAll();
    list.SelectRow(1);
    EXPECT_EQ(Events(), std::vector{AppEvent::SectionSwitchFailed});
    list.SelectRow(2);
    EXPECT_EQ(clicks, 1);
}

} // namespace

} // namespace Velmora
