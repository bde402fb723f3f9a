#pragma once

#include "grids/GridCommand.h"
#include "settings/ViewSections.h"

#include <memory>

namespace Velmora {

class HistoryItem;

enum class HistoryGridCommand { Copy = 0 };

/// The columns and commands of the lists that show which operations have run.
class HistoryGrid {
public:
    using Selection = std::vector<std::shared_ptr<const HistoryItem>>;

    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(HistoryGridCommand command, const Selection& items);
    /// Runs a command for the selected entries of this list. The command Copy copies the columns that the list shows.
    static void CommandExec(HistoryGridCommand command, const Selection& items,
                            ViewSectionID list = ViewSectionID::History);
};

} // namespace Velmora
