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
        // The link of a thumbnail shows the thumbnail's own asset, so it works whatever is selected.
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
