#pragma once

#include "grids/GridCommand.h"
#include "runtime/Enum.h"

#include <memory>

namespace Velmora {

class Term;

/// The commands for the selected terms. Links in HTML pages run these commands by their names.
enum class TermGridCommand {
    /// Opens the batch of the asset that the user has clicked on the page beside the list, and selects the asset there.
    /// This command isn't in the menu.
    GoToBatch = 0,
    Copy = 1,
    Export = 2,
};

template <>
inline constexpr auto EnumMembers<TermGridCommand> = EnumTable<TermGridCommand>({
    {TermGridCommand::GoToBatch, u"GoToBatch"},
    {TermGridCommand::Copy, u"Copy"},
    {TermGridCommand::Export, u"Export"},
});

/// The columns and commands of the list of terms, which the user knows as keywords. Main thread only.
class TermGrid {
public:
    using Selection = std::vector<std::shared_ptr<Term>>;

    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(TermGridCommand command, const Selection& terms);
    static void CommandExec(TermGridCommand command, const Selection& terms, const QString& linkedAssetID = {});
};

} // namespace Velmora
