/*
 * Drives the main window as a user does, by simulated clicks, keys and menu commands, and checks
 * the sections, search, undo, notes, sign-in and window position that result. Most tests share one
 * fixture, which shows the window of a fresh controller, and many then call Activate to reach the
 * state after the catalogue is loaded. Settings, assets and undo steps live in global objects
 * behind Dbs, so tests change them there and watch the widgets follow. Where a real sign-in or
 * sync would report its end, helpers raise the signal by hand. The last two tests use a smaller
 * fixture, because they look at the time before the catalogue is loaded and at a sidebar without a
 * window.
 */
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
#include "operations/Macro_FormLogin.h"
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

// Holds one window for each test. The constructor doesn't call Activate, so a test that needs an
// open section must call it first; until then there may be no current pane for List or
// GetStepButton to search.
class MainWindowTest : public DesktopTest {
protected:
    MainWindowTest() {
        // The size matters to tests of the layout: at 1200 x 800 the toolbar has space for the
        // undo text, and at the minimum size it hasn't.
        window().resize(1200, 800);
        // Qt reports a widget as visible only if its window is shown too. Without this, the checks
        // of isVisible would fail.
        window().show();
    }

    QWidget& window() { return controller_.Window(); }

    /// Clicks the row of the sidebar that has this title.
    void Click(const QString& title) {
        // The search starts at the first row and has no limit of hits (-1). It also looks below
        // the headings, because sections are children of their groups. The title must match in
        // full, so "Sync" wouldn't find a longer title.
        auto& list = Find<SourceListView>(window(), "sourceList");
        const auto rows = list.model()->match(list.model()->index(0, 0, {}), Qt::DisplayRole, title, -1,
                                              Qt::MatchExactly | Qt::MatchRecursive);
        // A failed ASSERT leaves only this function. The calling test goes on, with the section
        // unchanged.
        ASSERT_FALSE(rows.isEmpty()) << title.toStdString();
        // An item view gets its mouse events through its viewport, and visualRect uses the
        // viewport's coordinates. If several rows have the title, the last one is clicked.
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.visualRect(rows.last()).center());
    }

    // Call this only while the open section has a table, because the result of the search is
    // dereferenced at once. The reference ends with the pane, so fetch it again after a change of
    // section.
    NSVLTableView& List() { return *controller_.CurrentPane()->View()->findChild<NSVLTableView*>(); }

    /// Adds an asset, and gives it this title by an edit that can be undone.
    static std::shared_ptr<Asset> AddAssetAndEditTitle(const QString& title) {
        const auto asset = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
        // The edit goes through the undo handler and not straight to the asset. That gives the
        // menu and the toolbar something to undo.
        Dbs::UndoHandler().PushAndDo(
            std::make_unique<UndoAssetField>(AssetDigest::AssetList{asset}, FieldDef::Title, title));
        return asset;
    }

    /// Changes the account as a sign-in does. Without a name, the user signs out.
    static void SignIn(const QString& userName) {
        // The name and the token change together: "mara" gets a token, and an empty name gets an
        // empty one. The handle stays the same in both cases.
        Dbs::Admin().Change([&](AdminFields& f) { f.LoginData.UserName = userName; });
        Dbs::Admin().SetLogin("handle", userName.isEmpty() ? QString() : "token");
    }

    /// Sets the time of the last sync, and updates the window as a sync does at its end.
    static void SetLastSync(std::optional<DateTime> time) {
        Dbs::Admin().Change([&](AdminFields& f) { f.LastSyncOn = time; });
        // No sync runs here, so the signal is raised by hand. The time must be stored first,
        // because listeners may read it as soon as the signal arrives.
        Macros::Sync().StatusChanged(false);
    }

    /// Returns the button with which an empty section leads new users to their next step.
    QPushButton& GetStepButton() { return Find<QPushButton>(*controller_.CurrentPane()->View(), "firstStep"); }

    /// Returns the title of this button, or an empty text if it's hidden.
    QString GetNextStep() { return GetStepButton().isHidden() ? QString() : GetStepButton().text(); }

    // The counters form an array, with the number of the event as the index.
    quint32 GetUseCount(UIEvent event) const { return Dbs::Admin().Data().Session.UIEvents[size_t(event)]; }

    MainWindowController controller_;
    // Members are initialised in the order of their declaration. This one must stay below
    // controller_, because it is looked up in that controller's window.
    NSSearchField& search_ = Find<NSSearchField>(window(), "searchField");
};

