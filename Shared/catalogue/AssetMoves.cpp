#include "catalogue/AssetMoves.h"

#include "agency/Briefs.h"
#include "base/Failure.h"
#include "catalogue/Assets.h"
#include "media/FilesOfUnsavedRecords.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "submission/Batches.h"
#include "undo/UndoHandler.h"

#include <algorithm>

namespace Velmora {

namespace {

using enum AssetStatus;

struct QueueTransition {
    AssetStatus unqueued;
    AssetStatus queued;
};

/// Ready must come before New: RemoveFromUploadQueue uses the first row with the status Queued, and the asset must
/// become Ready again.
constexpr QueueTransition QueueTransitions[] = {
    {Ready, Queued},
    {New, Queued},
    {ReadyReleases, QueuedReleases},
    {ReadySubmit, QueuedSubmit},
    {ReadyResubmit, QueuedResubmit},
};

/// Changes the type of an asset. An illustration stores its picture in AssetRaster, beside its vector file. A photo
/// stores the picture as its main file.
void ConvertToType(AssetFields& f, AssetType type) {
    const MediaType before = Asset::MediaTypeFromType(f.Type);
    const MediaType after = Asset::MediaTypeFromType(type);
    f.Type = type;
    if (before == MediaType::Illustration && after == MediaType::Photo) {
        f.FileOrigPath = f.Raster->RasterOrigPath;
        f.File = f.Raster->File;
        f.Raster = AssetRaster();
    } else if (before == MediaType::Photo && after == MediaType::Illustration) {
        f.Raster = AssetRaster{f.FileOrigPath, f.File};
        f.FileOrigPath.clear();
        f.File = {};
    }
}

/// Turns the copy of an uploaded asset into a new asset, which the agency doesn't know.
void ConvertToNewAsset(Asset& copy, const QUuid& id) {
    copy.Change([&](AssetFields& f) {
        f.Origin = f.OriginOrID();
        f.ID = id;
        f.Status = New;
        f.ClearUploadData();
        f.Set(AssetFlag::HasRelease, false);
        f.Set(AssetFlag::ReImported, false);
        f.UploadOrder = 0;
        f.RawLumbreCollection = AssetLumbreCollection::None;
        f.AddedAt = DateTime::Now();
        f.UpdatedAt.reset();
        f.V2Statistics = AssetV2Statistics();
        AssetStatistics statistics;
        statistics.ViewsIndication = f.Statistics->ViewsIndication;
        f.Statistics = std::move(statistics);
    });
}

} // namespace

std::shared_ptr<Batch> Asset::Batch() const {
    return Dbs::Batches()[BatchID()];
}

QString Asset::BatchName() const {
    const auto batch = Batch();
    return batch ? batch->Name() : QString();
}

std::shared_ptr<Brief> Asset::Brief() const {
    return EventID().isEmpty() ? nullptr : Dbs::Briefs().GetForMEID(EventID());
}

bool Asset::AllowMove() const {
    // While uploads run, a queued asset can't be moved, because its own upload may start at any moment.
    // GetUploadHoldReason returns a reason if the asset is already being moved, or if the user is changing it in a
    // dialog.
    return GetUploadHoldReason() == Phrase::NoText && !(IsInQueue() && Dbs::Assets().AreUploadsRunning())
           && MayLeaveBatch();
}

bool Asset::MayLeaveBatch() const {
    // An asset that may have been submitted must stay in its batch. After a move, the user could submit it a second
    // time.
    return !IsUploading() && !NeedsSyncToKnowStatus() && !IsDeleted()
           && (IsLocal() || IsPortfolio() || !IsOneOf(Status(), {Active, Submitted, Resubmitted}));
}

bool Asset::AllowMoveToBatchType(BatchType type) const {
    const AssetType target = TypeForBatchType(type);
    if (const auto batch = Batch(); batch && batch->IsPortfolio())
        return target == Type();
    const MediaType media = MediaTypeFromType(target);
    switch (AssetMediaType()) {
    case MediaType::Illustration:
        return media == MediaType::Illustration || (media == MediaType::Photo && !IsEPSIllustration());
    case MediaType::Video:
        return media == MediaType::Video;
    default:
        return media != MediaType::Video;
    }
}

bool Asset::AllowMoveToBatch(const std::shared_ptr<Velmora::Batch>& batch) const {
    if (batch == Batch())
        return false;
    if (batch->IsPortfolio())
        return IsPortfolio() && TypeForBatchType(batch->Type()) == Type();
    return AllowMove() && AllowMoveToBatchType(batch->Type()) && batch->Status() != BatchStatus::Closed
           && !batch->IsGoneFromKRT();
}

bool Asset::MayMoveToBatch(const Velmora::Batch& batch) const {
    return AssetMediaType() != MediaType::None && AssetMediaType() == batch.BatchMediaType();
}

void Asset::AssignToBatch(const Velmora::Batch& batch) {
    const auto before = Batch();
    const bool hasBriefOfOldBatch = before && EventID() == before->BriefOrEventID();
    Change([&](AssetFields& f) {
        f.BatchID = batch.ID();
        // PartlyUploaded without a KRTID means that the upload has asked the portal for a contribution in the old batch
        // and got no answer. The new batch has no such contribution, so clear the flag.
        if (f.KRTID.isEmpty())
            f.Set(AssetFlag::PartlyUploaded, false);
        ConvertToType(f, TypeForBatchType(batch.Type()));
    });
    if (hasBriefOfOldBatch || !batch.BriefOrEventID().isEmpty())
        SetEventIDFromBatchIfAllowed();
}

bool IsMovedByCopying(const Asset& asset) {
    return !asset.IsLocal() && !asset.IsPortfolio();
}

Task<std::shared_ptr<Asset>> MoveAsset(QUuid assetID, QUuid batchID, std::stop_token stop,
                                       std::function<bool()> mustWait) {
    auto& assets = Dbs::Assets();
    auto source = assets[assetID];
    if (!source)
        co_return std::shared_ptr<Asset>();
    const bool couldLeave = source->MayLeaveBatch();
    const bool leavesRecordBehind = IsMovedByCopying(*source);
    const QUuid movedID = leavesRecordBehind ? QUuid::createUuid() : assetID;
    Failure failure;
    std::optional<FilesOfUnsavedRecords> unsavedFiles;
    if (leavesRecordBehind) {
        unsavedFiles.emplace(movedID);
        failure = co_await CatchFailure(OnPool([=] { Img::CopyAll(assetID, movedID, stop); }));
        // Store what the user is typing, so that the copy includes it. The original will be marked as deleted and can't
        // be edited any more.
        if (Dbs::UndoHandler().IsBeingEdited(assetID))
            Dbs::UndoHandler().FinalCommitRequested(assetID);
        source = assets[assetID];
    }
    const auto batch = Dbs::Batches()[batchID];
    // Copying a large video takes a while. Meanwhile, the asset may have been submitted, or moved by another command.
    if (failure || !source || !batch || (couldLeave && !source->MayLeaveBatch()) || (mustWait && mustWait())) {
        if (leavesRecordBehind)
            co_await OnPool([movedID] { Img::DeleteAll(movedID); });
        if (failure && source && batch)
            std::rethrow_exception(failure);
        co_return std::shared_ptr<Asset>();
    }
    const auto moved = std::make_shared<Asset>(*source);
    if (leavesRecordBehind)
        ConvertToNewAsset(*moved, movedID);
    moved->AssignToBatch(*batch);
    if (leavesRecordBehind)
        source->MarkMovedToOtherBatch();
    const auto stored = assets.AddOrUpdate(moved, false);
    stored->UpdateStatusAfterEdit(false);
    co_return std::shared_ptr(stored);
}

void Asset::MoveToUploadQueue(bool assignOrder) {
    const auto transition = std::ranges::find(QueueTransitions, Status(), &QueueTransition::unqueued);
    if (transition == std::end(QueueTransitions))
        return;
    SetStatusAndNotify(transition->queued);
    SetUnqueuedByEditAndNotify(false);
    SetAutoSubmitQueuedAndNotify(false);
    if (assignOrder)
        SetUploadOrderAndNotify(NextFreeUploadOrder());
}

void Asset::RemoveFromUploadQueue() {
    const auto transition = std::ranges::find(QueueTransitions, Status(), &QueueTransition::queued);
    if (transition == std::end(QueueTransitions))
        return;
    SetSubmissionRequested(false);
    SetStatusAndNotify(transition->unqueued);
}

void Asset::AllowReplacingFileBeforeSubmission() {
    if (Status() == QueuedSubmit)
        SetSubmissionRequested(!AutoSubmitQueued());
    // This mark keeps a sync from changing the status.
    SetPartlyUploadedAndNotify(true);
}

void Asset::RemoveFromUploadQueueWithoutUndo() {
    RemoveFromUploadQueue();
    if (UnqueuedByEdit())
        SetUnqueuedByEditAndNotify(false);
}

qint32 Asset::NextFreeUploadOrder() {
    return ++Dbs::Assets().lastUploadOrder_;
}

} // namespace Velmora
