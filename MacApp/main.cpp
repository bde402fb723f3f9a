#include "appkit/NSApplication.h"
#include "appkit/Theme.h"
#include "base/ThreadPool.h"
#include "shell/AppDelegate.h"
#include "shell/OpenFiles.h"

#include <cstdlib>

int main(int argc, char** argv) {
    using namespace Velmora;
    EnlargeTableOfOpenFiles();
    // Prefer X11 to Wayland, unless the user has chosen a platform. Wayland doesn't tell programs where their windows
    // are, so they couldn't open at the same position next time.
    constexpr const char* PlatformVariable = "QT_QPA_PLATFORM";
    const bool hasUserChosen = !qEnvironmentVariableIsEmpty(PlatformVariable);
    if (!hasUserChosen)
        qputenv(PlatformVariable, "xcb;wayland");
    NSApplication application(argc, argv);
    // Programs that this one starts, such as a browser, must choose their own platform.
    if (!hasUserChosen)
        qunsetenv(PlatformVariable);
    NSApplication::setQuitOnLastWindowClosed(false);
    Theme::Install();
    AppDelegate delegate;
    if (!delegate.WillFinishLaunching())
        return 1;
    delegate.DidFinishLaunching();
    const int exitCode = NSApplication::exec();
    // Everything is saved. If a thread is still busy after this time, it probably waits for a network drive that
    // doesn't respond. Then end the process without it.
    constexpr int MaxWaitMs = 1'000;
    if (!ThreadPool::WaitForDone(MaxWaitMs))
        std::_Exit(exitCode);
    return exitCode;
}
