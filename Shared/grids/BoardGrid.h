#pragma once

#include "grids/GridCommand.h"
#include "runtime/Enum.h"

#include <memory>

namespace Velmora {

class Board;

/// The commands for the selected boards. Links in HTML pages run these commands by their names.
enum class BoardGridCommand {
    Delete = 0,
    ViewOnSite = 1,
    /// Opens the batch of the asset that the user has clicked on the page beside the list, and selects the asset there.
    /// This command isn't in the menu.
    GoToBatch = 2,
    /// Removes an asset from the board. The command is meant for links in HTML pages, but no page has such a link yet.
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

/// The columns and commands of the list of boards. Main thread only.
class BoardGrid {
public:
    using Selection = std::vector<std::shared_ptr<Board>>;

    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(BoardGridCommand command, const Selection& boards);
    static void CommandExec(BoardGridCommand command, const Selection& boards, const QString& linkArgument = {});
};

} // namespace Velmora
