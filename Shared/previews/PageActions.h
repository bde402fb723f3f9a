#pragma once

#include "grids/SharedList.h"
#include "runtime/Enum.h"

#include <QString>

namespace Velmora {

/// Runs the command of a list that a link names, if it is still allowed. Any other name does nothing.
template <typename Grid, typename Command, typename T>
void ExecPageAction(const QString& action, const QString& argument, SharedList<T> records) {
    for (const auto& [command, name] : EnumMembers<Command>) {
        // A thumbnail's link is about its own asset, whatever is selected.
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
