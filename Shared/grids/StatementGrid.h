#pragma once

#include "grids/GridCommand.h"
#include "runtime/Enum.h"

#include <memory>

namespace Velmora {

class Statement;

/// What can be done with the selected statements. Links in pages name a command by its member.
enum class StatementGridCommand { Delete = 0, Copy = 1, Export = 2 };

template <>
inline constexpr auto EnumMembers<StatementGridCommand> = EnumTable<StatementGridCommand>({
    {StatementGridCommand::Delete, u"Delete"},
    {StatementGridCommand::Copy, u"Copy"},
    {StatementGridCommand::Export, u"Export"},
});

/// The columns and commands of the list of royalty statements. Main thread.
class StatementGrid {
public:
    using Selection = std::vector<std::shared_ptr<Statement>>;

    /// The columns that tell one statement from another come first, and again among all the others.
    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(StatementGridCommand command, const Selection& statements);
    static void CommandExec(StatementGridCommand command, const Selection& statements);
};

} // namespace Velmora
