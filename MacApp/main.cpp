#include "appkit/NSApplication.h"
#include "appkit/Theme.h"
#include "shell/AppDelegate.h"

int main(int argc, char** argv) {
    using namespace Velmora;
    NSApplication application(argc, argv);
    NSApplication::setQuitOnLastWindowClosed(false);
    Theme::Install();
    AppDelegate delegate;
    if (!delegate.WillFinishLaunching())
        return 1;
    delegate.DidFinishLaunching();
    return NSApplication::exec();
}
