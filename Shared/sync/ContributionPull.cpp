#include "sync/ContributionPull.h"

#include "base/TimeSlice.h"
#include "catalogue/AssetChanges.h"
#include "catalogue/Assets.h"
#include "catalogue/PortalFields.h"
#include "operations/Macros.h"
#include "portal/KRT.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "submission/Batches.h"
#include "submission/DeletedUploads.h"
#include "sync/Macro_DownloadAssetThumbs.h"
#include "upload/AssetMetadataWriter.h"
#include "upload/BatchOnKRT.h"
#include "upload/UploadStep.h"

namespace Velmora {

namespace {

using enum AssetStatus;

/// A photo and a video may have the same number at the second brand.
bool CanBeSameAsset(const KRT_Contribution& contribution, const Batch& batch, const Asset& asset) {
    const auto isVideo = [](MediaType type) { return type == MediaType::Video; };
    const QString masterID = asset.MasterID();
    return isVideo(asset.AssetMediaType()) == isVideo(batch.BatchMediaType())
           && (masterID.isEmpty() || contribution.master_id.isEmpty() || masterID == contribution.master_id);
}

std::shared_ptr<Asset> Find(const KRT_Contribution& contribution, const Batch& batch) {
    const auto& assets = Dbs::Assets();
    if (auto asset = assets.GetForKRTID(contribution.id))
        return asset;
    if (auto asset = assets.GetForLumbreID(contribution.LumbreID());
        asset && CanBeSameAsset(contribution, batch, *asset))
        return asset;
    return assets.GetForMasterID(contribution.master_id);
}

/// Gives the copy of an asset what the portal says of it, and leaves it the edits that the portal lacks. False when no
/// field that the user can change has another value then.
bool MergeContribution(Asset& asset, const KRT_Contribution& contribution) {
    const bool hasNewValues = asset.MergePortalChanges(contribution.BuildPortalVersion(asset));
    const Asset merged(asset);
    contribution.ReadAssetFromKRT(asset);
    asset.Change([&](AssetFields& f) {
        for (const PortalField& field : PortalField::All())
            field.Copy(merged.Data(), f);
    });
    return hasNewValues;
}

/// For what is published: an edit can never be sent any more.
bool GiveUpEdits(Asset& asset, const KRT_Contribution& contribution) {
    asset.Change([](AssetFields& f) {
        AssetPortalState portalState;
        portalState.UnlistedTerms = f.PortalState->UnlistedTerms;
        f.PortalState = std::move(portalState);
        f.Set(AssetFlag::NeedsFullWrite, false);
    });
    return asset.MergePortalChanges(contribution.BuildPortalVersion(asset));
}

/// Whether the portal can't still be late to show the resubmission. It may tell only of the first submission for good.
bool WasUpdatedAfterResubmission(const Asset& asset, const KRT_Contribution& contribution) {
    constexpr int MaxDelaySeconds = 3600;
    const auto resubmittedAt = asset.KRTUpdatedAt();
    return resubmittedAt && contribution.UpdatedAt() >= resubmittedAt->AddSeconds(MaxDelaySeconds);
}

/// Whether it is a step further than the portal can know, or than it shows.
bool IsAheadOfPortal(const Asset& asset, const KRT_Contribution& contribution) {
    const AssetStatus status = asset.StoredStatus();
    const AssetStatus portalStatus = contribution.Status();
    const auto revisedSubmission = asset.RevisedSubmission();
    if (portalStatus == Revise)
        return (status == ReadyResubmit && (!revisedSubmission || revisedSubmission == contribution.SubmittedAt()))
               || (status == Resubmitted && revisedSubmission == contribution.SubmittedAt()
                   && !WasUpdatedAfterResubmission(asset, contribution));
    // No submission is ever taken back.
    if (IsOneOf(portalStatus, {New, ReadySubmit}) && IsOneOf(status, {Submitted, Resubmitted}))
        return true;
    // A state that isn't known here says nothing, unless it was submitted meanwhile.
    if (portalStatus == Unknown)
        return !asset.AllowEdit() || !contribution.submitted_at || revisedSubmission == contribution.SubmittedAt();
    // The next upload or submission takes it off the portal, and the file can be replaced. So it is for one that is
    // deleted here and may be restored.
    if (portalStatus == Invalid) {
        Asset restored(asset);
        restored.SetIsDeleted(false);
        return restored.AllowEdit();
    }
    const bool isBeingRead = status == ReadySubmit && !contribution.MetadataExtractionDone();
    return IsOneOf(portalStatus, {New, ReadySubmit})
           && (status == ReadyReleases || isBeingRead
               || (asset.StockDirty() && IsOneOf(status, {New, Ready, ReadySubmit})));
}

/// A state that isn't known here may be one of these.
bool IsWithAgency(AssetStatus status) {
    return IsOneOf(status, {Active, Submitted, Resubmitted, Unknown});
}

void UpdateDeletedFlag(Asset& asset, const Batch& batch) {
    const AssetStatus status = asset.StoredStatus();
    if (status == Invalid || (batch.Status() == BatchStatus::Closed && !IsWithAgency(status)))
        asset.SetIsDeleted(true);
    else if (status == Active)
        asset.SetIsDeleted(false);
}

/// For the upload, which did not come to it: the program ended, or didn't know yet of the submission.
void LogLateEdits(const Asset& asset) {
    HistoryItem job(HistoryItemType::Upload);
    job.Action =
        Env::rsc(Phrase::SendChangesToPortal).append(Literals::LabelSeparator) + UploadStep::GetAssetLabel(asset);
    job.BatchName = asset.BatchName();
    AddToHistory(job, std::make_exception_ptr(Exception(Env::rsc(Phrase::EditCameAfterSubmission))));
}

void Store(const KRT_Contribution& contribution, const std::shared_ptr<Asset>& found, const Batch& batch) {
    const AssetChanges changes(found);
    const auto asset = found ? std::make_shared<Asset>(*found) : std::make_shared<Asset>(batch);
    asset->SetType(Asset::TypeForBatchType(batch.Type()));
    // The portfolio's import and the older layout bring assets whose batch they don't know.
    if (const auto currentBatch = asset->Batch(); !currentBatch || currentBatch->IsPortfolio())
        asset->SetBatchID(batch.ID());
    const bool mayHaveLateEdits = asset->SubmissionInDoubt() || asset->LateEditsUnreported();
    bool hasNewValues = MergeContribution(*asset, contribution);
    asset->SetPartlyUploaded(false);
    asset->SetSubmissionInDoubt(false);
    if (found && IsAheadOfPortal(*found, contribution)) {
        asset->SetStatus(found->StoredStatus());
        if (found->RevisedSubmission())
            asset->SetRevisedSubmission(found->RevisedSubmission());
        asset->SetKRTUpdatedAt(found->KRTUpdatedAt());
    }
    UpdateDeletedFlag(*asset, batch);
    const bool isSubmitted = contribution.submitted_at && IsWithAgency(asset->StoredStatus());
    if (const auto deletedUpload = Dbs::DeletedUploads().Remove(contribution.id)) {
        if (asset->Data().Origin.isNull())
            asset->SetOrigin(deletedUpload->Data().Origin);
        if (!found && !isSubmitted && deletedUpload->Data().StaysDeleted) {
            asset->SetIsDeleted(true);
            asset->SetMovedAway(deletedUpload->Data().LeftBehind);
        }
    }
    const bool hasLateEdits = mayHaveLateEdits && !asset->AllowEdit() && AssetMetadataWriter::HasUnsentEdits(*asset);
    // Nobody asks of one that is deleted, unless it is sold after all.
    const bool staysUnreported = hasLateEdits && asset->IsDeleted();
    asset->SetLateEditsUnreported(staysUnreported);
    if (contribution.Status() == Active && asset->StockDirty())
        hasNewValues |= GiveUpEdits(*asset, contribution);
    if (!asset->AllowEdit())
        asset->SetVisualSuggestions({});

    // An undo must not bring back what the portal has replaced. It leaves alone what can't be edited.
    const bool keepUndo = !found || !asset->AllowEdit() || !hasNewValues;
    const auto stored = Dbs::Assets().AddOrUpdate(asset, keepUndo);
    if (!stored->ThumbsExist())
        Macros::DownloadAssetThumbs().Request(stored->ID());
    // Some get their master ID only when they are published.
    const QString action = Env::rsc(Phrase::UpdatedAsset, stored->MasterID(), stored->Title()).simplified();
    if (const QString changed = changes.WhatHasChanged(*stored); !changed.isEmpty())
        LogSyncResult(action, changed, stored->BatchName());
    if (hasLateEdits && !staysUnreported)
        LogLateEdits(*stored);
}

/// The assets of a batch as they were when the portal was asked about them. Of what has changed since, its answer may
/// tell the state before.
class BatchSnapshot {
public:
    explicit BatchSnapshot(const Batch& batch) : batchID_(batch.ID()) {
        for (const auto& asset : batch.Assets()) {
            assets_[asset->ID()] = asset->SharedData();
            hadUpload_ |= asset->IsUploading();
        }
    }

