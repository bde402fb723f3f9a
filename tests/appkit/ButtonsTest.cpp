#include "appkit/NSButton.h"
#include "appkit/NSToolbar.h"
#include "desktop/DesktopTest.h"

#include <QDialog>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QToolTip>

namespace Velmora {

namespace {

/// A dialog with a text field, two buttons and a default button.
class ButtonsTest : public TestWorld {
protected:
    ButtonsTest() {
        auto* row = new QHBoxLayout(&dialog_);
        for (QWidget* control : std::initializer_list<QWidget*>{&field_, &help_, &start_, &next_, &ok_})
            row->addWidget(control);
        ok_.setDefault(true);
        start_.setProperty("startsAndCancels", true);
        for (auto* button : {&help_, &start_, &ok_})
            connections_.push_back(button->Activated.connect([this, button] { pressed_ << button; }));
        connections_.push_back(next_.Activated.connect([this] { pressed_ << &next_; }));
        dialog_.show();
        dialog_.activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&dialog_));
    }

    /// Sends a key press to the focused widget, as the window system does.
    void Press(Qt::Key key, bool isRepeat = false) {
        QWidget* focus = QApplication::focusWidget();
        QKeyEvent press(QEvent::KeyPress, key, {}, {}, isRepeat);
        qApp->notify(focus ? focus : &dialog_, &press);
    }

    /// Returns the buttons that were pressed since the last call.
    QList<QAbstractButton*> TakePressed() { return std::exchange(pressed_, {}); }

    QDialog dialog_;
    QLineEdit field_;
    NSButton help_, start_, ok_;
    NSToolbarItem next_;
    QList<QAbstractButton*> pressed_;
    std::vector<Connection> connections_;
};

TEST_F(ButtonsTest, ReturnPressesTheFocusedButtonOrElseTheDefaultButton) {
    const std::pair<QWidget*, QAbstractButton*> cases[] = {
        {&help_, &help_}, {&start_, &start_}, {&next_, &next_}, {&ok_, &ok_}, {&field_, &ok_}};
    for (const auto& [focused, expected] : cases)
        for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Enter}) {
            focused->setFocus();
            EXPECT_TRUE(ok_.isDefault());
            Press(key);
            EXPECT_EQ(TakePressed(), QList<QAbstractButton*>{expected});
            Press(key, true);
            EXPECT_EQ(TakePressed(), QList<QAbstractButton*>()) << "a held key pressed the button again";
        }
}

TEST_F(ButtonsTest, AfterAClickReturnDoesNotCancelWhatTheClickStarted) {
    for (QWidget* focused : std::initializer_list<QWidget*>{&field_, &start_}) {
        focused->setFocus();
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
    for (const char* toolTip : {"Help", "", "Next asset"}) {
        Press(Qt::Key_Tab);
        ProcessDueEvents();
        EXPECT_EQ(QToolTip::text(), toolTip);
    }

    // Qt moves the focus from a disabled field to the next control.
    QTest::mouseClick(&field_, Qt::LeftButton);
    field_.setEnabled(false);
    ASSERT_TRUE(help_.hasFocus());
    ProcessDueEvents();
    EXPECT_EQ(QToolTip::text(), "") << "a tooltip appeared although the user hasn't pressed Tab";
}

TEST_F(ButtonsTest, FocusFramesAppearAfterAKeyPressAndDisappearAfterAClick) {
    const auto paintButton = [this] { return help_.grab().toImage(); };
    field_.setFocus();
    const QImage withoutFrame = paintButton();
    Press(Qt::Key_Tab);
    ASSERT_TRUE(help_.hasFocus());
    EXPECT_NE(paintButton(), withoutFrame);
    QTest::mouseClick(&help_, Qt::LeftButton);
    ASSERT_TRUE(help_.hasFocus());
    EXPECT_EQ(paintButton(), withoutFrame);
    Press(Qt::Key_Shift);
    EXPECT_EQ(paintButton(), withoutFrame) << "Shift shows the frame, although users also hold it for clicks";
    Press(Qt::Key_End);
    EXPECT_NE(paintButton(), withoutFrame);
}

} // namespace

} // namespace Velmora
