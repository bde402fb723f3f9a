#include "appkit/NSButton.h"
#include "appkit/NSToolbar.h"
#include "desktop/DesktopTest.h"

#include <QDialog>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QToolTip>

namespace Velmora {

namespace {

/// A dialog with a text field and four buttons. "OK" is the default button.
class ButtonsTest : public TestWorld {
protected:
    ButtonsTest() {
        auto* row = new QHBoxLayout(&dialog_);
        for (QWidget* control : std::initializer_list<QWidget*>{&field_, &help_, &start_, &next_, &ok_})
            row->addWidget(control);
        ok_.setDefault(true);
        // A second press of this button cancels what the first one has started.
        start_.setProperty("startsAndCancels", true);
        for (auto* button : {&help_, &start_, &ok_})
            connections_.push_back(button->Activated.connect([this, button] { pressed_ << button; }));
        connections_.push_back(next_.Activated.connect([this] { pressed_ << &next_; }));
        dialog_.show();
        dialog_.activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&dialog_));
    }

    /// Sends a key press to the focused widget, as the window system does.
    void Press(Qt::Key key) { SendKeyPress(key, /*isRepeat*/ false); }

    /// Sends a further key press, as the window system does while the user holds the key.
    void Hold(Qt::Key key) { SendKeyPress(key, /*isRepeat*/ true); }

    /// Returns the buttons that were pressed since the last call.
    QList<QAbstractButton*> TakePressed() { return std::exchange(pressed_, {}); }

    /// Returns how the button looks now.
    static QImage Paint(QWidget& button) { return button.grab().toImage(); }

    QDialog dialog_;
    QLineEdit field_;
    NSButton help_, start_, ok_;
    NSToolbarItem next_;
    QList<QAbstractButton*> pressed_;
    std::vector<Connection> connections_;

private:
    void SendKeyPress(Qt::Key key, bool isRepeat) {
        QWidget* focus = QApplication::focusWidget();
        QKeyEvent press(QEvent::KeyPress, key, {}, {}, isRepeat);
        qApp->notify(focus ? focus : &dialog_, &press);
    }
};

TEST_F(ButtonsTest, ReturnPressesTheFocusedButtonOrElseTheDefaultButton) {
    // The button "OK" is the default one.
    const struct {
        QWidget& focused;
        QAbstractButton* pressedButton;
    } cases[] = {
        {.focused = help_, .pressedButton = &help_}, {.focused = start_, .pressedButton = &start_},
        {.focused = next_, .pressedButton = &next_}, {.focused = ok_, .pressedButton = &ok_},
        {.focused = field_, .pressedButton = &ok_},
    };

    for (const auto& [focused, pressedButton] : cases)
        for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Enter}) {
            focused.setFocus();
            EXPECT_TRUE(ok_.isDefault());
            Press(key);
            EXPECT_EQ(TakePressed(), QList<QAbstractButton*>{pressedButton});
            Hold(key);
            EXPECT_EQ(TakePressed(), QList<QAbstractButton*>()) << "a held key pressed the button again";
        }
}

TEST_F(ButtonsTest, AHeldKeyPressesAButtonOnceEvenIfQtDoesNotMarkTheRepeats) {
    const auto send = [this](QEvent::Type type, Qt::Key key, quint64 time) {
        QKeyEvent event(type, key, {});
        event.setTimestamp(time);
        QSpontaneKeyEvent::setSpontaneous(&event);
        qApp->notify(dialog_.windowHandle(), &event);
    };
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Space}) {
        help_.setFocus();
        send(QEvent::KeyPress, key, 1000);
        // X11 sends a release and a press at the same time for each repeat.
        for (const quint64 time : {1500, 1530, 1560}) {
            send(QEvent::KeyRelease, key, time);
            send(QEvent::KeyPress, key, time);
        }
        send(QEvent::KeyRelease, key, 1570);
        EXPECT_EQ(TakePressed(), QList<QAbstractButton*>{&help_});
        send(QEvent::KeyPress, key, 1700);
        send(QEvent::KeyRelease, key, 1800);
        EXPECT_EQ(TakePressed(), QList<QAbstractButton*>{&help_}) << "the next press of the key was ignored";
    }
}

TEST_F(ButtonsTest, AfterAClickReturnDoesNotCancelWhatTheClickStarted) {
    // The click starts something, such as a sign-in. A second press of the same button would cancel it. So after the
    // click, Return presses the default button "OK" instead.
    for (QWidget* focusedBefore : std::initializer_list<QWidget*>{&field_, &start_}) {
        focusedBefore->setFocus();
        QTest::mouseClick(&start_, Qt::LeftButton);
        EXPECT_EQ(TakePressed(), QList<QAbstractButton*>{&start_});
        Press(Qt::Key_Return);
        EXPECT_EQ(TakePressed(), QList<QAbstractButton*>{&ok_});
    }
}

TEST_F(ButtonsTest, TabShowsTheToolTipOfAButtonThatHasOnlyAnIcon) {
    help_.setToolTip("Help");
    start_.setToolTip("Starts the upload");
    start_.setText("Start");
    next_.SetLabel("Next asset");
    next_.SetLabelVisible(false);
    field_.setFocus();
    const auto pressTab = [this] {
        Press(Qt::Key_Tab);
        ProcessDueEvents();
        return QToolTip::text();
    };
    EXPECT_EQ(pressTab(), "Help");
    EXPECT_EQ(pressTab(), "") << "the second button has a text, and needs no tooltip";
    EXPECT_EQ(pressTab(), "Next asset");
}

TEST_F(ButtonsTest, NoToolTipAppearsIfAButtonGetsTheFocusWithoutTheTabKey) {
    help_.setToolTip("Help");
    QTest::mouseClick(&field_, Qt::LeftButton);
    // Qt moves the focus from a disabled field to the next control.
    field_.setEnabled(false);
    ASSERT_TRUE(help_.hasFocus());
    ProcessDueEvents();
    EXPECT_EQ(QToolTip::text(), "");
}

TEST_F(ButtonsTest, TheFocusFrameAppearsAfterAKeyPressAndDisappearsAfterAClick) {
    field_.setFocus();
    const QImage withoutFrame = Paint(help_);
    Press(Qt::Key_Tab);
    ASSERT_TRUE(help_.hasFocus());
    EXPECT_NE(Paint(help_), withoutFrame);
    QTest::mouseClick(&help_, Qt::LeftButton);
    ASSERT_TRUE(help_.hasFocus());
    EXPECT_EQ(Paint(help_), withoutFrame);
    // Users also hold Shift for clicks, so this key alone doesn't count.
    Press(Qt::Key_Shift);
    EXPECT_EQ(Paint(help_), withoutFrame);
    Press(Qt::Key_End);
    EXPECT_NE(Paint(help_), withoutFrame);
}

} // namespace

} // namespace Velmora
