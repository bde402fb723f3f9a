#include "desktop/DesktopTest.h"
#include "shell/MacPlatform.h"

#include <QApplication>
#include <QDialog>
#include <QPushButton>
#include <QTextEdit>
#include <QTimer>

namespace Velmora {
namespace {

using ShutdownCountdownTest = DesktopTest;

TEST_F(ShutdownCountdownTest, TheUserCanCancelAShutdownForAMinuteEvenWhileADialogIsOpen) {
    ManualClock clock;
    MacPlatform platform;
    QDialog openDialog;
    openDialog.setModal(true);
    openDialog.show();
    for (const bool isCancelled : {false, true}) {
        QTimer::singleShot(0, &openDialog, [&] {
            auto* alert = QApplication::activeModalWidget();
            ASSERT_NE(alert, &openDialog);
            EXPECT_EQ(alert->parentWidget(), &openDialog);
            clock.Advance(59'000);
            EXPECT_TRUE(alert->isVisible());
            EXPECT_TRUE(alert->findChild<QTextEdit*>()->toPlainText().contains(" 1 ")) << "one second must be left";
            if (isCancelled)
                QTest::mouseClick(alert->findChild<QPushButton*>(), Qt::LeftButton);
            clock.Advance(1000);
        });
        EXPECT_EQ(platform.CountDownToShutdown(), !isCancelled);
    }
}

} // namespace
} // namespace Velmora
