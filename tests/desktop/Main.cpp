#include "appkit/NSApplication.h"
#include "appkit/Theme.h"
#include "catalogue/Refs.h"
#include "runtime/Env.h"

#include <QCursor>
#include <QScreen>
#include <QTemporaryDir>
#include <gmock/gmock.h>

/// What the sanitizers' runtime asks for before anything runs.
extern "C" const char* __asan_default_options() {
    // The web engine allocates and frees in ways of its own, and leaves much to the end of the process.
    return "new_delete_type_mismatch=0:detect_leaks=0";
}

int main(int argc, char** argv) {
    using namespace Velmora;
    // No test may keep the machine that runs it awake, let alone switch it off.
    qputenv("DBUS_SYSTEM_BUS_ADDRESS", "unix:path=/nonexistent");
    // The program stores sign-ins among the user's settings, and Qt's file dialogs store their state there.
    const QTemporaryDir settings;
    qputenv("XDG_CONFIG_HOME", QFile::encodeName(settings.path()));
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    NSApplication application(argc, argv);
    NSApplication::setQuitOnLastWindowClosed(false);
    Theme::Install();
    // From Qt 6.8 on a menu takes no click before it knows where the pointer was when it came up.
    QCursor::setPos(QGuiApplication::primaryScreen()->geometry().bottomRight());
    QCoreApplication::processEvents();
    // The phrases are loaded once, by whichever test needs the first one.
    Env::Current().ResourcePath = QStringLiteral(VELMORA_SOURCE "/MacApp/resources");
    Refs::Phrases();
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
