#pragma once

#include "grids/GridCommand.h"
#include "runtime/Enum.h"

#include <memory>

namespace Velmora {

class Batch;

/// What can be done with the selected batches. Links in pages name a command by its member.
enum class BatchGridCommand {
    Edit = 0,
    Delete = 1,
    ViewFiles = 2,
    /// Only for links: it shows the asset that the link names.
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

/// The columns and commands of the batch list. Main thread.
class BatchGrid {
public:
    using Selection = std::vector<std::shared_ptr<Batch>>;

    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(BatchGridCommand command, const Selection& batches);
    static void CommandExec(BatchGridCommand command, const Selection& batches, const QString& linkedAssetID = {});
};

} // namespace Velmora