TEST_F(MainWindowTest, AClickOnASectionShowsItsPaneInsteadOfThePreviousOne) {
    controller_.Activate();
    EXPECT_EQ(controller_.CurrentSection(), UISection::Batches);
    // A QPointer becomes null when its widget is deleted. That is how the test can tell at the end
    // whether the old pane is gone.
    const QPointer<QWidget> paneOfBatches = controller_.CurrentPane()->View();
    Click("Keywords");
    EXPECT_EQ(controller_.CurrentSection(), UISection::Terms);
    // Gives the layout a chance to run, so that the new pane has its final size when it is
    // compared with the main area.
    ProcessDueEvents();
    EXPECT_TRUE(controller_.CurrentPane()->View()->isVisible());
    EXPECT_EQ(controller_.CurrentPane()->View()->size(), Find<QWidget>(window(), "mainArea").size());
    // A widget deleted with deleteLater waits until control returns to an event loop, which
    // doesn't happen inside a test body. So the test delivers these deletions itself.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(paneOfBatches) << "the previous pane still exists";
}

TEST_F(MainWindowTest, TheSearchFieldNamesWhatItSearches) {
    controller_.Activate();
    Click("Keywords");
    EXPECT_EQ(search_.placeholderText(), "Search keywords");
    const QString textForScreenReaders = search_.accessibleName();
    EXPECT_EQ(textForScreenReaders, "Search keywords");
}

TEST_F(MainWindowTest, AClickOnTheOpenSectionOrOnAHeadingChangesNothing) {
    controller_.Activate();
    Click("Keywords");
    const auto* pane = controller_.CurrentPane();
    Click("Keywords");
    const QString heading = "Catalog";
    Click(heading);
    // The same pointer shows that neither click has replaced the pane. The use count below covers
    // the other effect a repeated click could have.
    EXPECT_EQ(controller_.CurrentPane(), pane);
    EXPECT_EQ(GetUseCount(UIEvent::GoToKeywords), 1U) << "the second click counts as a use of the section";
}

