#pragma once

#include "base/Task.h"
#include "runtime/VL.h"

namespace Velmora {

enum class AppEvent;

/// Runs an action. If it throws an exception, reports this to our backend as the given event:
///
///     RunAndReportAs(AppEvent::RuntimeItemFailed, [&] { Util::MakeExecutable(path); });
template <typename Action>
void RunAndReportAs(AppEvent failed, Action action) {
    try {
        action();
    } catch (...) {
        VL::ReportAppEvent(failed, std::current_exception());
    }
}

/// Waits for a task. If it throws an exception, reports this to our backend as the given event. Pass the result to
/// Forget:
///
///     Forget(RunAndReportAs(AppEvent::DropFailed, ImportAsync(paths)));
inline Task<> RunAndReportAs(AppEvent failed, Task<> task) {
    try {
        co_await std::move(task);
    } catch (...) {
        VL::ReportAppEvent(failed, std::current_exception());
    }
}

} // namespace Velmora
