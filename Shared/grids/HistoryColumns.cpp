/*
 * Lets lists show and sort the entries of the history by column.
 */
#include "grids/Columns.h"
#include "submission/HistoryItem.h"

namespace Velmora {

using ID = ColumnID;

template <>
const std::vector<ColumnReader<HistoryItem>>& Columns<HistoryItem>::All() {
    // Columns that show a formatted date or size sort by the raw value, because their text may
    // order differently. The duration sorts by the difference in ticks: a start at 200 and an end
    // at 500 give 300.
    static const auto all = JoinColumnsSortedByID({
        {ID::HistorySequenceNr, Show<&HistoryItem::SequenceNr>},
        {ID::HistoryStartedAtStr, Show<&HistoryItem::StartedAtStr>, SortBy<&HistoryItem::StartedAt>},
        {ID::HistoryEndedAtStr, Show<&HistoryItem::EndedAtStr>, SortBy<&HistoryItem::EndedAt>},
        {ID::HistoryAction, Show<&HistoryItem::Action>},
        {ID::HistoryResult, Show<&HistoryItem::Result>},
        {ID::HistoryDurationStr, Show<&HistoryItem::DurationStr>,
         [](const HistoryItem& item) -> SortKey { return item.EndedAt.Ticks() - item.StartedAt.Ticks(); }},
        {ID::HistoryFileSizeStr, Show<&HistoryItem::FileSizeStr>, SortBy<&HistoryItem::FileSize>},
        {ID::HistoryBatchName, Show<&HistoryItem::BatchName>},
    });
    return all;
}

} // namespace Velmora
