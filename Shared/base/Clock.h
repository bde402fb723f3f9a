#pragma once

#include <QtGlobal>

#include <functional>
#include <memory>

namespace Velmora {

/// The program's source of time. The program gets the time and sets timers through this class, so that a test can
/// replace it (see ManualClock) and never has to wait. Other threads than the main thread may only call Current,
/// UtcTicks and MonotonicMs.
class Clock {
public:
    virtual ~Clock() = default;

    /// Returns the system's clock, or the one with which a test has replaced it.
    static Clock& Current();

    /// Returns the current time in ticks of 100 ns since 0001-01-01 00:00 UTC.
    virtual qint64 UtcTicks() const = 0;

    /// Returns the milliseconds of a clock that never jumps, even if the user changes the system's time.
    virtual qint64 MonotonicMs() const = 0;

protected:
    friend class Timer;

    /// An action that waits until its time has come. Destroying the alarm cancels the action.
    class Alarm {
    public:
        virtual ~Alarm() = default;
    };

    /// Runs the action once on the main thread after this time, unless the returned alarm is destroyed before.
    virtual std::unique_ptr<Alarm> SetAlarm(qint64 milliseconds, std::function<void()> action) = 0;

    /// The clock of a test, which replaces the system's clock. Null outside tests.
    static Clock* override_;
};

/// Runs an action once on the main thread, some time after the last call of Start:
///
///     Timer timer_{[this] { SaveDraft(); }};
///     …
///     timer_.Start(500);
class Timer {
public:
    Timer() = default;

    explicit Timer(std::function<void()> action) : action_(std::move(action)) {}

    void SetAction(std::function<void()> action) { action_ = std::move(action); }

    /// Starts the timer. If it is already running, it starts again from the beginning.
    void Start(qint64 milliseconds);

    void Stop() { alarm_.reset(); }

    bool IsActive() const { return alarm_ != nullptr; }

private:
    std::function<void()> action_;
    std::unique_ptr<Clock::Alarm> alarm_;
};

/// A clock for tests. Its time stands still until the test calls Advance, which also runs all timers that become due,
/// in their order.
class ManualClock final : public Clock {
public:
    /// Replaces the system's clock until this object is destroyed.
    explicit ManualClock(qint64 utcTicks = 637'450'560'000'000'000); // 2021-01-01
    ~ManualClock() override;

    qint64 UtcTicks() const override { return utcTicks_; }

    qint64 MonotonicMs() const override { return monotonicMs_; }

    void Advance(qint64 milliseconds);

    /// Returns how many timers and delays are waiting.
    int GetWaitingCount() const;

    /// Returns in how many milliseconds the next timer or delay is due, or -1 if none is waiting.
    qint64 GetMsUntilNextAlarm() const;

protected:
    std::unique_ptr<Alarm> SetAlarm(qint64 milliseconds, std::function<void()> action) override;

private:
    struct State;
    std::shared_ptr<State> state_;
    qint64 utcTicks_;
    qint64 monotonicMs_ = 0;
    Clock* previous_;
};

} // namespace Velmora
