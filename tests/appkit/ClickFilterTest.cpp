#include "appkit/ClickFilter.h"

#include "appkit/NSComboBox.h"
#include "appkit/NSPopUpButton.h"
#include "base/Event.h"
#include "desktop/DesktopTest.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QDialog>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QVBoxLayout>

namespace Velmora {

namespace {

/// Windows that each consist of a button, in the same place of the screen, and somebody who clicks on it too often.
class ClickFilterTest : public testing::Test {
protected:
    struct Button : QPushButton {
        explicit Button(const QString& name) : QPushButton(name) { resize(200, 100); }

        void mouseDoubleClickEvent(QMouseEvent* event) override {
            QPushButton::mouseDoubleClickEvent(event);
            DoubleClicked();
        }

        Event<> DoubleClicked;
    };

    ClickFilterTest() {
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
    static inline int clock_ = 1'000'000;

    Button list_{"list"}, editor_{"editor"}, question_{"question"};
    QStringList clicked_;
};

TEST_F(ClickFilterTest, AQuickSecondClickDoesNotPressAButtonInADialogThatHasJustOpened) {
    QObject::connect(&list_, &QPushButton::clicked, &question_, &QWidget::show);
    Click(list_, Slow);
    Click(question_, Quick);
    Click(question_, 300);
    question_.move(question_.pos() + QPoint(15, 0));
    Click(question_, 300);
    EXPECT_EQ(clicked_, QStringList("list")) << "none has waited until the question can have been read";
    Click(question_, Slow);
    Click(question_, Quick);
    EXPECT_EQ(clicked_, QStringList({"list", "question", "question"}));
}

TEST_F(ClickFilterTest, AQuickSecondClickDoesNotReachAWindowThatHasJustComeToTheFront) {
    editor_.show();
    QObject::connect(&list_, &QPushButton::clicked, &editor_, &QWidget::raise);
    Click(list_, Slow);
    Click(editor_, Quick);
    EXPECT_EQ(clicked_, QStringList("list"));
}

TEST_F(ClickFilterTest, AThirdClickAfterADoubleClickDoesNotReachAnotherWindow) {
    editor_.show();
    list_.DoubleClicked.connect([this] { editor_.raise(); });
    Click(list_, Slow);
    Click(list_, Quick);
    Click(editor_, Quick);
    EXPECT_EQ(clicked_, QStringList({"list", "list"}));
    Click(editor_, Slow);
    Click(list_, Quick);
    EXPECT_EQ(clicked_, QStringList({"list", "list", "editor", "list"})) << "both are meant";
}

TEST_F(ClickFilterTest, AQuickSecondClickDoesNotReachTheWindowBehindADialogThatTheFirstOneClosed) {
    question_.show();
    QObject::connect(&question_, &QPushButton::clicked, &question_, &QWidget::hide);
    Click(question_, Slow);
    Click(list_, Quick);
    EXPECT_EQ(clicked_, QStringList("question"));
    Click(list_, Slow);
    EXPECT_EQ(clicked_, QStringList({"question", "list"}));
}

TEST_F(ClickFilterTest, AQuickClickReachesANewWindowIfTheUserHasMovedThePointer) {
    list_.DoubleClicked.connect([this] {
        editor_.move(list_.pos() + QPoint(50, 0));
        editor_.show();
    });
    Click(list_, Slow);
    Click(list_, Quick);
    Click(editor_, Quick);
    EXPECT_EQ(clicked_, QStringList({"list", "list", "editor"}));
}

TEST_F(ClickFilterTest, AfterAMenuCommandAQuickClickReachesTheOldWindowButNotANewDialog) {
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
    question_.move(menu.actionGeometry(menu.actions()[0]).center() - question_.rect().center());
    choose(0);
    Click(question_, Quick);
    EXPECT_EQ(clicked_.sliced(3), QStringList("Delete…"));
}

TEST_F(ClickFilterTest, AClickThatClosesAMenuDoesNotStartADoubleClick) {
    QMenu menu;
    menu.addAction("Edit");
    int doubleClicks = 0;
    list_.DoubleClicked.connect([&] { ++doubleClicks; });
    list_.move(400, 300);
    menu.popup({});
    Click(list_, Slow);
    EXPECT_FALSE(menu.isVisible());
    Click(list_, Quick);
    EXPECT_EQ(clicked_, QStringList("list"));
    EXPECT_EQ(doubleClicks, 0);
    Click(list_, Slow);
    Click(list_, Quick);
    EXPECT_EQ(doubleClicks, 1);
}

// Under Wayland Qt 6.4 doesn't know where a menu or a list has come up, and hands a press beside it to the window that
// has got it. Later versions know, and hand it to the menu or the list.
#if QT_VERSION < QT_VERSION_CHECK(6, 8, 0)

TEST_F(ClickFilterTest, AClickOnAWindowOnlyClosesAMenuThatQtWronglyExpectsThere) {
    QMenu menu, further;
    for (QMenu* each : {&menu, &further})
        each->addAction("Delete");
    const auto choose = [this](const QAction* item) { clicked_ << item->text(); };
    QObject::connect(&menu, &QMenu::triggered, choose);
    QObject::connect(&further, &QMenu::triggered, choose);
    int doubleClicks = 0;
    list_.DoubleClicked.connect([&] { ++doubleClicks; });
    const QPoint there = list_.geometry().center() - menu.actionGeometry(menu.actions()[0]).center();
    for (const bool isInFurther : {false, true}) {
        menu.popup(isInFurther ? QPoint(600, 400) : there);
        further.popup(isInFurther ? there : QPoint(600, 400));
        Click(list_, Slow);
        EXPECT_FALSE(menu.isVisible());
        EXPECT_FALSE(further.isVisible());
        EXPECT_TRUE(clicked_.isEmpty());
        Click(list_, Quick);
        EXPECT_EQ(std::exchange(clicked_, {}), QStringList("list"));
        EXPECT_EQ(doubleClicks, 0);
    }

    const QPointer once = new QMenu;
    once->setAttribute(Qt::WA_DeleteOnClose);
    once->addAction("Delete");
    once->popup(there);
    Click(list_, Slow);
    QCoreApplication::sendPostedEvents(once, QEvent::DeferredDelete);
    EXPECT_FALSE(once);
}

#endif

/// A form as a hand fills it in: it clicks at a place of the screen, and types to whatever has the keyboard.
class DropDownTest : public testing::Test {
protected:
    DropDownTest() {
        country_.addItems({"Choose…", "Bermuda", "Germany", "Uganda"});
        country_.setCurrentIndex(1);
        for (const char* title : {"Harbour", "Sunset"})
            title_.AddProposal(title);
        QObject::connect(&country_, &QComboBox::activated, [this](int item) { chosen_ << item; });
        auto* rows = new QVBoxLayout(&form_);
        for (QWidget* field : std::initializer_list<QWidget*>{&title_, &country_, &city_, &gender_, &isForSale_}) {
            rows->addWidget(field);
            // There the lists, which open below their fields, cover none of the others.
            rows->addSpacing(150);
        }
        gender_.addItems({"Female", "Male"});
        other_.move(600, 0);
        for (QWidget* window : std::initializer_list<QWidget*>{&other_, &form_}) {
            window->show();
            EXPECT_TRUE(QTest::qWaitForWindowActive(window));
        }
    }

