#pragma once

#include "base/Event.h"
#include "base/Task.h"
#include "operations/IMacro.h"
#include "runtime/Phrase.h"
#include "submission/HistoryItem.h"

namespace Velmora {

enum class AppEvent;

/// What every step of a sync is handed, by value. A step is a function in a file of its own. It contains its failures,
/// a cancellation included, and answers whether it got all its work done:
///
///     Task<bool> GetReviewsAsync(SyncRun run, std::vector<QUuid> batchIDs) {
///         StepEntry entry(Phrase::GettingReviews);
///         try {
///             run.Doing(Env::rsc(Phrase::GettingReviewsOfBatch, id, name));
///             co_await KRTCmd::GetReviewsAsync(id, run.Token);
///             co_return entry.Succeeded();
///         } catch (...) {
///             co_return entry.Failed(AppEvent::SyncReviewsFailed);
///         }
///     }
///
/// The user goes on working meanwhile: walk IDs, and look each record up again after every `co_await`.
struct SyncRun {
    /// Shows the step's actions and progress as its own. It outlives the run.
    IMacro* Operation;
    std::stop_token Token = {};
    /// In UTC.
    DateTime StartedAt = DateTime::UtcNow();

    bool Cancelled() const { return Token.stop_requested(); }

    /// Shows what goes on now, with an ellipsis behind it.
    void ShowAction(const QString& action) const;

    /// Shows the failure that is being handled in the place of the current action.
    void ShowFailure() const;
};

/// The history's entry about a step. Its time runs from here; it is added by Succeeded or Failed.
class StepEntry {
public:
    /// Raised with the result of every step that failed, as the history tells it.
    static Event<const QString&> FailureLogged;

    explicit StepEntry(Phrase action);
    explicit StepEntry(const QString& action, const QString& batchName = {});

    /// Always true. The result is "OK" unless one is given.
    bool LogSuccess(const QString& result = {});

    /// For a `catch` block: reports the failure that is being handled as that event, and names it, or says
    /// that it was a cancellation. Always false.
    bool LogFailure(AppEvent event);

    /// For a failure that is reported already. Always false.
    bool LogFailure(const QString& reason);

private:
    HistoryItem item_{HistoryItemType::Download};
};

/// Tells the history of one record that a step changed.
void LogSyncResult(const QString& action, const QString& result, const QString& batchName = {});

} // namespace Velmora
