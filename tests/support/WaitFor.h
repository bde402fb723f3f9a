#pragma once

#include "base/Task.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTimer>
#include <gtest/gtest.h>

#include <future>

namespace Velmora {

/// Runs the event loop until the condition holds. False when it does not within so many seconds: by default only when
/// it never will, however busy the machine is.
template <typename Condition>
bool RunUntil(Condition condition, int seconds = 300) {
    QElapsedTimer elapsedTime;
    elapsedTime.start();
    // The condition may come about without an event.
    QTimer pollTimer;
    pollTimer.start(10);
    while (!condition()) {
        if (elapsedTime.elapsed() > seconds * 1000)
            return false;
        QCoreApplication::processEvents(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents);
    }
    return true;
}

/// Lets everything run that is due already.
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

/// Runs the event loop until the task has ended, and returns its result or throws its failure.
template <typename T>
T WaitFor(Task<T> task) {
    // QCoro::waitFor never returns from a task that fails.
    const auto promise = std::make_shared<std::promise<T>>();
    auto result = promise->get_future();
    Detail::RunAndForwardResult(std::move(task), promise);
    if (!RunUntil([&] { return result.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }))
        throw Exception("The task did not end");
    return result.get();
}

} // namespace Velmora
