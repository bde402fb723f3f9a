#include "upload/UploadStep.h"

#include "catalogue/AssetTexts.h"
#include "portal/KRTCmd.h"
#include "portal/PortalProtocol.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Options.h"
#include "submission/Batch.h"
#include "upload/AssetMetadataWriter.h"
#include "upload/BatchOnKRT.h"
#include "upload/CancellableFileReader.h"
#include "upload/FileToSend.h"

namespace Velmora {

namespace {

constexpr int Unprocessable = 422;

constexpr int MaxPolls = 180;
constexpr qint64 PollPauseMs = 5'000;

/// The portal needs time to process this many keywords. So WaitForSubmittable doesn't ask it before 30 seconds have
/// passed since the upload.
constexpr int ManyKeywords = 45;
constexpr qint64 ManyKeywordsDelayMs = 30'000;

} // namespace

QString UploadStep::BatchKRTID() const {
    const auto batch = asset_.Batch();
    return batch ? batch->KRTID() : QString();
}

HistoryItem UploadStep::CreateHistoryItem(const QString& action) const {
    HistoryItem job(HistoryItemType::Upload);
    job.Action = action;
    job.BatchName = asset_.BatchName();
    return job;
}

HistoryItem UploadStep::CreateHistoryItem(Phrase firstAction, Phrase retryAction, int retryNumber) const {
    return CreateHistoryItem(
        retryNumber > 0
            ? Env::rsc(retryAction, AssetTexts::GetLabel(asset_))
            : QStringLiteral("%1 – %2: %3").arg(Env::rsc(firstAction), asset_.TypeStr(), AssetTexts::GetLabel(asset_)));
}

void UploadStep::SetAssetStatus(AssetStatus status) const {
    const bool hasLeftQueue = !asset_.IsInQueue();
    // If an edit has taken the asset out of the upload queue (UnqueuedByEdit), undoing the edit puts it back. But after
    // this step has taken the asset out, an undo must not put it back.
    if (!IsOneOf(status, {AssetStatus::QueuedReleases, AssetStatus::QueuedSubmit}))
        asset_.SetUnqueuedByEditAndNotify(false);
    // An edit during this step may have given the asset the status Revise, which means that the user still has to
    // correct the asset. So keep this status.
    if (asset_.StoredStatus() == AssetStatus::Revise)
        return;
    asset_.SetStatusAndNotify(status);
    if (hasLeftQueue)
        asset_.RemoveFromUploadQueue();
    // The asset may have got errors during the step. If it is no longer in the queue, give it the status that shows
    // them.
    if (!asset_.IsInQueue())
        asset_.UpdateStatusAfterEdit(false);
}

void UploadStep::LeaveQueue(AssetStatus status, const std::exception_ptr& failure) const {
    if (context_.StaysQueued(failure))
        return;
    // After "Cancel Upload", the program must not submit the asset before the user asks for it again.
    if (CastFailure<TaskCancelled>(failure))
        asset_.SetSubmissionRequested(false);
    SetAssetStatus(status);
}

void UploadStep::QueueSubmissionIfEnabled() const {
    const bool isRequestedByUser = asset_.SubmissionRequested();
    const bool isEnabled = isRequestedByUser || Dbs::Options().Is(MiscFlag::SubmitAfterUpload);
    if (isEnabled)
        asset_.SetUploadOrderAndNotify(Asset::NextFreeUploadOrder());
    asset_.SetSubmissionRequested(false);
    asset_.SetAutoSubmitQueuedAndNotify(isEnabled && !isRequestedByUser);
    SetAssetStatus(isEnabled ? AssetStatus::QueuedSubmit : AssetStatus::ReadySubmit);
}

void UploadStep::QueueToFetchSubmissionResult() const {
    asset_.SetPartlyUploadedAndNotify(false);
    SetAssetStatus(AssetStatus::QueuedSubmit);
}

Task<> UploadStep::SendUnsentEditsAsync(std::exception_ptr refusalToReport) const {
    if (asset_.IsInQueue() || !asset_.StockDirty() || !asset_.AllowedUpdateToKRT())
        co_return;
    const auto job = CreateHistoryItem(AssetTexts::DescribeAction(Phrase::SendChangesToPortal, asset_));
    if (!refusalToReport)
        refusalToReport = co_await CatchFailure(AssetMetadataWriter::PushToPortalAsync(context_.Asset, stop_));
    AddToHistory(job, refusalToReport);
    if (refusalToReport)
        std::rethrow_exception(refusalToReport);
}

Task<KRT_Contribution> UploadStep::GetContributionAsync(std::stop_token stop) const {
    return KRTCmd::GetContributionAsync(BatchKRTID(), asset_.KRTID(), std::move(stop));
}

void UploadStep::RequireNoUnrecordedSubmission(const KRT_Contribution& contribution) const {
    if (contribution.HasUnrecordedSubmission(asset_))
        throw SubmittedAlready(contribution);
}

bool UploadStep::IsSubmittedAlready(const std::exception_ptr& failure) {
    const auto* http = CastFailure<APIHttpException>(failure);
    return CastFailure<SubmittedAlready>(failure)
           || (http && http->Status() == Unprocessable
               && http->Text().contains(PortalProtocol::Marker::AlreadySubmitted));
}

Task<> UploadStep::RunAndDetectDeletedContributionAsync(Task<> work) const {
    const auto failure = co_await CatchFailure(std::move(work));
    if (!failure)
        co_return;
    if (!IsNotFound(failure) || !co_await IsContributionGoneAsync())
        std::rethrow_exception(failure);
    // The message below advises the user to move the asset to another batch. That is forbidden while the asset is
    // marked as "submission in doubt", so remove this mark.
    asset_.SetSubmissionInDoubtAndNotify(false);
    throw APIFatalException(Env::rsc(Phrase::AssetGoneFromPortal));
}

/// A proxy or a gateway may also answer "not found". If the program believed it, the user would upload the asset a
/// second time. So look for the contribution in the portal's list.
Task<bool> UploadStep::IsContributionGoneAsync() const {
    // If the portal has deleted the batch, the contribution is deleted too.
    if (const auto failure = co_await CatchFailure(BatchOnKRT::UpdateFromKRT(asset_.BatchID(), stop_)))
        co_return IsNotFound(failure);
    try {
        const auto contributions = co_await KRTCmd::GetContributionsAsync(BatchKRTID(), stop_);
        co_return std::ranges::count(contributions, asset_.KRTID(), &KRT_Contribution::id) == 0;
    } catch (const std::exception&) {
        // KRTCmd has already reported this failure.
        co_return false;
    }
}

void UploadStep::CopyEditsFromPortal(const KRT_Contribution& contribution) const {
    // Until the program has sent all fields, the contribution only has the metadata in the asset's file.
    if (!asset_.NeedsFullWrite())
        AssetMetadataWriter::MergePortalChanges(asset_, contribution);
}

Task<Failure> UploadStep::DiscardContributionAsync() const {
    asset_.SetPartlyUploadedAndNotify(true);
    // This request has no stop token: it has to clean up even after the user has cancelled the upload.
    auto failure = co_await CatchFailure(KRTCmd::DeleteContributionAsync(BatchKRTID(), asset_.KRTID(), {}));
    if (IsNotFound(failure) && co_await IsContributionGoneAsync())
        failure = {};
    if (!failure)
        asset_.ForgetContribution();
    co_return failure;
}

Task<> UploadStep::RequireFilesAndStoreDigestsAsync() const {
    const auto files = FileToSend::ListFor(asset_);
    if (files.empty())
        throw AssetFileFailure();
    for (const FileToSend& file : files) {
        const PathInfo current = co_await CancellableFileReader::CheckAsync(file.Path, stop_);
        if (!current.Exists || current.IsFolder)
            throw AssetFileFailure(Phrase::UploadFileNotReadable, file.RasterName);
        // A copy never changes, unless it is damaged. AssetFileUpload checks its digest. Compare the digest here only
        // if the size is wrong, since older versions of the program kept the old size when the user replaced a file.
        if (file.IsCopy && file.Size > 0 && current.Size != file.Size
            && (file.Digest.isEmpty()
                || co_await OnPool([path = file.Path] { return Util::CalcMD5FileHash(path); }) != file.Digest))
            throw UnusableFile(Phrase::NotTheAddedFile, file.RasterName);
    }
    // Don't compare the user's own files if the upload needs none of them. After "Cancel Upload", the comparison would
    // throw TaskCancelled, and the upload wouldn't clean up on the portal.
    if (std::ranges::all_of(files, &FileToSend::IsCopy))
        co_return;
    for (const ChangedFile& file : co_await FindAndStoreChangesAsync({asset_.SharedData()}, stop_)) {
        const QString rasterName = file.IsRaster ? asset_.RasterOrigName() : QString();
        if (file.HasCopy)
            continue;
        switch (file.Change) {
        case FileChange::Metadata:
            asset_.SetAddedFileAndNotify({file.File}, file.IsRaster);
            break;
        case FileChange::Picture:
            throw UnusableFile(Phrase::NotTheAddedFile, rasterName);
        case FileChange::OtherPhotoOrClip:
            throw UnusableFile(Phrase::OtherFileHasThisName, rasterName);
        default:
            throw AssetFileFailure(Phrase::UploadFileNotReadable, rasterName);
        }
    }
}

Task<> UploadStep::RequireConsentToOldPictureAsync() const {
    for (const ChangedFile& file : co_await FindAndStoreChangesAsync({asset_.SharedData()}, stop_)) {
        const auto isSameChange = [&](const ChangedFile& accepted) {
            return accepted.AssetID == file.AssetID && accepted.IsRaster == file.IsRaster
                   && accepted.AddedDigest == file.AddedDigest
                   && accepted.File.PictureDigest == file.File.PictureDigest;
        };
        if (file.Change == FileChange::Picture && MustUserKnow(asset_, file)
            && std::ranges::none_of(context_.AcceptedChanges, isSameChange))
            throw NoConsentToOldPicture(AssetTexts::GetLabel(asset_, file.IsRaster));
    }
}

Task<> UploadStep::DeleteLocalUploadCopiesAsync() const {
    // Deleting a large video can take long, so do it on the pool.
    return OnPool([copy = Asset(asset_)] { copy.DeleteFullResFiles(); });
}

Task<> UploadStep::WaitForSubmittable() const {
    if (asset_.TermCount() >= ManyKeywords) {
        const auto uploadedAt = asset_.UploadedAt();
        const auto elapsedMs = uploadedAt ? qint64(DateTime::UtcNow().MillisecondsSince(*uploadedAt)) : 0;
        if (elapsedMs < ManyKeywordsDelayMs)
            co_await Delay(std::min(ManyKeywordsDelayMs - elapsedMs, ManyKeywordsDelayMs), stop_);
    }
    for (int poll = 0; poll < MaxPolls; ++poll) {
        ThrowIfStopped(stop_);
        const auto contribution = co_await GetContributionAsync(stop_);
        RequireNoUnrecordedSubmission(contribution);
        if (contribution.UploadIsInvalid()) {
            CopyEditsFromPortal(contribution);
            throw UnusableFile();
        }
        if (contribution.MetadataExtractionDone()) {
            asset_.SetMasterIDAndNotify(contribution.master_id);
            co_return;
        }
        co_await Delay(PollPauseMs, stop_);
    }
}

} // namespace Velmora
