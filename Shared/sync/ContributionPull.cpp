#include "sync/ContributionPull.h"

#include "base/Failure.h"
#include "base/TimeSlice.h"
#include "catalogue/AssetChanges.h"
#include "catalogue/AssetTexts.h"
#include "catalogue/Assets.h"
#include "catalogue/PortalFields.h"
#include "operations/Macros.h"
#include "portal/KRT.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "submission/Batches.h"
#include "submission/DeletedUploads.h"
#include "sync/Macro_DownloadAssetThumbs.h"
#include "upload/AssetMetadataWriter.h"
#include "upload/BatchOnKRT.h"
#include "upload/RetrySchedule.h"

namespace Velmora {

namespace {

using enum AssetStatus;

/// True if a contribution and an asset with the same Lumbre ID belong together. A photo may have the same Lumbre ID as
/// a video, so the kinds must match too. If both have a master ID, these must be equal as well.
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

/// Copies the portal's values to `asset`, a copy of the stored asset. Keeps the user's edits that the portal doesn't
/// have yet. Returns true if a field that the user can edit has a new value.
bool MergeContribution(Asset& asset, const KRT_Contribution& contribution) {
    const bool hasNewValues = asset.MergePortalChanges(contribution.CopyWithPortalValues(asset));
    const Asset merged(asset);
    contribution.ReadAssetFromKRT(asset);
    // ReadAssetFromKRT has also replaced the fields that were merged before, so restore them.
    asset.Change([&](AssetFields& f) {
        for (const PortalField& field : PortalField::All())
            field.Copy(merged.Data(), f);
    });
    return hasNewValues;
}

/// Replaces the user's unsent edits with the portal's values, since the portal accepts no more edits of a published
/// asset. Returns true if a field has a new value.
bool GiveUpEdits(Asset& asset, const KRT_Contribution& contribution) {
    asset.Change([](AssetFields& f) {
        AssetPortalState portalState;
        portalState.UnlistedTerms = f.PortalState->UnlistedTerms;
        f.PortalState = std::move(portalState);
        f.Set(AssetFlag::NeedsFullWrite, false);
    });
    return asset.MergePortalChanges(contribution.CopyWithPortalValues(asset));
}

/// True if the reviewers have sent the asset back again after its resubmission. For a while, the portal may still show
/// their old decision. So the decision counts as new only if the portal has updated the contribution at least an hour
/// after the resubmission. `submitted_at` doesn't help, because the portal may keep the date of the first submission.
bool WasSentBackAgain(const Asset& asset, const KRT_Contribution& contribution) {
    constexpr int MaxDelaySeconds = 3600;
    const auto resubmittedAt = asset.KRTUpdatedAt();
    return resubmittedAt && contribution.UpdatedAt() >= resubmittedAt->AddSeconds(MaxDelaySeconds);
}

/// True if the asset's status is newer than the one that the portal shows, and must be kept.
bool IsAheadOfPortal(const Asset& asset, const KRT_Contribution& contribution) {
    const AssetStatus status = asset.StoredStatus();
    const AssetStatus portalStatus = contribution.Status();
    const auto revisedSubmission = asset.RevisedSubmission();
    // If the portal says that the reviewers have sent the asset back, the user may already have edited or resubmitted
    // it since.
    if (portalStatus == Revise)
        return (status == ReadyResubmit && (!revisedSubmission || contribution.WasSubmittedAt(revisedSubmission)))
               || (status == Resubmitted && contribution.WasSubmittedAt(revisedSubmission)
                   && !WasSentBackAgain(asset, contribution));
    // If the asset is submitted here but not on the portal, the portal is only late to show it: nobody can withdraw a
    // submission.
    if (IsOneOf(portalStatus, {New, ReadySubmit}) && IsOneOf(status, {Submitted, Resubmitted}))
        return true;
    // If this program doesn't know the status that the portal shows, keep the stored status. But don't keep a status
    // that allows edits if somebody has submitted the asset on the portal since.
    if (portalStatus == Unknown)
        return !asset.AllowEdit() || !contribution.submitted_at || contribution.WasSubmittedAt(revisedSubmission);
    // Invalid means that the portal can't use the file. If the asset can be edited, keep its status, so that the user
    // can replace the file and upload it again. The same applies to a deleted asset that the user may restore.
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

/// True if the agency reviews the asset or sells it. An unknown status may mean either.
bool IsWithAgency(AssetStatus status) {
    return IsOneOf(status, {Active, Submitted, Resubmitted, Unknown});
}

/// Marks the asset as deleted if the agency will never sell it, and restores it if it is on sale.
void UpdateDeletedFlag(Asset& asset, const Batch& batch) {
    const AssetStatus status = asset.StoredStatus();
    if (status == Invalid || (batch.Status() == BatchStatus::Closed && !IsWithAgency(status)))
        asset.SetIsDeleted(true);
    else if (status == Active)
        asset.SetIsDeleted(false);
}

/// Adds an entry to the history which says that the last edits of the asset came too late for its submission. Usually
/// the upload adds this entry. But it can't if the program is closed before, or if the result of the submission is
/// unknown.
void LogLateEdits(const Asset& asset) {
    HistoryItem job(HistoryItemType::Upload);
    job.Action = AssetTexts::DescribeAction(Phrase::SendChangesToPortal, asset);
    job.BatchName = asset.BatchName();
    AddToHistory(job, std::make_exception_ptr(Exception(Env::rsc(Phrase::EditCameAfterSubmission))));
}

/// Updates `found`, the asset of this contribution, or creates the asset if `found` is null.
void Store(const KRT_Contribution& contribution, const std::shared_ptr<Asset>& found, const Batch& batch) {
    const AssetChanges changes(found);
    const auto asset = found ? std::make_shared<Asset>(*found) : std::make_shared<Asset>(batch);
    asset->SetType(Asset::TypeForBatchType(batch.Type()));
    // Assets from the portfolio import or from version 2 of the program have no batch, or only one for the portfolio.
    // Move them to their real batch.
    if (const auto currentBatch = asset->Batch(); !currentBatch || currentBatch->IsPortfolio())
        asset->SetBatchID(batch.ID());
    // Both flags mean that the portal may have accepted a submission without the user's last edits. If it has, the code
    // below adds an entry to the history that says so.
    const bool mayHaveLateEdits = asset->SubmissionInDoubt() || asset->EditsMayBeTooLate();
    bool hasNewValues = MergeContribution(*asset, contribution);
    // Another computer has uploaded this asset. If the portal still has to read the file, it may replace the texts.
    if (!found)
        asset->SetFileNotReadByPortal(!contribution.submitted_at && !contribution.MetadataExtractionDone());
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
    // If the asset is deleted, don't report yet that its last edits came too late for the submission. If the agency
    // sells the asset after all, a later sync restores it and reports them.
    const bool staysUnreported = hasLateEdits && asset->IsDeleted();
    // If the asset can still be edited, the portal shows no submission. But it may show one later, so keep the flag for
    // the next sync.
    asset->SetEditsMayBeTooLate(staysUnreported || (mayHaveLateEdits && asset->AllowEdit()));
    if (contribution.Status() == Active && asset->StockDirty())
        hasNewValues |= GiveUpEdits(*asset, contribution);
    if (!asset->AllowEdit()) {
        asset->SetVisualSuggestions({});
        asset->SetUnqueuedByEdit(false);
    }

    // Clear the undo history if an undo could bring back values that the portal has replaced. An undo never changes a
    // published asset. But it may change a submitted one later, because the reviewers can send this asset back.
    const bool keepUndo = !found || asset->StoredStatus() == Active || !hasNewValues;
    const auto stored = Dbs::Assets().AddOrUpdate(asset, keepUndo);
    if (!stored->ThumbsExist())
        Macros::DownloadAssetThumbs().Request(stored->ID());
    // simplified() removes the extra space if the asset has no master ID yet.
    const QString action = Env::rsc(Phrase::UpdatedAsset, stored->MasterID(), stored->Title()).simplified();
    if (const QString changed = changes.WhatHasChanged(*stored); !changed.isEmpty())
        LogSyncResult(action, changed, stored->BatchName());
    if (hasLateEdits && !staysUnreported)
        LogLateEdits(*stored);
}

/// Remembers the assets of a batch as they are when the sync requests the portal's data about them. If the user changes
/// an asset during the request, the answer may be older than this change. The sync then doesn't apply it to the asset.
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

    /// True if an asset of the batch was being uploaded at any time since this object was created. The sync then skips
    /// contributions for which the catalogue has no asset, because this upload may just have created them.
    bool HadUpload() const { return hadUpload_; }

private:
    const QUuid batchID_;
    QHash<QUuid, std::shared_ptr<const AssetFields>> assets_;
    bool hadUpload_ = false;
    const Connection onChange_ = Dbs::Assets().CollectionChangedUnthrottled.connect([this](const auto& change) {
        hadUpload_ |= change.item && change.item->IsUploading() && change.item->BatchID() == batchID_;
    });
};

/// Removes the mark PartlyUploaded from assets whose interrupted upload may have created a contribution on the portal.
/// The sync has just deleted such contributions. But it only knows those that existed at `requestedAt`, when it
/// requested the portal's list. So an asset keeps the mark if its contribution may have been created later.
void ClearUnansweredRequests(const Batch& batch, const DateTime& requestedAt) {
    for (const auto& asset : batch.Assets())
        if (asset->PartlyUploaded() && !asset->IsOnKRT() && !asset->IsInQueue() && !asset->IsUploading()
            && requestedAt > asset->AskedForUntil())
            asset->SetPartlyUploadedAndNotify(false);
}

int CountSkipped(const KRT_Contributions& contributions, const Batch& batch) {
    return int(std::ranges::count_if(contributions, [&](const KRT_Contribution& contribution) {
        const auto asset = Dbs::Assets().GetForKRTID(contribution.id);
        return !asset || asset->BatchID() != batch.ID();
    }));
}

/// Gets the contributions of the batch, and updates its assets. Returns nothing if the next sync has to get the batch
/// again.
Task<std::optional<PulledBatch>> PullBatchAsync(std::shared_ptr<Batch> batch, std::stop_token stop) {
    const BatchSnapshot snapshot(*batch);
    PulledBatch pulled{.ID = batch->ID(), .KRTUpdatedAt = batch->Data().KRTUpdatedAt};
    const DateTime requestedAt = KRT::EstimateNowByPortalClock();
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
        // Skip queued and partly uploaded assets: the upload stores the portal's answers itself. There is one
        // exception. An upload may have lost the answer to a submission, and may not run again for a long time. If the
        // portal shows this submission, apply it now.
        const bool resolvesDoubt = hasNewSubmission && found->SubmissionInDoubt() && !found->IsUploading();
        if (found && !resolvesDoubt
            && (found->IsInQueue() || found->IsUploading() || (isPartlyUploaded && !found->IsDeleted()))) {
            // If the portal has a submission of this asset that the catalogue doesn't know yet, the asset's upload
            // usually fetches it. But the user may take the asset out of the upload queue before that. So let the next
            // sync get the batch again.
            isComplete &= !hasNewSubmission;
            continue;
        }
        if (found ? snapshot.HasChanged(*found) || AssetMetadataWriter::IsBeingWrittenToPortal(found->ID())
                  : snapshot.HadUpload())
            isComplete = false;
        else if (!contribution.AwaitsFirstFile() || (found && !isPartlyUploaded))
            Store(contribution, found, *batch);
        else if (found || BatchOnKRT::IsLeftoverOfInterruptedUpload(contribution, *batch)) {
            // An upload of this program has created this contribution, but never sent a file for it. So delete it.
            const bool isDeleted = co_await KRTCmd::SafeDeleteContributionAsync(batch->KRTID(), contribution.id);
            allDeleted &= isDeleted;
            anyDeleted |= isDeleted;
        }
    }
    // After a deletion, get the batch's number of contributions from the portal. Otherwise a full batch would still
    // look full.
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
