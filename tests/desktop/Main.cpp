#include "appkit/NSApplication.h"
#include "appkit/Theme.h"
#include "catalogue/Refs.h"
#include "runtime/Env.h"

#include <QCursor>
#include <QScreen>
#include <QTemporaryDir>
#include <gmock/gmock.h>

/// Returns the options of the address sanitizer, which calls this function when the process starts.
extern "C" const char* __asan_default_options() {
    // Without these options, the sanitizer would report the web engine, which doesn't free all of its memory, or frees
    // it in an unusual way.
    return "new_delete_type_mismatch=0:detect_leaks=0";
}

int main(int argc, char** argv) {
    using namespace Velmora;
    // Hide the system's D-Bus, so that no test can keep this computer awake or switch it off.
    qputenv("DBUS_SYSTEM_BUS_ADDRESS", "unix:path=/nonexistent");
    // Use a temporary folder for settings. The program stores sign-ins there, and Qt's file dialogs store their state.
    const QTemporaryDir settings;
    qputenv("XDG_CONFIG_HOME", QFile::encodeName(settings.path()));
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    NSApplication application(argc, argv);
    NSApplication::setQuitOnLastWindowClosed(false);
    Theme::Install();
    // Move the mouse pointer to a known position. Since Qt 6.8, a menu ignores clicks unless it knows where the pointer
    // was when the menu opened.
    QCursor::setPos(QGuiApplication::primaryScreen()->geometry().bottomRight());
    QCoreApplication::processEvents();
    // Load the program's texts now, because not every test sets this folder before it needs a text.
    Env::Current().ResourcePath = QStringLiteral(VELMORA_SOURCE "/MacApp/resources");
    Refs::Phrases();
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
