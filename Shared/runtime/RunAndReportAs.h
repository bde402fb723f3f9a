#pragma once

#include "base/Task.h"
#include "runtime/VL.h"

namespace Velmora {

enum class AppEvent;

/// Runs an action, and reports its failure under this event.
template <typename Action>
void RunAndReportAs(AppEvent failed, Action action) {
    try {
        action();
    } catch (...) {
        VL::ReportAppEvent(failed, std::current_exception());
    }
}

/// The same for a task, which is then handed to Forget.
inline Task<> RunAndReportAs(AppEvent failed, Task<> task) {
    try {
        co_await std::move(task);
    } catch (...) {
        VL::ReportAppEvent(failed, std::current_exception());
    }
}

} // namespace Velmora
