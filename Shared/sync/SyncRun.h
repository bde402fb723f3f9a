#pragma once

#include "base/Event.h"
#include "base/Task.h"
#include "operations/IMacro.h"
#include "runtime/Phrase.h"
#include "submission/HistoryItem.h"

namespace Velmora {

enum class AppEvent;

/// One run of the sync. Macro_Sync passes it by value to every step.
///
/// A step is a function that does one part of the sync. Most steps catch all failures, log the result in the history,
/// and return whether they did all their work:
///
///     Task<bool> GetReleasesAsync(SyncRun run, QList<QUuid> batchIDs) {
///         StepEntry entry(Phrase::GettingReleases);
///         try {
///             run.ShowAction(Env::rsc(Phrase::GettingReleasesOfBatch, id, name));
///             co_await KRTCmd::GetReleaseMetadataAsync(id, run.Token);
///             co_return entry.LogSuccess();
///         } catch (...) {
///             co_return entry.LogFailure(AppEvent::SyncReleasesFailed);
///         }
///     }
///
/// The user can edit and delete records during a sync. So a step keeps only their IDs, and looks each record up again
/// after every `co_await`.
struct SyncRun {
    /// The operation that shows what the step is doing. It must outlive the run.
    IMacro* Operation;
    std::stop_token Token = {};
    /// When the sync started, in UTC.
    DateTime StartedAt = DateTime::UtcNow();

    bool Cancelled() const { return Token.stop_requested(); }

    /// Shows what the step is doing, followed by an ellipsis.
    void ShowAction(const QString& action) const;

    /// For a `catch` block: shows the reason of the failure in place of the action. Does nothing after a cancellation.
    void ShowFailure() const;
};

/// The entry of one step in the history. Create it when the step begins, since it shows how long the step took.
/// LogSuccess or LogFailure adds it to the history.
class StepEntry {
public:
    /// Raised when a step has failed, with the result that the history shows. Not raised after a cancellation.
    static Event<const QString&> FailureLogged;

    explicit StepEntry(Phrase action);
    explicit StepEntry(const QString& action, const QString& batchName = {});

    /// Adds this entry to the history, with the given result or with "OK". Always returns true, so that a step can
    /// `co_return` this call.
    bool LogSuccess(const QString& result = {});

    /// For a `catch` block: reports the current exception to the backend as this event, and adds this entry to the
    /// history with the exception's message. After a cancellation, the entry says "Canceled". Always returns false.
    bool LogFailure(AppEvent event);

    /// Adds this entry to the history with the reason of the failure, without a report to the backend. Always returns
    /// false.
    bool LogFailure(const QString& reason);

private:
    HistoryItem item_{HistoryItemType::Download};
};

/// Adds a finished job to the history, for example the update of one record.
void LogSyncResult(const QString& action, const QString& result, const QString& batchName = {});

} // namespace Velmora
