#pragma once

#include "grids/GridCommand.h"
#include "runtime/Enum.h"

#include <memory>

namespace Velmora {

class Batch;

/// The commands for the selected batches. Links in HTML pages run these commands by their names.
enum class BatchGridCommand {
    Edit = 0,
    Delete = 1,
    ViewFiles = 2,
    /// Opens the batch of the asset that the user has clicked on the page beside the list, and selects the asset there.
    /// This command isn't in the menu.
    GoToBatch = 3,
    ViewOnKRTSite = 4,
    ViewBrief = 5,
    Copy = 6,
    Export = 7,
};

template <>
inline constexpr auto EnumMembers<BatchGridCommand> = EnumTable<BatchGridCommand>({
    {BatchGridCommand::Edit, u"Edit"},
    {BatchGridCommand::Delete, u"Delete"},
    {BatchGridCommand::ViewFiles, u"ViewFiles"},
    {BatchGridCommand::GoToBatch, u"GoToBatch"},
    {BatchGridCommand::ViewOnKRTSite, u"ViewOnKRTSite"},
    {BatchGridCommand::ViewBrief, u"ViewBrief"},
    {BatchGridCommand::Copy, u"Copy"},
    {BatchGridCommand::Export, u"Export"},
});

/// The columns and commands of the list of batches. Main thread only.
class BatchGrid {
public:
    using Selection = std::vector<std::shared_ptr<Batch>>;

    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(BatchGridCommand command, const Selection& batches);
    static void CommandExec(BatchGridCommand command, const Selection& batches, const QString& linkedAssetID = {});
};

} // namespace Velmora
