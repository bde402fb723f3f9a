#include "upload/AssetSubmission.h"

#include "base/Clock.h"
#include "catalogue/Tags.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macros.h"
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
#include "upload/AssetMetadata.h"
#include "upload/Attempts.h"
#include "upload/BatchOnKRT.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

/// Who has just changed an asset may not have finished the word.
constexpr qint64 AfterEditMs = 2'000;

} // namespace

void AssetSubmission::Log(const HistoryItem& job, const std::exception_ptr& failure) {
    if (IsSubmittedAlready(failure))
        Dbs::History().Add(job, Env::rsc(Phrase::OK) % u", " % Env::rsc(Phrase::AlreadySubmitted));
    else
        AddToHistory(job, failure);
}

Task<> AssetSubmission::SubmitAsync() {
    HistoryItem job = NewJob(Env::rsc(Phrase::Submitting) % Literals::LabelSeparator % LabelOf(asset_));
    const auto failure = co_await FailureOf(NoticingLossAsync(SubmitWithNewFilesAsync(&job)));
    Log(job, failure);
    if (!failure || IsSubmittedAlready(failure)) {
        MarkSubmitted(AssetStatus::Submitted);
        // They are still there if the portal was late to confirm the files.
        if (!asset_.ReImported())
            co_await DeleteFullResFilesAsync();
        co_return co_await SendLateEditsAsync();
    }
    if (FailureAs<UnusableFile>(failure) || (portalLacksFiles_ && co_await AreFilesThereAsync())) {
        // No further submission could succeed, but another upload can, with another file if need be.
        MoveOn(AssetStatus::Ready);
        asset_.SetCorePartlyUploaded(true);
        // Or the next start would take it for one that the portal has lost.
        if (!co_await FailureOf(RequireSavedAsync()))
            co_await DiscardContributionAsync();
        // Its place is free again, also in a full batch. Only the counts are at stake.
        co_await FailureOf(BatchOnKRT::UpdateFromKRT(asset_.BatchID(), stop_));
    } else {
        // The next one links the releases that this one could not.
        LeaveQueue(AssetStatus::ReadySubmit, failure);
    }
    std::rethrow_exception(failure);
}

Task<> AssetSubmission::ResubmitWithRetriesAsync() {
    for (Attempts attempts;; co_await attempts.PauseAsync(stop_)) {
        HistoryItem job = NewJob(Phrase::Resubmitting, Phrase::ResubmittingAgain, attempts.Retry());
        const QString bucket = Dbs::Options().UploadRegionBucket(asset_.Type(), attempts.Retry() > 0);
        const auto failure = co_await FailureOf(NoticingLossAsync(ResubmitAsync(bucket, &job)));
        Log(job, failure);
        if (!failure || IsSubmittedAlready(failure)) {
            MarkSubmitted(AssetStatus::Resubmitted);
            co_return co_await SendLateEditsAsync();
        }
        VL::ReportAppEvent(AppEvent::ResubmissionFailed, failure);
        if (!attempts.MayFollow(failure)) {
            LeaveQueue(AssetStatus::ReadyResubmit, failure);
            std::rethrow_exception(failure);
        }
    }
}

/// An uploaded asset can get another file while it has errors.
Task<> AssetSubmission::SubmitWithNewFilesAsync(HistoryItem* job) {
    if (asset_.ReImported())
        co_await TakeNewsAsync();
    co_await ReplaceFilesIfNewAsync(Dbs::Options().UploadRegionBucket(asset_.Type(), false), job);
    co_await WriteAndSubmitAsync(AssetStatus::Submitted);
}

/// Before the portal gets another file, since what it reads there may take the place of what it has.
Task<> AssetSubmission::TakeNewsAsync() {
    const auto contribution = co_await GetContributionAsync(stop_);
    RequireUnsubmitted(contribution);
    AssetMetadata::TakeNews(asset_, contribution);
}

