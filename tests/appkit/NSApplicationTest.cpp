/*
 * Checks which clicks of a quick series still count when a window appears, rises or vanishes under
 * the pointer. The tests feed mouse events with made-up times from one shared clock into Qt, so
 * nobody really has to wait between clicks. Each button that is pressed adds its name to one list,
 * and a click that is swallowed leaves no entry there. So comparing this list with the expected
 * names shows which clicks got through.
 */
#include "appkit/NSApplication.h"

#include "base/Event.h"
#include "desktop/DesktopTest.h"

#include <QMenu>
#include <QPushButton>

namespace Velmora {

namespace {

/// Windows that each consist of a button, in the same place of the screen, and somebody who clicks on it too often.
class ClicksTest : public testing::Test {
protected:
    struct Button : QPushButton {
        explicit Button(const QString& name) : QPushButton(name) { resize(200, 100); }

        // Qt delivers the second press of a double click here instead of as a normal press. The
        // base class must handle it, or the button wouldn't be down and the release after it
        // wouldn't count as a click. DoubleClicked fires between this press and its release.
        void mouseDoubleClickEvent(QMouseEvent* event) override {
            QPushButton::mouseDoubleClickEvent(event);
            DoubleClicked();
        }

        Event<> DoubleClicked;
    };

    ClicksTest() {
        for (auto* button : {&list_, &editor_, &question_})
            QObject::connect(button, &QPushButton::clicked, [=, this] { clicked_ << button->text(); });
        list_.show();
    }

    /// As the window system brings it, so soon after the click before.
    void Click(QWidget& window, int afterMs) {
        clock_ += afterMs;
        const QPoint place = window.rect().center();
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
            if (window.isVisible())
                qt_handleMouseEvent(window.windowHandle(), place, window.mapToGlobal(place),
                                    type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, Qt::LeftButton,
                                    type, {}, clock_);
    }

    static constexpr int Quick = 100, Slow = 1000;
    // Static, so that time goes on from test to test although each test gets a new fixture.
    // Otherwise a first click could seem to come before the last click of the previous test.
    static inline int clock_ = 1'000'000;

    Button list_{"list"}, editor_{"editor"}, question_{"question"};
    QStringList clicked_;
};

TEST_F(ClicksTest, OneTooManyPressesNothingInAQuestionThatComesUpUnderIt) {
    QObject::connect(&list_, &QPushButton::clicked, &question_, &QWidget::show);
    Click(list_, Slow);
    Click(question_, Quick);
    Click(question_, 300);
    // Click aims at the centre of the window, so the pointer moves along by 15 pixels, which is
    // too little to make the click count. It comes 100 + 300 + 300 = 700 ms after the click on the
    // list.
    question_.move(question_.pos() + QPoint(15, 0));
    Click(question_, 300);
    EXPECT_EQ(clicked_, QStringList("list")) << "none has waited until the question can have been read";
    Click(question_, Slow);
    Click(question_, Quick);
    EXPECT_EQ(clicked_, QStringList({"list", "question", "question"}));
}

TEST_F(ClicksTest, OneTooManyReachesNoWindowThatIsRaisedUnderIt) {
    editor_.show();
    QObject::connect(&list_, &QPushButton::clicked, &editor_, &QWidget::raise);
    Click(list_, Slow);
    Click(editor_, Quick);
    EXPECT_EQ(clicked_, QStringList("list"));
}

TEST_F(ClicksTest, TheThirdOneReachesNoOtherWindow) {
    editor_.show();
    // The editor rises during the second press, but the release still goes to the list, which
    // therefore appears twice.
    list_.DoubleClicked.connect([this] { editor_.raise(); });
    Click(list_, Slow);
    Click(list_, Quick);
    Click(editor_, Quick);
    EXPECT_EQ(clicked_, QStringList({"list", "list"}));
    Click(editor_, Slow);
    Click(list_, Quick);
    EXPECT_EQ(clicked_, QStringList({"list", "list", "editor", "list"})) << "both are meant";
}

TEST_F(ClicksTest, OneTooManyReachesNothingBehindAQuestionThatTheOneBeforeHasClosed) {
    question_.show();
    QObject::connect(&question_, &QPushButton::clicked, &question_, &QWidget::hide);
    Click(question_, Slow);
    Click(list_, Quick);
    EXPECT_EQ(clicked_, QStringList("question"));
    Click(list_, Slow);
    EXPECT_EQ(clicked_, QStringList({"question", "list"}));
}

TEST_F(ClicksTest, WhoeverMovesThePointerOnMeansTheOtherWindow) {
    list_.DoubleClicked.connect([this] {
        editor_.move(list_.pos() + QPoint(50, 0));
        editor_.show();
    });
    Click(list_, Slow);
    Click(list_, Quick);
    Click(editor_, Quick);
    EXPECT_EQ(clicked_, QStringList({"list", "list", "editor"}));
}

TEST_F(ClicksTest, WhoeverChoosesFromAMenuMayBeAsQuickAsHeLikes) {
    QMenu menu;
    QObject::connect(menu.addAction("Delete…"), &QAction::triggered, &question_, &QWidget::show);
    menu.addAction("Copy");
    QObject::connect(&menu, &QMenu::triggered, [this](const QAction* item) { clicked_ << item->text(); });
    const auto choose = [&](int item) {
        menu.popup({});
        clock_ += Quick;
        const QPoint place = menu.actionGeometry(menu.actions()[item]).center();
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
            qt_handleMouseEvent(menu.windowHandle(), place, menu.mapToGlobal(place),
                                type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, Qt::LeftButton, type,
                                {}, clock_);
    };
    Click(list_, Slow);
    choose(1);
    Click(list_, Quick);
    EXPECT_EQ(clicked_, QStringList({"list", "Copy", "list"}));
    // The menu opens at the origin of the screen, so a position in it is also one on the screen.
    // The hidden question is centred on "Delete…", so that the next click hits the same point.
    question_.move(menu.actionGeometry(menu.actions()[0]).center() - question_.rect().center());
    choose(0);
    Click(question_, Quick);
    EXPECT_EQ(clicked_.sliced(3), QStringList("Delete…"));
}

} // namespace

} // namespace Velmora
