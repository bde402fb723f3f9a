#include "appkit/NSApplication.h"
#include "appkit/Theme.h"
#include "base/Pool.h"
#include "shell/AppDelegate.h"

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
    // All is saved by now. What still runs was given up, such as reading from a network drive that is dead.
    constexpr int LongestWaitMs = 1'000;
    if (!Pool::WaitForDone(LongestWaitMs))
        std::_Exit(code);
    return code;
}
