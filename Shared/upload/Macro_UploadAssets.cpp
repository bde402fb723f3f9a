#include "upload/Macro_UploadAssets.h"

#include "catalogue/AssetTexts.h"
#include "catalogue/Assets.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macros.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/KeepAwake.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batch.h"
#include "undo/UndoHandler.h"
#include "upload/AssetSubmission.h"
#include "upload/AssetUpload.h"
#include "upload/BatchOnKRT.h"
#include "upload/ReleaseUpload.h"
#include "upload/RetrySchedule.h"

#include <QScopeGuard>
#include <QStringBuilder>

namespace Velmora {

namespace {

constexpr int MaxSlots = 10;
constexpr qint64 StartIntervalMs = 50;
constexpr qint64 PollIntervalMs = 100;

/// How often an asset may be tried again after an outage. If it still fails, the fault probably lies with this asset
/// alone, and the others must not wait for it any longer.
constexpr int MaxOutageRetries = 3;
constexpr qint64 OutageRecheckMs = 30'000;
constexpr qint64 MaxOutageMs = 3'600'000;

/// Suspends the calling coroutine and stores its handle, so that other code can resume it.
struct Suspend : std::suspend_always {
    std::coroutine_handle<>& handle;

    void await_suspend(std::coroutine_handle<> waiting) const { handle = waiting; }
};

/// True if the next step of the asset has to wait, for example because the user is replacing its file, moving it to
/// another batch, or adding releases to it.
bool IsOnHold(const Asset& asset) {
    const bool isLastStep = IsOneOf(asset.Status(), {AssetStatus::QueuedSubmit, AssetStatus::QueuedResubmit});
    return asset.GetUploadHoldReason() != Phrase::NoText
           || (isLastStep && Macros::AddReleases().IsAddingFor(asset.ID()));
}

} // namespace

Task<> Macro_UploadAssets::UploadAsync(std::vector<ChangedFile> acceptedChanges) {
    if (Running() || !TestAndReportExecIsAllowed())
        co_return;
    // Store the text that the user is typing. A click on the upload button doesn't do that, because the button never
    // gets the keyboard focus.
    Dbs::UndoHandler().CommitTypedTextAndEndEdit();
    HistoryItem job(HistoryItemType::Upload);
    job.Action = Env::rsc(Phrase::StartingUpload);
    const auto failure = co_await CatchFailure(RunAsync(std::move(acceptedChanges)));
    SetProgress(0);
    if (state_.Stop.stop_requested())
        Dbs::Admin().SetShutdownAfterUpload(false);
    if (failure) {
        AddToHistory(job, failure);
        if (CastFailure<TaskCancelled>(failure)) {
            ShowAndAnnounce(GetResultTextForUser(failure));
            co_return;
        }
        // Don't announce this text, because screen readers read the same text in the alert below.
        ReportAction(GetResultTextForUser(failure));
        Env::Platform().ShowAlertDialog(Env::rsc(Phrase::UploadNotStarted) % Literals::AlertLineBreak
                                            % GetUserReason(failure),
                                        AlertStyle::Warning);
        std::rethrow_exception(failure);
    }
    const int failureCount = state_.FailureCount;
    const QStringList reasons = state_.Failures.Texts();
    const auto queuedCount = Dbs::Assets().UploadQueue().size();
    // The user may have chosen to shut down the computer after the upload. Do so even if some assets have failed: the
    // user can take care of them later.
    if (state_.HadWork)
        Forget(Env::ShutDownComputerIfRequested());
    if (failureCount == 0)
        co_return;
    QStringList lines{Env::rsc(Phrase::UploadPartlyFailed, failureCount), Env::rsc(Phrase::HistoryShowsWhy)};
    lines << reasons;
    if (queuedCount > 0)
        lines << Env::rsc(Phrase::StillQueued, queuedCount);
    Env::Platform().ShowAlertDialog(lines.join(Literals::AlertLineBreak), AlertStyle::Warning);
}

void Macro_UploadAssets::CancelButKeepQueue() {
    // A stop request after the end would change GetResultText.
    if (!Running())
        return;
    // If the user has already cancelled the upload, the assets that are being uploaded have to leave the queue. So
    // don't keep them there.
    state_.KeepQueue = !state_.Stop.stop_requested();
    Cancel();
}

void Macro_UploadAssets::StopStep(const QUuid& assetID) {
    if (const auto step = state_.StepStopSources.find(assetID); step != state_.StepStopSources.end())
        step->request_stop();
}

bool Macro_UploadAssets::HasSubmittedSinceSync() const {
    return submittedOn_ > Dbs::Admin().Data().LastSyncOn;
}

bool Macro_UploadAssets::WasStepStopped(const std::stop_token& step) const {
    return step.stop_requested() && !state_.Stop.stop_requested();
}

Task<> Macro_UploadAssets::RunAsync(std::vector<ChangedFile> acceptedChanges) {
    const Run run(*this);
    state_ = {.Stop = run.Token(),
              .AcceptedChanges = std::move(acceptedChanges),
              .InitialQueueSize = qsizetype(Dbs::Assets().UploadQueue().size()),
              .SlotLimit = Dbs::Options().Is(Switch::ForceSequentialFileUpload) ? 1 : MaxSlots};
    // Forget which releases are linked: somebody may have removed links on the portal's web site.
    links_.clear();
    Dbs::Assets().MarkUploadsRunning(true);
    const auto atEnd = qScopeGuard([] { Dbs::Assets().MarkUploadsRunning(false); });
    co_await ThrowIfOutageAsync();
    // Announce the start only now: if the portal doesn't answer, an alert says that the upload could not be started.
    if (state_.InitialQueueSize > 0)
        Announced(Env::rsc(Phrase::Uploading));
    if (const auto failure = co_await CatchFailure(ProcessQueueAsync()))
        VL::ReportAppEvent(AppEvent::UploadLoopFailed, failure);
    if (state_.IsFinishing && state_.Outage) {
        HistoryItem job(HistoryItemType::Upload);
        job.Action = Env::rsc(Phrase::Uploading);
        AddToHistory(job, state_.Outage);
        ReportFailure({}, AppEvent::NextUploadNotStarted, state_.Outage);
    }
    // If there were failures, UploadAsync shows an alert, which screen readers read.
    if (state_.FailureCount > 0)
        ReportAction(GetResultText());
    else
        ShowAndAnnounce(GetResultText());
}

QString Macro_UploadAssets::GetResultText() const {
    if (state_.Stop.stop_requested())
        return Env::rsc(Phrase::Canceled);
    if (!state_.HadWork)
        return Env::rsc(Phrase::NothingQueued);
    const auto unsubmittedCount = std::ranges::count_if(state_.UnqueuedIDs, [](const QUuid& id) {
        const auto asset = Dbs::Assets()[id];
        return asset && asset->Status() == AssetStatus::ReadySubmit;
    });
    // If the program should have submitted these assets, the alert about failures already names them.
    if (unsubmittedCount == 0 || Dbs::Options().Is(MiscFlag::SubmitAfterUpload))
        return Env::rsc(Phrase::UploadEnded);
    return Env::rsc(Phrase::UploadEnded) % u'\n' % Env::rsc(Phrase::NotSubmittedYet, unsubmittedCount);
}

/// Checks that the portal answers and that the catalogue can be saved. Without that, a run can't start, and can't
/// continue after an outage. The portal comes first: if nobody is signed in, there is no point in waiting for the disk.
Task<> Macro_UploadAssets::ThrowIfOutageAsync() {
    co_await KRTCmd::SetKeywordsLocaleAsync(Dbs::Options().KeywordLanguage(), state_.Stop);
    co_await SaveCatalogueOrThrowAsync();
}

Task<> Macro_UploadAssets::ProcessQueueAsync() {
    const KeepAwake awake(Env::rsc(Phrase::Uploading));
    for (;;) {
        if (const auto failure = co_await CatchFailure(AddNextUploadTasks()))
            ReportFailure({}, AppEvent::NextUploadNotStarted, failure);
        if (HasOutage() && CanContinueRun() && FindNextAsset())
            co_await RecheckOutageAsync();
        else if (CanContinueRun() && HasOnlyAssetsOnHold())
            co_await WaitForMoreWorkAsync();
        else if (state_.RunningSteps > 0)
            co_await Suspend{{}, state_.SuspendedRun};
        else
            co_return;
    }
}

Task<> Macro_UploadAssets::RecheckOutageAsync() {
    const qint64 startedAt = Clock::Current().MonotonicMs();
    const QString saveError = Env::rsc(Phrase::ChangesNotSavedYet, Dbs::GetErrorOfLastSave());
    const QString action =
        Env::rsc(Phrase::WaitingToContinue, state_.Outage ? GetUserReason(state_.Outage) : saveError);
    ReportAction(action);
    // An outage may need many checks. Announce it only once.
    if (state_.OutageMs == 0)
        Announced(action);
    std::stop_source pauseStop;
    const std::stop_callback onStop(state_.Stop, [&] { pauseStop.request_stop(); });
    // When the user signs out, stop waiting. The check below then fails and ends the run.
    const Connection onSignOut = Dbs::Admin().CredentialsChanged.connect([&] { pauseStop.request_stop(); });
    co_await CatchFailure(Delay(OutageRecheckMs, pauseStop.get_token()));
    if (state_.Stop.stop_requested())
        co_return;
    state_.Outage = co_await CatchFailure(ThrowIfOutageAsync());
    state_.OutageMs += Clock::Current().MonotonicMs() - startedAt;
    state_.IsFinishing |=
        state_.Outage && (state_.OutageMs >= MaxOutageMs || CastFailure<APIKRTAuthException>(state_.Outage));
}

Task<> Macro_UploadAssets::AddNextUploadTasks() {
    while (CanStartAnotherAsset() && CanContinueRun() && !HasOutage()) {
        const auto asset = FindNextAsset();
        if (!asset)
            co_return;
        state_.HadWork = true;
        if (AssetSubmission::IsAutoSubmitDisabled(*asset)) {
            asset->RemoveFromUploadQueue();
            state_.UnqueuedIDs.insert(asset->ID());
            // The queue may contain thousands of such assets, so don't block the main thread.
            co_await Yield();
            continue;
        }
        if (const auto batch = asset->Batch(); batch && batch->IsLocal() && batch->Status() == BatchStatus::Ready) {
            ReportAction(Env::rsc(Phrase::CreatingBatch) % Literals::LabelSeparator % batch->Name());
            const auto failure =
                co_await CatchFailure(BatchOnKRT::CreateOnKRTWithRetriesAsync(batch->ID(), state_.Stop));
            if (failure && !PostponeOrReport(batch->ID(), batch->Name(), AppEvent::NextUploadNotStarted, failure))
                state_.SkippedIDs.insert(batch->ID());
            // The asset may have left the queue meanwhile, so look for the next one again.
            continue;
        }
        // A single video uses the whole bandwidth. So from now on, only one step works at a time.
        state_.IsSendingVideo = asset->AssetMediaType() == MediaType::Video;
        if (state_.IsSendingVideo)
            state_.SlotLimit = 1;
        Forget(UploadAssetAsync(asset));
        co_await Delay(StartIntervalMs, state_.Stop);
    }
}

bool Macro_UploadAssets::CanContinueRun() const {
    return !state_.Stop.stop_requested() && !state_.IsFinishing;
}

bool Macro_UploadAssets::HasFreeSlot() const {
    return state_.RunningSteps - int(state_.StepsWaitingForUser.size()) < state_.SlotLimit;
}

/// True if another step can start. False if a step has waited for the user, and the user is now done: that step
/// continues first.
bool Macro_UploadAssets::CanStartAnotherAsset() const {
    return HasFreeSlot() && state_.StepsWaitingForUser.size() < MaxSlots
           && std::ranges::all_of(state_.StepsWaitingForUser, [](const auto& isBusy) { return isBusy(); });
}

/// True if no step is working at the moment, but one may start or continue soon: when the user is done with an asset,
/// or when the program has replaced the file of an asset.
bool Macro_UploadAssets::HasOnlyAssetsOnHold() const {
    if (state_.RunningSteps > int(state_.StepsWaitingForUser.size()))
        return false;
    return !state_.StepsWaitingForUser.empty()
           || std::ranges::any_of(Dbs::Assets().UploadQueue(), [](const auto& asset) { return IsOnHold(*asset); });
}

Task<> Macro_UploadAssets::WaitForMoreWorkAsync() {
    // Tell the user why the upload is waiting.
    if (std::ranges::any_of(Dbs::Assets().UploadQueue(), [](const auto& asset) { return asset->FileBeingReplaced(); }))
        ReportAction(Env::rsc(Phrase::ReplacingFile) % Literals::Ellipsis);
    co_await CatchFailure(Delay(PollIntervalMs, state_.Stop));
}

bool Macro_UploadAssets::HasOutage() const {
    // Start no step while the catalogue can't be saved. After a crash, the program would not know what it has sent to
    // the portal.
    return state_.Outage || !Dbs::GetErrorOfLastSave().isEmpty();
}

std::shared_ptr<Asset> Macro_UploadAssets::FindNextAsset() const {
    return Dbs::Assets().GetNextUploadAsset([this](const Asset& next) { return CanStartStep(next); });
}

bool Macro_UploadAssets::CanStartStep(const Asset& asset) const {
    return !state_.SkippedIDs.contains(asset.ID()) && !state_.SkippedIDs.contains(asset.BatchID()) && !IsOnHold(asset)
           && (asset.Status() != AssetStatus::QueuedReleases || !releaseMutex_.IsLocked());
}

bool Macro_UploadAssets::CanRetryAfterOutage(const QUuid& id, const std::exception_ptr& failure) const {
    return IsOutage(failure) && state_.OutageRetries.value(id) < MaxOutageRetries;
}

/// Handles the failure of a step, or of the creation of a batch. If it is an outage, returns true, and the asset or
/// batch is tried again later. Otherwise reports the failure to the user and returns false.
bool Macro_UploadAssets::PostponeOrReport(const QUuid& id, const QString& name, AppEvent event,
                                          const std::exception_ptr& failure) {
    if (!CanRetryAfterOutage(id, failure)) {
        ReportFailure(name, event, failure);
        return false;
    }
    ++state_.OutageRetries[id];
    state_.Outage = failure;
    // RecheckOutageAsync doesn't check the server that receives the files. If only that server is down, the run
    // continues, and every asset would fail several times. So end the run here when the time limit for outages is over.
    state_.IsFinishing |= state_.OutageMs >= MaxOutageMs;
    VL::ReportAppEvent(event, failure);
    return true;
}

Task<> Macro_UploadAssets::UploadAssetAsync(std::shared_ptr<Asset> asset) {
    const AssetStatus oldStatus = asset->Status();
    ++state_.RunningSteps;
    asset->SetUploadPercentageAndNotify(1);
    std::stop_source stepStop;
    const std::stop_callback onStop(state_.Stop, [&stepStop] { stepStop.request_stop(); });
    state_.StepStopSources.insert(asset->ID(), stepStop);
    const auto failure = co_await CatchFailure(RunStepAsync(asset, stepStop.get_token()));
    if (IsOneOf(asset->Status(), {AssetStatus::Submitted, AssetStatus::Resubmitted}))
        submittedOn_ = DateTime::UtcNow();
    const bool isQueued = asset->Data().IsInQueue();
    const QString name = asset->FileNameOrTitle();
    const bool isPostponed =
        failure && isQueued && PostponeOrReport(asset->ID(), name, AppEvent::UploadStepFailed, failure);
    // The fault may lie with this asset alone. So move it to the end of the queue, and let the other assets go first.
    if (isPostponed)
        asset->SetUploadOrderAndNotify(Asset::NextFreeUploadOrder());
    if (failure && !isQueued)
        ReportFailure(name, AppEvent::UploadStepFailed, failure);
    if (!IsOutage(failure))
        state_.OutageMs = 0;
    asset->SetUploadPercentageAndNotify(0);
    if (asset->Status() == oldStatus && !isPostponed && !WasStepStopped(stepStop.get_token()))
        state_.SkippedIDs.insert(asset->ID());
    if (!isQueued) {
        state_.AssetsWithSentFile.remove(asset->ID());
        state_.UnqueuedIDs.insert(asset->ID());
    } else if (oldStatus == AssetStatus::Queued && asset->Status() != oldStatus) {
        state_.AssetsWithSentFile.insert(asset->ID());
    }
    state_.StepStopSources.remove(asset->ID());
    // A finished step changes how much of the queue is done, so update the progress bar. While videos are uploaded, the
    // bar shows the progress of the current file instead.
    if (!state_.IsSendingVideo)
        ShowProgress(0);
    --state_.RunningSteps;
    ResumeRun();
}

void Macro_UploadAssets::ResumeRun() {
    if (const auto run = std::exchange(state_.SuspendedRun, {}))
        PostToMainThread([run] { run.resume(); });
}

/// Lets a step wait while the user is busy with its asset. That can take all night, so other steps run meanwhile.
/// Afterwards, waits for a free slot.
Task<> Macro_UploadAssets::WaitWhileUserIsBusyAsync(std::function<bool()> isBusy, std::stop_token stop) {
    if (!isBusy())
        co_return;
    const auto entry = state_.StepsWaitingForUser.insert(state_.StepsWaitingForUser.end(), isBusy);
    const auto atEnd = qScopeGuard([&] {
        state_.StepsWaitingForUser.erase(entry);
        ResumeRun();
    });
    ResumeRun();
    do
        co_await Delay(PollIntervalMs, stop);
    while (isBusy() || !HasFreeSlot());
}

Task<> Macro_UploadAssets::RunStepAsync(std::shared_ptr<Asset> asset, std::stop_token stop) {
    const ChunkedUpload::Progress progress{
        .OnStarted = [this](int percentage) { ShowProgress(percentage); },
        .OnSent = [asset](int percentage) { asset->SetUploadPercentageAndNotify(std::max(percentage, 1)); }};
    const auto staysQueued = [this, id = asset->ID(), stop](const std::exception_ptr& failure) {
        // StopStep is called when the user replaces the asset's file. The asset then stays in the queue, and this run
        // sends the new file. In all other cases, the asset stays in the queue only after CancelButKeepQueue, if nobody
        // is signed in, or if it may be tried again after an outage.
        return WasStepStopped(stop) || (state_.KeepQueue && CastFailure<TaskCancelled>(failure))
               || CastFailure<APIKRTAuthException>(failure) || CanRetryAfterOutage(id, failure);
    };
    const auto waitForUser = [this, stop](std::function<bool()> isBusy) {
        return WaitWhileUserIsBusyAsync(std::move(isBusy), stop);
    };
    const UploadStep::Context context{asset,       progress,      stop,   staysQueued,
                                      waitForUser, releaseMutex_, links_, state_.AcceptedChanges};
    const auto showAction = [&](Phrase action) { ReportAction(AssetTexts::DescribeAction(action, *asset)); };
    switch (asset->Status()) {
    case AssetStatus::Queued:
        showAction(Phrase::Uploading);
        co_return co_await AssetUpload(context).UploadAssetWithRetriesAsync();
    case AssetStatus::QueuedReleases:
        showAction(Phrase::UploadingReleases);
        co_return co_await ReleaseUpload(context).UploadReleasesAsync();
    case AssetStatus::QueuedSubmit:
        showAction(Phrase::Submitting);
        co_return co_await AssetSubmission(context).SubmitAsync();
    case AssetStatus::QueuedResubmit:
        showAction(Phrase::Resubmitting);
        co_return co_await AssetSubmission(context).ResubmitWithRetriesAsync();
    default:
        co_return;
    }
}

void Macro_UploadAssets::ShowProgress(int filePercentage) {
    if (state_.IsSendingVideo)
        return SetProgress(filePercentage);
    // The user may have added assets to the queue since the run started. Don't count them, because the progress would
    // become negative.
    const qsizetype queuedCount = std::min(qsizetype(Dbs::Assets().UploadQueue().size()), state_.InitialQueueSize);
    // Sending its file counts as 80 % of the work on an asset. Submissions start only after all files are sent. Without
    // this share, the progress bar wouldn't move until then.
    constexpr int FileSharePercent = 80;
    const qsizetype remainingWork =
        100 * queuedCount - FileSharePercent * std::min(state_.AssetsWithSentFile.size(), queuedCount);
    SetProgress(100 - int(remainingWork / std::max<qsizetype>(state_.InitialQueueSize, 1)));
}

void Macro_UploadAssets::ReportFailure(const QString& name, AppEvent event, const std::exception_ptr& failure) {
    if (!CastFailure<TaskCancelled>(failure)) {
        ++state_.FailureCount;
        // Only use the first line of the reason. Further lines contain the answers of the servers, which the history
        // shows.
        const auto* file = CastFailure<AssetFileFailure>(failure);
        if (file && !file->OtherFileName().isEmpty())
            state_.Failures.AddFile(file->OtherFileName(), Env::rsc(file->Reason()));
        else
            state_.Failures.AddFile(name, GetUserReason(failure).section('\n', 0, 0));
    }
    state_.IsFinishing |= CastFailure<APIKRTAuthException>(failure) != nullptr;
    ReportAction(GetResultTextForUser(failure));
    VL::ReportAppEvent(event, failure);
}

} // namespace Velmora
