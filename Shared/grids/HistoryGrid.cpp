/*
 * Supplies the columns, the menu and the single command, Copy, for lists of past operations.
 * ListCommands decides whether copying is allowed and does the work.
 */
#include "grids/HistoryGrid.h"

#include "grids/ListCommands.h"
#include "runtime/Phrase.h"
#include "submission/HistoryItem.h"

namespace Velmora {

ColumnMenu HistoryGrid::PossibleColumns() {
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
    return {GridCommand(HistoryGridCommand::Copy, Phrase::Copy, true, "c", GridHotkeyModifier::Command)};
}

// Copy needs at least one selected entry. A value outside the enum gets a default CommandState.
CommandState HistoryGrid::CommandAllow(HistoryGridCommand command, const Selection& items) {
    return command == HistoryGridCommand::Copy ? ListCommands::AllowCopy(items.size()) : CommandState();
}

// The list ID is passed on because the copied columns are those of the list from which the command
// comes.
void HistoryGrid::CommandExec(HistoryGridCommand command, const Selection& items, ViewSectionID list) {
    if (command == HistoryGridCommand::Copy)
        ListCommands::Copy(UIEvent::CopyHistory, list, MakeSharedList(items));
}

} // namespace Velmora
