#pragma once

#include "base/Task.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <gtest/gtest.h>

namespace Velmora {

/// Runs the event loop until the condition holds. False when it does not within so many seconds.
template <typename Condition>
bool RunUntil(Condition condition, int seconds = 20) {
    QElapsedTimer waited;
    waited.start();
    while (!condition()) {
        if (waited.elapsed() > seconds * 1000)
            return false;
        QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
    }
    return true;
}

/// Lets everything run that is due already.
inline void RunDue() {
    for (int i = 0; i < 10; ++i)
        QCoreApplication::processEvents();
}

/// Runs the event loop until the task has ended, and returns its result or throws its failure.
template <typename T>
T Await(Task<T> task) {
    const auto isReady = [&] { return task.isReady(); };
    if (!RunUntil(isReady, 60))
        throw Exception("The task did not end");
    return QCoro::waitFor(std::move(task));
}

} // namespace Velmora