TEST_F(MainWindowTest, APaneIsDeletedOnlyAfterItsDialogHasReturned) {
    // For example, a double click in a list opens a dialog. The function of the list returns only when the dialog has
    // closed. Meanwhile, the window may have opened another section.
    controller_.Activate();
    const QPointer<QWidget> pane = controller_.CurrentPane()->View();
    bool existsAfterDialog = false;
    // A dialog has an event loop of its own, inside the program's main one.
    QEventLoop mainLoop, dialogLoop;
    // The order of events is: the main loop starts this function, which plays the part of the
    // list's function. It runs the inner loop, where the section changes at once and the dialog
    // closes after 50 ms. Then the function goes on, and only after it has returned may the main
    // loop delete the pane.
    QTimer::singleShot(0, &mainLoop, [&] {
        QTimer::singleShot(0, &dialogLoop, [&] { controller_.GoToUISection(UISection::Assets); });
        QTimer::singleShot(50, &dialogLoop, &QEventLoop::quit);
        dialogLoop.exec();
        // Read this directly after the inner loop, while the function that opened the dialog is
        // still running. Later, the pane is expected to be gone.
        existsAfterDialog = pane;
    });
    QTimer poll;
    // Ends the main loop as soon as the pane is deleted, so a successful run doesn't have to wait
    // for the limit of five seconds below.
    QObject::connect(&poll, &QTimer::timeout, &mainLoop, [&] {
        if (!pane)
            mainLoop.quit();
    });
    poll.start(10);
    // Without this limit, a pane that is never deleted would keep the test running for ever
    // instead of failing it.
    QTimer::singleShot(5'000, &mainLoop, &QEventLoop::quit);
    mainLoop.exec();
    EXPECT_TRUE(existsAfterDialog) << "the function that has opened the dialog would return to a deleted pane";
    EXPECT_FALSE(pane) << "the pane was never deleted";
}

TEST_F(MainWindowTest, TheSidebarSelectsTheRowOfTheOpenSection) {
    controller_.Activate();
    const auto& sidebar = Find<SourceListView>(window(), "sourceList");
    // The row of each section. The missing rows are headings.
    const int rows[] = {1, 2, 3, 4, 5, 6, 7, 9, 10, 12, 13, 14, 16};
    // The index in the table is the number of the section, so the table depends on the order of
    // UISection. For example, section 6 is in row 7, but section 7 is in row 9, because row 8 is a
    // heading. A new section or heading shifts the rows after it.
    for (size_t section = 0; section < std::size(rows); ++section) {
        controller_.GoToUISection(UISection(section));
        EXPECT_EQ(controller_.CurrentSection(), UISection(section));
        EXPECT_EQ(sidebar.SelectedRow(), rows[section]);
    }
}

TEST_F(MainWindowTest, TheArrowKeysOpenTheNextSectionAndSkipHeadings) {
    controller_.Activate();
    auto& sidebar = Find<SourceListView>(window(), "sourceList");
    controller_.GoToUISection(UISection::History);
    sidebar.setFocus();
    // There is a heading between both sections.
    QTest::keyClick(&sidebar, Qt::Key_Up);
    EXPECT_EQ(controller_.CurrentSection(), UISection::Stats);
}

TEST_F(MainWindowTest, ASearchLooksForWordsAndQuotedPhrases) {
    Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    controller_.Activate();
    // A widget has the keyboard focus only while its window is active, and the window system may
    // activate it with a delay.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window()));
    controller_.GoToUISection(UISection::Assets);
    controller_.FocusSearchField();
    QTest::keyClicks(&search_, "\"red car\" sky");
    QTest::keyClick(&search_, Qt::Key_Return);
    // Quotes keep words together and aren't part of the result. So the typed text "red car" sky
    // gives two entries and not three.
    EXPECT_EQ(controller_.GetFilterData().Words(), QStringList({"red car", "sky"}));
    // Thirteen characters and Return were typed, but together they count as one search.
    EXPECT_EQ(GetUseCount(UIEvent::Search), 1U);
}

TEST_F(MainWindowTest, ReturnStaysInTheSearchFieldAndTheDownKeyGoesToTheList) {
    // The list needs a record, because an empty list is hidden and couldn't take the focus when
    // the Down key is pressed.
    Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    controller_.Activate();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window()));
    controller_.GoToUISection(UISection::Assets);
    controller_.FocusSearchField();
    QTest::keyClick(&search_, Qt::Key_Return);
    EXPECT_EQ(window().focusWidget(), &search_) << "the next keys could delete records of the list";
    QTest::keyClick(&search_, Qt::Key_Down);
    EXPECT_EQ(window().focusWidget(), &List());
}

TEST_F(MainWindowTest, TheSearchTextStaysInOtherSectionsUntilTheUserPressesEscape) {
    Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    controller_.Activate();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window()));
    controller_.GoToUISection(UISection::Assets);
    controller_.FocusSearchField();
    QTest::keyClicks(&search_, "sky");
    QTest::keyClick(&search_, Qt::Key_Return);
    // This section has no search field. The visit checks that hiding the field doesn't clear the
    // filter.
    Click("Sync");
    Click("Reviews");
    EXPECT_FALSE(controller_.GetFilterData().IsEmpty());
    QTest::keyClick(&search_, Qt::Key_Escape);
    EXPECT_TRUE(controller_.GetFilterData().IsEmpty());
}

TEST_F(MainWindowTest, TheSearchFieldIsHiddenAndCannotGetTheFocusInSectionsWithoutAList) {
    controller_.Activate();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window()));
    Click("Sync");
    EXPECT_FALSE(search_.isVisible());
    auto& sidebar = Find<QWidget>(window(), "sourceList");
    sidebar.setFocus();
    // The order matters: the sidebar has the focus when this request arrives, and the field is
    // hidden. The request must lapse, and not take effect when the next section shows the field
    // again.
    controller_.FocusSearchField();
    // The section above has a list.
    QTest::keyClick(&sidebar, Qt::Key_Up);
    EXPECT_TRUE(search_.isVisible());
    EXPECT_EQ(window().focusWidget(), &sidebar)
        << "the field has got the focus that was meant for it while it was hidden";
}

