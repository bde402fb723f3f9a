#pragma once

#include "base/Task.h"

#include <QElapsedTimer>

namespace Velmora {

/// Splits a long loop on the main thread into short slices, so that the program can respond to the user in between:
///
///     TimeSlice timeSlice;
///     for (const auto& record : records) {
///         if (timeSlice.IsOver())
///             co_await timeSlice.YieldAsync();
///         …
///     }
class TimeSlice {
public:
    TimeSlice() { timer_.start(); }

    bool IsOver() const { return timer_.elapsed() >= MaxMilliseconds; }

    /// Lets the main thread process other events, and then starts the next slice.
    Task<> YieldAsync() {
        co_await Yield();
        timer_.restart();
    }

private:
    /// Only a few milliseconds, because the last slice of one loop and the first slice of the next one may run without
    /// a pause between them.
    static constexpr qint64 MaxMilliseconds = 5;

    QElapsedTimer timer_;
};

} // namespace Velmora
