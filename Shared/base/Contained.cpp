#include "base/Contained.h"

#include "base/Exception.h"

#include <QScopedValueRollback>

namespace Velmora {

namespace {

/// Nobody reads it, and no program must be without it: where all thread-local data start as zero, mold 1.10 now and
/// then links one that can't load.
[[gnu::used]] thread_local int notZeroForMold = 1;

std::function<void(std::exception_ptr)>& Handler() {
    static std::function<void(std::exception_ptr)> handler;
    return handler;
}

void Report(const std::exception_ptr& failure) {
    // The handler raises events itself, and their listeners may fail too.
    static thread_local bool isReporting = false;
    if (isReporting || !Handler()) {
        qWarning("An action failed: %s", qPrintable(MessageOf(failure)));
        return;
    }
    const QScopedValueRollback reporting(isReporting, true);
    Handler()(failure);
}

} // namespace

void RunContained(const std::function<void()>& action) {
    try {
        action();
    } catch (const TaskCancelled&) {
        return;
    } catch (...) {
        Report(std::current_exception());
    }
}

void OnContainedFailure(std::function<void(std::exception_ptr)> handler) {
    Handler() = std::move(handler);
}

} // namespace Velmora
