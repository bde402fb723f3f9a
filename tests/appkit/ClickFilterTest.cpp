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

/// Sends a click to a window, as the window system does, even if Qt believes that another window covers this position.
void SendClick(const QWidget& window, QPoint position, int time) {
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
        if (window.isVisible())
            qt_handleMouseEvent(window.windowHandle(), position, window.mapToGlobal(position),
                                type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, Qt::LeftButton, type,
                                {}, time);
}

/// Three windows at the same place of the screen. Each one is a button that records its clicks.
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
        for (auto* button : {&list_, &editor_, &dialog_})
            QObject::connect(button, &QPushButton::clicked, [=, this] { clicked_ << button->text(); });
        list_.show();
    }

    /// Clicks the middle of a window, `afterMs` milliseconds after the previous click.
    void Click(QWidget& window, int afterMs) { SendClick(window, window.rect().center(), clock_ += afterMs); }

    /// Quick clicks follow within Qt's interval for double clicks (400 ms).
    static constexpr int Quick = 100, JustQuick = 300, Slow = 1000;
    static inline int clock_ = 1'000'000;

    Button list_{"list"}, editor_{"editor"}, dialog_{"dialog"};
    QStringList clicked_;
};

TEST_F(ClickFilterTest, AQuickSecondClickDoesNotPressAButtonInADialogThatHasJustOpened) {
    QObject::connect(&list_, &QPushButton::clicked, &dialog_, &QWidget::show);
    Click(list_, Slow);
    Click(dialog_, Quick);
    Click(dialog_, JustQuick);
    // The hand may move a little between two clicks.
    dialog_.move(dialog_.pos() + QPoint(15, 0));
    Click(dialog_, JustQuick);
    EXPECT_EQ(clicked_, QStringList("list")) << "the dialog got a click before the user could read it";
    Click(dialog_, Slow);
    Click(dialog_, Quick);
    EXPECT_EQ(clicked_, QStringList({"list", "dialog", "dialog"}));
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
    EXPECT_EQ(clicked_, QStringList({"list", "list", "editor", "list"}))
        << "a click was swallowed although no window had just opened";
}

