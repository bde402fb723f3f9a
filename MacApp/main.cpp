#include "appkit/NSApplication.h"
#include "appkit/Theme.h"
#include "base/Pool.h"
#include "shell/AppDelegate.h"

#include <cstdlib>

int main(int argc, char** argv) {
    using namespace Velmora;
    // Wayland tells no program where its windows lie. So it is the second choice, unless the user has made another.
    constexpr const char* PlatformVariable = "QT_QPA_PLATFORM";
    const bool hasUserChosen = !qEnvironmentVariableIsEmpty(PlatformVariable);
    if (!hasUserChosen)
        qputenv(PlatformVariable, "xcb;wayland");
    NSApplication application(argc, argv);
    // Whatever is opened from here chooses for itself.
    if (!hasUserChosen)
        qunsetenv(PlatformVariable);
    NSApplication::setQuitOnLastWindowClosed(false);
    Theme::Install();
    AppDelegate delegate;
    if (!delegate.WillFinishLaunching())
        return 1;
    delegate.DidFinishLaunching();
    const int exitCode = NSApplication::exec();
    // All is saved by now. What still runs was given up, such as reading from a network drive that is dead.
    constexpr int MaxWaitMs = 1'000;
    if (!Pool::WaitForDone(MaxWaitMs))
        std::_Exit(exitCode);
    return exitCode;
}
