/*
 * Drives the countdown before a shutdown with a clock that the test moves by hand, so the minute
 * passes without waiting. CountDownToShutdown blocks, so a zero timer does the test's part from
 * within the alert's own event loop.
 */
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
    // The clock moves 60 seconds in each round, 59 and then 1.
    ManualClock clock;
    MacPlatform platform;
    QDialog openDialog;
    openDialog.setModal(true);
    openDialog.show();
    for (const bool isCancelled : {false, true}) {
        // CountDownToShutdown shows an alert and returns only when it has closed. So handle the alert meanwhile.
        QTimer::singleShot(0, &openDialog, [&] {
            auto* alert = QApplication::activeModalWidget();
            ASSERT_NE(alert, &openDialog) << "no alert has opened";
            EXPECT_EQ(alert->parentWidget(), &openDialog) << "the alert is behind the open dialog";
            clock.Advance(59'000);
            EXPECT_TRUE(alert->isVisible());
            // The spaces matter: a bare "1" would also match 10 or 21. After 59 of 60 seconds, one
            // is left.
            EXPECT_TRUE(alert->findChild<QTextEdit*>()->toPlainText().contains(" 1 "))
                << "the alert doesn't say that one second is left";
            if (isCancelled)
                QTest::mouseClick(alert->findChild<QPushButton*>(), Qt::LeftButton);
            clock.Advance(1000);
        });
        const bool mayShutDown = platform.CountDownToShutdown();
        EXPECT_EQ(mayShutDown, !isCancelled);
    }
}

} // namespace
} // namespace Velmora
