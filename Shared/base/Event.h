#pragma once

#include <boost/signals2/dummy_mutex.hpp>
#include <boost/signals2/signal.hpp>

namespace Velmora {

/// An event that objects offer and others listen to. Raise it by calling it. It lives on the main thread and takes
/// no lock. Records have none of their own, since there are millions of them: their collection speaks for them.
template <typename... Args>
using Event = boost::signals2::signal<
    void(Args...), boost::signals2::optional_last_value<void>, int, std::less<int>, boost::function<void(Args...)>,
    boost::function<void(const boost::signals2::connection&, Args...)>, boost::signals2::dummy_mutex>;

/// What a listener keeps for as long as it listens. Destroying it or assigning to it ends the subscription.
using Connection = boost::signals2::scoped_connection;

} // namespace Velmora
