#pragma once

#include "base/Task.h"

#include <QElapsedTimer>

namespace Velmora {

/// Splits long work of the main thread into short turns, between which it answers the user.
///
///     Turns turns;
///     for (const auto& record : records) {
///         if (turns.IsOver())
///             co_await turns.Next();
///         …
class TimeSlice {
public:
    TimeSlice() { timer_.start(); }

    bool IsOver() const { return timer_.elapsed() >= MaxMilliseconds; }

    Task<> YieldAsync() {
        co_await Yield();
        timer_.restart();
    }

private:
    /// One event may hold the end of one work and the first turn of the next.
    static constexpr qint64 MaxMilliseconds = 5;

    QElapsedTimer timer_;
};

} // namespace Velmora
