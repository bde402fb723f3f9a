#include "upload/AssetUpload.h"

#include "catalogue/AssetTexts.h"
#include "operations/Macros.h"
#include "portal/KRT.h"
#include "portal/KRTCmd.h"
#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batch.h"
#include "submission/History.h"
#include "upload/AssetFileUpload.h"
#include "upload/AssetMetadataWriter.h"
#include "upload/BatchOnKRT.h"
#include "upload/FileToSend.h"
#include "upload/Macro_UpdateBatches.h"
#include "upload/ReleaseUpload.h"
#include "upload/RetrySchedule.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

/// True if the upload counts as successful although the portal hasn't accepted everything: the user can correct the
/// refused fields later, without sending the file again. But if the portal has accepted no keywords at all, the upload
/// has failed.
bool IsFixableByUser(const KRT_Contribution& answer) {
    static const QStringList tolerated{"keywords", "caption", "headline", "release"};
    return !answer.keywords.empty()
           && (!answer.HasErrors() || std::ranges::any_of(*answer.errors, [](const auto& error) {
                  return tolerated.contains(error.first);
              }));
}

} // namespace

Task<> AssetUpload::UploadAssetWithRetriesAsync() {
    for (RetrySchedule attempts;;) {
        HistoryItem job = CreateHistoryItem(Phrase::Upload, Phrase::UploadingAgain, attempts.GetRetryNumber());
        const QString bucket = Dbs::Options().UploadRegionBucket(asset_.Type(), attempts.GetRetryNumber() > 0);
        const auto failure = co_await CatchFailure(UploadAssetAsync(bucket, &job));
        const bool willRetry = failure && attempts.ShouldRetryAfter(failure);
        if (failure)
            VL::ReportAppEvent(AppEvent::AssetUploadFailed, failure);
        // Sometimes the portal can't find a contribution that it has just created. The next attempt usually succeeds,
        // so the history shows this failure only if it is the last one.
        if (!willRetry || !CastFailure<APIContributionNotFoundException>(failure))
            RecordAttempt(job, failure);
        if (willRetry)
            co_await attempts.PauseAsync(stop_);
        else if (failure)
            LeaveQueue(AssetStatus::Ready, failure);

        // Refresh the number of assets in the batch. The upload can go on without it, so ignore a failure. KRTCmd has
        // already reported it.
        if (!stop_.stop_requested())
            co_await CatchFailure(BatchOnKRT::UpdateFromKRT(asset_.BatchID(), stop_));
        if (!failure)
            co_return co_await SendUnsentEditsAsync(metadataRefusal_);
        if (!willRetry)
            std::rethrow_exception(failure);
    }
}

Task<> AssetUpload::UploadAssetAsync(QString bucket, HistoryItem* job) {
    AssetMetadataWriter::ThrowIfNoPortalRulesForType(asset_);
    leftover_ = Leftover::Nothing;
    if (asset_.IsOnKRT())
        leftover_ = co_await CleanUpInterruptedUploadAsync();
    if (leftover_ == Leftover::Submission)
        co_return QueueToFetchSubmissionResult();
    if (leftover_ == Leftover::Nothing)
        co_await RequireFilesAndStoreDigestsAsync();
    // The submission checks this again. But if the user has to decide first, don't send a large file in vain.
    co_await RequireConsentToOldPictureAsync();
    if (leftover_ == Leftover::Nothing)
        co_await CreateContributionAsync(bucket);
    if (const auto failure = co_await CatchFailure(UploadFilesAndMetadataAsync(job))) {
        if (IsSubmittedAlready(failure))
            co_return QueueToFetchSubmissionResult();
        // If the portal has the files and this computer no longer does, keep the contribution (the portal's record of
        // the asset): it may have the only copy. Also keep it if the user has cancelled an upload that needn't send the
        // files again. The local files may be on a drive that doesn't respond, and the cancellation would wait for it.
        const bool isCancelledWithOldFiles = leftover_ == Leftover::WholeFile && stop_.stop_requested();
        if (!isCancelledWithOldFiles && (!areFilesSent_ || co_await AreLocalFilesUnchangedAsync()))
            co_await DiscardContributionAsync();
        RequireBatchOnPortal();
        std::rethrow_exception(failure);
    }
    asset_.SetPartlyUploadedAndNotify(false);

    if (asset_.HasLocalReleases())
        SetAssetStatus(AssetStatus::QueuedReleases);
    else
        QueueSubmissionIfEnabled();
    if (areFilesConfirmed_)
        co_await DeleteLocalUploadCopiesAsync();
}

