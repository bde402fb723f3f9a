#include "desktop/DesktopTest.h"
#include "runtime/Phrase.h"
#include "shell/MacPlatform.h"

#include <QApplication>
#include <QTimer>

namespace Velmora {
namespace {

using QuestionTest = DesktopTest;

TEST_F(QuestionTest, AKeyTooManyDeletesNothing) {
    MacPlatform platform;
    const auto answer = [&](Phrase button, std::initializer_list<Qt::Key> keys) {
        QTimer::singleShot(0, qApp, [=] {
            for (const Qt::Key key : keys)
                QTest::keyClick(QApplication::activeModalWidget()->focusWidget(), key);
        });
        return platform.UserConfirmsDialog("Sure?", button, Phrase::Cancel, Phrase::Attention);
    };
    for (const auto [button, isHarmless] :
         {std::pair(Phrase::OK, true), {Phrase::Replace, true}, {Phrase::Delete, false}, {Phrase::Quit, false}})
        for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Space}) {
            EXPECT_EQ(answer(button, {key}), isHarmless) << int(button);
            EXPECT_EQ(answer(button, {Qt::Key_Tab, key}), !isHarmless) << int(button);
            EXPECT_EQ(answer(button, {Qt::Key_Down, key}), isHarmless) << int(button) << ", meant for the list";
        }
}

} // namespace
} // namespace Velmora
