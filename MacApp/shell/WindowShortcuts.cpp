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

/// Whether Undo or Redo is meant for the text that has the keyboard.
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

/// On X11 text fields take a letter with Alt for that letter, and it would replace a text that is selected. One that
/// AltGr makes comes without Alt.
bool IsAltLetterInTextField(const QKeyEvent& key, const QWidget& focus) {
    return key.modifiers().testFlag(Qt::AltModifier) && !key.text().isEmpty() && key.text()[0].isPrint()
           && (focus.testAttribute(Qt::WA_InputMethodEnabled) || qobject_cast<const QComboBox*>(&focus));
}

void RunMenuCommand(MenuCommand command) {
    auto* mainWindow = MainWindowController::Instance();
    if (!mainWindow)
        return;
    // What was just typed may be the only thing to take back.
    Dbs::UndoHandler().CommitRequested();
    mainWindow->Menu().Item(command).trigger();
}

/// Selects the next entry that begins with this letter. Qt's own search (SH_Menu_KeyboardSearch) also takes entries
/// that have the letter anywhere else.
bool SelectMatchingEntry(QMenu& menu, const QKeyEvent& key) {
    const QString letter = key.text();
    auto entries = menu.actions();
    // Qt runs an entry when its underlined letter is pressed, such as Copy in the menu of a text field.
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

std::function<void()> GetShortcutAction(const QKeyEvent& key, QWidget* focus) {
    const auto isCtrlWith = [&](Qt::Key letter) { return key.keyCombination() == QKeyCombination(Qt::CTRL, letter); };
    if (isCtrlWith(Qt::Key_Q))
        return [] { Env::Platform().ExitApplication(); };
    // A key that is held a little too long must not close the next window as well, and the main one would end it all.
    auto* mainWindow = MainWindowController::Instance();
    if ((isCtrlWith(Qt::Key_W) || key.matches(QKeySequence::Close)) && !key.isAutoRepeat()
        && !(mainWindow && focus->window() == &mainWindow->Window()))
        return [focus] { focus->window()->close(); };
    if (key.keyCombination() == QKeyCombination(Qt::Key_F10) && mainWindow && focus->window() == &mainWindow->Window())
        return [mainWindow] { mainWindow->Menu().Open(); };
    // On X11 these two would delete the text and what is marked, while the lists queue their assets with the first.
    if (IsInAssetEditor(focus) && (isCtrlWith(Qt::Key_U) || isCtrlWith(Qt::Key_D)))
        return [] {};
    // One press too many must not take back an edit that a dialog hides.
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
    // After Alt, the menu bar has the focus. At Alt+F, Qt would note the bar itself as the place to return to. Escape
    // gives the focus back first.
    if (auto* bar = qobject_cast<QMenuBar*>(watched); bar && event->type() == QEvent::Shortcut && bar->hasFocus()) {
        QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
        QApplication::sendEvent(bar, &escape);
    }
    // On X11 fields would take these two, for the end of the line and for deleting up to it, before the commands of
    // their window get them.
    if (event->type() == QEvent::ShortcutOverride)
        for (const auto letter : {Qt::Key_E, Qt::Key_K})
            if (static_cast<QKeyEvent*>(event)->keyCombination() == QKeyCombination(Qt::CTRL, letter)) {
                event->ignore();
                return true;
            }
    if ((!isPress && event->type() != QEvent::ShortcutOverride) || !watched->isWidgetType())
        return false;
    const auto& key = static_cast<QKeyEvent&>(*event);
    auto* focus = static_cast<QWidget*>(watched);
    if (auto* menu = qobject_cast<QMenu*>(focus); menu && isPress && SelectMatchingEntry(*menu, key))
        return true;
    // The menus have had their chance by now.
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
