#pragma once

#include <boost/signals2/connection.hpp>

#include <functional>
#include <memory>
#include <tuple>

namespace Velmora {

/// What a listener keeps for as long as it listens. Destroying it or assigning to it ends the subscription.
using Connection = boost::signals2::scoped_connection;

namespace Detail {

/// The one kind of signal behind all events: each further kind would cost every file that uses it seconds to compile.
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

/// An event that objects offer and others listen to. Raise it by calling it. It lives on the main thread and takes
/// no lock. Records have none of their own, since there are millions of them: their collection speaks for them.
///
/// Raising never throws: the failure of a listener is reported (see RunAndReportFailure), and the next one is called.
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
