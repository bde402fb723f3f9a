#pragma once

#include "grids/GridCommand.h"
#include "runtime/Enum.h"

#include <memory>

namespace Velmora {

class Statement;

/// The commands for the selected statements. Links in HTML pages run these commands by their names.
enum class StatementGridCommand { Delete = 0, Copy = 1, Export = 2 };

template <>
inline constexpr auto EnumMembers<StatementGridCommand> = EnumTable<StatementGridCommand>({
    {StatementGridCommand::Delete, u"Delete"},
    {StatementGridCommand::Copy, u"Copy"},
    {StatementGridCommand::Export, u"Export"},
});

/// The columns and commands of the list of royalty statements. Main thread only.
class StatementGrid {
public:
    using Selection = std::vector<std::shared_ptr<Statement>>;

    /// Returns the columns that the user can add to the list. The columns that identify a statement come first, and
    /// appear a second time further down among all the others.
    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(StatementGridCommand command, const Selection& statements);
    static void CommandExec(StatementGridCommand command, const Selection& statements);
};

} // namespace Velmora
