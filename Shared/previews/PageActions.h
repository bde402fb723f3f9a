#pragma once

#include "grids/SharedList.h"
#include "runtime/Enum.h"

#include <QString>

namespace Velmora {

/// Runs the list command that a clicked link names, if the command is still allowed. Does nothing if no command has
/// this name.
template <typename Grid, typename Command, typename T>
void ExecPageAction(const QString& action, const QString& argument, SharedList<T> records) {
    for (const auto& [command, name] : EnumMembers<Command>) {
        // Run GoToBatch whatever is selected: it shows the asset that the link names, not the selected records.
        if (name != action || (name != u"GoToBatch" && !Grid::CommandAllow(command, *records).IsAllowed))
            continue;
        if constexpr (requires { Grid::CommandExec(command, records); })
            Grid::CommandExec(command, records);
        else if constexpr (requires { Grid::CommandExec(command, *records, argument); })
            Grid::CommandExec(command, *records, argument);
        else
            Grid::CommandExec(command, *records);
    }
}

} // namespace Velmora