TEST_F(MainWindowTest, AChangeOfLanguageUpdatesMenusToolbarAndSidebar) {
    controller_.Activate();
    controller_.GoToUISection(UISection::Terms);
    const auto* pane = controller_.CurrentPane();
    // Write a file with German texts. Each text has its phrase's number as its line.
    constexpr int PhraseCount = 1320;
    // Lines without a text stay empty but must exist, since the position of a line is the number
    // of its phrase. The list must be longer than the highest number used below.
    QStringList texts(PhraseCount);
    texts[int(Phrase::FileMenu)] = "Datei";
    texts[int(Phrase::CreateBatch)] = "Paket anlegen";
    texts[int(Phrase::Keywords)] = "Stichwörter";
    texts[int(Phrase::SearchKeywords)] = "Stichwörter suchen";
    QFile file(GetTempPath("textde.txt"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(texts.join('\n').toUtf8());
    // Written data may still be in a buffer until the file is closed, and the phrases are read
    // from the file below.
    file.close();
    // The temporary folder takes the place of the resources, so it needs the English texts as
    // well.
    ASSERT_TRUE(QFile::copy(Env::GetResourcePath("texten.txt"), GetTempPath("texten.txt")));
    const QString resources = std::exchange(Env::Current().ResourcePath, GetTempPath());

    Refs::Phrases().Reset("de");
    // The file has only "Datei". The menu adds the mark for the underlined letter itself.
    EXPECT_EQ(Find<QMenuBar>(window(), "menuBar").actions().constFirst()->text(), "&Datei");
    EXPECT_EQ(Find<NSToolbarItem>(window(), "toolCreateBatch").text(), "Paket anlegen");
    EXPECT_EQ(search_.placeholderText(), "Stichwörter suchen");
    EXPECT_EQ(controller_.CurrentPane(), pane) << "the window has opened the section again";
    // This fails if the sidebar has no such row.
    Click("Stichwörter");

    // Restore the path before the language. In the other order, the English texts would be read
    // from the temporary folder.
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
    // Reports a change without altering a field, so that there is something to save.
    Dbs::Admin().NotifyChanged();
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    EXPECT_TRUE(message.isVisible());
    EXPECT_TRUE(RunUntil([&] { return message.height() < 100; })) << "the message leaves too little space for the list";

    // Remove the folder, so that the next attempt succeeds.
    QDir().rmdir(Dbs::Admin().NewPath());
    // Nothing is changed again before this attempt. The message must go away because saving works
    // now, and not because of a new edit.
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    EXPECT_FALSE(message.isVisible());
}

TEST_F(MainWindowTest, TheMenuNamesTheEditThatUndoOrRedoConcerns) {
    controller_.Menu().StartUpdatingUndoItems();
    // The references are taken once and used after each step. So the menu has to update its items
    // in place instead of creating new ones.
    const auto &undo = controller_.Menu().Item(MenuCommand::Undo), &redo = controller_.Menu().Item(MenuCommand::Redo);
    EXPECT_FALSE(undo.isEnabled()) << "there is nothing to undo yet";
    AddAssetAndEditTitle("Oak");
    EXPECT_EQ(undo.text(), "Undo “Changed the title of 1 asset”");
    // There was just one edit. Undoing it empties the undo side, and the same description moves to
    // the redo side.
    Dbs::UndoHandler().Undo();
    EXPECT_FALSE(undo.isEnabled());
    EXPECT_EQ(redo.text(), "Redo “Changed the title of 1 asset”");
}

TEST_F(MainWindowTest, TheToolbarNamesTheLastEditAndHasAButtonToUndoIt) {
    const auto asset = AddAssetAndEditTitle("Oak");
    const auto& undoText = Find<QLabel>(window(), "undoText");
    EXPECT_EQ(undoText.text(), "Changed the title of 1 asset");
    EXPECT_TRUE(undoText.isVisible());
    EXPECT_GE(undoText.width(), undoText.sizeHint().width()) << "the text is cut off";

    // The buttons are told apart by their order alone: undo must be created before redo. The check
    // of the count protects the two indices below.
    const auto buttons = Find<UndoStrip>(window(), "undoStrip").findChildren<QToolButton*>();
    ASSERT_EQ(buttons.size(), 2);
    auto *undo = buttons[0], *redo = buttons[1];
    EXPECT_FALSE(redo->isVisible()) << "there is nothing to redo yet";
    QTest::mouseClick(undo, Qt::LeftButton);
    // The asset was created without a title, so undoing the edit returns to an empty one.
    EXPECT_EQ(asset->Title(), "");
}

TEST_F(MainWindowTest, ANoteDisappearsAfterSomeSeconds) {
    // Create the clock before the note, so that the note's time is measured with it and the test
    // needn't wait.
    ManualClock clock;
    controller_.ShowNoteInMainWindow("1 release added");
    const auto& note = Find<QLabel>(window(), "note");
    EXPECT_TRUE(note.isVisible());
    // Advances by exactly the time that a note is shown. The note must be gone at the end of this
    // time and not just after it.
    clock.Advance(WindowNote::ShownMilliseconds);
    EXPECT_FALSE(note.isVisible());
}

TEST_F(MainWindowTest, ANoteDoesNotCoverTheUndoText) {
    // While this clock stands still, the note doesn't disappear.
    const ManualClock clock;
    window().resize(window().minimumSize());
    AddAssetAndEditTitle("Oak");
    controller_.ShowNoteInMainWindow("1 release added");
    const auto& note = Find<QLabel>(window(), "note");
    const auto& undoText = Find<QLabel>(window(), "undoText");
    // A label is at the bottom if its upper edge is below the middle of the window: in a window
    // 800 high, if y is more than 400.
    const auto isAtBottom = [this](const QLabel& label) { return label.y() > window().height() / 2; };
    // In such a narrow window, both are at the bottom.
    ASSERT_TRUE(note.isVisible() && undoText.isVisible());
    EXPECT_TRUE(isAtBottom(note));
    EXPECT_TRUE(isAtBottom(undoText));
    EXPECT_FALSE(note.geometry().intersects(undoText.geometry()));
    // In a wide window, the toolbar has space for the undo text.
    window().resize(1200, 800);
    EXPECT_TRUE(isAtBottom(note));
    EXPECT_FALSE(isAtBottom(undoText));
}

TEST_F(MainWindowTest, TheCommandsCutAndPasteOfTheMenuBarWorkInAComboBox) {
    // The box is a local child of the window. It is destroyed at the end of the test, before the
    // window, and then leaves its parent by itself.
    NSComboBox title(&window());
    title.setEditText("Harbour");
    title.show();
    title.setFocus();
    // The menu commands act on the widget that has the focus, so wait until the box really has it.
    ASSERT_TRUE(RunUntil([&] { return title.hasFocus(); }));
    const auto choose = [&](MenuCommand command) { controller_.Menu().Item(command).trigger(); };
    choose(MenuCommand::SelectAll);
    choose(MenuCommand::Cut);
    EXPECT_EQ(title.currentText(), "");
    choose(MenuCommand::Paste);
    // The first paste leaves the cursor behind its text with nothing selected. So the second one
    // appends to it, which gives "HarbourHarbour".
    choose(MenuCommand::Paste);
    EXPECT_EQ(title.currentText(), "HarbourHarbour");
}

TEST_F(MainWindowTest, AMenuKeepsTheSelectedTextAndReturnsTheFocusToTheFormerWidget) {
    // This object isn't used by name. It handles keys for as long as it exists, so it must live
    // until the end of the test.
    const WindowShortcuts keys;
    controller_.Activate();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window()));
    // While a popup is open, it gets the keys and not the widget with the focus. A simulated key
    // goes straight to the given widget, so this helper has to make that choice. After Alt alone,
    // for example, F goes to the menu bar.
    const auto press = [](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        auto* popup = QApplication::activePopupWidget();
        QTest::keyClick(popup ? popup : QApplication::focusWidget(), key, modifiers);
    };

    const struct {
        const char* label;
        std::function<void()> openMenu;
    } cases[] = {
        {.label = "Alt", .openMenu = [&] { press(Qt::Key_Alt, Qt::AltModifier); }},
        {.label = "Alt+F", .openMenu = [&] { press(Qt::Key_F, Qt::AltModifier); }},
        {.label = "F10",
         .openMenu =
             [&] {
                 press(Qt::Key_F10);
                 EXPECT_TRUE(Find<QMenuBar>(window(), "menuBar").hasFocus())
                     << "screen readers don't follow the focus into the menu";
             }},
        {.label = "Alt and Alt+F",
         .openMenu =
             [&] {
                 press(Qt::Key_Alt, Qt::AltModifier);
                 press(Qt::Key_F, Qt::AltModifier);
             }},
    };

    for (const auto& [label, openMenu] : cases) {
        SCOPED_TRACE(label);
        // Each case starts with the same text, focus and selection, whatever the case before has
        // left behind.
        search_.setText("Oak");
        search_.setFocus();
        search_.selectAll();
        ASSERT_TRUE(search_.hasFocus());
        openMenu();
        EXPECT_EQ(search_.selectedText(), "Oak") << "the menu command Copy would copy nothing";
        // The first Escape closes the menu, if one is open. The focus is then on the menu bar.
        if (QApplication::activePopupWidget())
            press(Qt::Key_Escape);
        // One Escape isn't enough if a menu was open. After Alt+F, the first closes the menu and
        // the second leaves the menu bar. After Alt alone, no menu is open, so the second one is
        // the only one sent.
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
    // Unlike exec, popup returns at once, so the test can send keys to the open menu.
    menu.popup({});
    // The first T finds "Thumbnail". The second skips "Date added" and finds "Title". The third
    // starts again at the top.
    for (const char* selectedEntry : {"Thumbnail", "Title", "Thumbnail"}) {
        QTest::keyClick(&menu, Qt::Key_T);
        EXPECT_EQ(menu.activeAction()->text(), selectedEntry);
    }
    menu.close();
}

TEST_F(MainWindowTest, TheUnderlinedLetterOfAMenuEntryRunsIt) {
    const WindowShortcuts keys;
    QLineEdit field("Oak");
    // Without selected text, the entry for copying is disabled and the letter couldn't run it.
    field.selectAll();
    // The menu has "Cu_t" before "_Copy".
    const std::unique_ptr<QMenu> menu(field.createStandardContextMenu());
    menu->popup({});
    // "Cut" also begins with C and comes first. The underlined letter must take precedence over
    // the first letter.
    QTest::keyClick(menu.get(), Qt::Key_C);
    EXPECT_EQ(QApplication::clipboard()->text(), "Oak") << "the letter C has only selected the entry for cutting";
}

TEST_F(MainWindowTest, AnAltKeyThatAScreenReaderHasDelayedOpensAndClosesNoMenu) {
    controller_.Activate();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window()));
    search_.setFocus();
    // These keys go to the native window and not to a widget, so Qt distributes them itself, as it
    // does with real keys.
    QWindow* receiver = window().windowHandle();
    // The screen reader gets each key first, so the press of Alt reaches the window after the letter.
    const auto pressWithLateAlt = [&](Qt::Key key) {
        QTest::keyPress(receiver, Qt::Key_Alt, Qt::AltModifier);
        QTest::keyClick(receiver, key, Qt::AltModifier);
        // This extra press is sent by hand after the letter has been handled, and before Alt is
        // released. It must neither move the focus to the menu bar nor close a menu that the
        // letter has opened.
        QKeyEvent late(QEvent::KeyPress, Qt::Key_Alt, Qt::AltModifier);
        QApplication::sendEvent(receiver, &late);
        QTest::keyRelease(receiver, Qt::Key_Alt);
    };
    // Alt+K opens no menu.
    pressWithLateAlt(Qt::Key_K);
    EXPECT_TRUE(search_.hasFocus()) << "the late Alt has moved the focus to the menu bar";
    pressWithLateAlt(Qt::Key_F);
    // This must be an ASSERT, because the next line uses the popup.
    ASSERT_TRUE(QApplication::activePopupWidget()) << "the late Alt has closed the menu \"File\"";
    QApplication::activePopupWidget()->close();
}

