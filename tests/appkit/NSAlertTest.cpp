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

/// What RunModal returns if the user presses no button.
constexpr int NoButton = -1;

TEST(NSAlertTest, RunModalReturnsThePressedButton) {
    for (const auto& [key, expected] : {std::pair(Qt::Key_Return, 0), {Qt::Key_Escape, NoButton}}) {
        NSAlert alert("Delete", "Delete <b>3</b> of 5 & more?", AlertStyle::Warning, nullptr);
        alert.AddButton("Delete & Go");
        alert.AddButton("Cancel");
        QTimer::singleShot(0, &alert, [&] { QTest::keyClick(&alert, key); });
        EXPECT_EQ(alert.RunModal(), expected) << QKeySequence(key).toString().toStdString();
    }
    NSAlert alert("Delete", "Sure?", AlertStyle::Warning, nullptr);
    alert.AddButton("Delete");
    alert.AddButton("Cancel");
    QTimer::singleShot(0, &alert, [&] {
        auto* cancel = alert.findChildren<QPushButton*>().last();
        EXPECT_EQ(cancel->text(), "Cancel");
        QTest::mouseClick(cancel, Qt::LeftButton);
    });
    EXPECT_EQ(alert.RunModal(), 1);
}

TEST(NSAlertTest, ReturnPressesTheButtonThatHasTheFocus) {
    NSAlert alert("Delete", "Sure?", AlertStyle::Warning, nullptr);
    alert.AddButton("Delete");
    alert.AddButton("Cancel");
    QTimer::singleShot(0, &alert, [&] {
        QTest::keyClick(alert.focusWidget(), Qt::Key_Tab);
        QTest::keyClick(alert.focusWidget(), Qt::Key_Return);
    });
    EXPECT_EQ(alert.RunModal(), 1);
}

TEST(NSAlertTest, TextThatIsTypedIntoAQuestionCanPressOnlyItsFirstButton) {
    // Tab moves the focus to the second button, and a space presses the focused one.
    for (const auto& [typed, expected] : {std::pair("set\tOver the sea", 0), {"\t ", 1}}) {
        NSAlert alert("Delete", "Sure?", AlertStyle::Warning, nullptr);
        alert.AddButton("Cancel");
        alert.AddButton("Delete");
        QTimer::singleShot(0, &alert, [&] {
            for (const char* key = typed; *key && alert.isVisible(); ++key)
                QTest::keyClick(alert.focusWidget(), *key);
        });
        EXPECT_EQ(alert.RunModal(), expected) << typed;
    }
}

TEST(NSAlertTest, AScreenReaderGetsTheMessageAsTheDescriptionOfTheWindow) {
    NSAlert alert("Attention", "Delete 3 assets?", AlertStyle::Warning, nullptr);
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
    EXPECT_LE(text.document()->idealWidth(), text.width());
    EXPECT_EQ(text.document()->size().height(), text.height());
}

TEST(NSAlertTest, ALongMessageScrollsSoThatItsButtonStaysOnTheScreen) {
    NSAlert alert("Information", QStringLiteral("• holiday.csv: not understood\n").repeated(200), AlertStyle::Warning,
                  nullptr);
    alert.AddButton("OK");
    alert.show();
    EXPECT_LT(alert.height(), alert.screen()->availableSize().height());
    auto& text = *alert.findChild<QTextEdit*>();
    text.moveCursor(QTextCursor::End);
    EXPECT_GT(text.verticalScrollBar()->value(), 0);
    EXPECT_EQ(text.horizontalScrollBar()->maximum(), 0);
}

TEST(NSAlertTest, AMessageThatOpensWhileTheUserIsTypingStaysOpen) {
    // The alert accepts keys again half a second after the last one.
    constexpr int PauseMs = 600;
    NSAlert alert("Upload", "Not everything could be uploaded.", AlertStyle::Warning, nullptr);
    alert.AddButton("OK");
    alert.show();
    QTimer::singleShot(0, &alert, [&] {
        for (const Qt::Key key : {Qt::Key_A, Qt::Key_Space, Qt::Key_Return, Qt::Key_Escape}) {
            QTest::keyClick(alert.focusWidget(), key);
            EXPECT_TRUE(alert.isVisible()) << key;
        }
        QTest::qWait(PauseMs);
        QTest::keyClick(alert.focusWidget(), Qt::Key_Escape);
        EXPECT_FALSE(alert.isVisible());
    });
    EXPECT_EQ(alert.RunModal(), NoButton);
}

} // namespace

} // namespace Velmora
