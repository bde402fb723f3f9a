#pragma once

#include <QObject>

#include <functional>

namespace Velmora {

/// Runs an action that the user has started, such as a menu command. Qt's slots must not throw, so exceptions go to the
/// handler of SetCaughtExceptionHandler, which tells the user and quits the program. For work in the background, call
/// RunAndReportFailure, after which the program continues even if the work has failed.
void RunCatchingExceptions(const std::function<void()>& action);

/// Sets the handler for exceptions in RunCatchingExceptions. Call it once at startup.
void SetCaughtExceptionHandler(std::function<void(std::exception_ptr)> handler);

/// Connects a signal of Qt to an action that may throw (see RunCatchingExceptions).
template <typename Sender, typename Signal, typename Action>
QMetaObject::Connection ConnectCatchingExceptions(Sender* sender, Signal signal, QObject* context, Action action) {
    return QObject::connect(sender, signal, context, [action] { RunCatchingExceptions(action); });
}

} // namespace Velmora