TEST_F(MainWindowTest, GoingToASectionMovesTheFocusToItsListOrIfThatIsEmptyToTheSidebar) {
    controller_.Activate();
    controller_.FocusSearchField();
    controller_.GoToUISection(UISection::Assets);
    EXPECT_EQ(window().focusWidget(), &Find<QWidget>(window(), "sourceList"))
        << "an empty list is hidden and can't have the focus";

    Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    // Leave the section first. Otherwise the call below would go to the section that is open
    // already, and wouldn't show how a newly opened one takes the focus.
    controller_.GoToUISection(UISection::Batches);
    controller_.FocusSearchField();
    controller_.GoToUISection(UISection::Assets);
    EXPECT_EQ(window().focusWidget(), &List());
}

TEST_F(MainWindowTest, TheFirstSignInUpdatesTheOpenSectionForTheUsersSite) {
    // Before the sign-in, the window is made for Lumbre. This user belongs to Quarrin.
    controller_.Activate();
    // Both helpers search the current pane on each call, because the sign-in may replace the pane.
    // A stored pointer could then refer to a deleted widget.
    const auto findHelpButton = [this] {
        return controller_.CurrentPane()->View()->findChild<QPushButton*>("moreInformation");
    };
    const auto paintTypeFilter = [this] {
        // Compares the filter by its picture, since the media types are visible in what it paints.
        return Find<QWidget>(*controller_.CurrentPane()->View(), "type").grab().toImage();
    };
    const QImage filterBefore = paintTypeFilter();
    EXPECT_FALSE(findHelpButton());
    // Set the domain before the signal, so that the listeners already find the new site when they
    // update the window.
    Dbs::Admin().Change([](AdminFields& f) { f.Domain = Literals::QuarrinDomain.toString(); });
    Macros::AfterLogin().SignedIn();
    EXPECT_EQ(controller_.CurrentSection(), UISection::Batches) << "the sign-in has opened another section";
    EXPECT_TRUE(findHelpButton()) << "the section lacks the help that only new users of Quarrin get";
    EXPECT_NE(paintTypeFilter(), filterBefore) << "the filter lacks the media type that only Quarrin has";
    // The list of assets isn't open here. Its columns must change all the same, so that they are
    // right when the user goes there.
    const auto& columns = Dbs::Options().View(ViewSectionID::Assets).Settings.Active().Columns;
    EXPECT_TRUE(columns.ColumnExists(ColumnID::AssetQuarrinCollectionName))
        << "the list of assets lacks a column that only Quarrin has";
}

