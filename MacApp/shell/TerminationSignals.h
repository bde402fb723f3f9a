#pragma once

#include <QSocketNotifier>

#include <functional>

namespace Velmora {

/// While an object of this class exists, the signals SIGTERM, SIGINT and SIGHUP don't kill the process. Instead, they
/// run an action on the main thread.
class TerminationSignals {
public:
    explicit TerminationSignals(std::function<void()> action);
    ~TerminationSignals();
    Q_DISABLE_COPY_MOVE(TerminationSignals)

private:
    QSocketNotifier notifier_;
};

} // namespace Velmora
