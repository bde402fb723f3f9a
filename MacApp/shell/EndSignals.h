#pragma once

#include <QSocketNotifier>

#include <functional>

namespace Velmora {

/// While it lives, the signals that ask a process to end (SIGTERM, SIGINT, SIGHUP) run an action on the main thread
/// instead.
class EndSignals {
public:
    explicit EndSignals(std::function<void()> action);
    ~EndSignals();
    Q_DISABLE_COPY_MOVE(EndSignals)

private:
    QSocketNotifier notifier_;
};

} // namespace Velmora