TEST_F(MainWindowTest, EmptySectionsLeadNewUsersFromTheSignInToTheirFirstSync) {
    controller_.Activate();

    // An empty section has a button for the user's next step.
    const struct {
        UISection section;
        QString stepOfNewUser, stepAfterSignIn, stepAfterSync;
    } cases[] = {
        {.section = UISection::Batches, .stepOfNewUser = "Sign In", .stepAfterSignIn = "Sync", .stepAfterSync = ""},
        {.section = UISection::Assets, .stepOfNewUser = "Sign In", .stepAfterSignIn = "Sync", .stepAfterSync = ""},
        {.section = UISection::Terms, .stepOfNewUser = "Sign In", .stepAfterSignIn = "Sync", .stepAfterSync = ""},
        {.section = UISection::Briefs, .stepOfNewUser = "Sign In", .stepAfterSignIn = "Sync", .stepAfterSync = "Sync"},
        {.section = UISection::History, .stepOfNewUser = "Sign In", .stepAfterSignIn = "Sync", .stepAfterSync = ""},
        {.section = UISection::Sales,
         .stepOfNewUser = "Import Statements",
         .stepAfterSignIn = "Import Statements",
         .stepAfterSync = "Import Statements"},
    };

    // Each case passes through three states while its section stays open: signed out, signed in
    // and synced. The button must follow without a new visit. An empty text means that it's
    // hidden, so Batches goes from "Sign In" to "Sync" to no button.
    for (const auto& [section, stepOfNewUser, stepAfterSignIn, stepAfterSync] : cases) {
        SCOPED_TRACE("section " + std::to_string(int(section)));
        controller_.GoToUISection(section);
        EXPECT_EQ(GetNextStep(), stepOfNewUser);
        SignIn("mara");
        EXPECT_EQ(GetNextStep(), stepAfterSignIn);
        SetLastSync(DateTime::UtcNow());
        EXPECT_EQ(GetNextStep(), stepAfterSync);
        // Make the user a new one again.
        SetLastSync({});
        SignIn({});
    }
}

