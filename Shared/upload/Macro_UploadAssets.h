#pragma once

#include "base/DateTime.h"
#include "base/Task.h"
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

/// Works through the upload queue. Each asset gets the step that its status asks for, and comes up again if that leaves
/// it in the queue: upload, releases, submission; or resubmission.
class Macro_UploadAssets final : public Macro {
public:
    /// Ends when all steps have, also after Cancel. Throws when the portal can't be spoken to at all; what goes wrong
    /// with single assets is told to the user.
    Task<> UploadAsync();

    /// For the end of the program: stops like Cancel, but all that is queued stays so for the next start.
    void CancelButKeepQueue();

    /// Stops the step that works on the asset, if one does, and no other. The step clears up on the portal, and leaves
    /// it to the caller whether the asset stays in the queue. The next one waits for that.
    void StopStep(const QUuid& assetID);

    /// Whether it has submitted assets since the last sync, or since the program started.
    bool HasSubmittedSinceSync() const;

private:
    /// Of one run.
    struct State {
        std::stop_token Stop = {};
        qsizetype InitialQueueSize = 0;
        int SlotLimit = 0;
        int RunningSteps = 0;
        /// Of each step that has given its place to others: whether its user is still busy.
        std::list<std::function<bool()>> StepsWaitingForUser = {};
        int FailureCount = 0;
        ReasonList Failures = {};
        /// Whether there was anything to do.
        bool HadWork = false;
        bool IsSendingVideo = false;
        bool KeepQueue = false;
        /// Why nothing more is started for now: no answer comes, or the catalogue can't be saved.
        std::exception_ptr Outage = {};
        /// How long the run has waited for its end since a step last did without one.
        qint64 OutageMs = 0;
        /// How often an outage has broken off a step of each asset, or the making of a batch.
        QHash<QUuid, int> OutageRetries = {};
        /// All that is still queued waits for the next run.
        bool IsFinishing = false;
        /// Batches that the portal didn't take, and assets that a step didn't move on.
        QSet<QUuid> SkippedIDs = {};
        /// The assets whose file has arrived in this run, and that are queued for their next step.
        QSet<QUuid> AssetsWithSentFile = {};
        /// The steps that are at work, by their assets.
        QHash<QUuid, std::stop_source> StepStopSources = {};
        /// The run, while it waits for a step to end or to give up its place.
        std::coroutine_handle<> SuspendedRun = {};
    };

    Task<> RunAsync();
    Task<> CheckPortalAndSaveAsync();
    Task<> ProcessQueueAsync();
    Task<> RecheckOutageAsync();
    Task<> AddNextUploadTasks();
    bool CanContinueRun() const;
    bool HasFreeSlot() const;
    bool HasSlotForNewStep() const;
    bool ExpectsMoreWork() const;
    Task<> WaitForMoreWorkAsync();
    bool HasOutage() const;
    std::shared_ptr<Asset> FindNextAsset() const;
    bool CanStartStep(const Asset& asset) const;
    bool WasStepStopped(const std::stop_token& step) const;
    bool CanRetryAfterOutage(const QUuid& id, const std::exception_ptr& failure) const;
    bool PostponeOrReport(const QUuid& id, const QString& name, AppEvent event, const std::exception_ptr& failure);
    Task<> UploadAssetAsync(std::shared_ptr<Asset> asset);
    Task<> RunStepAsync(std::shared_ptr<Asset> asset, std::stop_token stop);
    Task<> WaitForUserAsync(std::function<bool()> isBusy, std::stop_token stop);
    void WakeRun();
    void ShowProgress(int filePercentage);
    /// Counts the failure, and notes it for the alert under the name of the file or batch that has failed.
    void ReportFailure(const QString& name, AppEvent event, const std::exception_ptr& failure);

    State state_;
    /// When an asset was last submitted, in UTC.
    std::optional<DateTime> submittedOn_;
    AsyncMutex releaseMutex_;
    ReleaseLinks links_;
};

} // namespace Velmora
