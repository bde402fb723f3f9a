#pragma once

#include "base/Task.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTimer>
#include <gtest/gtest.h>

#include <future>

namespace Velmora {

/// Runs the event loop until the condition is true. Returns false if that takes longer than `seconds`. The default is
/// so long that no test fails just because the machine is busy.
template <typename Condition>
bool RunUntil(Condition condition, int seconds = 300) {
    QElapsedTimer elapsedTime;
    elapsedTime.start();
    // The condition may become true without an event, so also check it every 10 ms.
    QTimer pollTimer;
    pollTimer.start(10);
    while (!condition()) {
        if (elapsedTime.elapsed() > seconds * 1000)
            return false;
        QCoreApplication::processEvents(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents);
    }
    return true;
}

/// Handles all events that are due, and those that they cause.
inline void ProcessDueEvents() {
    for (int i = 0; i < 10; ++i)
        QCoreApplication::processEvents();
}

namespace Detail {

template <typename T>
Task<> RunAndForwardResult(Task<T> task, std::shared_ptr<std::promise<T>> promise) {
    try {
        if constexpr (std::is_void_v<T>) {
            co_await std::move(task);
            promise->set_value();
        } else {
            promise->set_value(co_await std::move(task));
        }
    } catch (...) {
        promise->set_exception(std::current_exception());
    }
}

} // namespace Detail

/// Runs the event loop until the task has finished. Returns its result or throws its exception.
template <typename T>
T WaitFor(Task<T> task) {
    // QCoro::waitFor can't be used here, because it never returns if the task fails.
    const auto promise = std::make_shared<std::promise<T>>();
    auto result = promise->get_future();
    Detail::RunAndForwardResult(std::move(task), promise);
    if (!RunUntil([&] { return result.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }))
        throw Exception("The task did not end");
    return result.get();
}

} // namespace Velmora
