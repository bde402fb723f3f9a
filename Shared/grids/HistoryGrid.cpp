#include "grids/HistoryGrid.h"

namespace Velmora {

ColumnChoice HistoryGrid::PossibleColumns() {
    using enum ColumnID;
    static constexpr auto separator = std::nullopt;
    // clang-format off
    return {
        HistorySequenceNr, separator,
        HistoryStartedAtStr, HistoryEndedAtStr, HistoryDurationStr, HistoryFileSizeStr, HistoryBatchName, separator,
        HistoryAction, HistoryResult,
    };
    // clang-format on
}

GridMenu HistoryGrid::ContextMenu() {
    return {GridCommand(HistoryGridCommand::Copy, 125, true, "c", GridHotkeyModifier::Command)};
}

} // namespace Velmora