    static void Send(QEvent::Type type, QPoint place, Qt::MouseButton held, Qt::MouseButton button) {
        // While a list is open, it gets what happens outside all windows, too.
        auto* window = QGuiApplication::topLevelAt(place);
        if (!window && QApplication::activePopupWidget())
            window = QApplication::activePopupWidget()->windowHandle();
        if (window)
            qt_handleMouseEvent(window, window->mapFromGlobal(place), place, held, button, type, {}, clock_ += 50);
    }

    static void ClickAt(QPoint place, int times = 1, Qt::MouseButton button = Qt::LeftButton) {
        clock_ += 1000;
        for (int i = 0; i < times; ++i) {
            Send(QEvent::MouseButtonPress, place, button, button);
            Send(QEvent::MouseButtonRelease, place, Qt::NoButton, button);
        }
    }

    static void ClickOn(const QWidget& widget, int times = 1, Qt::MouseButton button = Qt::LeftButton) {
        ClickAt(widget.mapToGlobal(QPoint(10, widget.height() / 2)), times, button);
    }

    void HoverOver(int item) {
        const auto* view = country_.view();
        const QPoint place = view->visualRect(view->model()->index(item, 0)).center();
        Send(QEvent::MouseMove, view->viewport()->mapToGlobal(place), Qt::NoButton, Qt::NoButton);
        EXPECT_EQ(view->currentIndex().row(), item);
    }

    static void Type(const char* text) {
        // It may pass on with any of the letters.
        for (; *text; ++text)
            QTest::keyClick(QApplication::focusWidget(), *text);
    }

    static void Press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(QApplication::focusWidget(), key, modifiers);
    }

    static inline int clock_ = 2'000'000;

