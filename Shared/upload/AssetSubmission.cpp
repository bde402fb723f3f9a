#include "upload/AssetSubmission.h"

#include "base/Clock.h"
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
#include "runtime/Literals.h"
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

/// Who has just changed an asset may not have finished the word.
constexpr qint64 MinMsSinceLastEdit = 2'000;

} // namespace

bool AssetSubmission::IsAutoSubmitDisabled(const Asset& asset) {
    return asset.Status() == AssetStatus::QueuedSubmit && asset.QueuedByUpload()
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
    if (const QStringList unsentKeywords = AssetMetadataWriter::KeywordsAwaitingChoice(asset_);
        !unsentKeywords.isEmpty())
        result += u", " % Env::rsc(Phrase::KeywordsNotSubmitted, unsentKeywords.join(u", "));
    Dbs::History().Add(job, result);
    return true;
}

void AssetSubmission::ApplyUnrecordedSubmission(const KRT_Contribution& contribution) {
    if (!contribution.master_id.isEmpty())
        asset_.SetCoreMasterID(contribution.master_id);
    // What an upload had written before it was cut short still counts as unsent.
    AssetMetadataWriter::MergePortalChanges(asset_, contribution);
    // A state that isn't known here says only that it is on its way.
    const AssetStatus status = contribution.Status();
    MarkSubmitted(status == AssetStatus::Unknown ? AssetStatus::Submitted : status, contribution.SubmittedAt());
}

void AssetSubmission::MarkSubmitted(AssetStatus status, std::optional<DateTime> submittedAt) {
    // A moment later the form would drop what was typed. Other assets can wait until it is whole.
    if (Dbs::UndoHandler().IsBeingEdited(asset_.ID()))
        Dbs::UndoHandler().FinalCommitRequested(asset_.ID());
    canSendLateEdits_ = !asset_.HasErrors() && !AssetMetadataWriter::HasKeywordsToLookUp(asset_);
    asset_.SetCoreSubmittedWithVL(true);
    asset_.SetKRTUpdatedAt(KRT::GetPortalTime());
    asset_.ApplySubmissionResult(status, submittedAt);
    asset_.SetCoreLateEditsUnreported(AssetMetadataWriter::HasUnsentEdits(asset_));
}

Task<> AssetSubmission::SubmitAsync() {
    HistoryItem job = NewHistoryItem(Env::rsc(Phrase::Submitting) % Literals::LabelSeparator % GetAssetLabel(asset_));
    const QString bucket = Dbs::Options().UploadRegionBucket(asset_.Type(), false);
    const auto failure =
        co_await CatchFailure(RunAndDetectDeletionAsync(SendFilesAndSubmitAsync(AssetStatus::Submitted, bucket, &job)));
    if (RecordJobResult(job, failure, AssetStatus::Submitted))
        co_return co_await FinishSubmissionAsync();
    if (CastFailure<UnusableFile>(failure)
        || (CastFailure<FilesNotConfirmed>(failure) && co_await AreFilesThereAsync())) {
        // No further submission could succeed, but another upload can, with another file if need be.
        SetNextStatus(AssetStatus::Ready);
        asset_.SetCorePartlyUploaded(true);
        // Or the next start would take it for one that the portal has lost.
        if (!co_await CatchFailure(SaveOrThrowAsync()))
            co_await DiscardContributionAsync();
        // Its place is free again, also in a full batch. Only the counts are at stake.
        co_await CatchFailure(BatchOnKRT::UpdateFromKRT(asset_.BatchID(), stop_));
    } else {
        // The next one links the releases that this one could not.
        LeaveQueue(AssetStatus::ReadySubmit, failure);
    }
    std::rethrow_exception(failure);
}

Task<> AssetSubmission::ResubmitWithRetriesAsync() {
    // Somebody may have taken releases off on the web site since.
    context_.Links.remove(asset_.KRTID());
    for (RetrySchedule attempts;; co_await attempts.PauseAsync(stop_)) {
        HistoryItem job = NewHistoryItem(Phrase::Resubmitting, Phrase::ResubmittingAgain, attempts.GetRetryNumber());
        const QString bucket = Dbs::Options().UploadRegionBucket(asset_.Type(), attempts.GetRetryNumber() > 0);
        const auto failure = co_await CatchFailure(
            RunAndDetectDeletionAsync(SendFilesAndSubmitAsync(AssetStatus::Resubmitted, bucket, &job)));
        if (RecordJobResult(job, failure, AssetStatus::Resubmitted))
            co_return co_await FinishSubmissionAsync();
        VL::ReportAppEvent(AppEvent::ResubmissionFailed, failure);
        if ((CastFailure<FilesNotConfirmed>(failure) || CastFailure<UnusableFile>(failure))
            && co_await AreFilesThereAsync())
            asset_.SetCoreReImported(true);
        if (!attempts.ShouldRetryAfter(failure)) {
            LeaveQueue(AssetStatus::ReadyResubmit, failure);
            std::rethrow_exception(failure);
        }
    }
}

