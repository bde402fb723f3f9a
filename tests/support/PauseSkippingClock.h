#pragma once

#include "base/Clock.h"
#include "base/Task.h"

#include <atomic>
#include <list>
#include <vector>

namespace Velmora {

/// A clock for tests of work that pauses between requests. Its pauses take no time at all, while no request runs out of
/// time, however busy the machine is, until the test says so.
class PauseSkippingClock final : public Clock {
public:
    PauseSkippingClock() : startTicks_(Current().UtcTicks()), previous_(std::exchange(override_, this)) {}

    ~PauseSkippingClock() override { override_ = previous_; }

    qint64 UtcTicks() const override { return startTicks_ + monotonicMs_ * 10'000; }

    qint64 MonotonicMs() const override { return monotonicMs_; }

    /// Ends all waits that are longer than a pause.
    void RunTimeouts() {
        for (const auto& ring : std::exchange(timeouts_, {}))
            Ring(ring);
    }

    /// The pauses of a second and more so far, in milliseconds.
    std::vector<qint64> longPauses;

protected:
    std::unique_ptr<Alarm> SetAlarm(qint64 milliseconds, std::function<void()> ring) override {
        auto alarm = std::make_unique<Armed>();
        alarm->ring = std::make_shared<std::function<void()>>(std::move(ring));
        const Ringer weak = alarm->ring;
        if (milliseconds > MaxPauseMs) {
            timeouts_.push_back(weak);
            return alarm;
        }
        if (milliseconds >= 1000)
            longPauses.push_back(milliseconds);
        monotonicMs_ += milliseconds;
        PostToMainThread([weak] { Ring(weak); });
        return alarm;
    }

private:
    using Ringer = std::weak_ptr<std::function<void()>>;

    struct Armed : Alarm {
        std::shared_ptr<std::function<void()>> ring;
    };

    static constexpr qint64 MaxPauseMs = 30'000;

    static void Ring(const Ringer& weak) {
        if (const auto ring = weak.lock())
            (*ring)();
    }

    const qint64 startTicks_;
    Clock* const previous_;
    std::atomic<qint64> monotonicMs_ = 0;
    std::list<Ringer> timeouts_;
};

} // namespace Velmora
