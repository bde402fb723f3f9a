/*
 * Creates an event's signal when the first listener subscribes, and wraps each listener in
 * RunAndReportFailure, so that its exception doesn't end the call of the others.
 */
#include "base/Event.h"

#include "base/FailureHandler.h"

#include <boost/signals2/dummy_mutex.hpp>
#include <boost/signals2/signal.hpp>
#include <boost/signals2/signal_type.hpp>

namespace Velmora::Detail {

struct Listeners::Signal {
    using Unlocked = boost::signals2::keywords::mutex_type<boost::signals2::dummy_mutex>;
    // The dummy mutex locks nothing, so a signal must be used on one thread only.
    boost::signals2::signal_type<void(const void*), Unlocked>::type signal;
};

boost::signals2::connection Listeners::Add(std::function<void(const void*)> listener) {
    if (!signal_)
        signal_ = std::make_shared<Signal>();
    return signal_->signal.connect(
        [listener = std::move(listener)](const void* arguments) { RunAndReportFailure([&] { listener(arguments); }); });
}

// Without any subscription so far there is no signal, and the call does nothing.
void Listeners::Call(const void* arguments) const {
    // Keep the signal alive, because a listener may destroy the event.
    if (const auto alive = signal_)
        alive->signal(arguments);
}

} // namespace Velmora::Detail
