#include "base/Clock.h"

#include "base/FailureHandler.h"

#include <QElapsedTimer>
#include <QTimer>

#include <chrono>
#include <map>

namespace Velmora {

namespace {

constexpr qint64 UnixEpochTicks = 621'355'968'000'000'000;

class SystemClock final : public Clock {
public:
    SystemClock() { sinceStart_.start(); }

    qint64 UtcTicks() const override {
        const auto now = std::chrono::system_clock::now().time_since_epoch();
        return UnixEpochTicks + std::chrono::duration_cast<std::chrono::nanoseconds>(now).count() / 100;
    }

    qint64 MonotonicMs() const override { return sinceStart_.elapsed(); }

protected:
    std::unique_ptr<Alarm> SetAlarm(qint64 milliseconds, std::function<void()> action) override {
        struct SystemAlarm final : Alarm {
            QTimer timer;
        };

        auto alarm = std::make_unique<SystemAlarm>();
        alarm->timer.setSingleShot(true);
        alarm->timer.setTimerType(Qt::PreciseTimer);
        QObject::connect(&alarm->timer, &QTimer::timeout, [action = std::move(action)] { action(); });
        alarm->timer.start(int(std::min<qint64>(milliseconds, std::numeric_limits<int>::max())));
        return alarm;
    }

private:
    QElapsedTimer sinceStart_;
};

} // namespace

Clock* Clock::override_ = nullptr;

Clock& Clock::Current() {
    static SystemClock system;
    return override_ ? *override_ : system;
}

void Timer::Start(qint64 milliseconds) {
    alarm_ = Clock::Current().SetAlarm(milliseconds, [this] {
        // The action may restart or destroy this timer. So move or copy both members first, and access no member
        // afterwards.
        const auto expiredAlarm = std::shared_ptr<Clock::Alarm>(std::move(alarm_));
        const auto action = action_;
        if (action)
            RunAndReportFailure(action);
    });
}

struct ManualClock::State {
    std::multimap<qint64, std::function<void()>> waiting;
};

ManualClock::ManualClock(qint64 utcTicks)
    : state_(std::make_shared<State>()), utcTicks_(utcTicks), previous_(override_) {
    override_ = this;
}

ManualClock::~ManualClock() {
    override_ = previous_;
}

void ManualClock::Advance(qint64 milliseconds) {
    const qint64 end = monotonicMs_ + milliseconds;
    while (!state_->waiting.empty() && state_->waiting.begin()->first <= end) {
        auto next = state_->waiting.extract(state_->waiting.begin());
        utcTicks_ += (next.key() - monotonicMs_) * 10'000;
        monotonicMs_ = next.key();
        next.mapped()();
    }
    utcTicks_ += (end - monotonicMs_) * 10'000;
    monotonicMs_ = end;
}

int ManualClock::GetWaitingCount() const {
    return int(state_->waiting.size());
}

qint64 ManualClock::GetMsUntilNextAlarm() const {
    return state_->waiting.empty() ? -1 : state_->waiting.begin()->first - monotonicMs_;
}

std::unique_ptr<Clock::Alarm> ManualClock::SetAlarm(qint64 milliseconds, std::function<void()> action) {
    struct ManualAlarm final : Alarm {
        std::weak_ptr<State> state;
        std::shared_ptr<bool> isWaiting = std::make_shared<bool>(true);
        std::multimap<qint64, std::function<void()>>::iterator position;

        ~ManualAlarm() override {
            if (const auto alive = state.lock(); alive && *isWaiting)
                alive->waiting.erase(position);
        }
    };

    auto alarm = std::make_unique<ManualAlarm>();
    alarm->state = state_;
    alarm->position = state_->waiting.emplace(monotonicMs_ + std::max<qint64>(milliseconds, 0),
                                              [isWaiting = alarm->isWaiting, action = std::move(action)] {
                                                  *isWaiting = false;
                                                  action();
                                              });
    return alarm;
}

} // namespace Velmora
