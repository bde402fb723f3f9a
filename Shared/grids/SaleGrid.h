#pragma once

#include "grids/GridCommand.h"
#include "grids/SharedList.h"
#include "runtime/Enum.h"

#include <memory>

namespace Velmora {

class Sale;

/// The commands for the selected sales. Links in HTML pages run these commands by their names.
enum class SaleGridCommand {
    GoToBatch = 0,
    /// Deletes nothing, but tells the user to delete the royalty statement with all its sales.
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

/// The columns and commands of the list of sales. Main thread only.
class SaleGrid {
public:
    using Selection = std::vector<std::shared_ptr<Sale>>;

    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(SaleGridCommand command, const Selection& sales);
    static void CommandExec(SaleGridCommand command, const SharedList<Sale>& sales);
};

} // namespace Velmora
