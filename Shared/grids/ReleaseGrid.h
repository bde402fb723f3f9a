#pragma once

#include "grids/GridCommand.h"
#include "runtime/Enum.h"

#include <memory>

namespace Velmora {

class Release;

/// The commands for the selected releases. Links in HTML pages run these commands by their names.
enum class ReleaseGridCommand { Edit = 0, Delete = 1, Copy = 2, Export = 3 };

template <>
inline constexpr auto EnumMembers<ReleaseGridCommand> = EnumTable<ReleaseGridCommand>({
    {ReleaseGridCommand::Edit, u"Edit"},
    {ReleaseGridCommand::Delete, u"Delete"},
    {ReleaseGridCommand::Copy, u"Copy"},
    {ReleaseGridCommand::Export, u"Export"},
});

/// The columns and commands of all lists of releases. Main thread only.
class ReleaseGrid {
public:
    using Selection = std::vector<std::shared_ptr<Release>>;

    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(ReleaseGridCommand command, const Selection& releases);
    static void CommandExec(ReleaseGridCommand command, const Selection& releases);
};

} // namespace Velmora
