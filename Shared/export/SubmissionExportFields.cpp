/*
 * Lists the fields that batches, releases, reviews and history items contribute to an exported
 * file or a copied text. ExportLines uses such a list in one of two ways: it takes the entries
 * whose group the user wants, or it looks up an entry by ColumnID for each column of a list. It
 * then drops entries whose access rule refuses the account, and calls the remaining ones for each
 * record. Group numbers are bits of Export::WantedGroups, so those of batches and releases must
 * match ExportKind::All().
 */
#include "agency/SitePages.h"
#include "catalogue/Asset.h"
#include "export/ExportFields.h"
#include "submission/Batch.h"
#include "submission/BatchStatistics.h"
#include "submission/HistoryItem.h"
#include "submission/Release.h"
#include "submission/Review.h"

namespace Velmora {

using ID = ColumnID;
using enum ExportQuoting;

namespace {

// Turns a ratio into a percentage for the field STR: 0.25 becomes 25.
ShownValue ShowSellThrough(const Batch& batch) {
    return BatchStatistics::GetForBatch(batch).STR() * 100;
}

// Only a batch that is on KRT and has a first asset gets an address. For others the value is an
// empty text, and the null pointer of a batch without assets is never dereferenced.
ShownValue ShowPublicThumbURL(const Batch& batch) {
    const auto asset = batch.FirstAsset();
    return asset && batch.IsOnKRT() ? SitePages::GetThumbnailURL(*asset) : QString();
}

// Needs only a first asset, without the IsOnKRT() test of the batch version. The field lists pass
// just the shared name, and the record type of the list selects the overload.
ShownValue ShowPublicThumbURL(const Review& review) {
    const auto asset = review.FirstAsset();
    return asset ? SitePages::GetThumbnailURL(*asset) : QString();
}

} // namespace

// Groups 12 to 15 are those of the kind Batches. If the user wants only 12 and 14, a line has the
// values from KRTID to ActiveCount, followed by Downloads to STR. The order of the entries is the
// order of the values in such a file.
template <>
const std::vector<ExportField<Batch>>& ExportFields<Batch>::All() {
    // Static, because ExportLines keeps pointers to the entries, which would dangle if each call
    // built a new list. An entry stores only its access rule. ExportLines evaluates it in its
    // constructor, so the choice of fields follows the current account although this list is built
    // once.
    static const auto all = JoinFieldLists({
        {
            {12, ID::BatchKRTID, u"KRTID"},
            {12, ID::BatchName, u"Name", Quoted},
            {12, ID::BatchTypeImg, u"Type", Plain, Show<&Batch::TypeStr>},
            {12, ID::BatchStatusStr, u"Status"},
            {12, ID::BatchNote, u"Note", Quoted},
            {12, ID::BatchCreatedAt, u"Created"},
            {12, ID::BatchAddedAt, u"AddedAt"},
            {12, ID::BatchUpdatedAt, u"UpdatedAt"},
            {12, ID::BatchAssetCount, u"AssetCount"},
            {12, ID::BatchLocalAssetCount, u"LocalAssetCount"},
            {12, ID::BatchPendingCount, u"PendingCount"},
            {12, ID::BatchReviewedCount, u"ReviewedCount"},
            {12, ID::BatchRevisableCount, u"RevisableCount"},
            {12, ID::BatchActiveCount, u"ActiveCount"},
            {13, ID::None, u"LargeThumbFilePath", Quoted, Show<&Batch::LargeThumbFilePath>},
            {13, ID::None, u"PublicThumbURL", Quoted, ShowPublicThumbURL},
            {14, ID::BatchDownloads, u"Downloads"},
            {14, ID::BatchDownloadsPerMonthStr, u"DownloadsPerMonth"},
            {14, ID::BatchRoyaltyStr, u"Royalty"},
            {14, ID::BatchRoyaltyPerMonthStr, u"RoyaltyPerMonth"},
            {14, ID::BatchLastDownloadedAt, u"LastDownloadedAt"},
            {14, ID::BatchRPDStr, u"RPD"},
            {14, ID::BatchRPIStr, u"RPI"},
            {14, ID::BatchSTRStr, u"STR", Plain, ShowSellThrough},
        },
        MakeDownloadAndRoyaltyFields<Batch>(15, ID::BatchRoyaltyStr),
        {
            {15, ID::BatchRecentViewsStr, u"RecentViews", Plain, {}, ExportAccess::Lumbre()},
            {15, ID::BatchViewChangesStr, u"ViewChanges", Plain, {}, ExportAccess::Lumbre()},
            {15, ID::BatchLastViewDate, u"LastViewDate", Plain, {}, ExportAccess::Lumbre()},
            {15, ID::BatchRecentInteractionsStr, u"RecentInteractions", Plain, {}, ExportAccess::Lumbre()},
            {15, ID::BatchInteractionChangesStr, u"InteractionChanges", Plain, {}, ExportAccess::Lumbre()},
            {15, ID::BatchLastInteractionDate, u"LastInteractionDate", Plain, {}, ExportAccess::Lumbre()},
        },
    });
    return all;
}

// ExportLines tests group 11 as qint64(1) << 11, which is 2048. If another kind used the same
// number, one choice would switch both groups. Errors names its getter, so the file contains the
// number from ErrorCount, not an image.
template <>
const std::vector<ExportField<Release>>& ExportFields<Release>::All() {
    static const auto all = JoinFieldLists({
        {
            {10, ID::ReleaseName, u"Name", Quoted},
            {10, ID::ReleaseTypeImg, u"Type", Plain, Show<&Release::TypeStr>},
            {10, ID::ReleaseAddedAt, u"AddedAt"},
            {10, ID::ReleaseBirthDate, u"BirthDate"},
            {10, ID::ReleaseGenderStr, u"Gender"},
            {10, ID::ReleaseLiveUseCount, u"UseCount"},
            {10, ID::ReleaseErrorCountImg, u"Errors", Plain, Show<&Release::ErrorCount>},
            {11, ID::None, u"LargeThumbFilePath", Quoted, Show<&Release::LargeThumbFilePath>},
        },
    });
    return all;
}

// Entries with ID::None belong to no column of a list. So BatchKRTID and the thumbnail fields are
// found through their group, but not when ExportLines is made from the columns of a list.
template <>
const std::vector<ExportField<Review>>& ExportFields<Review>::All() {
    static const auto all = JoinFieldLists({
        {
            {27, ID::ReviewKRTID, u"KRTID"},
            {27, ID::ReviewBatchName, u"BatchName", Quoted},
            {27, ID::None, u"BatchKRTID", Quoted, Show<&Review::BatchKRTID>},
            {27, ID::ReviewStatusStr, u"Status"},
            {27, ID::ReviewNote, u"Note", Quoted},
            {27, ID::ReviewUpdatedAt, u"UpdatedAt"},
            {28, ID::None, u"LargeThumbFilePath", Quoted, Show<&Review::LargeThumbFilePath>},
            {28, ID::None, u"PublicThumbURL", Quoted, ShowPublicThumbURL},
        },
    });
    return all;
}

// All fields share one group, so a choice by group includes all or none of them. A text made from
// list columns can still contain single fields. That lookup stops at the first entry with a
// matching ColumnID, so a second entry with the same ID would be ignored.
template <>
const std::vector<ExportField<HistoryItem>>& ExportFields<HistoryItem>::All() {
    static const auto all = JoinFieldLists({
        {
            {29, ID::HistorySequenceNr, u"SequenceNr"},
            {29, ID::HistoryStartedAtStr, u"StartedAt"},
            {29, ID::HistoryEndedAtStr, u"EndedAt"},
            {29, ID::HistoryDurationStr, u"Duration"},
            {29, ID::HistoryAction, u"Action", Quoted},
            {29, ID::HistoryResult, u"Result", Quoted},
            {29, ID::HistoryFileSizeStr, u"FileSize"},
        },
    });
    return all;
}

} // namespace Velmora
