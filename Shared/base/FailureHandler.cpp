#include "base/FailureHandler.h"

#include "base/Exception.h"

#include <QScopedValueRollback>

namespace Velmora {

namespace {

/// Works around a fault of the linker mold 1.10. If all thread-local variables of a program start as zero, mold
/// sometimes links a program that can't be loaded. Nothing reads this variable.
[[gnu::used]] thread_local int moldLinkerWorkaround = 1;

std::function<void(std::exception_ptr)>& GetFailureHandler() {
    static std::function<void(std::exception_ptr)> handler;
    return handler;
}

void ReportFailure(const std::exception_ptr& failure) {
    // The handler raises events, and their listeners may fail, too. Print such a failure instead of calling the handler
    // again.
    static thread_local bool isReporting = false;
    if (isReporting || !GetFailureHandler()) {
        qWarning("An action failed: %s", qPrintable(GetMessage(failure)));
        return;
    }
    const QScopedValueRollback reporting(isReporting, true);
    GetFailureHandler()(failure);
}

} // namespace

void RunAndReportFailure(const std::function<void()>& action) {
    try {
        action();
    } catch (const TaskCancelled&) {
        return;
    } catch (...) {
        ReportFailure(std::current_exception());
    }
}

void SetFailureHandler(std::function<void(std::exception_ptr)> handler) {
    GetFailureHandler() = std::move(handler);
}

} // namespace Velmora
