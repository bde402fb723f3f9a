#include "shell/TerminationSignals.h"

#include <csignal>
#include <fcntl.h>
#include <unistd.h>

namespace Velmora {

namespace {

/// A handler may do next to nothing, but it may write to a pipe. It stays open, since a handler may be under way.
struct Pipe {
    int ends[2] = {-1, -1};

    Pipe() {
        if (::pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0)
            qFatal("There is no pipe for signals");
    }
};

const Pipe signalPipe;

void OnSignal(int) {
    const int savedErrno = errno;
    // A full pipe has its news already.
    std::ignore = ::write(signalPipe.ends[1], "!", 1);
    errno = savedErrno;
}

void SetSignalHandler(void (*handler)(int)) {
    for (const int signal : {SIGTERM, SIGINT, SIGHUP})
        std::signal(signal, handler);
}

} // namespace

TerminationSignals::TerminationSignals(std::function<void()> action)
    : notifier_(signalPipe.ends[0], QSocketNotifier::Read) {
    QObject::connect(&notifier_, &QSocketNotifier::activated, [action = std::move(action)] {
        if (char byte = 0; ::read(signalPipe.ends[0], &byte, 1) == 1)
            action();
    });
    SetSignalHandler(OnSignal);
}

TerminationSignals::~TerminationSignals() {
    SetSignalHandler(SIG_DFL);
}

} // namespace Velmora
