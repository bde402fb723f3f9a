#pragma once

#include "grids/GridCommand.h"
#include "lists/GridVM.h"

#include <QKeyEvent>

namespace Velmora {

/// A key that runs a command although the list's context menu doesn't show this key.
template <typename Command>
struct GridKey {
    int key;
    Qt::KeyboardModifiers modifiers;
    Command command;
};

/// A list with columns, sorting and commands. The classes `Grid`, `Command` and `Sort` define them for each kind of
/// record.
template <typename T, typename Grid, typename Command, typename Sort>
class CommandGridVM : public GridVM<T> {
public:
    using GridVM<T>::GridVM;

    /// Runs a command on the selected records if it is allowed for them.
    void RunIfAllowed(Command command) {
        if (this->IsOutdated())
            return;
        bool isCopy = false;
        // Copy is always allowed: without a selection, it copies the names of the columns.
        if constexpr (requires { Command::Copy; })
            isCopy = command == Command::Copy;
        if (isCopy || GetCommandState(int(command)).IsAllowed)
            ExecCommand(int(command));
    }

    /// Runs the command that has this key in the context menu or in `extraKeys`. Returns false if there is none. The
    /// command also runs if the user holds more modifier keys than it needs.
    bool KeyDown(const QKeyEvent& event, std::initializer_list<GridKey<Command>> extraKeys = {}) {
        if (const auto command = this->FindCommandForKey(event, Grid::ContextMenu())) {
            RunIfAllowed(Command(*command));
            return true;
        }
        for (const auto& [key, modifiers, command] : extraKeys)
            if (event.key() == key && (event.modifiers() & modifiers) == modifiers) {
                RunIfAllowed(command);
                return true;
            }
        return false;
    }

protected:
    ColumnMenu HeaderContextMenuItems() const override { return Grid::PossibleColumns(); }

    GridMenu ContextMenu() const override { return Grid::ContextMenu(); }

    CommandState GetCommandState(int command) override {
        return Grid::CommandAllow(Command(command), *this->CachedSelection());
    }

    void ExecCommand(int command) override {
        // Keep a reference to the records: the command may open another section, which destroys this list.
        const auto selected = this->CachedSelection();
        Exec(Command(command), selected);
    }

    typename GridVM<T>::Sort Sorter(int direction, const QString& property) const override {
        return Sort(direction, property);
    }

private:
    void Exec(Command command, const SharedList<T>& items) {
        if constexpr (requires { Grid::CommandExec(command, items); })
            Grid::CommandExec(command, items);
        else if constexpr (requires { Grid::CommandExec(command, *items, this->GetViewSectionID()); })
            Grid::CommandExec(command, *items, this->GetViewSectionID());
        else
            Grid::CommandExec(command, *items);
    }
};

} // namespace Velmora
