#include "shell/WindowShortcuts.h"

#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "shell/MainWindowController.h"
#include "undo/UndoHandler.h"

#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenuBar>
#include <QPlainTextEdit>

namespace Velmora {

namespace {

bool IsInAssetEditor(const QWidget* widget) {
    return widget
           && (widget->property(WindowShortcuts::EditsAssets).toBool() || IsInAssetEditor(widget->parentWidget()));
}

/// True if the focused text field must handle Undo or Redo itself, because it has typed text to undo or redo. Otherwise
/// the command applies to the latest edit of assets.
bool IsMeantForText(MenuCommand command, const QWidget* focus) {
    if (const auto* combo = qobject_cast<const QComboBox*>(focus))
        focus = combo->lineEdit();
    const auto* lineEdit = qobject_cast<const QLineEdit*>(focus);
    const auto* textEdit = qobject_cast<const QPlainTextEdit*>(focus);
    if ((!lineEdit && !textEdit) || IsInAssetEditor(focus))
        return false;
    if (command == MenuCommand::Undo)
        return lineEdit ? lineEdit->isUndoAvailable() : textEdit->document()->isUndoAvailable();
    return lineEdit ? lineEdit->isRedoAvailable() : textEdit->document()->isRedoAvailable();
}

/// True if this is a letter with Alt, and a text field has the focus. On X11, the field would insert the letter, and so
/// replace a selected text. Characters that the user types with AltGr don't have the Alt modifier.
bool IsAltLetterInTextField(const QKeyEvent& key, const QWidget& focus) {
    return key.modifiers().testFlag(Qt::AltModifier) && !key.text().isEmpty() && key.text()[0].isPrint()
           && (focus.testAttribute(Qt::WA_InputMethodEnabled) || qobject_cast<const QComboBox*>(&focus));
}

void RunMenuCommand(MenuCommand command) {
    auto* mainWindow = MainWindowController::Instance();
    if (!mainWindow)
        return;
    // Store what the user has just typed. Without this there may be nothing to undo, and the command would be disabled.
    Dbs::UndoHandler().CommitRequested();
    mainWindow->Menu().Item(command).trigger();
}

/// Selects the next entry that begins with this letter. Returns false if there is none. Qt's own search
/// (SH_Menu_KeyboardSearch) would also find entries that contain the letter elsewhere.
bool SelectMatchingEntry(QMenu& menu, const QKeyEvent& key) {
    const QString letter = key.text();
    auto entries = menu.actions();
    // If an entry has this letter underlined, leave the key to Qt, which runs that entry. For example, this is the case
    // for Copy in the context menu of a text field.
    const QKeySequence underlined(Qt::ALT | Qt::Key(key.key()));
    if (std::ranges::count(entries, underlined,
                           [](const auto* entry) { return QKeySequence::mnemonic(entry->text()); }))
        return false;
    std::ranges::rotate(entries, entries.begin() + entries.indexOf(menu.activeAction()) + 1);
    const auto next = std::ranges::find_if(entries, [&](const QAction* entry) {
        return entry->isEnabled() && !letter.isEmpty() && entry->text().startsWith(letter, Qt::CaseInsensitive);
    });
    if (next == entries.end())
        return false;
    menu.setActiveAction(*next);
    return true;
}

bool IsCtrlWith(const QKeyEvent& key, Qt::Key letter) {
    return key.keyCombination() == QKeyCombination(Qt::CTRL, letter);
}

/// True if Ctrl+U and Ctrl+D must not delete text in this widget, as they usually do on X11. Users press Ctrl+U to
/// queue assets. This applies where the user edits assets, and to all fields with several lines, such as the one for
/// new keywords.
bool IgnoresKeysThatDeleteText(const QWidget* widget) {
    return IsInAssetEditor(widget) || qobject_cast<const QPlainTextEdit*>(widget);
}

/// True if this key is a command of the window, so the focused widget must not claim it. On X11, a text field would
/// move the cursor to the end of the line, or delete text.
bool IsWindowCommand(const QKeyEvent& key, const QObject* focus) {
    return IsCtrlWith(key, Qt::Key_E) || IsCtrlWith(key, Qt::Key_K)
           || (IsCtrlWith(key, Qt::Key_U) && IgnoresKeysThatDeleteText(qobject_cast<const QWidget*>(focus)));
}

/// Returns the action of this key, or null if the focused widget must handle the key itself.
std::function<void()> GetShortcutAction(const QKeyEvent& key, QWidget* focus) {
    if (IsCtrlWith(key, Qt::Key_Q))
        return [] { Env::Platform().ExitApplication(); };
    // Ctrl+W doesn't close the main window, because that would quit the program. Ignore the repeats of a held key,
    // which would close the next window as well.
    auto* mainWindow = MainWindowController::Instance();
    if ((IsCtrlWith(key, Qt::Key_W) || key.matches(QKeySequence::Close)) && !key.isAutoRepeat()
        && !(mainWindow && focus->window() == &mainWindow->Window()))
        return [focus] { focus->window()->close(); };
    if (key.keyCombination() == QKeyCombination(Qt::Key_F10) && mainWindow && focus->window() == &mainWindow->Window())
        return [mainWindow] { mainWindow->Menu().OpenFirstMenu(); };
    // Return an action that does nothing. Otherwise, the text field would delete text. (In the editor beside the list
    // of assets, Ctrl+U never gets here: the main window's shortcut has already queued the assets.)
    if (IgnoresKeysThatDeleteText(focus) && (IsCtrlWith(key, Qt::Key_U) || IsCtrlWith(key, Qt::Key_D)))
        return [] {};
    // While a dialog is open, don't undo edits in the windows behind it, because the user wouldn't see that.
    if (QApplication::activeModalWidget())
        return {};
    for (const auto& [keys, command] :
         {std::pair(QKeySequence::Undo, MenuCommand::Undo), std::pair(QKeySequence::Redo, MenuCommand::Redo)})
        if (key.matches(keys) && !IsMeantForText(command, focus))
            return [command] { RunMenuCommand(command); };
    return {};
}

} // namespace

WindowShortcuts::WindowShortcuts() {
    qApp->installEventFilter(this);
}

bool WindowShortcuts::eventFilter(QObject* watched, QEvent* event) {
    const bool isPress = event->type() == QEvent::KeyPress;
    // If the user has pressed Alt, the menu bar has the focus. When Alt+F then opens a menu, Qt would return the focus
    // to the menu bar afterwards. So send Escape first, which returns the focus to the former widget.
    if (auto* bar = qobject_cast<QMenuBar*>(watched); bar && event->type() == QEvent::Shortcut && bar->hasFocus()) {
        QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
        QApplication::sendEvent(bar, &escape);
    }
    // When a text field loses the focus to the menu bar, Qt deselects its text, and the menu command Copy would copy
    // nothing. Qt keeps the selection if the focus goes to a popup. So send the field an event with this reason
    // instead.
    if (event->type() == QEvent::FocusOut
        && static_cast<const QFocusEvent*>(event)->reason() == Qt::MenuBarFocusReason) {
        QFocusEvent focusOut(QEvent::FocusOut, Qt::PopupFocusReason);
        QApplication::sendEvent(watched, &focusOut);
        return true;
    }
    if (event->type() == QEvent::ShortcutOverride && IsWindowCommand(static_cast<QKeyEvent&>(*event), watched)) {
        event->ignore();
        return true;
    }
    if ((!isPress && event->type() != QEvent::ShortcutOverride) || !watched->isWidgetType())
        return false;
    const auto& key = static_cast<QKeyEvent&>(*event);
    auto* focus = static_cast<QWidget*>(watched);
    if (auto* menu = qobject_cast<QMenu*>(focus); menu && isPress && SelectMatchingEntry(*menu, key))
        return true;
    // Swallow a letter that is typed with Alt, or the text field would insert it. Letters that open a menu aren't
    // affected, because Qt handles them earlier and sends no KeyPress.
    if (isPress && IsAltLetterInTextField(key, *focus))
        return true;
    const auto action = GetShortcutAction(key, focus);
    if (!action)
        return false;
    event->accept();
    if (isPress)
        action();
    return true;
}

} // namespace Velmora
