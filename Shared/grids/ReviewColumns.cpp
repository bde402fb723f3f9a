#include "grids/Columns.h"
#include "grids/Icons.h"
#include "submission/HistoryItem.h"
#include "submission/Release.h"
#include "submission/Review.h"

namespace Velmora {

using ID = ColumnID;

static SortKey KRTIDAndID(const Review& review) {
    return SortKey::AsNumber(review.KRTID()).ThenBy(review.ID());
}

template <>
const std::vector<ColumnReader<Release>>& Columns<Release>::All() {
    static const auto all = Join({
        // Releases have neither a number on the portal nor a batch; older layouts may still show the columns.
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
        // Whether it is ticked is for the list to know.
        {ID::ReleaseSelectedImg, [](const Release&) { return ShownValue(); }, SortBy<&ReleaseFields::AddedAt>},
        {ID::ReleaseErrorCountImg,
         [](const Release& r) { return ShownValue::Icon(Icons::ForErrorCount(r.ErrorCount())); },
         SortBy<&Release::ErrorCount>},
        {ID::ReleaseEnhancedImg, [](const Release& r) { return ShownValue::Icon(Icons::If(r.EnhancedAsBool())); },
         [](const Release& r) { return SortKey(r.Enhanced()).ThenBy(r.Data().AddedAt); }},
    });
    return all;
}

template <>
const std::vector<ColumnReader<HistoryItem>>& Columns<HistoryItem>::All() {
    static const auto all = Join({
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

template <>
const std::vector<ColumnReader<Review>>& Columns<Review>::All() {
    static const auto all = Join({
        {ID::ReviewKRTID, Show<&Review::KRTID>, KRTIDAndID},
        {ID::ReviewThumb, [](const Review& r) { return ShownValue::Thumbnail(r.FirstAssetID()); }, KRTIDAndID},
        {ID::ReviewBatchName, Show<&Review::BatchName>},
        {ID::ReviewStatusStr, Show<&Review::StatusStr>},
        {ID::ReviewNote, Show<&Review::Note>},
        {ID::ReviewUpdatedAt, Show<&Review::UpdatedAt>},
    });
    return all;
}

} // namespace Velmora
