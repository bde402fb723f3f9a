#pragma once

#include <QSocketNotifier>

#include <functional>

namespace Velmora {

/// While it lives, the signals that ask a process to end (SIGTERM, SIGINT, SIGHUP) run an action on the main thread
/// instead.
class TerminationSignals {
public:
    explicit TerminationSignals(std::function<void()> action);
    ~TerminationSignals();
    Q_DISABLE_COPY_MOVE(TerminationSignals)

private:
    QSocketNotifier notifier_;
};

} // namespace Velmora
