#pragma once

#include <QtGlobal>

#include <functional>
#include <memory>

namespace Velmora {

/// The program's time. Whatever waits or asks for the time goes through here, so that a test can set it
/// (see ManualClock) and nobody ever sleeps for it. Main thread only, but for the two time readings.
class Clock {
public:
    virtual ~Clock() = default;

    /// The clock in force.
    static Clock& Current();

    /// Ticks of 100 ns since 0001-01-01 00:00 UTC.
    virtual qint64 UtcTicks() const = 0;

    /// Milliseconds of a clock that never jumps.
    virtual qint64 MonotonicMs() const = 0;

protected:
    friend class Timer;

    class Alarm {
    public:
        virtual ~Alarm() = default;
    };

    /// Calls back once, on the main thread, unless the alarm is destroyed before.
    virtual std::unique_ptr<Alarm> SetAlarm(qint64 milliseconds, std::function<void()> action) = 0;

    static Clock* override_;
};

/// Calls an action on the main thread, some time after its latest start. It never repeats by itself.
class Timer {
public:
    Timer() = default;

    explicit Timer(std::function<void()> action) : action_(std::move(action)) {}

    void SetAction(std::function<void()> action) { action_ = std::move(action); }

    /// Starts it, or starts it anew.
    void Start(qint64 milliseconds);

    void Stop() { alarm_.reset(); }

    bool IsActive() const { return alarm_ != nullptr; }

private:
    std::function<void()> action_;
    std::unique_ptr<Clock::Alarm> alarm_;
};

/// A clock for tests. It stands still until it is told to advance; what falls due meanwhile runs in order.
class ManualClock final : public Clock {
public:
    /// Takes over from the system's clock until it is destroyed.
    explicit ManualClock(qint64 utcTicks = 637'450'560'000'000'000); // 2021-01-01
    ~ManualClock() override;

    qint64 UtcTicks() const override { return utcTicks_; }

    qint64 MonotonicMs() const override { return monotonicMs_; }

    void Advance(qint64 milliseconds);

    /// The number of timers and delays that wait.
    int GetWaitingCount() const;

    /// In how many milliseconds the next of them is due; none waits: -1.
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
