#pragma once

#include "appkit/NSMenu.h"

#include <QMenuBar>

#include <map>

namespace Velmora {

/// The commands of the menu bar.
enum class MenuCommand {
    CreateBatch,
    AddFiles,
    Export,
    Backup,
    Quit,
    Undo,
    Redo,
    Cut,
    Copy,
    Paste,
    Delete,
    SelectAll,
    Find,
    ShowSpelling,
    CheckSpelling,
    CheckSpellingWhileTyping,
    Preferences,
    Minimize,
    Zoom,
    BringAllToFront,
    GettingStarted,
    GoToKRT,
    CheckSoftUpdate,
    About,
};

/// The menu bar of the main window. A command stays disabled until it gets its action.
class MainMenu {
public:
    explicit MainMenu(QMenuBar& bar);

    NSMenuItem& Item(MenuCommand command) { return *items_.at(command); }

    /// Opens the first menu, as the keyboard does.
    void Open();

    /// Takes all titles from the phrases of the current language.
    void Localize();

    /// Has Undo and Redo tell from now on what they would undo and redo.
    void StartUpdatingUndoItems();

private:
    void AttachStandardActions(QWidget& window);
    void UpdateUndoItems();

    QMenuBar& bar_;
    std::vector<NSMenu*> menus_;
    std::map<MenuCommand, NSMenuItem*> items_;
    Connection onEdit_;
};

} // namespace Velmora
