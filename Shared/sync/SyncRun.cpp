/*
 * Passes the progress and the results of sync steps on to two outlets: the running operation,
 * which shows the current action, and the history, which keeps finished entries. A StepEntry holds
 * its data in item_ from construction on, and hands it over when the step logs success or failure.
 */
#include "sync/SyncRun.h"

#include "base/Failure.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/VL.h"
#include "submission/History.h"

namespace Velmora {

namespace {

QString FormatError(const QString& reason) {
    return Env::rsc(Phrase::Error).append(Literals::LabelSeparator).append(reason);
}

} // namespace

void SyncRun::ShowAction(const QString& action) const {
    Operation->ReportAction(QString(action).append(Literals::Ellipsis));
}

void SyncRun::ShowFailure() const {
    if (Cancelled())
        return;
    Operation->ReportAction(FormatError(GetUserReason(std::current_exception())));
}

Event<const QString&> StepEntry::FailureLogged;

StepEntry::StepEntry(Phrase action) : StepEntry(Env::rsc(action)) {}

StepEntry::StepEntry(const QString& action, const QString& batchName) {
    item_.BatchName = batchName;
    item_.Action = action;
}

bool StepEntry::LogSuccess(const QString& result) {
    Dbs::History().Add(item_, result.isEmpty() ? Env::rsc(Phrase::OK) : result);
    return true;
}

bool StepEntry::LogFailure(AppEvent event) {
    // A cancellation is passed on here as well, since the exception's type is examined only below.
    VL::ReportAppEvent(event, std::current_exception());
    try {
        // Rethrows the current exception to tell its type. Without one, this statement would end
        // the program, so call this overload only from a catch block.
        throw;
    } catch (const TaskCancelled&) {
        Dbs::History().Add(item_, Env::rsc(Phrase::Canceled));
        return false;
    } catch (...) {
        return LogFailure(GetUserReason(std::current_exception()));
    }
}

bool StepEntry::LogFailure(const QString& reason) {
    // Set before Add, so that the history gets the item already marked. A cancelled step stays
    // unmarked.
    item_.Failed = true;
    Dbs::History().Add(item_, FormatError(reason));
    FailureLogged(FormatError(reason));
    return false;
}

void LogSyncResult(const QString& action, const QString& result, const QString& batchName) {
    HistoryItem item(HistoryItemType::Download);
    item.Action = action;
    item.BatchName = batchName;
    Dbs::History().Add(std::move(item), result);
}

} // namespace Velmora