TEST_F(ClickFilterTest, AQuickSecondClickDoesNotReachTheWindowBehindADialogThatTheFirstOneClosed) {
    dialog_.show();
    QObject::connect(&dialog_, &QPushButton::clicked, &dialog_, &QWidget::hide);
    Click(dialog_, Slow);
    Click(list_, Quick);
    EXPECT_EQ(clicked_, QStringList("dialog"));
    Click(list_, Slow);
    EXPECT_EQ(clicked_, QStringList({"dialog", "list"}));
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
    constexpr int Delete = 0, Copy = 1;
    QMenu menu;
    QObject::connect(menu.addAction("Delete…"), &QAction::triggered, &dialog_, &QWidget::show);
    menu.addAction("Copy");
    QObject::connect(&menu, &QMenu::triggered, [this](const QAction* item) { clicked_ << item->text(); });
    const auto choose = [&](int item) {
        menu.popup({});
        SendClick(menu, menu.actionGeometry(menu.actions()[item]).center(), clock_ += Quick);
    };
    Click(list_, Slow);
    choose(Copy);
    Click(list_, Quick);
    EXPECT_EQ(clicked_, QStringList({"list", "Copy", "list"}));

    // The dialog opens under the pointer.
    dialog_.move(menu.actionGeometry(menu.actions()[Delete]).center() - dialog_.rect().center());
    choose(Delete);
    Click(dialog_, Quick);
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

// This test simulates Wayland. There, Qt 6.4 doesn't know where a menu or list has opened, and sends a press beside it
// to the window under the pointer. Later versions send the press to the menu or list.
#if QT_VERSION < QT_VERSION_CHECK(6, 8, 0)

TEST_F(ClickFilterTest, AClickOnAWindowOnlyClosesAMenuThatQtWronglyExpectsThere) {
    QMenu menu, otherMenu;
    for (QMenu* each : {&menu, &otherMenu})
        each->addAction("Delete");
    const auto choose = [this](const QAction* item) { clicked_ << item->text(); };
    QObject::connect(&menu, &QMenu::triggered, choose);
    QObject::connect(&otherMenu, &QMenu::triggered, choose);
    int doubleClicks = 0;
    list_.DoubleClicked.connect([&] { ++doubleClicks; });
    const QPoint overList = list_.geometry().center() - menu.actionGeometry(menu.actions()[0]).center();
    const QPoint elsewhere(600, 400);
    for (const bool isOtherMenuExpected : {false, true}) {
        menu.popup(isOtherMenuExpected ? elsewhere : overList);
        otherMenu.popup(isOtherMenuExpected ? overList : elsewhere);
        Click(list_, Slow);
        EXPECT_FALSE(menu.isVisible());
        EXPECT_FALSE(otherMenu.isVisible());
        EXPECT_TRUE(clicked_.isEmpty()) << "the click ran a menu command or pressed the button";
        Click(list_, Quick);
        EXPECT_EQ(std::exchange(clicked_, {}), QStringList("list"));
        EXPECT_EQ(doubleClicks, 0);
    }

    // A menu may be deleted as soon as it closes.
    const QPointer deletedMenu = new QMenu;
    deletedMenu->setAttribute(Qt::WA_DeleteOnClose);
    deletedMenu->addAction("Delete");
    deletedMenu->popup(overList);
    Click(list_, Slow);
    QCoreApplication::sendPostedEvents(deletedMenu, QEvent::DeferredDelete);
    EXPECT_FALSE(deletedMenu);
}

#endif

/// A form with drop-downs and other fields. The tests click at positions of the screen, and type into whatever has the
/// keyboard focus.
class DropDownTest : public testing::Test {
protected:
    /// The items of the drop-down `country_`.
    static constexpr int NoCountry = 0, Bermuda = 1, Germany = 2, Uganda = 3;

    DropDownTest() {
        country_.addItems({"Choose…", "Bermuda", "Germany", "Uganda"});
        country_.setCurrentIndex(Bermuda);
        for (const char* title : {"Harbour", "Sunset"})
            title_.AddProposal(title);
        QObject::connect(&country_, &QComboBox::activated, [this](int item) { chosenCountries_ << item; });
        auto* rows = new QVBoxLayout(&form_);
        for (QWidget* field : std::initializer_list<QWidget*>{&title_, &country_, &city_, &gender_, &isForSale_}) {
            rows->addWidget(field);
            // Lists open below their fields. With this space, they don't cover the next field.
            rows->addSpacing(150);
        }
        gender_.addItems({"Female", "Male"});
        otherWindow_.move(600, 0);
        for (QWidget* window : std::initializer_list<QWidget*>{&otherWindow_, &form_}) {
            window->show();
            EXPECT_TRUE(QTest::qWaitForWindowActive(window));
        }
    }

    /// Sends a mouse event to the window at this position of the screen.
    static void Send(QEvent::Type type, QPoint position, Qt::MouseButton pressedButton, Qt::MouseButton button) {
        auto* window = QGuiApplication::topLevelAt(position);
        // An open list also gets the events outside all windows.
        if (!window && QApplication::activePopupWidget())
            window = QApplication::activePopupWidget()->windowHandle();
        if (window)
            qt_handleMouseEvent(window, window->mapFromGlobal(position), position, pressedButton, button, type, {},
                                clock_ += 50);
    }

    static void ClickAt(QPoint position, int times = 1, Qt::MouseButton button = Qt::LeftButton) {
        clock_ += 1000;
        for (int i = 0; i < times; ++i) {
            Send(QEvent::MouseButtonPress, position, button, button);
            Send(QEvent::MouseButtonRelease, position, Qt::NoButton, button);
        }
    }

    static void ClickOn(const QWidget& widget, int times = 1, Qt::MouseButton button = Qt::LeftButton) {
        ClickAt(widget.mapToGlobal(QPoint(10, widget.height() / 2)), times, button);
    }

    /// Moves the mouse over an item of the open list of countries.
    void HoverOver(int item) {
        const auto* view = country_.view();
        const QPoint position = view->visualRect(view->model()->index(item, 0)).center();
        Send(QEvent::MouseMove, view->viewport()->mapToGlobal(position), Qt::NoButton, Qt::NoButton);
        EXPECT_EQ(view->currentIndex().row(), item);
    }

    static void Type(const char* text) {
        // Each letter may move the keyboard focus.
        for (; *text; ++text)
            QTest::keyClick(QApplication::focusWidget(), *text);
    }

    static void Press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(QApplication::focusWidget(), key, modifiers);
    }

    static inline int clock_ = 2'000'000;

    QWidget form_;
    QLineEdit otherWindow_;
    NSComboBox title_;
    NSPopUpButton country_, gender_;
    QLineEdit city_;
    QCheckBox isForSale_{"For sale"};
    /// Each country that `country_` has reported as chosen by the user.
    QList<int> chosenCountries_;
};

