/*
 * Holds back bursts of calls by restarting a timer with each one, so that queued events or a
 * single action run only after a pause.
 */
#include "runtime/Throttles.h"

#include "base/FailureHandler.h"
#include "runtime/IPlatform.h"

namespace Velmora {

EventThrottler::EventThrottler(EventAction action, int milliseconds)
    : action_(std::move(action)), milliseconds_(milliseconds), timer_([this] { HandleWaitingEvents(); }) {}

void EventThrottler::EventOccurred(ThrottleReason reason, std::optional<QUuid> id) {
    if (waiting_.empty() || waiting_.back() != ThrottleArgs{reason, id})
        waiting_.push_back({reason, id});
    timer_.Start(milliseconds_);
}

void EventThrottler::HandleWaitingEvents() {
    // Copy the action, because it may destroy this throttler.
    const auto action = action_;
    // The queue is emptied before the first call, so events that an action raises wait for the
    // next round and don't disturb this loop.
    for (const ThrottleArgs& args : std::exchange(waiting_, {}))
        Env::Platform().InvokeOnMainThread([&] { action(args.reason, args.id); });
}

SmartDelay::SmartDelay(qint64 milliseconds, std::function<void()> action)
    : milliseconds_(milliseconds), action_(std::move(action)), timer_(action_) {}

void SmartDelay::Stop() {
    if (!timer_.IsActive())
        return;
    // Without this, the action would run again when the delay ends.
    timer_.Stop();
    RunAndReportFailure(action_);
}

} // namespace Velmora
