#include "upload/AssetSubmission.h"

#include "base/Clock.h"
#include "catalogue/AssetTexts.h"
#include "catalogue/PendingUserDecision.h"
#include "catalogue/Tags.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macros.h"
#include "portal/KRT.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Options.h"
#include "submission/History.h"
#include "undo/UndoHandler.h"
#include "upload/AssetFileUpload.h"
#include "upload/AssetMetadataWriter.h"
#include "upload/BatchOnKRT.h"
#include "upload/RetrySchedule.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

/// The minimum time between the last edit of an asset and its submission. The user may still be typing.
constexpr qint64 MinMsSinceLastEdit = 2'000;

} // namespace

bool AssetSubmission::IsAutoSubmitDisabled(const Asset& asset) {
    return asset.Status() == AssetStatus::QueuedSubmit && asset.AutoSubmitQueued()
           && !Dbs::Options().Is(MiscFlag::SubmitAfterUpload);
}

bool AssetSubmission::RecordJobResult(const HistoryItem& job, const std::exception_ptr& failure,
                                      AssetStatus submittedStatus) {
    const bool isSubmittedAlready = IsSubmittedAlready(failure);
    if (failure && !isSubmittedAlready) {
        AddToHistory(job, failure);
        return false;
    }
    QString result = Env::rsc(Phrase::OK);
    if (isSubmittedAlready) {
        result += u", " % Env::rsc(Phrase::AlreadySubmitted);
        if (const auto* submission = CastFailure<SubmittedAlready>(failure))
            ApplyUnrecordedSubmission(submission->Contribution());
        else
            MarkSubmitted(submittedStatus);
    }
    if (const QStringList unsentKeywords = AssetMetadataWriter::GetUnknownOrAmbiguousKeywords(asset_);
        !unsentKeywords.isEmpty())
        result += u", " % Env::rsc(Phrase::KeywordsNotSubmitted, unsentKeywords.join(u", "));
    Dbs::History().Add(job, result);
    return true;
}

void AssetSubmission::ApplyUnrecordedSubmission(const KRT_Contribution& contribution) {
    if (!contribution.master_id.isEmpty())
        asset_.SetMasterIDAndNotify(contribution.master_id);
    // An interrupted upload may have sent edits that the catalogue still counts as unsent. Compare the asset with the
    // contribution to find out.
    AssetMetadataWriter::MergePortalChanges(asset_, contribution);
    // Even if the contribution has a state that this program doesn't know, it is submitted.
    const AssetStatus status = contribution.Status();
    MarkSubmitted(status == AssetStatus::Unknown ? AssetStatus::Submitted : status, contribution.SubmittedAt());
}

void AssetSubmission::MarkSubmitted(AssetStatus status, std::optional<DateTime> submittedAt) {
    // Store the text that the user is typing for this asset. Once the asset is submitted, its form doesn't accept the
    // text any more.
    if (Dbs::UndoHandler().IsBeingEdited(asset_.ID()))
        Dbs::UndoHandler().FinalCommitRequested(asset_.ID());
    canSendLateEdits_ = !asset_.HasErrors() && !AssetMetadataWriter::HasKeywordsToLookUp(asset_);
    asset_.SetSubmittedByThisProgramAndNotify(true);
    asset_.SetKRTUpdatedAt(KRT::EstimateNowByPortalClock());
    asset_.ApplySubmissionResult(status, submittedAt);
    asset_.SetEditsMayBeTooLateAndNotify(AssetMetadataWriter::HasUnsentEdits(asset_));
}

