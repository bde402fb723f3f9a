#pragma once

#include "base/Clock.h"
#include "base/Task.h"

#include <atomic>
#include <list>
#include <vector>

namespace Velmora {

/// A clock for tests of code that pauses between requests. Timers of up to 30 seconds count as pauses, and expire at
/// once. Longer timers count as time-outs. They expire only when the test calls RunTimeouts, so no request times out
/// just because the machine is busy.
class PauseSkippingClock final : public Clock {
public:
    PauseSkippingClock() : startTicks_(Current().UtcTicks()), previous_(std::exchange(override_, this)) {}

    ~PauseSkippingClock() override { override_ = previous_; }

    qint64 UtcTicks() const override { return startTicks_ + monotonicMs_ * 10'000; }

    qint64 MonotonicMs() const override { return monotonicMs_; }

    /// Lets all time-outs expire that are waiting now.
    void RunTimeouts() {
        for (const auto& action : std::exchange(timeouts_, {}))
            RunIfActive(action);
    }

    /// The pauses of at least one second so far, in milliseconds.
    std::vector<qint64> longPauses;

protected:
    std::unique_ptr<Alarm> SetAlarm(qint64 milliseconds, std::function<void()> action) override {
        auto alarm = std::make_unique<StoredAlarm>();
        alarm->action = std::make_shared<std::function<void()>>(std::move(action));
        const WeakAction weakAction = alarm->action;
        if (milliseconds > MaxPauseMs) {
            timeouts_.push_back(weakAction);
            return alarm;
        }
        if (milliseconds >= 1000)
            longPauses.push_back(milliseconds);
        monotonicMs_ += milliseconds;
        PostToMainThread([weakAction] { RunIfActive(weakAction); });
        return alarm;
    }

private:
    using WeakAction = std::weak_ptr<std::function<void()>>;

    struct StoredAlarm : Alarm {
        std::shared_ptr<std::function<void()>> action;
    };

    static constexpr qint64 MaxPauseMs = 30'000;

    static void RunIfActive(const WeakAction& weakAction) {
        if (const auto action = weakAction.lock())
            (*action)();
    }

    const qint64 startTicks_;
    Clock* const previous_;
    std::atomic<qint64> monotonicMs_ = 0;
    std::list<WeakAction> timeouts_;
};

} // namespace Velmora
