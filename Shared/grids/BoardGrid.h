#pragma once

#include "grids/GridCommand.h"
#include "runtime/Enum.h"

#include <memory>

namespace Velmora {

class Board;

/// What can be done with the selected boards. Links in pages name a command by its member.
enum class BoardGridCommand {
    Delete = 0,
    ViewOnSite = 1,
    // Only for links, which name an asset: to show it, and to take it off the board.
    GoToBatch = 2,
    RemoveAsset = 3,
    Copy = 4,
    Export = 5,
};

template <>
inline constexpr auto EnumMembers<BoardGridCommand> = EnumTable<BoardGridCommand>({
    {BoardGridCommand::Delete, u"Delete"},
    {BoardGridCommand::ViewOnSite, u"ViewOnSite"},
    {BoardGridCommand::GoToBatch, u"GoToBatch"},
    {BoardGridCommand::RemoveAsset, u"RemoveAsset"},
    {BoardGridCommand::Copy, u"Copy"},
    {BoardGridCommand::Export, u"Export"},
});

/// The columns and commands of the list of boards. Main thread.
class BoardGrid {
public:
    using Selection = std::vector<std::shared_ptr<Board>>;

    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(BoardGridCommand command, const Selection& boards);
    static void CommandExec(BoardGridCommand command, const Selection& boards, const QString& linkArgument = {});
};

} // namespace Velmora
