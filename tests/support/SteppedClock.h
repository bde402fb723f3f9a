#pragma once

#include "base/Clock.h"

#include <atomic>
#include <map>

namespace Velmora {

/// A clock whose time stands still until the test advances it. Timers of more than 30 seconds never expire: they are
/// the time-outs of requests, which these tests don't need.
class SteppedClock final : public Clock {
public:
    SteppedClock() : previous_(std::exchange(override_, this)) {}

    ~SteppedClock() override { override_ = previous_; }

    qint64 UtcTicks() const override { return 637'450'560'000'000'000 + monotonicMs_ * 10'000; }

    qint64 MonotonicMs() const override { return monotonicMs_; }

    void Advance(qint64 milliseconds) {
        for (monotonicMs_ += milliseconds; !alarms_.empty() && alarms_.begin()->first <= monotonicMs_;)
            if (const auto action = alarms_.extract(alarms_.begin()).mapped().lock())
                (*action)();
    }

    /// Advances the time to the next timer. Returns false if there is none.
    bool SkipToNextAlarm() {
        if (alarms_.empty())
            return false;
        Advance(alarms_.begin()->first - monotonicMs_);
        return true;
    }

private:
    using WeakAction = std::weak_ptr<std::function<void()>>;

    std::unique_ptr<Alarm> SetAlarm(qint64 milliseconds, std::function<void()> action) override {
        struct StoredAlarm : Alarm {
            std::shared_ptr<std::function<void()>> action;
        };

        auto alarm = std::make_unique<StoredAlarm>();
        alarm->action = std::make_shared<std::function<void()>>(std::move(action));
        if (milliseconds <= MaxPauseMs)
            alarms_.emplace(monotonicMs_ + milliseconds, alarm->action);
        return alarm;
    }

    static constexpr qint64 MaxPauseMs = 30'000;

    Clock* const previous_;
    std::atomic<qint64> monotonicMs_ = 0;
    std::multimap<qint64, WeakAction> alarms_;
};

} // namespace Velmora
