#include "grids/Columns.h"
#include "submission/Review.h"

namespace Velmora {

using ID = ColumnID;

static SortKey KRTIDAndID(const Review& review) {
    return SortKey::AsNumber(review.KRTID()).ThenBy(review.ID());
}

template <>
const std::vector<ColumnReader<Review>>& Columns<Review>::All() {
    static const auto all = Join({
        {ID::ReviewKRTID, Show<&Review::KRTID>, KRTIDAndID},
        {ID::ReviewThumb, [](const Review& r) { return ShownValue::Thumbnail(r.FirstAssetID()); }, KRTIDAndID},
        {ID::ReviewBatchName, Show<&Review::BatchName>},
        {ID::ReviewStatusStr, Show<&Review::StatusStr>},
        {ID::ReviewNote, Show<&Review::Note>},
        {ID::ReviewUpdatedAt, ShowLocalTime<&Review::UpdatedAt>},
    });
    return all;
}

} // namespace Velmora
