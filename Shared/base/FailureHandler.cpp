#include "base/FailureHandler.h"

#include "base/Exception.h"

#include <QScopedValueRollback>

namespace Velmora {

namespace {

/// Nobody reads it, and no program must be without it: where all thread-local data start as zero, mold 1.10 now and
/// then links one that can't load.
[[gnu::used]] thread_local int moldLinkerWorkaround = 1;

std::function<void(std::exception_ptr)>& GetFailureHandler() {
    static std::function<void(std::exception_ptr)> handler;
    return handler;
}

void ReportFailure(const std::exception_ptr& failure) {
    // The handler raises events itself, and their listeners may fail too.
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
