#pragma once

#include "grids/GridCommand.h"
#include "runtime/Enum.h"

#include <memory>

namespace Velmora {

class Review;

/// What can be done with the selected reviews. Links in pages name a command by its member.
enum class ReviewGridCommand { Delete = 0, GoToBatch = 1, ViewOnKRTSite = 2, Copy = 3 };

template <>
inline constexpr auto EnumMembers<ReviewGridCommand> = EnumTable<ReviewGridCommand>({
    {ReviewGridCommand::Delete, u"Delete"},
    {ReviewGridCommand::GoToBatch, u"GoToBatch"},
    {ReviewGridCommand::ViewOnKRTSite, u"ViewOnKRTSite"},
    {ReviewGridCommand::Copy, u"Copy"},
});

/// The columns and commands of the review list. Main thread.
class ReviewGrid {
public:
    using Selection = std::vector<std::shared_ptr<Review>>;

    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(ReviewGridCommand command, const Selection& reviews);

    /// `argument` is what a link in a page adds: the ID of the asset to go to.
    static void CommandExec(ReviewGridCommand command, const Selection& reviews, const QString& linkedAssetID = {});
};

} // namespace Velmora
