#include "agency/Briefs.h"
#include "catalogue/Asset.h"
#include "grids/Icons.h"
#include "grids/SaleFigures.h"
#include "runtime/Dbs.h"
#include "submission/Batch.h"
#include "submission/BatchStatistics.h"

namespace Velmora {

using ID = ColumnID;

namespace {

using Sum = BatchStatistics;

const SaleAggregate& SalesOf(const Batch& batch) {
    return Sum::Of(batch);
}

template <auto Member>
ShownValue Figure(const Batch& batch) {
    return std::invoke(Member, Sum::Of(batch));
}

template <auto Member>
ShownValue CountFigure(const Batch& batch) {
    return ShownValue::Count(std::invoke(Member, Sum::Of(batch)));
}

template <auto Member>
ShownValue ChangeFigure(const Batch& batch) {
    return ShownValue::Change(std::invoke(Member, Sum::Of(batch)));
}

SortKey KRTIDAndID(const Batch& batch) {
    return SortKey::AsNumber(batch.KRTID()).ThenBy(batch.ID());
}

/// From what is to be done to what is done.
SortKey StatusOrder(const Batch& batch) {
    static constexpr BatchStatus order[] = {BatchStatus::New, BatchStatus::ToRevise, BatchStatus::Ready,
                                            BatchStatus::Active, BatchStatus::Closed};
    return qint64(std::ranges::find(order, batch.Status()) - order);
}

ShownValue BriefExpiresAt(const Batch& batch) {
    const auto brief = Dbs::Briefs().GetForMEID(batch.BriefOrEventID());
    return brief ? brief->Data().ExpiresAt : std::nullopt;
}

} // namespace

template <>
const std::vector<ColumnReader<Batch>>& Columns<Batch>::All() {
    static const auto thumbnail = [](const Batch& batch) {
        const auto asset = batch.FirstAsset();
        return ShownValue::Thumbnail(asset ? asset->ID() : QUuid());
    };
    static const auto type = [](const Batch& batch) {
        return ShownValue::Icon(Icons::ForType(AssetType(batch.Type())));
    };
    static const auto sellThrough = [](const Batch& batch) { return ShownValue::Percent(Sum::Of(batch).STR()); };
    static const auto all = Join(
        {
            {ID::BatchKRTID, Show<&Batch::KRTID>, KRTIDAndID},
            {ID::BatchThumb, thumbnail, KRTIDAndID},
            {ID::BatchTypeImg, type, SortBy<&Batch::TypeStr>},
            {ID::BatchStatusStr, Show<&Batch::StatusStr>, StatusOrder},
            {ID::BatchName, Show<&Batch::Name>},
            {ID::BatchNote, Show<&Batch::Note>},
            {ID::BatchPendingCount, Show<&BatchFields::PendingCount>},
            {ID::BatchReviewedCount, Show<&BatchFields::ReviewedCount>},
            {ID::BatchRevisableCount, Show<&BatchFields::RevisableCount>},
            {ID::BatchLocalAssetCount, Show<&Batch::LocalAssetCount>},
            {ID::BatchCreatedAt, ShowLocalTime<&Batch::CreatedAt>},
            {ID::BatchUpdatedAt, Show<&BatchFields::UpdatedAt>},
            {ID::BatchRecentViewsStr, CountFigure<&Sum::RecentViews>},
            {ID::BatchViewChangesStr, ChangeFigure<&Sum::ViewChanges>},
            {ID::BatchLastViewDate, Figure<&Sum::LastViewDate>},
            {ID::BatchRecentInteractionsStr, CountFigure<&Sum::RecentInteractions>},
            {ID::BatchInteractionChangesStr, ChangeFigure<&Sum::InteractionChanges>},
            {ID::BatchLastInteractionDate, Figure<&Sum::LastInteractionDate>},
            {ID::BatchRPIStr, Figure<&Sum::RPI>},
            {ID::BatchSTRStr, sellThrough},
            {ID::BatchActiveCount, Figure<&Sum::ActiveCount>},
            {ID::BatchAddedAt, Show<&BatchFields::AddedAt>},
            {ID::BatchAssetCount, Show<&BatchFields::AssetCount>},
            {ID::BatchDownloadsPerMonthStr, Figure<&Sum::DownloadsPerMonth>},
            {ID::BatchRoyaltyPerMonthStr, Figure<&Sum::RoyaltyPerMonth>},
            {ID::BatchClosesAt, ShowLocalTime<&Batch::ClosesAt>},
            {ID::BatchBriefExpiresAt, BriefExpiresAt},
            {ID::BatchBriefOrEventID, Show<&Batch::BriefOrEventID>},
        },
        SaleFigures::Columns<Batch, SalesOf>(ID::BatchRoyaltyStr));
    return all;
}

} // namespace Velmora
