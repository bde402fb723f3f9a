#include "appkit/NSApplication.h"
#include "appkit/Theme.h"
#include "shell/MainWindowController.h"
#include "support/Await.h"
#include "support/TestWorld.h"

#include <QDir>
#include <QPainter>

using namespace Velmora;

namespace {

QDir folder;

/// As it looks on a screen of ordinary and of double density.
void Shoot(QWidget& window, const QString& name) {
    RunDue();
    for (const int density : {1, 2}) {
        QPixmap picture(window.size() * density);
        picture.setDevicePixelRatio(density);
        window.render(&picture);
        const auto theme = Theme::IsDark() ? QStringLiteral("dark") : QStringLiteral("light");
        const auto suffix = density == 2 ? QStringLiteral("@2x") : QString();
        picture.save(folder.filePath(name + '-' + theme + suffix + ".png"));
    }
}

} // namespace

/// Writes pictures of the program's windows, in both themes, to the folder that is named.
int main(int argc, char** argv) {
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    NSApplication application(argc, argv);
    folder.setPath(application.arguments().value(1, QStringLiteral("screenshots")));
    folder.mkpath(QStringLiteral("."));

    Env::Current().ResourcePath = QStringLiteral(VELMORA_SOURCE "/MacApp/resources");
    Env::Current().Platform = std::make_shared<TestPlatform>();
    Theme::Install();

    MainWindowController main;
    main.Window().resize(1200, 760);
    main.Window().show();
    main.Activate();
    for (const bool dark : {false, true}) {
        Theme::SetDark(dark);
        Shoot(main.Window(), QStringLiteral("main"));
    }
}