Task<> AssetSubmission::SubmitAsync() {
    HistoryItem job = CreateHistoryItem(AssetTexts::DescribeAction(Phrase::Submitting, asset_));
    const QString bucket = Dbs::Options().UploadRegionBucket(asset_.Type(), false);
    const auto failure = co_await CatchFailure(
        RunAndDetectDeletedContributionAsync(RunStepsUntilSubmittedAsync(AssetStatus::Submitted, bucket, &job)));
    if (RecordJobResult(job, failure, AssetStatus::Submitted))
        co_return co_await DeleteLocalCopiesAndSendLateEditsAsync();
    if (CastFailure<NoConsentToOldPicture>(failure)) {
        // The user now has two choices: replace the file, or queue the asset again, so that the agency gets the old
        // version of the file.
        asset_.AllowReplacingFileBeforeSubmission();
        LeaveQueue(AssetStatus::Ready, failure);
    } else if (CastFailure<UnusableFile>(failure)
               || (CastFailure<FilesNotConfirmed>(failure) && co_await AreLocalFilesUnchangedAsync())) {
        // Submitting this contribution (the portal's record of the asset) again would fail too. So delete it, and let
        // the user upload the asset again, with another file if necessary.
        SetAssetStatus(AssetStatus::Ready);
        asset_.SetPartlyUploadedAndNotify(true);
        // Save first that the upload is incomplete. Otherwise, if the program is killed after the deletion, it would
        // later report that somebody has deleted the asset on the portal.
        if (!co_await CatchFailure(SaveCatalogueOrThrowAsync()))
            co_await DiscardContributionAsync();
        // Deleting the contribution has made room in the batch. Refresh the number of assets in the batch. The program
        // can go on without it, so ignore a failure.
        co_await CatchFailure(BatchOnKRT::UpdateFromKRT(asset_.BatchID(), stop_));
    } else {
        // ReadySubmit is right even if a release could not be linked, because the next submission links it.
        LeaveQueue(AssetStatus::ReadySubmit, failure);
    }
    std::rethrow_exception(failure);
}

Task<> AssetSubmission::ResubmitWithRetriesAsync() {
    // Forget which releases are linked: somebody may have removed links on the portal's web site.
    context_.Links.remove(asset_.KRTID());
    for (RetrySchedule attempts;; co_await attempts.PauseAsync(stop_)) {
        HistoryItem job = CreateHistoryItem(Phrase::Resubmitting, Phrase::ResubmittingAgain, attempts.GetRetryNumber());
        const QString bucket = Dbs::Options().UploadRegionBucket(asset_.Type(), attempts.GetRetryNumber() > 0);
        const auto failure = co_await CatchFailure(
            RunAndDetectDeletedContributionAsync(RunStepsUntilSubmittedAsync(AssetStatus::Resubmitted, bucket, &job)));
        if (RecordJobResult(job, failure, AssetStatus::Resubmitted))
            co_return co_await DeleteLocalCopiesAndSendLateEditsAsync();
        VL::ReportAppEvent(AppEvent::ResubmissionFailed, failure);
        if ((CastFailure<FilesNotConfirmed>(failure) || CastFailure<UnusableFile>(failure))
            && co_await AreLocalFilesUnchangedAsync())
            asset_.SetReImportedAndNotify(true);
        if (!attempts.ShouldRetryAfter(failure)) {
            LeaveQueue(AssetStatus::ReadyResubmit, failure);
            std::rethrow_exception(failure);
        }
    }
}

Task<> AssetSubmission::RunStepsUntilSubmittedAsync(AssetStatus submittedStatus, QString bucket, HistoryItem* job) {
    AssetMetadataWriter::ThrowIfNoPortalRulesForType(asset_);
    // Even the first submission may have new files, because the user can replace the files of an uploaded asset while
    // it has errors.
    if (asset_.ReImported())
        co_await SendNewFilesAsync(bucket, job);
    co_await WaitForSubmittable();
    for (RetrySchedule attempts({5'000, 30'000});; co_await attempts.PauseAsync(stop_)) {
        // SendEditsBeforeSubmissionAsync saves this mark. If the program is killed during the submission, its next
        // start knows that the result is uncertain.
        asset_.SetSubmissionInDoubtAndNotify(true);
        // The user may have edited the asset since the last attempt, so each attempt sends the latest edits first.
        if (const auto failure = co_await CatchFailure(SendEditsBeforeSubmissionAsync())) {
            asset_.SetSubmissionInDoubtAndNotify(false);
            std::rethrow_exception(failure);
        }
        const auto refusal = co_await SendSubmitRequestAsync(submittedStatus);
        if (!refusal)
            co_return;
        if (!IsTemporaryRefusal(refusal) || !attempts.ShouldRetryAfter(refusal))
            std::rethrow_exception(refusal);
    }
}