/// With its new files, if it has any. An uploaded asset can get another file while it has errors.
Task<> AssetSubmission::SendFilesAndSubmitAsync(AssetStatus submittedStatus, QString bucket, HistoryItem* job) {
    AssetMetadataWriter::RequireFieldRules(asset_);
    if (asset_.ReImported()) {
        // What the portal reads in another file may take the place of what it has.
        const auto contribution = co_await GetContributionAsync(stop_);
        RequireNoUnrecordedSubmission(contribution);
        AssetMetadataWriter::MergePortalChanges(asset_, contribution);
        AssetFileUpload files(context_, *job);
        co_await files.ReplaceAsync(bucket);
        co_await files.RequireUnchangedAsync();
        asset_.MarkFileSent();
    }
    co_await WriteAndSubmitAsync(submittedStatus);
}

Task<> AssetSubmission::LinkReleasesIfNeededAsync() {
    if (ReleaseUpload::AreLinked(context_))
        co_return;
    ReleaseUpload upload(context_);
    co_await upload.LinkReleasesAsync();
}

void AssetSubmission::RequireReadyToSubmit() const {
    // That is what the user wants, and no failure.
    if (asset_.IsDeleted())
        throw TaskCancelled();
    // One of its releases may have got the error.
    if (!asset_.IsInQueue() || asset_.HasErrors())
        throw APIFatalException(Env::rsc(Phrase::AssetLeftQueueMeanwhile));
    if (asset_.ReImported())
        throw Exception(Env::rsc(Phrase::FileChangedDuringUpload, asset_.FileOrRasterOrigName()));
}

/// While the portal is busy the user may cancel, or go on editing. So each attempt starts with the asset as it is then.
Task<> AssetSubmission::WriteAndSubmitAsync(AssetStatus submittedStatus) {
    co_await WaitForSubmittable();
    for (RetrySchedule attempts({5'000, 30'000});; co_await attempts.PauseAsync(stop_)) {
        // Also after a kill nobody would know.
        asset_.SetCoreSubmissionInDoubt(true);
        if (const auto failure = co_await CatchFailure(WriteLastEditsAsync())) {
            asset_.SetCoreSubmissionInDoubt(false);
            std::rethrow_exception(failure);
        }
        const auto refusal = co_await SendSubmitRequestAsync(submittedStatus);
        if (!refusal)
            co_return;
        if (!IsTemporaryRefusal(refusal) || !attempts.ShouldRetryAfter(refusal))
            std::rethrow_exception(refusal);
    }
}

bool AssetSubmission::IsBeingEdited() const {
    const qint64 editedAt = asset_.LastChangeTicks() / DateTime::TicksPerMillisecond;
    // Releases that are being added go on their assets one by one.
    return Dbs::UndoHandler().IsBeingEdited(asset_.ID()) || PendingUserDecision::Affects(asset_)
           || Macros::AddReleases().IsAddingFor(asset_.ID())
           || (editedAt > 0 && Clock::Current().MonotonicMs() - editedAt < MinMsSinceLastEdit);
}

/// Typed keywords reach the portal only by the terms that they turn out to mean.
Task<> AssetSubmission::LookUpKeywordsAsync() const {
    // Others may be typed meanwhile.
    for (QHash<QString, QString> lookedUp;
         AssetMetadataWriter::HasKeywordsToLookUp(asset_) && lookedUp != asset_.Keywords().AutoMatch;) {
        lookedUp = asset_.Keywords().AutoMatch;
        const auto failure =
            co_await CatchFailure(Macro_LookupKeywords::MatchPendingKeywordsAsync({context_.Asset}, stop_));
        if (IsOutage(failure))
            for (const QString& text : asset_.Keywords().Texts)
                if (asset_.Keywords().AutoMatch.contains(text) && !Dbs::Tags().ContainsKey(text))
                    // As without an answer to anything else, it is tried again.
                    throw APIHttpException({}, Env::rsc(Phrase::KeywordNotLookedUp, text));
        if (failure)
            std::rethrow_exception(failure);
    }
}

