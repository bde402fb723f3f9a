#include "grids/Columns.h"
#include "grids/Icons.h"
#include "submission/Release.h"

namespace Velmora {

using ID = ColumnID;

template <>
const std::vector<ColumnReader<Release>>& Columns<Release>::All() {
    static const auto all = JoinColumnsSortedByID({
        // The columns ReleaseKRTID and ReleaseBatchStr are always empty, because releases have no portal ID and no
        // batch. But settings of an older version may still contain these columns.
        {ID::ReleaseKRTID, [](const Release&) { return ShownValue(); }, SortBy<&Release::ID>},
        {ID::ReleaseThumb, [](const Release& r) { return ShownValue::Thumbnail(r.ID()); }, SortBy<&Release::ID>},
        {ID::ReleaseBatchStr, [](const Release&) { return ShownValue(); }},
        {ID::ReleaseTypeImg, [](const Release& r) { return ShownValue::Icon(Icons::ForType(r.Type())); },
         SortBy<&Release::Type>},
        {ID::ReleaseName, Show<&Release::Name>},
        {ID::ReleaseAddedAt, Show<&ReleaseFields::AddedAt>},
        {ID::ReleaseLiveUseCount, Show<&Release::LiveUseCount>},
        {ID::ReleaseBirthDate, Show<&Release::BirthDate>},
        {ID::ReleaseGenderStr, Show<&Release::GenderStr>},
        // The list draws the check box itself, because only the list knows which releases are selected.
        {ID::ReleaseSelectedImg, [](const Release&) { return ShownValue(); }, SortBy<&ReleaseFields::AddedAt>},
        {ID::ReleaseErrorCountImg,
         [](const Release& r) { return ShownValue::Icon(Icons::ForErrorCount(r.ErrorCount())); },
         SortBy<&Release::ErrorCount>},
        {ID::ReleaseEnhancedImg, [](const Release& r) { return ShownValue::Icon(Icons::NameIf(r.EnhancedAsBool())); },
         [](const Release& r) { return SortKey(r.Enhanced()).ThenBy(r.Data().AddedAt); }},
    });
    return all;
}

} // namespace Velmora