TEST_F(DropDownTest, TypedTextGoesToTheFieldThatWasClickedLast) {
    ClickOn(country_);
    Type("Germany");
    ClickOn(city_);
    Type("Berlin");
    EXPECT_EQ(country_.currentText(), "Germany");
    EXPECT_EQ(city_.text(), "Berlin");
    EXPECT_EQ(chosenCountries_, QList({Germany}));

    // Open the list and choose nothing, even if the mouse is over an item.
    for (const bool isHovered : {false, true}) {
        ClickOn(country_);
        if (isHovered)
            HoverOver(Uganda);
        ClickOn(city_, 2);
        Type("Bremen");
        EXPECT_EQ(city_.text(), "Bremen") << "the double click hasn't selected the word";
        city_.setText("Berlin");
    }
    EXPECT_EQ(chosenCountries_, QList({Germany}));

    ClickOn(country_);
    Type("ug");
    HoverOver(Bermuda);
    ClickOn(otherWindow_);
    ASSERT_TRUE(QTest::qWaitForWindowActive(&otherWindow_));
    Type("Kampala");
    EXPECT_EQ(chosenCountries_, QList({Germany, Uganda}));
    EXPECT_EQ(otherWindow_.text(), "Kampala") << "the other window didn't get the text";
}

TEST_F(DropDownTest, AClickBesideAnOpenListClosesTheListAndWorksAsUsual) {
    const QPoint outsideAllWindows(1500, 900);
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
        EXPECT_TRUE(isForSale_.isChecked()) << "the check box got only one click of two";
        isForSale_.setChecked(false);
        open();
        ClickOn(gender_);
        EXPECT_TRUE(gender_.view()->isVisible());
        ClickOn(gender_);
        EXPECT_FALSE(gender_.view()->isVisible()) << "a click on the field didn't close its list";
        open();
        ClickAt(outsideAllWindows);
        EXPECT_FALSE(field->view()->isVisible()) << "a click outside all windows didn't close the list";

        open();
        ClickOn(city_, 1, Qt::RightButton);
        EXPECT_EQ(std::exchange(menus, 0), 1);
    }
    EXPECT_TRUE(chosenCountries_.isEmpty());
    ClickOn(country_, 2);
    EXPECT_FALSE(country_.view()->isVisible());
    ClickOn(country_);
    Type("ger");
    ClickOn(country_);
    EXPECT_FALSE(country_.view()->isVisible());
    EXPECT_EQ(chosenCountries_, QList({Germany}));
}

