/*
 * Tells lists how to show and sort the columns of a review.
 */
#include "grids/Columns.h"
#include "submission/Review.h"

namespace Velmora {

using ID = ColumnID;

// Compares the KRTIDs as numbers, so that 9 comes before 10, which text order would reverse.
// Reviews with equal numbers are ordered by their own ID.
static SortKey SortByKRTID(const Review& review) {
    return SortKey::AsNumber(review.KRTID()).ThenBy(review.ID());
}

template <>
const std::vector<ColumnReader<Review>>& Columns<Review>::All() {
    static const auto all = JoinColumnsSortedByID({
        {ID::ReviewKRTID, Show<&Review::KRTID>, SortByKRTID},
        {ID::ReviewThumb, [](const Review& r) { return ShownValue::Thumbnail(r.FirstAssetID()); }, SortByKRTID},
        {ID::ReviewBatchName, Show<&Review::BatchName>},
        {ID::ReviewStatusStr, Show<&Review::StatusStr>},
        {ID::ReviewNote, Show<&Review::Note>},
        {ID::ReviewUpdatedAt, ShowLocalTime<&Review::UpdatedAt>},
    });
    return all;
}

} // namespace Velmora
