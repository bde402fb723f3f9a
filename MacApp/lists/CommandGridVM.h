#pragma once

#include "grids/GridCommand.h"
#include "lists/GridVM.h"

#include <QKeyEvent>

namespace Velmora {

/// A key that runs a command though the list's menu doesn't show it there.
template <typename Command>
struct GridKey {
    int key;
    Qt::KeyboardModifiers modifiers;
    Command command;
};

/// A list with the columns, the order and the commands that its kind of record has everywhere.
template <typename T, typename Grid, typename Command, typename Sort>
class CommandGridVM : public GridVM<T> {
public:
    using GridVM<T>::GridVM;

    /// Runs a command on the selected records, if it may run.
    void RunIfAllowed(Command command) {
        if (this->IsOutdated())
            return;
        bool isCopy = false;
        // Without a selection it gives the names of the columns.
        if constexpr (requires { Command::Copy; })
            isCopy = command == Command::Copy;
        if (isCopy || GetCommandState(int(command)).IsAllowed)
            ExecCommand(int(command));
    }

    /// Runs the command whose key the menu shows, or one of these. More modifiers may be held.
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
        // A command may lead to another section, which takes the list away.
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