TEST_F(DropDownTest, AClickBesideAnOpenListWorksEvenIfTheListGetsItsRelease) {
    ClickOn(country_);
    QWindow* list = country_.view()->window()->windowHandle();
    const QPoint position = isForSale_.mapToGlobal(QPoint(10, isForSale_.height() / 2));
    // If the user is quick, the window system doesn't know yet that the press has closed the list.
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
        qt_handleMouseEvent(list, list->mapFromGlobal(position), position,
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

// This test simulates Wayland, where Qt 6.4 doesn't know which window covers another one or where a list has opened.
// Later versions send the press to the list.
#if QT_VERSION < QT_VERSION_CHECK(6, 8, 0)

TEST_F(DropDownTest, AClickBesideAnOpenListReachesItsWindowEvenIfQtExpectsAnotherOneThere) {
    const auto clickOn = [](const QWidget& widget) {
        const QWidget& window = *widget.window();
        SendClick(window, widget.mapTo(&window, QPoint(10, widget.height() / 2)), clock_ += 1000);
    };
    QPushButton windowInFront("Remove all keywords");
    windowInFront.setCheckable(true);
    windowInFront.setGeometry(form_.geometry());
    windowInFront.show();
    clickOn(country_);
    EXPECT_TRUE(country_.view()->isVisible());
    clickOn(isForSale_);
    EXPECT_TRUE(isForSale_.isChecked());
    EXPECT_FALSE(windowInFront.isChecked());
    windowInFront.hide();

    // Now Qt expects the list itself at the position of the click.
    ClickOn(country_);
    Type("ug");
    country_.view()->window()->move(city_.mapToGlobal(QPoint(0, -20)));
    clickOn(city_);
    Type("Kampala");
    EXPECT_EQ(city_.text(), "Kampala");
    EXPECT_EQ(chosenCountries_, QList({Uganda}));
}

#endif

TEST_F(DropDownTest, TabAndReturnSelectTheTypedItemOfAnOpenListButEscapeDoesNot) {
    // Each case begins with the country of the previous one.
    const struct {
        const char* typed;
        Qt::Key key;
        int country;
        const QWidget& focus;
    } cases[] = {
        {.typed = "ger", .key = Qt::Key_Tab, .country = Germany, .focus = city_},
        {.typed = "ug", .key = Qt::Key_Backtab, .country = Uganda, .focus = title_},
        {.typed = "ger", .key = Qt::Key_Escape, .country = Uganda, .focus = country_},
        {.typed = "b", .key = Qt::Key_Return, .country = Bermuda, .focus = country_},
        {.typed = "", .key = Qt::Key_Tab, .country = Bermuda, .focus = city_},
        {.typed = "ux", .key = Qt::Key_Tab, .country = Bermuda, .focus = city_},
    };

    for (const auto& [typed, key, country, focus] : cases) {
        SCOPED_TRACE(typed);
        ClickOn(country_);
        HoverOver(NoCountry);
        Type(typed);
        Press(key);
        EXPECT_FALSE(country_.view()->isVisible());
        EXPECT_EQ(country_.currentIndex(), country);
        EXPECT_EQ(QApplication::focusWidget(), &focus);
    }
    EXPECT_EQ(chosenCountries_, QList({Germany, Uganda, Bermuda})) << "a country was reported without a change";
    ClickOn(country_);
    Press(Qt::Key_Down);
    Press(Qt::Key_Tab);
    EXPECT_EQ(chosenCountries_, QList({Germany, Uganda, Bermuda, Germany}));

    // Nothing is selected, and the typed letter matches nothing.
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

    // Open the list again, and go to the second proposal.
    Press(Qt::Key_Down);
    Press(Qt::Key_Down);
    Press(Qt::Key_Down);
    ClickOn(city_);
    EXPECT_EQ(title_.currentText(), "Sunset") << "the proposal that the arrow keys reached isn't in the field";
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

        // In the second round, the typed text replaces this proposal.
        Press(Qt::Key_Down);
        Press(Qt::Key_Down);
        Press(Qt::Key_Return);
        EXPECT_EQ(title_.currentText(), "Harbour");
    }
}

TEST_F(DropDownTest, ClosingAListWithoutChoosingKeepsTheSelectedItem) {
    const std::pair<Qt::Key, Qt::KeyboardModifiers> closingKeys[] = {
        {Qt::Key_Escape, {}}, {Qt::Key_F4, {}}, {Qt::Key_Down, Qt::AltModifier}};

    for (const auto& [key, modifiers] : closingKeys) {
        SCOPED_TRACE(key);
        ClickOn(country_);
        HoverOver(Uganda);
        Press(key, modifiers);
        EXPECT_FALSE(country_.view()->isVisible());
        EXPECT_EQ(country_.currentText(), "Bermuda");
        ClickOn(country_);
        Press(Qt::Key_Return);
        EXPECT_EQ(country_.currentText(), "Bermuda") << "the list opened with another item highlighted";

        ClickOn(country_);
        Type("b");
        Press(key, modifiers);
        Type("u");
        EXPECT_EQ(country_.currentText(), "Uganda") << "the letter from before the list closed still counts";
        country_.setCurrentIndex(Bermuda);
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
