#include "appkit/NSApplication.h"
#include "appkit/Theme.h"
#include "shell/AppDelegate.h"

#include <QThreadPool>

#include <cstdlib>

int main(int argc, char** argv) {
    using namespace Velmora;
    NSApplication application(argc, argv);
    NSApplication::setQuitOnLastWindowClosed(false);
    Theme::Install();
    AppDelegate delegate;
    if (!delegate.WillFinishLaunching())
        return 1;
    delegate.DidFinishLaunching();
    const int code = NSApplication::exec();
    // All is saved by now. Qt waits for the pool, where a file on a dead network drive may hold a thread for ever.
    constexpr int LongestWaitMs = 60'000;
    if (!QThreadPool::globalInstance()->waitForDone(LongestWaitMs))
        std::_Exit(code);
    return code;
}
