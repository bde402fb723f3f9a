#pragma once

#include "grids/GridCommand.h"
#include "grids/SharedList.h"
#include "runtime/Enum.h"

#include <memory>

namespace Velmora {

class Sale;

/// What can be done with the selected sales. Links in pages name a command by its member.
enum class SaleGridCommand {
    GoToBatch = 0,
    /// Only tells that sales go with their statement.
    Delete = 1,
    Copy = 2,
    Export = 3,
};

template <>
inline constexpr auto EnumMembers<SaleGridCommand> = EnumTable<SaleGridCommand>({
    {SaleGridCommand::GoToBatch, u"GoToBatch"},
    {SaleGridCommand::Delete, u"Delete"},
    {SaleGridCommand::Copy, u"Copy"},
    {SaleGridCommand::Export, u"Export"},
});

/// The columns and commands of the list of sales. Main thread.
class SaleGrid {
public:
    using Selection = std::vector<std::shared_ptr<Sale>>;

    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(SaleGridCommand command, const Selection& sales);
    static void CommandExec(SaleGridCommand command, const SharedList<Sale>& sales);
};

} // namespace Velmora
