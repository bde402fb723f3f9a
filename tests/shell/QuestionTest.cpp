#include "desktop/DesktopTest.h"
#include "runtime/Phrase.h"
#include "shell/MacPlatform.h"

#include <QApplication>
#include <QTimer>

namespace Velmora {
namespace {

using QuestionTest = DesktopTest;

TEST_F(QuestionTest, AnUnintendedKeyPressNeverConfirmsADeletion) {
    // A question has two buttons. If confirming it is harmless, the button for that has the focus, so Return and Space
    // press it. Otherwise, "Cancel" has the focus, and the user must first press Tab.
    MacPlatform platform;
    const auto isConfirmedBy = [&](Phrase confirmButton, std::initializer_list<Qt::Key> keys) {
        QTimer::singleShot(0, qApp, [=] {
            for (const Qt::Key key : keys)
                QTest::keyClick(QApplication::activeModalWidget()->focusWidget(), key);
        });
        return platform.UserConfirmsDialog("Sure?", confirmButton, Phrase::Cancel, Phrase::Attention);
    };

    const struct {
        Phrase confirmButton;
        bool isHarmless;
    } cases[] = {
        {.confirmButton = Phrase::OK, .isHarmless = true},
        {.confirmButton = Phrase::Replace, .isHarmless = true},
        {.confirmButton = Phrase::Delete, .isHarmless = false},
        {.confirmButton = Phrase::Quit, .isHarmless = false},
        {.confirmButton = Phrase::ResetPreferences, .isHarmless = false},
    };

    for (const auto& [confirmButton, isHarmless] : cases)
        for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Space}) {
            SCOPED_TRACE(Env::rsc(confirmButton).toStdString());
            EXPECT_EQ(isConfirmedBy(confirmButton, {key}), isHarmless);
            EXPECT_EQ(isConfirmedBy(confirmButton, {Qt::Key_Tab, key}), !isHarmless);
            EXPECT_EQ(isConfirmedBy(confirmButton, {Qt::Key_Down, key}), isHarmless)
                << "the Down key has selected another button";
        }
}

} // namespace
} // namespace Velmora
