/*
 * Keeps the running state and progress of an operation and passes changes on as events; a Run
 * switches the state on and takes a new stop token, and its destructor switches the state off,
 * even if the coroutine ends with an exception.
 */
#include "operations/Macro.h"

#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"

namespace Velmora {

void Macro::SetRunning(bool running) {
    if (std::exchange(running_, running) == running)
        return;
    if (running)
        ++startCount_;
    StatusChanged(running);
}

void Macro::SetProgress(int progress) {
    progress_ = progress;
    Progressed(progress);
}

bool Macro::TestAndReportExecIsAllowed() {
    if (Dbs::Loaded())
        return true;
    Env::Platform().ShowAlertDialog(Env::rsc(Phrase::CatalogStillLoading), AlertStyle::Warning);
    return false;
}

std::stop_token Macro::NewStopToken() {
    stop_ = std::stop_source();
    return stop_.get_token();
}

void Macro::ShowAndAnnounce(const QString& text) {
    ReportAction(text);
    Announced(text);
}

Macro::Run::Run(Macro& macro) : macro_(macro), token_(macro.NewStopToken()) {
    // Counted before the event is raised, so that its handlers already see HasActiveRun() as true.
    ++macro_.activeRuns_;
    macro_.SetRunning(true);
}

Macro::Run::~Run() {
    --macro_.activeRuns_;
    macro_.SetRunning(false);
}

} // namespace Velmora
