/*
 * Defines how each column of a batch list gets its shown value and, where needed, its sort key.
 * Columns<Batch>::All() pairs column IDs with reader functions, most of them made from templates
 * that take a member pointer. Values come from the batch itself, from its BatchStatistics or from
 * its brief. The sale columns come from SharedSaleColumns and read the same statistics through
 * GetSaleAggregate.
 */
#include "agency/Briefs.h"
#include "catalogue/Asset.h"
#include "grids/Icons.h"
#include "grids/SharedSaleColumns.h"
#include "runtime/Dbs.h"
#include "submission/Batch.h"
#include "submission/BatchStatistics.h"

namespace Velmora {

using ID = ColumnID;

namespace {

using Sum = BatchStatistics;

// Passed to SharedSaleColumns::Create as a template argument. It returns a reference, so the
// statistics have to outlive the call.
const SaleAggregate& GetSaleAggregate(const Batch& batch) {
    return Sum::GetForBatch(batch);
}

// Member can point to a field or to a method without arguments, because std::invoke handles both.
template <auto Member>
ShownValue ShowStatistic(const Batch& batch) {
    return std::invoke(Member, Sum::GetForBatch(batch));
}

template <auto Member>
ShownValue ShowStatisticCount(const Batch& batch) {
    return ShownValue::CountOrBlank(std::invoke(Member, Sum::GetForBatch(batch)));
}

// For differences, which can be negative, unlike the plain counts above.
template <auto Member>
ShownValue ShowStatisticChange(const Batch& batch) {
    return ShownValue::SignedCountOrBlank(std::invoke(Member, Sum::GetForBatch(batch)));
}

// Compares the IDs as numbers, so 9 comes before 10. The batch's own ID breaks ties, which keeps
// the order of equal entries stable. The thumbnail column uses this key too, as a picture has no
// order of its own.
SortKey SortByKRTID(const Batch& batch) {
    return SortKey::AsNumber(batch.KRTID()).ThenBy(batch.ID());
}

/// Sorts batches that still need work from the user before all others, and closed batches last.
SortKey SortByStatus(const Batch& batch) {
    // The position in this array is the sort key: New gives 0, Ready 2 and Closed 4. A status that
    // isn't listed would give 5 and come after Closed, so add new ones at the right place.
    static constexpr BatchStatus order[] = {BatchStatus::New, BatchStatus::ToRevise, BatchStatus::Ready,
                                            BatchStatus::Active, BatchStatus::Closed};
    return qint64(std::ranges::find(order, batch.Status()) - order);
}

// Gives no value if no brief is found for the batch's ID.
ShownValue ShowBriefExpiresAt(const Batch& batch) {
    const auto brief = Dbs::Briefs().GetForMEID(batch.BriefOrEventID());
    return brief ? brief->Data().ExpiresAt : std::nullopt;
}

} // namespace

template <>
const std::vector<ColumnReader<Batch>>& Columns<Batch>::All() {
    // A batch without a first asset passes a null ID.
    static const auto thumbnail = [](const Batch& batch) {
        const auto asset = batch.FirstAsset();
        return ShownValue::Thumbnail(asset ? asset->ID() : QUuid());
    };
    static const auto type = [](const Batch& batch) {
        return ShownValue::Icon(Icons::ForType(AssetType(batch.Type())));
    };
    static const auto sellThrough = [](const Batch& batch) {
        return ShownValue::Percent(Sum::GetForBatch(batch).STR());
    };
    // Built once, on the first call, and then shared by all callers through the returned
    // reference. Entries without a third element name no sort key of their own.
    static const auto all = JoinColumnsSortedByID(
        {
            {ID::BatchKRTID, Show<&Batch::KRTID>, SortByKRTID},
            {ID::BatchThumb, thumbnail, SortByKRTID},
            {ID::BatchTypeImg, type, SortBy<&Batch::TypeStr>},
            {ID::BatchStatusStr, Show<&Batch::StatusStr>, SortByStatus},
            {ID::BatchName, Show<&Batch::Name>},
            {ID::BatchNote, Show<&Batch::Note>},
            {ID::BatchPendingCount, Show<&BatchFields::PendingCount>},
            {ID::BatchReviewedCount, Show<&BatchFields::ReviewedCount>},
            {ID::BatchRevisableCount, Show<&BatchFields::RevisableCount>},
            {ID::BatchLocalAssetCount, Show<&Batch::LocalAssetCount>},
            {ID::BatchCreatedAt, ShowLocalTime<&Batch::CreatedAt>},
            {ID::BatchUpdatedAt, Show<&BatchFields::UpdatedAt>},
            {ID::BatchRecentViewsStr, ShowStatisticCount<&Sum::RecentViews>},
            {ID::BatchViewChangesStr, ShowStatisticChange<&Sum::ViewChanges>},
            {ID::BatchLastViewDate, ShowStatistic<&Sum::LastViewDate>},
            {ID::BatchRecentInteractionsStr, ShowStatisticCount<&Sum::RecentInteractions>},
            {ID::BatchInteractionChangesStr, ShowStatisticChange<&Sum::InteractionChanges>},
            {ID::BatchLastInteractionDate, ShowStatistic<&Sum::LastInteractionDate>},
            {ID::BatchRPIStr, ShowStatistic<&Sum::RPI>},
            {ID::BatchSTRStr, sellThrough},
            {ID::BatchActiveCount, ShowStatistic<&Sum::ActiveCount>},
            {ID::BatchAddedAt, Show<&BatchFields::AddedAt>},
            {ID::BatchAssetCount, Show<&BatchFields::AssetCount>},
            {ID::BatchDownloadsPerMonthStr, ShowStatistic<&Sum::DownloadsPerMonth>},
            {ID::BatchRoyaltyPerMonthStr, ShowStatistic<&Sum::RoyaltyPerMonth>},
            {ID::BatchClosesAt, ShowLocalTime<&Batch::ClosesAt>},
            {ID::BatchBriefExpiresAt, ShowBriefExpiresAt},
            {ID::BatchBriefOrEventID, Show<&Batch::BriefOrEventID>},
        },
        SharedSaleColumns::Create<Batch, GetSaleAggregate>(ID::BatchRoyaltyStr));
    return all;
}

} // namespace Velmora