/// Nothing can be changed after the submission, so it waits until the user's last edit has arrived. Half of one may be
/// an error.
Task<> AssetSubmission::WriteLastEditsAsync() {
    AssetMetadataWriter metadata(context_.Asset, stop_);
    KRT_Contribution contribution;
    do {
        co_await context_.WaitForUser([this] { return IsBeingEdited(); });
        co_await LookUpKeywordsAsync();
        RequireReadyToSubmit();
        co_await LinkReleasesIfNeededAsync();
        contribution = co_await metadata.WriteAsync();
        // After a kill nothing else would tell what the reviewers got.
        co_await SaveOrThrowAsync();
    } while (!metadata.HasSentAllEdits() || !ReleaseUpload::AreLinked(context_) || IsBeingEdited());
    if (Dbs::Options().Is(Switch::LogSubmitKeywordCheck))
        VL::ReportAppEvent(AppEvent::SubmitKeywordCheck, nullptr,
                           metadata.AsLogStr() + "\nAnswer: " + QString::fromUtf8(Json::Write(contribution)));

    RequireReadyToSubmit();
    // The user may have taken until the next morning, and another computer has gone on.
    RequireNoUnrecordedSubmission(contribution);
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

/// Returns why the portal has not taken it. Nobody may cancel it, or the asset would be in doubt, as it is when this
/// throws.
Task<Failure> AssetSubmission::SendSubmitRequestAsync(AssetStatus submittedStatus) {
    auto failure = co_await CatchFailure(KRTCmd::SubmitContributionAsync(asset_, {}));
    if (!failure) {
        // At once, or the user could go on editing what the portal no longer takes.
        MarkSubmitted(submittedStatus);
        co_await BatchOnKRT::LogReleases(asset_.BatchID(), AppEvent::SubmittedReleases, stop_);
        co_return failure;
    }
    // It may be only the answer that got lost.
    const auto contribution = co_await GetContributionAsync({});
    VL::ReportAppEvent(AppEvent::SubmitCallFailed, failure, QString::fromUtf8(Json::Write(contribution)));
    if (contribution.HasUnrecordedSubmission(asset_)) {
        ApplyUnrecordedSubmission(contribution);
        co_return {};
    }
    asset_.SetCoreSubmissionInDoubt(false);
    co_return failure;
}

Task<> AssetSubmission::FinishSubmissionAsync() {
    // They are still there if the portal was late to confirm the files, or has just got others.
    if (!asset_.ReImported())
        co_await DeleteFullResFilesAsync();
    co_await SendLateEditsAsync();
}

/// Those that were made while the request to submit was on its way. What the portal doesn't take stays marked as
/// unsent, which keeps it from being overwritten by a sync.
Task<> AssetSubmission::SendLateEditsAsync() {
    // One that came back by now takes them along with its next submission.
    if (asset_.IsDeleted() || asset_.AllowEdit() || !AssetMetadataWriter::HasUnsentEdits(asset_))
        co_return;
    const auto job =
        NewHistoryItem(Env::rsc(Phrase::SendChangesToPortal) % Literals::LabelSeparator % GetAssetLabel(asset_));
    const bool isTooLate = !canSendLateEdits_ || asset_.ReImported();
    std::exception_ptr failure;
    if (!isTooLate)
        failure = co_await CatchFailure(WriteLateEditsAsync());
    if (isTooLate || IsSubmittedAlready(failure))
        failure = std::make_exception_ptr(Exception(Env::rsc(Phrase::EditCameAfterSubmission)));
    AddToHistory(job, failure);
    // The history ends with the program, so after a quit the next sync tells it.
    if (!CastFailure<TaskCancelled>(failure))
        asset_.SetCoreLateEditsUnreported(false);
    if (failure)
        std::rethrow_exception(failure);
}

Task<> AssetSubmission::WriteLateEditsAsync() {
    co_await LinkReleasesIfNeededAsync();
    co_await AssetMetadataWriter::PushAsync(context_.Asset, stop_);
}

} // namespace Velmora
