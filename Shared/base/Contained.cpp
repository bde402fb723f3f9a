#include "base/Contained.h"

#include "base/Exception.h"

#include <QScopedValueRollback>

namespace Velmora {

namespace {

std::function<void(std::exception_ptr)>& Handler() {
    static std::function<void(std::exception_ptr)> handler;
    return handler;
}

void Report(const std::exception_ptr& failure) {
    // The handler raises events itself, and their listeners may fail too.
    // It must not start as zero: where all thread-local data do, mold 1.10 now and then links a program that can't
    // load.
    static thread_local bool idle = true;
    if (!idle || !Handler()) {
        qWarning("An action failed: %s", qPrintable(MessageOf(failure)));
        return;
    }
    const QScopedValueRollback busy(idle, false);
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
