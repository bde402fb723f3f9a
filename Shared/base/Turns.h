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
class Turns {
public:
    Turns() { turn_.start(); }

    bool IsOver() const { return turn_.elapsed() >= Milliseconds; }

    Task<> Next() {
        co_await Yield();
        turn_.restart();
    }

private:
    /// One event may hold the end of one work and the first turn of the next.
    static constexpr qint64 Milliseconds = 5;

    QElapsedTimer turn_;
};

} // namespace Velmora
