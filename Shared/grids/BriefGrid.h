#pragma once

#include "grids/GridCommand.h"
#include "runtime/Enum.h"

#include <memory>

namespace Velmora {

class Brief;

/// The commands for the selected briefs. Links in HTML pages run these commands by their names.
enum class BriefGridCommand {
    ViewOnKRTSite = 0,
    CreatePhotoBatch = 1,
    CreateVideoBatch = 2,
    CreateIllustrationBatch = 3,
    Delete = 4,
    Interested = 5,
    NotInterested = 6,
};

template <>
inline constexpr auto EnumMembers<BriefGridCommand> = EnumTable<BriefGridCommand>({
    {BriefGridCommand::ViewOnKRTSite, u"ViewOnKRTSite"},
    {BriefGridCommand::CreatePhotoBatch, u"CreatePhotoBatch"},
    {BriefGridCommand::CreateVideoBatch, u"CreateVideoBatch"},
    {BriefGridCommand::CreateIllustrationBatch, u"CreateIllustrationBatch"},
    {BriefGridCommand::Delete, u"Delete"},
    {BriefGridCommand::Interested, u"Interested"},
    {BriefGridCommand::NotInterested, u"NotInterested"},
});

/// The columns and commands of the list of briefs. Main thread only.
class BriefGrid {
public:
    using Selection = std::vector<std::shared_ptr<Brief>>;

    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(BriefGridCommand command, const Selection& briefs);
    /// Runs a command. `linkArgument` comes from a link in an HTML page, but no command uses it.
    static void CommandExec(BriefGridCommand command, const Selection& briefs, const QString& linkArgument = {});
};

} // namespace Velmora
