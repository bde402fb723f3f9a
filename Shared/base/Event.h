#pragma once

#include <boost/signals2/connection.hpp>

#include <functional>
#include <memory>
#include <tuple>

namespace Velmora {

/// The subscription of a listener. Destroying it, or assigning another one to it, ends the subscription.
using Connection = boost::signals2::scoped_connection;

namespace Detail {

/// The listeners of an event. All events share this one type of signal, whatever their arguments: each further type
/// would add seconds to the compilation of every file that uses it.
class Listeners {
public:
    Listeners() = default;
    Listeners(Listeners&&) = default;
    Listeners& operator=(Listeners&&) = default;

    boost::signals2::connection Add(std::function<void(const void*)> listener);
    void Call(const void* arguments) const;

private:
    struct Signal;
    std::shared_ptr<Signal> signal_;
};

} // namespace Detail

/// An event that an object raises and others listen to:
///
///     Event<int> ProgressChanged;
///     const Connection onProgress = download.ProgressChanged.connect([](int percent) { … });
///     ProgressChanged(50); // calls all listeners
///
/// Events belong to the main thread, so they need no locks. Records have no events of their own, because there may be
/// millions of records. Their collection raises events for them.
///
/// If a listener throws an exception, RunAndReportFailure reports it, and the other listeners are still called.
template <typename... Args>
class Event {
public:
    template <typename Listener>
    boost::signals2::connection connect(Listener listener) {
        return listeners_.Add([listener = std::move(listener)](const void* arguments) mutable {
            std::apply(listener, *static_cast<const Arguments*>(arguments));
        });
    }

    void operator()(Args... args) const {
        const Arguments arguments(args...);
        listeners_.Call(&arguments);
    }

private:
    using Arguments = std::tuple<Args&...>;

    Detail::Listeners listeners_;
};

} // namespace Velmora
