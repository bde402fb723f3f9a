#include "appkit/NSAlert.h"

#include "desktop/DesktopTest.h"
#include "runtime/IPlatform.h"

#include <QAccessible>
#include <QPushButton>
#include <QScreen>
#include <QScrollBar>
#include <QTextEdit>
#include <QTimer>

namespace Velmora {

namespace {

/// What RunModal returns: the index of the pressed button, or -1 if the user presses Escape.
constexpr int FirstButton = 0, SecondButton = 1, NoButton = -1;

TEST(NSAlertTest, ReturnPressesTheFirstButtonAndEscapeNone) {
    for (const auto& [key, pressedButton] : {std::pair(Qt::Key_Return, FirstButton), {Qt::Key_Escape, NoButton}}) {
        NSAlert alert("Delete", "Delete <b>3</b> of 5 & more?", AlertStyle::Warning, nullptr);
        alert.AddButton("Delete & Go");
        alert.AddButton("Cancel");
        // RunModal returns only when the alert has closed, so press the key while it runs.
        QTimer::singleShot(0, &alert, [&] { QTest::keyClick(&alert, key); });
        EXPECT_EQ(alert.RunModal(), pressedButton) << QKeySequence(key).toString().toStdString();
    }
}

TEST(NSAlertTest, RunModalReturnsTheButtonThatTheUserHasClicked) {
    NSAlert alert("Delete", "Sure?", AlertStyle::Warning, nullptr);
    alert.AddButton("Delete");
    alert.AddButton("Cancel");
    // RunModal returns only when the alert has closed, so click the button while it runs.
    QTimer::singleShot(0, &alert, [&] {
        auto* cancel = alert.findChildren<QPushButton*>().last();
        EXPECT_EQ(cancel->text(), "Cancel");
        QTest::mouseClick(cancel, Qt::LeftButton);
    });
    EXPECT_EQ(alert.RunModal(), SecondButton);
}

TEST(NSAlertTest, ReturnPressesTheButtonThatHasTheFocus) {
    NSAlert alert("Delete", "Sure?", AlertStyle::Warning, nullptr);
    alert.AddButton("Delete");
    alert.AddButton("Cancel");
    QTimer::singleShot(0, &alert, [&] {
        // Move the focus from the first button to the second one.
        QTest::keyClick(alert.focusWidget(), Qt::Key_Tab);
        QTest::keyClick(alert.focusWidget(), Qt::Key_Return);
    });
    EXPECT_EQ(alert.RunModal(), SecondButton);
}

TEST(NSAlertTest, TextThatTheUserIsTypingWhenAQuestionOpensCannotPressItsSecondButton) {
    // The second button is the dangerous one. Tab usually moves the focus to it, and a space presses the focused
    // button. But each letter moves the focus back to the first button, "Cancel", because the user is still typing a
    // text and hasn't seen the question yet. So the first space in "Over the sea" presses "Cancel".
    const struct {
        const char* typed;
        int pressedButton;
    } cases[] = {
        {.typed = "set\tOver the sea", .pressedButton = FirstButton},
        {.typed = "\t ", .pressedButton = SecondButton},
    };

    for (const auto& [typed, pressedButton] : cases) {
        NSAlert alert("Delete", "Sure?", AlertStyle::Warning, nullptr);
        alert.AddButton("Cancel");
        alert.AddButton("Delete");
        QTimer::singleShot(0, &alert, [&] {
            for (const char* key = typed; *key && alert.isVisible(); ++key)
                QTest::keyClick(alert.focusWidget(), *key);
        });
        EXPECT_EQ(alert.RunModal(), pressedButton) << typed;
    }
}

TEST(NSAlertTest, AScreenReaderGetsTheMessageAsTheDescriptionOfTheWindow) {
    NSAlert alert("Attention", "Delete 3 assets?", AlertStyle::Warning, nullptr);
    // When an alert opens, a screen reader reads this description, but not the texts in the window.
    const auto description = [&] {
        return QAccessible::queryAccessibleInterface(&alert)->text(QAccessible::Description);
    };
    EXPECT_EQ(description(), "Delete 3 assets?");
    alert.SetMessage("Delete 2 assets?");
    EXPECT_EQ(description(), "Delete 2 assets?");
}

TEST(NSAlertTest, ALongAddressIsWrappedAndShownInFull) {
    NSAlert alert("Information", "https://velmora.example/?state=" + QString(400, 'x'), AlertStyle::Warning, nullptr);
    const auto& text = *alert.findChild<QTextEdit*>();
    EXPECT_LE(text.document()->idealWidth(), text.width()) << "a part of the address is beyond the right edge";
    EXPECT_EQ(text.document()->size().height(), text.height()) << "the field isn't exactly as high as its text";
}

TEST(NSAlertTest, ALongMessageScrollsSoThatItsButtonStaysOnTheScreen) {
    NSAlert alert("Information", QStringLiteral("• holiday.csv: not understood\n").repeated(200), AlertStyle::Warning,
                  nullptr);
    alert.AddButton("OK");
    alert.show();
    EXPECT_LT(alert.height(), alert.screen()->availableSize().height()) << "the button is below the screen";
    auto& text = *alert.findChild<QTextEdit*>();
    text.moveCursor(QTextCursor::End);
    EXPECT_GT(text.verticalScrollBar()->value(), 0) << "the user can't scroll to the end of the message";
    EXPECT_EQ(text.horizontalScrollBar()->maximum(), 0) << "the user must also scroll sideways";
}

TEST(NSAlertTest, AMessageThatOpensWhileTheUserIsTypingStaysOpen) {
    // The alert accepts keys only half a second after the last one.
    constexpr int PauseMs = 600;
    NSAlert alert("Upload", "Not everything could be uploaded.", AlertStyle::Warning, nullptr);
    alert.AddButton("OK");
    alert.show();
    QTimer::singleShot(0, &alert, [&] {
        for (const Qt::Key key : {Qt::Key_A, Qt::Key_Space, Qt::Key_Return, Qt::Key_Escape}) {
            QTest::keyClick(alert.focusWidget(), key);
            EXPECT_TRUE(alert.isVisible()) << "closed by " << QKeySequence(key).toString().toStdString();
        }
        QTest::qWait(PauseMs);
        QTest::keyClick(alert.focusWidget(), Qt::Key_Escape);
        EXPECT_FALSE(alert.isVisible()) << "the alert still ignores keys after a pause";
    });
    EXPECT_EQ(alert.RunModal(), NoButton);
}

} // namespace

} // namespace Velmora