void AssetUpload::RecordAttempt(HistoryItem job, const std::exception_ptr& failure) const {
    const bool isSubmittedAlready = leftover_ == Leftover::Submission;
    // If the portal already had the files, this attempt has only sent the asset's fields and keywords. If the history
    // called that an upload, users would believe that the portal has a new version of their file.
    const bool hasOnlySentChanges = leftover_ == Leftover::WholeFile;
    // Add nothing if the next step reports the result: AssetSubmission finds out what became of an earlier submission,
    // and changes that the portal has refused are sent again.
    if (!failure && (isSubmittedAlready || (hasOnlySentChanges && metadataRefusal_)))
        return;
    if (hasOnlySentChanges)
        job.Action = AssetTexts::DescribeAction(Phrase::SendChangesToPortal, asset_);
    if (hasOnlySentChanges && !failure)
        Dbs::History().Add(job, Env::rsc(Phrase::OK) % u", " % Env::rsc(Phrase::FileNotSentAgain));
    else
        AddToHistory(std::move(job), failure);
}

Task<AssetUpload::Leftover> AssetUpload::CleanUpInterruptedUploadAsync() {
    // A sync may still be sending edits to this contribution. Wait for the portal's answer. If it came after the
    // contribution was deleted, the asset would lose its title and other fields.
    std::optional<KRT_Contribution> contribution;
    try {
        contribution = co_await AssetMetadataWriter::GetContributionBetweenWritesAsync(context_.Asset, stop_);
    } catch (const APIHttpException&) {
        if (!IsNotFound(std::current_exception()))
            throw;
    }
    if (contribution) {
        if (contribution->HasUnrecordedSubmission(asset_))
            co_return Leftover::Submission;
        CopyEditsFromPortal(*contribution);
        if (co_await HasCurrentFileAsync(*contribution))
            co_return Leftover::WholeFile;
    }
    co_await RequireFilesAndStoreDigestsAsync();
    if (const auto failure = co_await DiscardContributionAsync())
        std::rethrow_exception(failure);
    co_return Leftover::Nothing;
}

Task<bool> AssetUpload::HasCurrentFileAsync(KRT_Contribution contribution) const {
    // An illustration may have two files, but the portal confirms only one. If the upload was interrupted before it had
    // sent both, send them again if they still exist on this computer.
    const bool canKeepPortalFile = asset_.AssetMediaType() != MediaType::Illustration || asset_.RawUploadedAt()
                                   || !co_await FileToSend::DoAllExistAsync(asset_, stop_);
    co_return contribution.file_uploaded && !contribution.UploadIsInvalid() && !asset_.ReImported()
        && canKeepPortalFile;
}

void AssetUpload::RequireBatchOnPortal() const {
    if (const auto batch = asset_.Batch(); batch && batch->IsGoneFromKRT())
        throw APIFatalException(Env::rsc(Phrase::BatchGoneMoveAssets, batch->Name()));
}

void AssetUpload::RequireBatchAcceptsAsset() const {
    const auto batch = asset_.Batch();
    if (!batch || batch->Status() == BatchStatus::New)
        throw APIFatalException(Env::rsc(Phrase::NoUploadToUnreadyBatch, asset_.BatchName()));
    if (batch->IsPortfolio())
        throw APIFatalException(Env::rsc(Phrase::NoUploadToPortfolioBatch) % Literals::LabelSeparator % batch->Name());
    if (batch->Status() == BatchStatus::Closed)
        throw APIFatalException(Env::rsc(Phrase::NoUploadToClosedBatch, batch->Name()));
    RequireBatchOnPortal();
    if (Asset::TypeForBatchType(batch->Type()) != asset_.Type())
        throw APIFatalException(Env::rsc(Phrase::AssetTypeDoesNotFitBatch, asset_.TypeStr(), batch->TypeStr()));
    if (batch->Data().AssetCount >= batch->MaxAssetCount())
        throw APIFatalException(Env::rsc(Phrase::NoUploadToFullBatch, batch->Name()));
}

Task<> AssetUpload::CreateContributionAsync(QString bucket) {
    co_await BatchOnKRT::UpdateFromKRTAndCleanupIfNeededAsync(asset_.BatchID(), context_.Asset, stop_);
    RequireBatchAcceptsAsset();
    if (asset_.Batch()->StockDirty())
        Macros::UpdateBatches().Request(asset_.BatchID());
    co_await RetryWhileBusyAsync([&] { return CreateContributionOnPortalAsync(bucket); }, stop_);
}

