#pragma once

#include "base/DateTime.h"
#include "base/Task.h"
#include "catalogue/FileChange.h"
#include "operations/Macro.h"
#include "operations/ReasonList.h"
#include "upload/ReleaseLinks.h"

#include <QHash>
#include <QSet>
#include <QUuid>

#include <list>

namespace Velmora {

class Asset;
enum class AppEvent;

/// Uploads and submits all assets in the upload queue. It runs when the user clicks "Start Upload", and works on up to
/// ten assets at the same time. The status of an asset decides which step runs next:
///
/// - Queued: AssetUpload sends the asset's files and fields.
/// - QueuedReleases: ReleaseUpload sends and links its releases.
/// - QueuedSubmit: AssetSubmission submits it to the agency's reviewers.
/// - QueuedResubmit: AssetSubmission submits it again, after the reviewers have sent it back.
///
/// Each step gives the asset its next status. While that is one of these four, the asset stays in the queue. Before the
/// first asset of a new batch, BatchOnKRT creates the batch on the portal.
class Macro_UploadAssets final : public Macro {
public:
    /// Runs until all steps have finished, even after Cancel. At the end, an alert shows which assets have failed.
    /// Throws only if the upload can't start, for example because the portal doesn't answer.
    ///
    /// `acceptedChanges` are the changed files that the user knew of when this upload started. The agency may get these
    /// files as they were when the user added them. Any other asset whose picture has changed is not submitted.
    Task<> UploadAsync(std::vector<ChangedFile> acceptedChanges = {});

    /// Stops the upload like Cancel, but leaves all assets in the queue for the next upload. Called when the program
    /// ends and when the user signs in again.
    void CancelButKeepQueue();

    /// Stops only the step that is working on this asset, if there is one. Called when the user replaces the asset's
    /// file. Returns immediately, while the step still cleans up on the portal. The asset stays in the queue.
    void StopStep(const QUuid& assetID);

    /// True if assets were submitted after the last sync. Only counts submissions since the program's start.
    bool HasSubmittedSinceSync() const;

    /// Returns the text that tells the user how the last run has ended. It contains the number of assets that were
    /// uploaded but not submitted, without those that the user has queued since.
    QString GetResultText() const;

private:
    /// The state of one run of the upload.
    struct State {
        std::stop_token Stop = {};
        /// See UploadAsync.
        std::vector<ChangedFile> AcceptedChanges = {};
        qsizetype InitialQueueSize = 0;
        /// How many steps may work at the same time.
        int SlotLimit = 0;
        /// How many steps have started and not finished, including those that wait for the user.
        int RunningSteps = 0;
        /// One function for each step that waits for the user. It returns true while the user is still busy with the
        /// asset.
        std::list<std::function<bool()>> StepsWaitingForUser = {};
        int FailureCount = 0;
        ReasonList Failures = {};
        /// True once this run has found an asset in the queue that it can work on.
        bool HadWork = false;
        /// True if the step that started last works on a video. The progress bar then shows the progress of that file.
        bool IsSendingVideo = false;
        /// True after CancelButKeepQueue. Assets whose steps are stopped then stay in the queue.
        bool KeepQueue = false;
        /// Why no step can start at the moment: the portal or the storage doesn't answer, or the catalogue can't be
        /// saved. Null if there is no such outage.
        std::exception_ptr Outage = {};
        /// How long this run has waited for outages to end. Starts at 0 again when a step finishes without an outage.
        qint64 OutageMs = 0;
        /// How often an outage has interrupted a step of an asset, or the creation of a batch. The key is the ID of the
        /// asset or batch.
        QHash<QUuid, int> OutageRetries = {};
        /// True if this run starts no more steps. The assets that are still queued wait for the next run.
        bool IsFinishing = false;
        /// The IDs of batches that could not be created, and of assets whose status didn't change in their last step.
        /// This run doesn't try them again, because it would repeat the same failure forever.
        QSet<QUuid> SkippedIDs = {};
        /// The assets whose files were sent in this run, and that wait in the queue for their next step.
        QSet<QUuid> AssetsWithSentFile = {};
        /// The assets that have left the queue in this run.
        QSet<QUuid> UnqueuedIDs = {};
        /// The stop sources of the running steps, by the IDs of their assets.
        QHash<QUuid, std::stop_source> StepStopSources = {};
        /// The suspended coroutine of the run, while it waits for a running step to finish or pause. ResumeRun resumes
        /// it.
        std::coroutine_handle<> SuspendedRun = {};
    };

    Task<> RunAsync(std::vector<ChangedFile> acceptedChanges);
    Task<> ThrowIfOutageAsync();
    Task<> ProcessQueueAsync();
    /// Waits half a minute, and then checks whether the outage is over.
    Task<> RecheckOutageAsync();
    Task<> AddNextUploadTasks();
    bool CanContinueRun() const;
    bool HasFreeSlot() const;
    bool CanStartAnotherAsset() const;
    bool HasOnlyAssetsOnHold() const;
    Task<> WaitForMoreWorkAsync();
    bool HasOutage() const;
    std::shared_ptr<Asset> FindNextAsset() const;
    bool CanStartStep(const Asset& asset) const;
    /// True if StopStep has stopped this step. False if the whole upload was stopped.
    bool WasStepStopped(const std::stop_token& step) const;
    /// True if the failure is an outage, and the asset or batch with this ID may be tried again.
    bool CanRetryAfterOutage(const QUuid& id, const std::exception_ptr& failure) const;
    bool PostponeOrReport(const QUuid& id, const QString& name, AppEvent event, const std::exception_ptr& failure);
    /// Runs the next step of an asset, whichever it is, and handles the result.
    Task<> UploadAssetAsync(std::shared_ptr<Asset> asset);
    Task<> RunStepAsync(std::shared_ptr<Asset> asset, std::stop_token stop);
    Task<> WaitWhileUserIsBusyAsync(std::function<bool()> isBusy, std::stop_token stop);
    void ResumeRun();
    /// While a video is being sent, shows the progress of its file. Otherwise shows how much of the queue is done.
    void ShowProgress(int filePercentage);
    /// Counts a failure, and adds it to the alert at the end of the run. `name` is that of the file or batch.
    void ReportFailure(const QString& name, AppEvent event, const std::exception_ptr& failure);

    State state_;
    /// The time of the last submission, in UTC.
    std::optional<DateTime> submittedOn_;
    AsyncMutex releaseMutex_;
    ReleaseLinks links_;
};

} // namespace Velmora
