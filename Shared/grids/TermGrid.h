#pragma once

#include "grids/GridCommand.h"
#include "runtime/Enum.h"

#include <memory>

namespace Velmora {

class Term;

/// What can be done with the selected keywords. Links in pages name a command by its member.
enum class TermGridCommand {
    /// Only for links: it shows the asset that the link names.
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

/// The columns and commands of the list of keywords. Main thread.
class TermGrid {
public:
    using Selection = std::vector<std::shared_ptr<Term>>;

    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(TermGridCommand command, const Selection& terms);
    static void CommandExec(TermGridCommand command, const Selection& terms, const QString& linkedAssetID = {});
};

} // namespace Velmora
