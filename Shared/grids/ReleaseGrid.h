#pragma once

#include "grids/GridCommand.h"
#include "runtime/Enum.h"

#include <memory>

namespace Velmora {

class Release;

/// What can be done with the selected releases. Links in pages name a command by its member.
enum class ReleaseGridCommand { Edit = 0, Delete = 1, Copy = 2, Export = 3 };

template <>
inline constexpr auto EnumMembers<ReleaseGridCommand> = EnumTable<ReleaseGridCommand>({
    {ReleaseGridCommand::Edit, u"Edit"},
    {ReleaseGridCommand::Delete, u"Delete"},
    {ReleaseGridCommand::Copy, u"Copy"},
    {ReleaseGridCommand::Export, u"Export"},
});

/// The columns and commands of every list of releases. Main thread.
class ReleaseGrid {
public:
    using Selection = std::vector<std::shared_ptr<Release>>;

    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(ReleaseGridCommand command, const Selection& releases);
    static void CommandExec(ReleaseGridCommand command, const Selection& releases);
};

} // namespace Velmora