Task<> AssetSubmission::ResubmitAsync(QString bucket, HistoryItem* job) {
    co_await TakeNewsAsync();
    co_await ReplaceFilesIfNewAsync(bucket, job);
    const auto failure = co_await FailureOf(ResubmitWithFilesAsync());
    if ((portalLacksFiles_ || FailureAs<UnusableFile>(failure)) && co_await AreFilesThereAsync())
        asset_.SetCoreReImported(true);
    if (failure)
        std::rethrow_exception(failure);
}

Task<> AssetSubmission::ResubmitWithFilesAsync() {
    try {
        co_await AssetMetadata::PushAsync(context_.Asset, stop_);
    } catch (const MetadataRefused&) {
        // It may only lack the releases. The last write before the submission will tell.
    }
    co_await LinkReleasesAsync();
    co_await WriteAndSubmitAsync(AssetStatus::Resubmitted);
}

Task<> AssetSubmission::ReplaceFilesIfNewAsync(QString bucket, HistoryItem* job) {
    if (!asset_.ReImported())
        co_return;
    AssetFileUpload files(context_, *job);
    co_await files.ReplaceAsync(bucket);
    files.RequireUnchanged();
    asset_.TakeFileAsSent();
}

Task<> AssetSubmission::LinkReleasesAsync() {
    ReleaseUpload releases(context_);
    co_await releases.LinkReleasesAsync();
}

void AssetSubmission::RequireFit() const {
    if (asset_.IsDeleted())
        throw APIFatalException(Env::rsc(Phrase::AssetDeletedMeanwhile));
    // One of its releases may have got the error.
    if (!asset_.IsInQueue() || asset_.HasErrors())
        throw APIFatalException(Env::rsc(Phrase::AssetLeftQueueMeanwhile));
    if (asset_.ReImported())
        throw Exception(Env::rsc(Phrase::FileChangedDuringUpload, asset_.FileOrRasterOrigName()));
}

Task<> AssetSubmission::WriteAndSubmitAsync(AssetStatus submitted) {
    portalLacksFiles_ = isInDoubt_ = false;
    co_await WaitForSubmittable();
    // Also after a kill nobody would know.
    asset_.SetCoreSubmissionInDoubt(true);
    const auto failure = co_await FailureOf(SendWithRetriesAsync(submitted));
    if (asset_.SubmissionInDoubt() && !isInDoubt_)
        asset_.SetCoreSubmissionInDoubt(false);
    if (failure)
        std::rethrow_exception(failure);
}

/// While the portal is busy the user may cancel, or go on editing. So each attempt starts with the asset as it is then.
Task<> AssetSubmission::SendWithRetriesAsync(AssetStatus submitted) {
    for (Attempts attempts({5'000, 30'000});; co_await attempts.PauseAsync(stop_)) {
        isPortalBusy_ = false;
        const auto failure = co_await FailureOf(WriteLastEditsAndSendAsync(submitted));
        if (!failure)
            co_return;
        if (!isPortalBusy_ || !attempts.MayFollow(failure))
            std::rethrow_exception(failure);
    }
}

bool AssetSubmission::IsBeingEdited() const {
    const qint64 editedAt = asset_.ChangeStamp() / DateTime::TicksPerMillisecond;
    return Dbs::UndoHandler().IsBeingEdited(asset_.ID())
           || (editedAt > 0 && Clock::Current().Elapsed() - editedAt < AfterEditMs);
}

/// Typed keywords reach the portal only by the terms that they turn out to mean.
Task<> AssetSubmission::LookUpKeywordsAsync() const {
    const auto isUnknown = [](const QString& text) { return !Dbs::Tags().ContainsKey(text); };
    QStringList unknown = asset_.Keywords().Texts;
    unknown.removeIf(std::not_fn(isUnknown));
    if (unknown.isEmpty())
        co_return;
    Macros::LookupKeywords().Request(unknown, {context_.Asset});
    while (Macros::LookupKeywords().Running())
        co_await Delay(100, stop_);
    for (const QString& text : asset_.Keywords().Texts)
        if (isUnknown(text))
            throw Exception(Env::rsc(Phrase::KeywordNotLookedUp, text));
}