Task<> AssetUpload::CreateContributionOnPortalAsync(QString bucket) {
    if (asset_.PartlyUploaded())
        co_await BatchOnKRT::DeleteLeftoversOfInterruptedUploadsAsync(context_.Asset, stop_);
    ThrowIfStopped(stop_);
    // Save the time of this request. If its answer is lost, BatchOnKRT::IsLeftoverOfInterruptedUpload uses this time to
    // find the contribution that the portal created.
    asset_.MarkContributionCreationRequested(KRT::EstimateNowByPortalClock());
    co_await SaveCatalogueOrThrowAsync();
    try {
        const auto answer = co_await KRTCmd::CreateContributionAsync(asset_, bucket, stop_);
        if (answer.contribution_id.isEmpty())
            throw APIParseException(nullptr);
        asset_.StoreIDOfNewContribution(answer.contribution_id, ReleaseUpload::GetKeysToFindReleasesOnPortal(asset_));
    } catch (const std::exception&) {
        const auto* refusal = CastFailure<APIHttpException>(std::current_exception());
        const bool isBusy = refusal && refusal->Text().contains(PortalProtocol::Marker::CreationBusy);
        // If the portal has clearly refused the request, it hasn't created a contribution. After any other failure, it
        // may have created one, and the next upload has to look for it.
        if (isBusy || (refusal && !refusal->WorthRetrying()))
            asset_.SetPartlyUploadedAndNotify(false);
        else
            asset_.MarkContributionCreationInDoubt(KRT::EstimateNowByPortalClock());
        throw;
    }
}

Task<> AssetUpload::UploadFilesAndMetadataAsync(HistoryItem* job) {
    areFilesSent_ = leftover_ == Leftover::WholeFile;
    // Save the contribution's ID first. Otherwise, if the program is killed now, the next upload of the asset would
    // create a second contribution.
    co_await SaveCatalogueOrThrowAsync();
    AssetFileUpload files(context_, *job);
    if (!areFilesSent_)
        co_await files.UploadAsync();
    areFilesSent_ = true;
    asset_.SetRawUploadedAt(DateTime::UtcNow());

    AssetMetadataWriter metadata(context_.Asset, stop_);
    auto contribution = co_await WriteMetadataToPortalAsync(&metadata);
    // The portal may not have read the metadata in the file yet, and would then overwrite the fields that were just
    // written. So wait until it has read them, and write the fields again. If the asset is submitted right away,
    // AssetSubmission does this.
    if (asset_.StockDirty() && !contribution.MetadataExtractionDone()
        && !Dbs::Options().Is(MiscFlag::SubmitAfterUpload)) {
        co_await WaitForSubmittable();
        contribution = co_await WriteMetadataToPortalAsync(&metadata);
    }
    co_await files.RequireUnchangedFilesAsync();
    if (asset_.ReImported())
        asset_.SetReImportedAndNotify(false);
    // The portal may still find that the files are damaged. They would have to be sent again, so keep the local copies
    // until the portal has read the files.
    areFilesConfirmed_ = contribution.file_uploaded && contribution.MetadataExtractionDone();
    if (!contribution.master_id.isEmpty())
        asset_.SetMasterIDAndNotify(contribution.master_id);
    asset_.SetRawUploadedAt(DateTime::UtcNow());
    Dbs::Admin().Change([](AdminFields& f) { f.LastUploadOn = DateTime::UtcNow(); });
}

Task<KRT_Contribution> AssetUpload::WriteMetadataToPortalAsync(AssetMetadataWriter* metadata) {
    KRT_Contribution answer;
    metadataRefusal_ = {};
    try {
        answer = co_await metadata->WriteToPortalAsync();
    } catch (const MetadataRefused& refusal) {
        answer = refusal.Answer();
        if (!IsFixableByUser(answer))
            throw;
        metadataRefusal_ = std::current_exception();
    }
    if (!answer.file_uploaded)
        VL::ReportAppEvent(AppEvent::FileNotMarkedUploaded, nullptr,
                           metadata->AsLogStr() + "\nAnswer: " + QString::fromUtf8(Json::Write(answer)));
    co_return answer;
}

} // namespace Velmora
