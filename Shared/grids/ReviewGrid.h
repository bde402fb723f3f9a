#pragma once

#include "grids/GridCommand.h"
#include "runtime/Enum.h"

#include <memory>

namespace Velmora {

class Review;

/// The commands for the selected reviews. Links in HTML pages run these commands by their names.
enum class ReviewGridCommand { Delete = 0, GoToBatch = 1, ViewOnKRTSite = 2, Copy = 3 };

template <>
inline constexpr auto EnumMembers<ReviewGridCommand> = EnumTable<ReviewGridCommand>({
    {ReviewGridCommand::Delete, u"Delete"},
    {ReviewGridCommand::GoToBatch, u"GoToBatch"},
    {ReviewGridCommand::ViewOnKRTSite, u"ViewOnKRTSite"},
    {ReviewGridCommand::Copy, u"Copy"},
});

/// The columns and commands of the list of reviews. Main thread only.
class ReviewGrid {
public:
    using Selection = std::vector<std::shared_ptr<Review>>;

    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(ReviewGridCommand command, const Selection& reviews);

    /// Runs a command. If a link in an HTML page names an asset, `linkedAssetID` is its ID. The command GoToBatch then
    /// shows this asset instead of the batch of the selected reviews.
    static void CommandExec(ReviewGridCommand command, const Selection& reviews, const QString& linkedAssetID = {});
};

} // namespace Velmora
