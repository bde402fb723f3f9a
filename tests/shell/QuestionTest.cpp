#include "desktop/DesktopTest.h"
#include "runtime/Phrase.h"
#include "shell/MacPlatform.h"

#include <QApplication>
#include <QTimer>

namespace Velmora {
namespace {

using QuestionTest = DesktopTest;

TEST_F(QuestionTest, AnUnintendedKeyPressNeverConfirmsADeletion) {
    MacPlatform platform;
    // Asks a question and presses these keys. Returns true if they have confirmed it.
    const auto answer = [&](Phrase confirmButton, std::initializer_list<Qt::Key> keys) {
        QTimer::singleShot(0, qApp, [=] {
            for (const Qt::Key key : keys)
                QTest::keyClick(QApplication::activeModalWidget()->focusWidget(), key);
        });
        return platform.UserConfirmsDialog("Sure?", confirmButton, Phrase::Cancel, Phrase::Attention);
    };
    // A harmless button is the default button. For the others, the user must first press Tab.
    for (const auto [confirmButton, isHarmless] :
         {std::pair(Phrase::OK, true), {Phrase::Replace, true}, {Phrase::Delete, false}, {Phrase::Quit, false}})
        for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Space}) {
            EXPECT_EQ(answer(confirmButton, {key}), isHarmless) << int(confirmButton);
            EXPECT_EQ(answer(confirmButton, {Qt::Key_Tab, key}), !isHarmless) << int(confirmButton);
            EXPECT_EQ(answer(confirmButton, {Qt::Key_Down, key}), isHarmless)
                << int(confirmButton) << ": the Down key has selected another button";
        }
}

} // namespace
} // namespace Velmora
