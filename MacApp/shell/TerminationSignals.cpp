#include "shell/TerminationSignals.h"

#include <csignal>
#include <fcntl.h>
#include <unistd.h>

namespace Velmora {

namespace {

/// Informs the main thread of a signal. A signal handler may call only a few functions, but writing to a pipe is
/// allowed. The pipe is never closed, because a handler may still be running.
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
    // Ignore failures: if the pipe is full, the main thread will be informed anyway.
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
