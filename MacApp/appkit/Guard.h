#pragma once

#include <QObject>

#include <functional>

namespace Velmora {

/// Runs an action that the user started. No exception may leave a slot of Qt, so a failure goes where SetGuardedFailureHandler
/// says, and that ends the program. What happens on its own runs in RunAndReportFailure, after which the program goes on.
void RunGuarded(const std::function<void()>& action);

/// Where failures of guarded actions go. Set once at start-up.
void SetGuardedFailureHandler(std::function<void(std::exception_ptr)> handler);

/// Connects a signal of Qt to an action that may throw.
template <typename Sender, typename Signal, typename Action>
QMetaObject::Connection ConnectGuarded(Sender* sender, Signal signal, QObject* context, Action action) {
    return QObject::connect(sender, signal, context, [action] { RunGuarded(action); });
}

} // namespace Velmora
