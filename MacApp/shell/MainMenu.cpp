/*
 * Builds the menu bar from the table in Menus() and connects the commands that need only the
 * window, the focused widget or a global service. The constructor creates the menus and items,
 * then attaches the actions and sets the titles. Localize can run again later; it matches menus_
 * with the table by index, so both must keep the same order. Undo and Redo show the state of the
 * undo handler only after StartUpdatingUndoItems.
 */
#include "shell/MainMenu.h"

#include "appkit/NSSpellChecker.h"
#include "controls/SpellingMarks.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "undo/UndoHandler.h"

#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>

namespace Velmora {

namespace {

// One command in a menu. The table fills these fields by position, so their order matters:
// {Export, Phrase::Export, {}, true, true} has no shortcut, has an ellipsis and starts a group.
struct Entry {
    MenuCommand command;
    Phrase titleID;
    QKeySequence keys = {};
    bool hasEllipsis = false;
    bool startsGroup = false;
    // NoRole replaces Qt's own default, which guesses a role from the title.
    QAction::MenuRole role = QAction::NoRole;
};

struct Menu {
    Phrase titleID;
    std::vector<Entry> entries;
    /// Only for a submenu: the command below which it appears. In Menus(), the submenu must directly follow the menu
    /// that has this command.
    std::optional<MenuCommand> insertAfter = {};
};

/// Marks the command whose title is the name of the portal's web site. This name isn't translated, so it has no phrase.
constexpr Phrase PortalTitle = Phrase::NoText;

// The table is built at the first call and then stays the same, so the constructor and Localize
// see the same menus in the same order.
const std::vector<Menu>& Menus() {
    using enum MenuCommand;
    static const std::vector<Menu> menus{
        {Phrase::FileMenu,
         {{CreateBatch, Phrase::CreateBatch, QKeySequence::New, true},
          {AddFiles, Phrase::AddFiles, QKeySequence::Open, true},
          {Export, Phrase::Export, {}, true, true},
          {Backup, Phrase::Backup, {}, true},
          {Quit, Phrase::Quit, Qt::CTRL | Qt::Key_Q, false, true, QAction::QuitRole}}},
        {Phrase::EditMenu,
         {{Undo, Phrase::Undo, QKeySequence::Undo},
          {Redo, Phrase::Redo, QKeySequence::Redo},
          {Cut, Phrase::Cut, QKeySequence::Cut, false, true},
          {Copy, Phrase::Copy, QKeySequence::Copy},
          {Paste, Phrase::Paste, QKeySequence::Paste},
          {Delete, Phrase::Delete},
          {SelectAll, Phrase::SelectAll, QKeySequence::SelectAll},
          {Find, Phrase::Find, QKeySequence::Find, false, true},
          {Preferences, Phrase::Preferences, Qt::CTRL | Qt::Key_Comma, false, true, QAction::PreferencesRole}}},
        {Phrase::SpellingAndGrammar,
         {{ShowSpelling, Phrase::ShowSpellingAndGrammar, SpellingMarks::ShowGuessesKeys},
          {CheckSpelling, Phrase::CheckDocumentNow, SpellingMarks::SelectNextKeys},
          {CheckSpellingWhileTyping, Phrase::CheckSpellingWhileTyping, {}, false, true}},
         Find},
        {Phrase::Window,
         {{Minimize, Phrase::Minimize, Qt::CTRL | Qt::Key_M},
          {Zoom, Phrase::Zoom},
          {BringAllToFront, Phrase::BringAllToFront, {}, false, true}}},
        {Phrase::Help,
         {{GettingStarted, Phrase::GettingStarted},
          {GoToKRT, PortalTitle},
          {CheckSoftUpdate, Phrase::CheckForUpdates, {}, true, true},
          {About, Phrase::AboutVelmora, {}, true, false, QAction::AboutRole}}},
    };
    return menus;
}

/// Calls a method of the focused widget by its name, such as `copy` or `paste`. Does nothing if the widget doesn't have
/// this method.
void InvokeOnFocusedControl(const char* command) {
    // indexOfMethod needs the signature with parentheses, such as "copy()", while invokeMethod
    // below takes the bare name.
    const QByteArray signature = QByteArray(command).append("()");
    QWidget* focus = QApplication::focusWidget();
    // An editable combo box has the focus itself, instead of its text field.
    if (const auto* combo = qobject_cast<const QComboBox*>(focus); combo && combo->isEditable())
        focus = combo->lineEdit();
    // In a web view, a child widget has the focus, but only the view has these methods.
    while (focus) {
        if (focus->metaObject()->indexOfMethod(signature.constData()) >= 0) {
            QMetaObject::invokeMethod(focus, command);
            return;
        }
        // Go up only while the parent has passed its focus to this widget. Otherwise a command
        // could reach a container that merely surrounds the focused widget.
        QWidget* parent = focus->parentWidget();
        focus = parent && parent->focusProxy() == focus ? parent : nullptr;
    }
}

// Simulates the Delete key, so that the focused widget handles the command just as it handles the
// key. A text field without a selection therefore deletes the character after the cursor.
void DeleteSelection() {
    if (auto* focus = QApplication::focusWidget()) {
        QKeyEvent press(QEvent::KeyPress, Qt::Key_Delete, Qt::NoModifier);
        QApplication::sendEvent(focus, &press);
    }
}

void BringWindowsToFront() {
    for (auto* window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->windowType() != Qt::Popup) {
            // Clear only the minimized flag, so that a maximized window comes back maximized.
            window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
            window->raise();
        }
}

} // namespace

MainMenu::MainMenu(QMenuBar& bar) : bar_(bar) {
    for (const auto& [titleID, entries, insertAfter] : Menus()) {
        auto* menu = new NSMenu(&bar);
        if (insertAfter) {
            // Find the action that follows the given command, and insert the submenu before it.
            // For Find, this is the separator above Preferences, so the submenu stays in the group
            // of Find. After the last action, value() returns null, and insertMenu then appends.
            // If the previous menu didn't have the command, indexOf would return -1, and the
            // submenu would land at the top.
            const auto parentEntries = menus_.back()->actions();
            menus_.back()->insertMenu(parentEntries.value(parentEntries.indexOf(&Item(*insertAfter)) + 1), menu);
        } else {
            bar.addMenu(menu);
        }
        // Add the menu only now, because back() above must still be the previous menu.
        menus_.push_back(menu);
        for (const Entry& entry : entries) {
            if (entry.startsGroup)
                menu->addSeparator();
            // The command is the key for Item(), so it may appear only once in the table. A second
            // entry would replace the first item here, which would then get no title or action.
            auto* item = items_[entry.command] = new NSMenuItem(menu);
            item->setShortcut(entry.keys);
            item->setMenuRole(entry.role);
            menu->addAction(item);
        }
    }
    // The items must exist by now, and the menu bar must already be inside its window: window()
    // returns the topmost parent at this moment, and the actions keep a reference to it.
    AttachStandardActions(*bar.window());
    Localize();
}

void MainMenu::OpenFirstMenu() {
    // Screen readers follow the focus into the menu only if the menu bar has got the focus before. Qt focuses the menu
    // bar only when the user presses Alt, so simulate this key.
    if (!bar_.hasFocus()) {
        // Alt works as a switch: if the menu bar already had the focus, these events would take it
        // away again. Hence the check above.
        QKeyEvent press(QEvent::ShortcutOverride, Qt::Key_Alt, Qt::NoModifier);
        QKeyEvent release(QEvent::KeyRelease, Qt::Key_Alt, Qt::AltModifier);
        for (QKeyEvent* event : {&press, &release})
            QApplication::sendEvent(bar_.window(), event);
    }
    // Once the menu bar has the focus, the Down key opens the selected menu.
    QKeyEvent down(QEvent::KeyPress, Qt::Key_Down, Qt::NoModifier);
    QApplication::sendEvent(&bar_, &down);
}

// The actions for Minimize and Zoom keep a reference to the window, so it must live as long as
// they can be triggered.
void MainMenu::AttachStandardActions(QWidget& window) {
    Item(MenuCommand::Quit).SetAction([] { Env::Platform().ExitApplication(); });
    Item(MenuCommand::Cut).SetAction([] { InvokeOnFocusedControl("cut"); });
    Item(MenuCommand::Copy).SetAction([] { InvokeOnFocusedControl("copy"); });
    Item(MenuCommand::Paste).SetAction([] { InvokeOnFocusedControl("paste"); });
    Item(MenuCommand::Delete).SetAction(DeleteSelection);
    Item(MenuCommand::SelectAll).SetAction([] { InvokeOnFocusedControl("selectAll"); });
    Item(MenuCommand::ShowSpelling).SetAction([] {
        if (auto* marks = SpellingMarks::FindFocused())
            marks->ShowGuesses();
    });
    Item(MenuCommand::CheckSpelling).SetAction([] {
        if (auto* marks = SpellingMarks::FindFocused())
            marks->SelectNextMisspelled();
    });
    auto& whileTyping = Item(MenuCommand::CheckSpellingWhileTyping);
    whileTyping.setCheckable(true);
    whileTyping.setChecked(NSSpellChecker::Instance().ChecksWhileTyping());
    // Qt toggles a checkable item before its action runs, so isChecked() already gives the new
    // state.
    whileTyping.SetAction([&whileTyping] { NSSpellChecker::Instance().SetChecksWhileTyping(whileTyping.isChecked()); });
    Item(MenuCommand::Minimize).SetAction([&window] { window.showMinimized(); });
    // XOR flips only the maximized flag: a normal window is maximized, a maximized one is
    // restored, and other flags stay.
    Item(MenuCommand::Zoom).SetAction([&window] { window.setWindowState(window.windowState() ^ Qt::WindowMaximized); });
    Item(MenuCommand::BringAllToFront).SetAction(BringWindowsToFront);
}

void MainMenu::Localize() {
    for (size_t i = 0; i < menus_.size(); ++i) {
        const auto& [titleID, entries, insertAfter] = Menus()[i];
        menus_[i]->SetTitle(Env::rsc(titleID));
        for (const Entry& entry : entries) {
            const auto title =
                entry.titleID == PortalTitle ? QStringLiteral("Quarrin Portal") : Env::rsc(entry.titleID);
            Item(entry.command).SetTitle(entry.hasEllipsis ? title + Literals::Ellipsis.toString() : title);
        }
    }
    // The loop has just given Undo and Redo their plain titles, so add the descriptions again. The
    // constructor also comes here, before the connection exists, and must not ask for the undo
    // handler yet.
    if (onEdit_.connected())
        UpdateUndoItems();
}

// Call this once the databases provide their undo handler. The signal reports only later changes,
// so the items are also updated at once.
void MainMenu::StartUpdatingUndoItems() {
    onEdit_ = Dbs::UndoHandler().StatusChanged.connect([this](const QString&) { UpdateUndoItems(); });
    UpdateUndoItems();
}

void MainMenu::UpdateUndoItems() {
    // An empty description means that there is nothing to undo or redo: the item gets its plain
    // title and is disabled. Otherwise the title also names the step.
    const auto update = [this](MenuCommand command, Phrase title, const QString& description) {
        const QString name = Env::rsc(title);
        Item(command).SetTitle(description.isEmpty() ? name : Env::rsc(Phrase::NamedCommand, name, description));
        Item(command).setEnabled(!description.isEmpty());
    };
    update(MenuCommand::Undo, Phrase::Undo, Dbs::UndoHandler().TopUndoDescription());
    update(MenuCommand::Redo, Phrase::Redo, Dbs::UndoHandler().TopRedoDescription());
}

} // namespace Velmora