Task<> AssetSubmission::WriteLastEditsAndSendAsync(AssetStatus submitted) {
    // Nothing can be changed after the submission, so it waits until the user's last edit has arrived. Half of one may
    // be an error.
    AssetMetadata metadata(context_.Asset, stop_);
    KRT_Contribution contribution;
    do {
        while (IsBeingEdited())
            co_await Delay(AfterEditMs, stop_);
        co_await LookUpKeywordsAsync();
        RequireFit();
        if (!AreReleasesLinked())
            co_await LinkReleasesAsync();
        contribution = co_await metadata.WriteAsync();
        // After a kill nothing else would tell what the reviewers got.
        co_await RequireSavedAsync();
    } while (!metadata.IsCurrent() || !AreReleasesLinked() || IsBeingEdited());
    if (Dbs::Options().Is(Switch::LogSubmitKeywordCheck))
        VL::ReportAppEvent(AppEvent::SubmitKeywordCheck, nullptr,
                           metadata.AsLogStr() + "\nAnswer: " + QString::fromUtf8(Json::Write(contribution)));

    RequireFit();
    if (!contribution.submittable) {
        portalLacksFiles_ = !contribution.file_uploaded;
        VL::ReportAppEvent(AppEvent::ContributionNotSubmittable, nullptr,
                           QStringLiteral("Batch: %1, contribution: %2").arg(BatchKRTID(), asset_.KRTID()));
        throw Exception((Env::rsc(Phrase::PortalDoesNotAcceptYet) + ' ' + contribution.ErrorStr()).trimmed());
    }
    co_await SendSubmitAsync(submitted);
}

/// From here on nobody may cancel it, or the asset would be in doubt.
Task<> AssetSubmission::SendSubmitAsync(AssetStatus submitted) {
    ThrowIfStopped(stop_);
    isInDoubt_ = true;
    const auto failure = co_await FailureOf(KRTCmd::SubmitContributionAsync(asset_, {}));
    if (!failure) {
        // At once, or the user could go on editing what the portal no longer takes.
        MarkSubmitted(submitted);
        co_await BatchOnKRT::LogReleases(asset_.BatchID(), AppEvent::SubmittedReleases, stop_);
        co_return;
    }
    // It may be only the answer that got lost.
    const auto now = co_await GetContributionAsync({});
    isInDoubt_ = false;
    VL::ReportAppEvent(AppEvent::SubmitCallFailed, failure, QString::fromUtf8(Json::Write(now)));
    if (TakeUnknownSubmission(now))
        co_return;
    const auto* refusal = FailureAs<APIHttpException>(failure);
    isPortalBusy_ = refusal && refusal->Status() && refusal->WorthRetrying();
    std::rethrow_exception(failure);
}

/// Those that were made while the request to submit was on its way. What the portal doesn't take stays marked as
/// unsent, which keeps it from being overwritten by a sync.
Task<> AssetSubmission::SendLateEditsAsync() {
    if (!AssetMetadata::HasLateEdits(asset_))
        co_return;
    const auto job = NewJob(Env::rsc(Phrase::SendChangesToPortal) % Literals::LabelSeparator % LabelOf(asset_));
    const bool isTooLate = hadErrors_ || asset_.ReImported();
    std::exception_ptr failure;
    if (!isTooLate)
        failure = co_await FailureOf(WriteLateEditsAsync());
    if (isTooLate || IsSubmittedAlready(failure))
        failure = std::make_exception_ptr(Exception(Env::rsc(Phrase::EditCameAfterSubmission)));
    AddToHistory(job, failure);
    if (failure)
        std::rethrow_exception(failure);
}

Task<> AssetSubmission::WriteLateEditsAsync() {
    if (!AreReleasesLinked())
        co_await LinkReleasesAsync();
    co_await AssetMetadata::PushAsync(context_.Asset, stop_);
}

} // namespace Velmora