    QWidget form_;
    QLineEdit other_;
    NSComboBox title_;
    NSPopUpButton country_, gender_;
    QLineEdit city_;
    QCheckBox isForSale_{"For sale"};
    QList<int> chosen_;
};

TEST_F(DropDownTest, TypedTextGoesToTheFieldThatWasClickedLast) {
    ClickOn(country_);
    Type("Germany");
    ClickOn(city_);
    Type("Berlin");
    EXPECT_EQ(country_.currentText(), "Germany");
    EXPECT_EQ(city_.text(), "Berlin");
    EXPECT_EQ(chosen_, QList({2}));

    // A mere look at the list, also with the mouse over an item.
    for (const bool isHovered : {false, true}) {
        ClickOn(country_);
        if (isHovered)
            HoverOver(3);
        ClickOn(city_, 2);
        Type("Bremen");
        EXPECT_EQ(city_.text(), "Bremen") << "the double click selects the word";
        city_.setText("Berlin");
    }
    EXPECT_EQ(chosen_, QList({2}));

    ClickOn(country_);
    Type("ug");
    HoverOver(1);
    ClickOn(other_);
    ASSERT_TRUE(QTest::qWaitForWindowActive(&other_));
    Type("Kampala");
    EXPECT_EQ(chosen_, QList({2, 3}));
    EXPECT_EQ(other_.text(), "Kampala") << "another window";
}

TEST_F(DropDownTest, AClickBesideAnOpenListClosesTheListAndWorksAsUsual) {
    int menus = 0;
    city_.setContextMenuPolicy(Qt::CustomContextMenu);
    QObject::connect(&city_, &QWidget::customContextMenuRequested, [&] { ++menus; });
    for (auto* field : std::initializer_list<QComboBox*>{&country_, &title_}) {
        const auto open = [&] {
            ClickAt(field->mapToGlobal(QPoint(field->width() - 5, 5)));
            EXPECT_TRUE(field->view()->isVisible());
        };
        open();
        ClickOn(isForSale_);
        EXPECT_TRUE(isForSale_.isChecked());
        open();
        ClickOn(isForSale_, 2);
        EXPECT_TRUE(isForSale_.isChecked()) << "unticked and ticked again";
        isForSale_.setChecked(false);
        open();
        ClickOn(gender_);
        EXPECT_TRUE(gender_.view()->isVisible());
        ClickOn(gender_);
        EXPECT_FALSE(gender_.view()->isVisible()) << "that was its own list";
        open();
        ClickAt({1500, 900});
        EXPECT_FALSE(field->view()->isVisible()) << "outside all windows";

        open();
        ClickOn(city_, 1, Qt::RightButton);
        EXPECT_EQ(std::exchange(menus, 0), 1);
    }
    EXPECT_TRUE(chosen_.isEmpty());
    ClickOn(country_, 2);
    EXPECT_FALSE(country_.view()->isVisible());
    ClickOn(country_);
    Type("ger");
    ClickOn(country_);
    EXPECT_FALSE(country_.view()->isVisible());
    EXPECT_EQ(chosen_, QList({2}));
}

TEST_F(DropDownTest, AClickBesideAnOpenListWorksEvenIfTheListGetsItsRelease) {
    ClickOn(country_);
    QWindow* list = country_.view()->window()->windowHandle();
    const QPoint place = isForSale_.mapToGlobal(QPoint(10, isForSale_.height() / 2));
    // The button is let go before the list is closed, so the window system hands it that, too.
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
        qt_handleMouseEvent(list, list->mapFromGlobal(place), place,
                            type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, Qt::LeftButton, type, {},
                            clock_ += 1000);
    EXPECT_FALSE(list->isVisible());
    EXPECT_TRUE(isForSale_.isChecked());
}

TEST_F(DropDownTest, AClickBesideAnOpenListInADialogDoesNotReachTheWindowBehindTheDialog) {
    QDialog dialog;
    NSPopUpButton list(&dialog);
    list.addItems({"JPEG", "TIFF"});
    dialog.setModal(true);
    dialog.move(600, 300);
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    ClickOn(list);
    ASSERT_TRUE(list.view()->isVisible());
    ClickOn(isForSale_);
    EXPECT_FALSE(list.view()->isVisible());
    EXPECT_FALSE(isForSale_.isChecked());
    EXPECT_EQ(QApplication::activeWindow(), &dialog);
}

#if QT_VERSION < QT_VERSION_CHECK(6, 8, 0)

TEST_F(DropDownTest, AClickBesideAnOpenListReachesItsWindowEvenIfQtExpectsAnotherOneThere) {
    QPushButton other("Remove all keywords");
    other.setCheckable(true);
    other.setGeometry(form_.geometry());
    const auto clickIn = [](const QWidget& widget) {
        clock_ += 1000;
        const QPoint place = widget.mapToGlobal(QPoint(10, widget.height() / 2));
        auto* window = widget.window()->windowHandle();
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
            qt_handleMouseEvent(window, window->mapFromGlobal(place), place,
                                type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, Qt::LeftButton, type,
                                {}, clock_);
    };
    other.show();
    clickIn(country_);
    EXPECT_TRUE(country_.view()->isVisible());
    clickIn(isForSale_);
    EXPECT_TRUE(isForSale_.isChecked());
    EXPECT_FALSE(other.isChecked());
    other.hide();

    ClickOn(country_);
    Type("ug");
    country_.view()->window()->move(city_.mapToGlobal(QPoint(0, -20)));
    clickIn(city_);
    Type("Kampala");
    EXPECT_EQ(city_.text(), "Kampala");
    EXPECT_EQ(chosen_, QList({3}));
}

#endif

TEST_F(DropDownTest, TabAndReturnSelectTheTypedItemOfAnOpenListButEscapeDoesNot) {
    const struct {
        const char* typed;
        Qt::Key key;
        int item;
        const QWidget& next;
    } cases[] = {
        {"ger", Qt::Key_Tab, 2, city_},     {"ug", Qt::Key_Backtab, 3, title_}, {"ger", Qt::Key_Escape, 3, country_},
        {"b", Qt::Key_Return, 1, country_}, {"", Qt::Key_Tab, 1, city_},        {"ux", Qt::Key_Tab, 1, city_},
    };

    for (const auto& [typed, key, item, next] : cases) {
        SCOPED_TRACE(typed);
        ClickOn(country_);
        HoverOver(0);
        Type(typed);
        Press(key);
        EXPECT_FALSE(country_.view()->isVisible());
        EXPECT_EQ(country_.currentIndex(), item);
        EXPECT_EQ(QApplication::focusWidget(), &next);
    }
    EXPECT_EQ(chosen_, QList({2, 3, 1}));
    ClickOn(country_);
    Press(Qt::Key_Down);
    Press(Qt::Key_Tab);
    EXPECT_EQ(chosen_, QList({2, 3, 1, 2}));

    gender_.setCurrentIndex(-1);
    ClickOn(gender_);
    Type("x");
    Press(Qt::Key_Return);
    EXPECT_FALSE(gender_.view()->isVisible());
    EXPECT_EQ(gender_.currentIndex(), -1);
}

TEST_F(DropDownTest, TextThatIsTypedWhileTheProposalsAreOpenGoesIntoTheField) {
    ClickOn(title_);
    Press(Qt::Key_Down);
    ASSERT_TRUE(title_.view()->isVisible());
    Type("Quay");
    EXPECT_EQ(title_.currentText(), "Quay");
    EXPECT_FALSE(title_.view()->isVisible());
    Press(Qt::Key_Down);
    Press(Qt::Key_Down);
    Press(Qt::Key_Down);
    ClickOn(city_);
    EXPECT_EQ(title_.currentText(), "Sunset") << "keys have led there";
    Type("Bremen");
    EXPECT_EQ(city_.text(), "Bremen");
}

TEST_F(DropDownTest, OpeningAndClosingTheProposalsKeepsTheTypedText) {
    ClickOn(title_);
    for (const char* typed : {"Quay", "Pier"}) {
        title_.lineEdit()->selectAll();
        Type(typed);
        Press(Qt::Key_Down);
        ASSERT_TRUE(title_.view()->isVisible());
        Press(Qt::Key_Return);
        EXPECT_FALSE(title_.view()->isVisible());
        EXPECT_EQ(title_.currentText(), typed);

        // The next text is typed over a chosen one.
        Press(Qt::Key_Down);
        Press(Qt::Key_Down);
        Press(Qt::Key_Return);
        EXPECT_EQ(title_.currentText(), "Harbour");
    }
}

TEST_F(DropDownTest, ClosingAListWithoutChoosingKeepsTheSelectedItem) {
    const std::pair<Qt::Key, Qt::KeyboardModifiers> keys[] = {
        {Qt::Key_Escape, {}}, {Qt::Key_F4, {}}, {Qt::Key_Down, Qt::AltModifier}};

    for (const auto& [key, modifiers] : keys) {
        SCOPED_TRACE(key);
        ClickOn(country_);
        HoverOver(3);
        Press(key, modifiers);
        EXPECT_FALSE(country_.view()->isVisible());
        EXPECT_EQ(country_.currentText(), "Bermuda");
        ClickOn(country_);
        Press(Qt::Key_Return);
        EXPECT_EQ(country_.currentText(), "Bermuda") << "it opens over what the field has";

        ClickOn(country_);
        Type("b");
        Press(key, modifiers);
        Type("u");
        EXPECT_EQ(country_.currentText(), "Uganda") << "a new search";
        country_.setCurrentIndex(1);
    }
}

TEST(NSComboBoxTest, OnlyAFieldWithProposalsHasAnArrow) {
    NSComboBox field;
    const QImage without = field.grab().toImage();
    field.AddProposal("Harbour");
    EXPECT_NE(field.grab().toImage(), without);
    field.RemoveAllProposals();
    EXPECT_EQ(field.grab().toImage(), without);
}

} // namespace

} // namespace Velmora