Task<> AssetSubmission::SendNewFilesAsync(QString bucket, HistoryItem* job) {
    // Get the portal's changes before sending the new file. Metadata that the portal reads in that file may overwrite
    // them.
    const auto contribution = co_await AssetMetadataWriter::GetContributionBetweenWritesAsync(context_.Asset, stop_);
    RequireNoUnrecordedSubmission(contribution);
    AssetMetadataWriter::MergePortalChanges(asset_, contribution);
    // Check first that the new files can be sent: the portal deletes the old ones when their replacement begins.
    co_await RequireFilesAndStoreDigestsAsync();
    co_await RequireConsentToOldPictureAsync();
    AssetFileUpload files(context_, *job);
    co_await files.ReplaceAsync(bucket);
    co_await files.RequireUnchangedFilesAsync();
    asset_.MarkFileSent();
}

Task<> AssetSubmission::LinkReleasesIfNeededAsync() {
    if (ReleaseUpload::AreReleasesLinkedToContribution(context_))
        co_return;
    ReleaseUpload upload(context_);
    co_await upload.LinkReleasesAsync();
}

void AssetSubmission::RequireReadyToSubmit() const {
    // If the user has deleted the asset, stop without reporting a failure.
    if (asset_.IsDeleted())
        throw TaskCancelled();
    // Check the errors too: if one of the asset's releases has just got an error, the asset leaves the queue only a
    // moment later.
    if (!asset_.IsInQueue() || asset_.HasErrors())
        throw APIFatalException(Env::rsc(Phrase::AssetLeftQueueMeanwhile));
    if (asset_.ReImported())
        throw Exception(Env::rsc(Phrase::FileChangedDuringUpload, asset_.FileOrRasterOrigName()));
}

bool AssetSubmission::IsUserEditingAsset() const {
    const qint64 editedAt = asset_.LastChangeTicks() / DateTime::TicksPerMillisecond;
    // While releases are being added to the asset, it counts as being edited. Otherwise it could be submitted without
    // some of them.
    return Dbs::UndoHandler().IsBeingEdited(asset_.ID()) || PendingUserDecision::BlocksUploadOf(asset_)
           || Macros::AddReleases().IsAddingFor(asset_.ID())
           || (editedAt > 0 && Clock::Current().MonotonicMs() - editedAt < MinMsSinceLastEdit);
}

/// Looks up the vocabulary terms of the keywords that the user has typed. Only terms can be sent to the portal.
Task<> AssetSubmission::AddTermsMatchingKeywordsAsync() const {
    // Repeat the lookup if the user types more keywords during it.
    for (QHash<QString, QString> lookedUp;
         AssetMetadataWriter::HasKeywordsToLookUp(asset_) && lookedUp != asset_.Keywords().AutoMatch;) {
        lookedUp = asset_.Keywords().AutoMatch;
        const auto failure =
            co_await CatchFailure(Macro_LookupKeywords::MatchPendingKeywordsAsync({context_.Asset}, stop_));
        if (IsOutage(failure))
            for (const QString& text : asset_.Keywords().Texts)
                if (asset_.Keywords().AutoMatch.contains(text) && !Dbs::Tags().ContainsKey(text))
                    // Throw an exception without an HTTP status. It counts as an outage, so the asset stays in the
                    // queue and is submitted later.
                    throw APIHttpException({}, Env::rsc(Phrase::KeywordNotLookedUp, text));
        if (failure)
            std::rethrow_exception(failure);
    }
}

/// Waits until the user has stopped editing the asset, and sends the last edits. The portal accepts no changes after
/// the submission. The check for errors also comes after the wait, because a half-typed text may look like an error.
Task<> AssetSubmission::SendEditsBeforeSubmissionAsync() {
    AssetMetadataWriter metadata(context_.Asset, stop_);
    KRT_Contribution contribution;
    do {
        co_await context_.WaitWhileUserIsBusy([this] { return IsUserEditingAsset(); });
        co_await AddTermsMatchingKeywordsAsync();
        RequireReadyToSubmit();
        co_await LinkReleasesIfNeededAsync();
        contribution = co_await metadata.WriteToPortalAsync();
        // Save which edits the portal has. If the program is killed during the submission, its next start has to know
        // what the reviewers got.
        co_await SaveCatalogueOrThrowAsync();
        // The program may have waited for the user all night. So check whether somebody has submitted the asset from
        // another computer meanwhile, and whether the user has retouched or exported its file again.
        RequireNoUnrecordedSubmission(contribution);
        co_await RequireConsentToOldPictureAsync();
    } while (!metadata.HasSentAllEdits() || !ReleaseUpload::AreReleasesLinkedToContribution(context_)
             || IsUserEditingAsset());
    if (Dbs::Options().Is(Switch::LogSubmitKeywordCheck))
        VL::ReportAppEvent(AppEvent::SubmitKeywordCheck, nullptr,
                           metadata.AsLogStr() + "\nAnswer: " + QString::fromUtf8(Json::Write(contribution)));

    RequireReadyToSubmit();
    if (!contribution.submittable) {
        VL::ReportAppEvent(AppEvent::ContributionNotSubmittable, nullptr,
                           QStringLiteral("Batch: %1, contribution: %2").arg(BatchKRTID(), asset_.KRTID()));
        const QString reason = (Env::rsc(Phrase::PortalDoesNotAcceptYet) + ' ' + contribution.ErrorStr()).trimmed();
        if (!contribution.file_uploaded)
            throw FilesNotConfirmed(reason);
        throw Exception(reason);
    }
    ThrowIfStopped(stop_);
    if (IsAutoSubmitDisabled(asset_))
        throw TaskCancelled();
}

