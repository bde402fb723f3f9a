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

/// The menu bar of the main window. A command is disabled until NSMenuItem::SetAction has been called for it.
class MainMenu {
public:
    explicit MainMenu(QMenuBar& bar);

    NSMenuItem& Item(MenuCommand command) { return *items_.at(command); }

    /// Opens the first menu and selects its first command, as Alt+F does.
    void OpenFirstMenu();

    /// Updates all titles after a change of the language.
    void Localize();

    /// From now on, shows in the titles of Undo and Redo which edit they would undo or redo.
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