TEST_F(MainWindowTest, AfterTheSignInTheButtonOfAnEmptySectionLeadsToTheSync) {
    // An empty section has a button for the user's next step: first the sign-in, and then the sync.
    controller_.Activate();
    controller_.GoToUISection(UISection::Batches);
    // The first click opens the preferences, and isn't finished until they are closed. Meanwhile, the user signs in to
    // an account of Quarrin. Its lists have other columns, so the program replaces the whole section, with the button
    // that was clicked. The new button must show the next step.
    Platform().onPreferencesOpened = [] {
        // The sign-in fails here, because this test has no services.
        EXPECT_TRUE(Macros::FormLogin().Failure()) << "no sign-in has started, so the user has to click again";
        SignIn("jonas");
        Dbs::Admin().Change([](AdminFields& f) { f.Domain = Literals::QuarrinDomain.toString(); });
        Macros::AfterLogin().SignedIn();
    };
    // The function above runs inside this click. When the click returns, the section with the
    // clicked button may have been replaced already, so the lines below look the button up again.
    QTest::mouseClick(&GetStepButton(), Qt::LeftButton);
    EXPECT_EQ(GetNextStep(), "Sync");
    QTest::mouseClick(&GetStepButton(), Qt::LeftButton);
    EXPECT_EQ(Platform().openedSections.back().first, UISection::Sync);
}