    bool HasChanged(const Asset& asset) const {
        const auto before = assets_.value(asset.ID());
        return asset.BatchID() == batchID_ && (!before || AssetMetadataWriter::HasChanged(*before, asset.Data()));
    }

    /// Whether an upload has been at work there meanwhile. A contribution that belongs to no asset here may be the one
    /// that it made.
    bool HadUpload() const { return hadUpload_; }

private:
    const QUuid batchID_;
    QHash<QUuid, std::shared_ptr<const AssetFields>> assets_;
    bool hadUpload_ = false;
    const Connection onChange_ = Dbs::Assets().CollectionChangedUnthrottled.connect([this](const auto& change) {
        hadUpload_ |= change.item && change.item->IsUploading() && change.item->BatchID() == batchID_;
    });
};

/// Whatever uploads had asked for without an answer is cleared away, but for what may have come about since the portal
/// was asked.
void ClearUnansweredRequests(const Batch& batch, const DateTime& requestedAt) {
    for (const auto& asset : batch.Assets())
        if (asset->PartlyUploaded() && !asset->IsOnKRT() && !asset->IsInQueue() && !asset->IsUploading()
            && requestedAt > asset->AskedForUntil())
            asset->SetCorePartlyUploaded(false);
}

int CountSkipped(const KRT_Contributions& contributions, const Batch& batch) {
    return int(std::ranges::count_if(contributions, [&](const KRT_Contribution& contribution) {
        const auto asset = Dbs::Assets().GetForKRTID(contribution.id);
        return !asset || asset->BatchID() != batch.ID();
    }));
}

/// None when something had to be left for the next sync.
Task<std::optional<PulledBatch>> PullBatchAsync(std::shared_ptr<Batch> batch, std::stop_token stop) {
    const BatchSnapshot snapshot(*batch);
    PulledBatch pulled{.ID = batch->ID(), .KRTUpdatedAt = batch->Data().KRTUpdatedAt};
    const DateTime requestedAt = KRT::GetPortalTime();
    const KRT_Contributions contributions = co_await KRTCmd::GetContributionsAsync(batch->KRTID(), stop);
    bool isComplete = true, allDeleted = true, anyDeleted = false;
    TimeSlice timeSlice;
    for (const KRT_Contribution& contribution : contributions) {
        if (timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
        if (!batch->IsStored())
            break;
        if (contribution.id.isEmpty())
            throw APIParseException(nullptr);
        const auto found = Find(contribution, *batch);
        const bool isPartlyUploaded = found && found->PartlyUploaded() && !contribution.submitted_at;
        const bool hasNewSubmission = found && contribution.HasUnrecordedSubmission(*found);
        // An upload that is at work tells itself what comes of it, and the next one goes on with what the latest has
        // left. That may be long after it has lost the answer to a submission.
        const bool resolvesDoubt = hasNewSubmission && found->SubmissionInDoubt() && !found->IsUploading();
        if (found && !resolvesDoubt
            && (found->IsInQueue() || found->IsUploading() || (isPartlyUploaded && !found->IsDeleted()))) {
            // Or nobody would ask again, should the user take it out of the queue.
            isComplete &= !hasNewSubmission;
            continue;
        }
        if (found ? snapshot.HasChanged(*found) || AssetMetadataWriter::IsBeingWritten(found->ID())
                  : snapshot.HadUpload())
            isComplete = false;
        else if (!contribution.AwaitsFirstFile() || (found && !isPartlyUploaded))
            Store(contribution, found, *batch);
        else if (found || BatchOnKRT::IsOrphan(contribution, *batch)) {
            const bool isDeleted = co_await KRTCmd::SafeDeleteContributionAsync(batch->KRTID(), contribution.id);
            allDeleted &= isDeleted;
            anyDeleted |= isDeleted;
        }
    }
    // Or a batch that was full would stay so here.
    if (anyDeleted)
        co_await CatchFailure(BatchOnKRT::UpdateFromKRT(batch->ID(), stop));
    if (!isComplete)
        co_return std::nullopt;
    if (allDeleted)
        ClearUnansweredRequests(*batch, requestedAt);
    pulled.SkippedCount = CountSkipped(contributions, *batch);
    co_return pulled;
}

} // namespace

Task<QList<PulledBatch>> GetAssetsAsync(SyncRun run, QList<QUuid> batchIDs) {
    StepEntry entry(Phrase::GettingAssets);
    QList<PulledBatch> pulledBatches;
    try {
        bool allSucceeded = true;
        for (const QUuid& id : batchIDs) {
            const auto batch = Dbs::Batches()[id];
            if (!batch || batch->IsLocal())
                continue;
            const QString action = Env::rsc(Phrase::GettingAssetsOfBatch, batch->KRTID(), batch->Name());
            run.ShowAction(action);
            StepEntry batchEntry(action, batch->Name());
            try {
                if (const auto pulled = co_await PullBatchAsync(batch, run.Token))
                    pulledBatches << *pulled;
            } catch (...) {
                allSucceeded = batchEntry.LogFailure(AppEvent::SyncBatchFailed);
                ThrowIfStopped(run.Token);
            }
        }
        if (allSucceeded)
            entry.LogSuccess();
        else
            entry.LogFailure(Env::rsc(Phrase::SomeNotSynced));
    } catch (...) {
        entry.LogFailure(AppEvent::SyncContributionsFailed);
    }
    co_return pulledBatches;
}

} // namespace Velmora