/// The request can't be cancelled, because nobody would know whether it had arrived. If its result can't be found out,
/// this function throws, and the asset stays marked as in doubt.
Task<Failure> AssetSubmission::SendSubmitRequestAsync(AssetStatus submittedStatus) {
    auto failure = co_await CatchFailure(KRTCmd::SubmitContributionAsync(asset_, {}));
    if (!failure) {
        // Mark the asset as submitted before any other request. Otherwise the user could go on editing it, although the
        // portal accepts no more changes.
        MarkSubmitted(submittedStatus);
        co_await BatchOnKRT::LogReleases(asset_.BatchID(), AppEvent::SubmittedReleases, stop_);
        co_return failure;
    }
    // The submission may have arrived although its answer was lost, so ask the portal.
    const auto contribution = co_await GetContributionAsync({});
    VL::ReportAppEvent(AppEvent::SubmitCallFailed, failure, QString::fromUtf8(Json::Write(contribution)));
    if (contribution.HasUnrecordedSubmission(asset_)) {
        ApplyUnrecordedSubmission(contribution);
        co_return {};
    }
    asset_.SetSubmissionInDoubtAndNotify(false);
    // After an outage or a temporary refusal, the portal may have accepted the submission, but not show it yet. The
    // user can edit the asset until then. This flag lets a later sync report that these edits came too late.
    asset_.SetEditsMayBeTooLateAndNotify(IsOutage(failure) || IsTemporaryRefusal(failure));
    co_return failure;
}

Task<> AssetSubmission::DeleteLocalCopiesAndSendLateEditsAsync() {
    // The program keeps copies of the files until the portal has read them. Delete them now. But if the user has just
    // replaced a file, keep them, because the portal doesn't have the new file yet.
    if (!asset_.ReImported())
        co_await DeleteLocalUploadCopiesAsync();
    // If the asset can be edited, the reviewers have already sent it back. Its next submission includes these edits.
    if (asset_.IsDeleted() || asset_.AllowEdit() || !AssetMetadataWriter::HasUnsentEdits(asset_))
        co_return;
    const auto job = CreateHistoryItem(AssetTexts::DescribeAction(Phrase::SendChangesToPortal, asset_));
    const bool isTooLate = !canSendLateEdits_ || asset_.ReImported();
    std::exception_ptr failure;
    if (!isTooLate)
        failure = co_await CatchFailure(LinkReleasesIfNeededAsync());
    if (!isTooLate && !failure)
        failure = co_await CatchFailure(AssetMetadataWriter::PushToPortalAsync(context_.Asset, stop_));
    if (isTooLate || IsSubmittedAlready(failure))
        failure = std::make_exception_ptr(Exception(Env::rsc(Phrase::EditCameAfterSubmission)));
    AddToHistory(job, failure);
    // With the flag EditsMayBeTooLate, the next sync would report these edits in the history. AddToHistory has just
    // done that, so clear the flag. But keep it if this step was cancelled: the program is probably quitting, and the
    // new entry of the history isn't saved.
    if (!CastFailure<TaskCancelled>(failure))
        asset_.SetEditsMayBeTooLateAndNotify(false);
    if (failure)
        std::rethrow_exception(failure);
}

} // namespace Velmora