TEST_F(MainWindowTest, TheWindowOpensWhereItWasAndFitsOnTheScreen) {
    // Moves and resizes the window. Returns the position and size that it has after a restart.
    const auto reopenAt = [&](QRect geometry) {
        // The position passes through the stored options: this window writes it, and a second
        // controller reads it when it shows its own window.
        window().setGeometry(geometry);
        controller_.StoreWindowGeometry();
        MainWindowController next;
        next.ShowWindow();
        return next.Window().geometry();
    };
    // Open this one before the first call of reopenAt, while no position has been stored yet.
    MainWindowController first;
    first.ShowWindow();
    EXPECT_GT(first.Window().height(), OptionsFields().Windows[0].Height) << "the first window is small";
    const QRect onScreen(40, 50, 700, 500), largerThanScreen(300, 200, 3000, 2000);
    EXPECT_EQ(reopenAt(onScreen), onScreen);
    const QRect screenArea = window().screen()->availableGeometry();
    // The geometry of a window doesn't include its frame. So the window must leave 20 pixels at
    // the top and 5 at the other sides. In an area of 1920 x 1080, that leaves 1910 x 1055.
    EXPECT_TRUE(screenArea.adjusted(5, 20, -5, -5).contains(reopenAt(largerThanScreen)))
        << "the window and its frame don't fit on the screen";
    // If the area starts at 0 and is 1080 high, this window is 1040 high and ends exactly at the
    // lower edge. The margins above mustn't be forced on a window that fits without them.
    const QRect fullHeight(0, 40, 700, screenArea.height() - 40);
    EXPECT_EQ(reopenAt(fullHeight), fullHeight) << "a window that fits on the screen was moved or resized";
}

/// Tests of the main window and its sidebar before the catalogue is loaded.
class EarlyWindowTest : public TestWorld {
protected:
    EarlyWindowTest() { Macros::Init(); }

    // GoogleTest destroys the fixture even after a failed assertion, so each Init is followed by
    // its Close. This runs before the base class is torn down.
    ~EarlyWindowTest() override { Macros::Close(); }
};

TEST_F(EarlyWindowTest, ASectionThatIsChosenTooEarlyIsShownOnceTheCatalogueIsLoaded) {
    Env::Init("Account3");
    MainWindowController controller;
    controller.Window().show();
    controller.GoToUISection(UISection::Batches);
    // Choosing a section too early must give a message and leave the window without a pane,
    // instead of opening a section that has no data yet.
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::CatalogStillLoading)));
    EXPECT_FALSE(controller.CurrentPane());

    // Load the catalogue. The program then calls Activate.
    WaitFor(Dbs::UnpersistFromFileAsync());
    // The test doesn't choose the section a second time. This call alone has to open a pane.
    controller.Activate();
    EXPECT_TRUE(controller.CurrentPane());
}

TEST_F(EarlyWindowTest, ASectionThatFailsToOpenIsReportedAndOthersStillOpen) {
    SourceListView sidebar;
    auto& group = sidebar.DataSource().AddGroup(Phrase::Catalog);
    bool hasOpenedAssets = false;
    group.AddItem(Phrase::Batches, "Batches", [] { throw Exception("No pane"); });
    group.AddItem(Phrase::AssetsSection, "Assets", [&] { hasOpenedAssets = true; });
    // Do this after adding the items and before selecting one. The group must be expanded for its
    // items to have the rows 1 and 2.
    sidebar.ReloadAndExpandAll();
    // Row 0 is the heading of the group.
    constexpr int BatchesRow = 1, AssetsRow = 2;
    // Selecting a row runs its function, which throws here. The exception must end inside the
    // sidebar as one reported event; if it came out, it would fail the test.
    sidebar.SelectRow(BatchesRow);
    EXPECT_EQ(Events(), std::vector{AppEvent::SectionSwitchFailed});
    sidebar.SelectRow(AssetsRow);
    EXPECT_TRUE(hasOpenedAssets);
}

} // namespace

} // namespace Velmora
