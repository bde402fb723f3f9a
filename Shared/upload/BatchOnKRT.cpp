#include "upload/BatchOnKRT.h"

#include "catalogue/Assets.h"
#include "portal/KRTCmd.h"
#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "upload/RetrySchedule.h"

namespace Velmora {

namespace {

/// Returns a copy of the batch that can be edited. Null if the batch was deleted.
std::shared_ptr<Batch> CopyBatch(const QUuid& batchID) {
    const auto stored = Dbs::Batches()[batchID];
    return stored ? std::make_shared<Batch>(*stored) : nullptr;
}

/// Returns the portal's ID of the batch. Empty if the batch isn't on the portal, or was deleted.
QString GetKRTID(const QUuid& batchID) {
    const auto stored = Dbs::Batches()[batchID];
    return stored ? stored->KRTID() : QString();
}

/// True if the contribution has no usable file, and therefore only takes up space in the batch. False if it was
/// submitted before, even if its file is invalid now: the user may be replacing this file.
bool LacksUsableFile(const KRT_Contribution& contribution) {
    return contribution.AwaitsFirstFile() || (contribution.UploadIsInvalid() && !contribution.submitted_at);
}

/// True if a failed upload of this program has left the contribution behind, so that it can be deleted. Other
/// contributions must stay: somebody may be uploading them on the web site or from another computer, or the portal may
/// not have confirmed their files yet.
bool IsAbandonedUpload(const KRT_Contribution& contribution, const Batch& batch, const Asset* uploadingAsset) {
    if (const auto asset = Dbs::Assets().GetForKRTID(contribution.id))
        return asset->PartlyUploaded() && !asset->IsInQueue() && !asset->IsUploading();
    return BatchOnKRT::IsLeftoverOfInterruptedUpload(contribution, batch, uploadingAsset);
}

/// True if the portal may have created the contribution for this asset. The program stores the time span in which the
/// portal may have handled the asset's request, and the contribution must be from this time span.
bool WasCreatedDuringRequest(const Asset& asset, const KRT_Contribution& contribution) {
    const auto until = asset.AskedForUntil();
    return contribution.CreatedAt() > asset.AskedForAfter() && (!until || contribution.CreatedAt() <= until);
}

/// Looks for an open and empty batch on the portal that has the same name and type, and that no other batch with assets
/// in the catalogue uses. Returns a batch without an ID if there is none.
Task<KRT_SubmissionBatch> FindEmptyAsync(Batch batch, std::stop_token stop) {
    for (int page = 1;; ++page) {
        const auto answer = co_await KRTCmd::GetSubmissionBatchesAsync(page, Dbs::Admin().Data().IntegrationID, stop);
        for (const KRT_SubmissionBatch& found : answer.items) {
            const auto localBatch = Dbs::Batches().GetForKRTID(found.id);
            if (found.submission_name == batch.Name() && found.Type() == batch.Type() && found.contributions_count == 0
                && found.Status() != BatchStatus::Closed && (!localBatch || localBatch->LocalAssetCount() == 0))
                co_return found;
        }
        if (answer.items.empty() || !answer.meta || answer.meta->total_items <= page * PortalProtocol::BatchPageSize)
            co_return {};
    }
}

Task<QString> CreateOrFindAsync(Batch batch, std::stop_token stop) {
    std::exception_ptr refusal;
    try {
        co_return (co_await KRTCmd::CreateSubmissionBatchAsync(batch, stop)).id;
    } catch (const APIKRTException&) {
        refusal = std::current_exception();
    }
    // The portal already has a batch with this name. An earlier attempt may have created it although its answer was
    // lost. If that batch is empty, use it, and send it the changes that the user has made since.
    const auto found = co_await FindEmptyAsync(batch, stop);
    if (found.id.isEmpty())
        std::rethrow_exception(refusal);
    batch.Change([&](BatchFields& f) { f.KRTID = found.id; });
    batch.TrackEditForPortal(found.CopyWithPortalValues(batch));
    if (batch.StockDirty())
        co_await KRTCmd::UpdateSubmissionBatchAsync(batch, stop);
    co_return found.id;
}

/// Removes a duplicate of the batch from the catalogue, and moves its assets to the batch. Such a duplicate appears if
/// a sync finds the new batch on the portal before this program has stored its ID: the sync then adds it as another
/// batch.
void MergeDuplicateBatch(const QString& krtID, const QUuid& batchID) {
    const auto duplicate = Dbs::Batches().GetForKRTID(krtID);
    if (!duplicate || duplicate->ID() == batchID)
        return;
    for (const auto& asset : duplicate->Assets()) {
        const auto copy = std::make_shared<Asset>(*asset);
        copy->SetBatchID(batchID);
        Dbs::Assets().AddOrUpdate(copy, false);
    }
    const QUuid active = Dbs::Admin().Data().ActiveBatchID;
    Dbs::Batches().Remove(duplicate);
    Dbs::Admin().SetActiveBatchID(active == duplicate->ID() ? batchID : active);
}

void MarkGoneFromPortal(const QUuid& batchID) {
    if (const auto batch = CopyBatch(batchID)) {
        batch->Change([](BatchFields& f) { f.Flags |= BatchFields::GoneFromKRTFlag; });
        Dbs::Batches().AddOrUpdate(batch);
    }
}

} // namespace

Task<> BatchOnKRT::CreateOnKRTWithRetriesAsync(QUuid batchID, std::stop_token stop) {
    for (RetrySchedule attempts; const auto batch = Dbs::Batches()[batchID]; co_await attempts.PauseAsync(stop)) {
        HistoryItem job(HistoryItemType::Upload);
        job.BatchName = batch->Name();
        job.Action = QStringLiteral("%1: %2, %3").arg(Env::rsc(Phrase::CreatingBatch), batch->TypeStr(), batch->Name());
        if (attempts.GetRetryNumber() > 0)
            job.Action += " (" + Env::rsc(Phrase::RetryCount, attempts.GetRetryNumber()) + ')';
        const auto failure = co_await CatchFailure(CreateOnKRTAsync(batchID, stop));
        AddToHistory(job, failure);
        if (!failure) {
            // After a successful creation, the status is Active. If it is still Ready, the user has changed the type of
            // the batch during the request, and the portal's new batch has the wrong type. So create another one.
            if (const auto currentBatch = Dbs::Batches()[batchID];
                currentBatch && currentBatch->Status() == BatchStatus::Ready)
                co_await CreateOnKRTWithRetriesAsync(batchID, stop);
            co_return;
        }
        VL::ReportAppEvent(AppEvent::BatchNotCreated, failure);
        if (!attempts.ShouldRetryAfter(failure))
            std::rethrow_exception(failure);
    }
}

Task<> BatchOnKRT::CreateOnKRTAsync(QUuid batchID, std::stop_token stop) {
    const auto sentBatch = CopyBatch(batchID);
    if (!sentBatch || sentBatch->Status() != BatchStatus::Ready)
        co_return;
    const QString krtID = co_await CreateOrFindAsync(*sentBatch, stop);
    const auto currentBatch = Dbs::Batches()[batchID];
    if (!currentBatch)
        co_return;
    // The portal can't change the type of a batch. So if the user has chosen another type during the request, don't use
    // the portal's new batch. It stays there empty, and the caller creates one of the right type.
    if (currentBatch->Type() != sentBatch->Type())
        co_return;
    MergeDuplicateBatch(krtID, batchID);
    const auto batch = CopyBatch(batchID);
    batch->Change([&](BatchFields& f) {
        f.KRTID = krtID;
        f.KRTCreatedAt = DateTime::Now();
        f.Status = BatchStatus::Active;
    });
    // The user may have edited the batch during the request. Mark these edits as unsent, or the next update from the
    // portal would undo them.
    batch->TrackEditForPortal(*sentBatch);
    Dbs::Batches().AddOrUpdate(batch);
    // Save the new ID. Otherwise, if the program is killed now, the next upload would create the batch again, and the
    // portal would refuse the name.
    co_await SaveCatalogueOrThrowAsync();
}

Task<> BatchOnKRT::UpdateFromKRT(QUuid batchID, std::stop_token stop) {
    const QString krtID = GetKRTID(batchID);
    if (krtID.isEmpty())
        co_return;
    KRT_SubmissionBatch answer;
    try {
        answer = co_await KRTCmd::GetSubmissionBatchAsync(krtID, stop);
    } catch (const std::exception&) {
        if (IsNotFound(std::current_exception()))
            MarkGoneFromPortal(batchID);
        throw;
    }
    // Reject an answer without the batch's ID. Otherwise the batch in the catalogue would lose its ID, too.
    if (answer.id != krtID)
        throw APIParseException(nullptr);
    if (const auto batch = CopyBatch(batchID)) {
        ReadFromKRT(*batch, answer);
        Dbs::Batches().AddOrUpdate(batch);
    }
}

Task<> BatchOnKRT::UpdateFromKRTAndCleanupIfNeededAsync(QUuid batchID, std::shared_ptr<Asset> uploadingAsset,
                                                        std::stop_token stop) {
    const QString krtID = GetKRTID(batchID);
    if (krtID.isEmpty() || Dbs::Options().Is(Switch::SkipBatchCleanBeforeUpload))
        co_return;
    try {
        co_await UpdateFromKRT(batchID, stop);
        const auto batch = Dbs::Batches()[batchID];
        if (!batch || batch->Data().AssetCount < batch->MaxAssetCount())
            co_return;
        const auto contributions = co_await KRTCmd::GetContributionsAsync(krtID, stop);
        // Choose all contributions before deleting the first one. During the deletions, another upload may send its
        // file and then fail. Its contribution would then be deleted too, because `contributions` still says that it
        // has no file.
        QStringList abandonedIDs;
        for (const auto& contribution : contributions)
            if (LacksUsableFile(contribution) && IsAbandonedUpload(contribution, *batch, uploadingAsset.get()))
                abandonedIDs << contribution.id;
        for (const QString& id : abandonedIDs)
            co_await KRTCmd::SafeDeleteContributionAsync(krtID, id);
        co_await UpdateFromKRT(batchID, stop);
    } catch (...) {
        VL::ReportAppEvent(AppEvent::FailedContributionsNotDeleted, std::current_exception());
    }
}

bool BatchOnKRT::IsLeftoverOfInterruptedUpload(const KRT_Contribution& contribution, const Batch& batch,
                                               const Asset* uploadingAsset) {
    if (!contribution.AwaitsFirstFile() || Dbs::Assets().GetForKRTID(contribution.id))
        return false;
    bool wasRequested = false;
    for (const auto& asset : batch.Assets()) {
        const bool lacksAnswer = asset->PartlyUploaded() && !asset->IsOnKRT();
        if (!lacksAnswer || !WasCreatedDuringRequest(*asset, contribution)
            || !asset->AskedForFileNames().contains(contribution.file_name)
            || !asset->AskedForFileNames().contains(contribution.raster_file_name))
            continue;
        // If this asset's upload is still running, it may yet get the answer with the contribution's ID, and use the
        // contribution. So the contribution isn't a leftover.
        if (asset->IsUploading() && asset.get() != uploadingAsset)
            return false;
        wasRequested = true;
    }
    return wasRequested;
}

Task<> BatchOnKRT::DeleteLeftoversOfInterruptedUploadsAsync(std::shared_ptr<Asset> asset, std::stop_token stop) {
    const QString krtID = GetKRTID(asset->BatchID());
    if (krtID.isEmpty())
        co_return;
    const auto contributions = co_await KRTCmd::GetContributionsAsync(krtID, stop);
    QStringList orphanIDs;
    for (const auto& contribution : contributions)
        if (const auto batch = asset->Batch();
            batch && IsLeftoverOfInterruptedUpload(contribution, *batch, asset.get()))
            orphanIDs << contribution.id;
    // Throw if one of these contributions can't be deleted. Otherwise the asset would get a new contribution, and the
    // program would no longer look for the old one.
    for (const QString& id : orphanIDs)
        if (const auto failure = co_await CatchFailure(KRTCmd::DeleteContributionAsync(krtID, id, stop));
            failure && !IsNotFound(failure))
            std::rethrow_exception(failure);
}

Task<> BatchOnKRT::LogReleases(QUuid batchID, AppEvent event, std::stop_token stop) {
    const QString krtID = GetKRTID(batchID);
    if (krtID.isEmpty())
        co_return;
    try {
        const auto releases = co_await KRTCmd::GetReleaseMetadataAsync(krtID, stop);
        VL::ReportAppEvent(event, nullptr, QString::fromUtf8(Json::Write(releases)));
    } catch (...) {
        VL::ReportAppEvent(AppEvent::ReleasesNotReported, std::current_exception());
    }
}

} // namespace Velmora
