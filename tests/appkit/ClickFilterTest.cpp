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

    /// The time since the previous click. Quick clicks follow within Qt's interval for double clicks (400 ms).
    static constexpr int Quickly = 100, StillQuickly = 300, AfterAPause = 1000;

    /// Opens the menu in the corner of the screen, and clicks this entry.
    static void ChooseQuickly(QMenu& menu, QAction* entry) {
        menu.popup({});
        SendClick(menu, menu.actionGeometry(entry).center(), clock_ += Quickly);
    }

    /// Returns the position at which the menu's first command would be over the middle of the window "list".
    QPoint PositionWithCommandOverList(const QMenu& menu) const {
        return list_.geometry().center() - menu.actionGeometry(menu.actions()[0]).center();
    }

    static inline int clock_ = 1'000'000;

    Button list_{"list"}, editor_{"editor"}, dialog_{"dialog"};
    QStringList clicked_;
};

TEST_F(ClickFilterTest, AQuickSecondClickDoesNotPressAButtonInADialogThatHasJustOpened) {
    // The user double-clicks the list by mistake. The first click opens the dialog at the same place.
    QObject::connect(&list_, &QPushButton::clicked, &dialog_, &QWidget::show);
    Click(list_, AfterAPause);
    Click(dialog_, Quickly);
    Click(dialog_, StillQuickly);
    // The hand may move a little between two clicks.
    dialog_.move(dialog_.pos() + QPoint(15, 0));
    Click(dialog_, StillQuickly);
    EXPECT_EQ(clicked_, QStringList("list")) << "the dialog got a click before the user could read it";
    // After a pause, quick clicks work as usual.
    Click(dialog_, AfterAPause);
    Click(dialog_, Quickly);
    EXPECT_EQ(clicked_, QStringList({"list", "dialog", "dialog"}));
}

TEST_F(ClickFilterTest, AQuickSecondClickDoesNotReachAWindowThatHasJustComeToTheFront) {
    // The editor is already open behind the list. The first click raises it.
    editor_.show();
    QObject::connect(&list_, &QPushButton::clicked, &editor_, &QWidget::raise);
    Click(list_, AfterAPause);
    Click(editor_, Quickly);
    EXPECT_EQ(clicked_, QStringList("list"));
}

TEST_F(ClickFilterTest, AThirdClickAfterADoubleClickDoesNotReachTheWindowThatItHasRaised) {
    // The editor is already open behind the list. A double click on the list raises it.
    editor_.show();
    list_.DoubleClicked.connect([this] { editor_.raise(); });
    Click(list_, AfterAPause);
    Click(list_, Quickly);
    Click(editor_, Quickly);
    EXPECT_EQ(clicked_, QStringList({"list", "list"}));
}

TEST_F(ClickFilterTest, QuickClicksOnTwoWindowsBothWorkIfNoWindowHasJustOpened) {
    // If the first click opens a window, the program ignores a quick second click on that window, because it may be
    // half of a careless double click. Here both windows are open from the beginning, so the user means both clicks.
    editor_.show();
    Click(editor_, AfterAPause);
    Click(list_, Quickly);
    EXPECT_EQ(clicked_, QStringList({"editor", "list"}));
}

TEST_F(ClickFilterTest, AQuickSecondClickDoesNotReachTheWindowBehindADialogThatTheFirstOneClosed) {
    dialog_.show();
    QObject::connect(&dialog_, &QPushButton::clicked, &dialog_, &QWidget::hide);
    Click(dialog_, AfterAPause);
    Click(list_, Quickly);
    EXPECT_EQ(clicked_, QStringList("dialog"));
    Click(list_, AfterAPause);
    EXPECT_EQ(clicked_, QStringList({"dialog", "list"})) << "the window still ignores clicks after a pause";
}

TEST_F(ClickFilterTest, AQuickClickReachesANewWindowIfTheUserHasMovedThePointer) {
    // The program ignores a quick click on a window that has just opened under the pointer, because the user can't have
    // meant it. But if the pointer has moved since the last click, the user has aimed at the new window.
    const QPoint movement(50, 0);
    list_.DoubleClicked.connect([&] {
        editor_.move(list_.pos() + movement);
        editor_.show();
    });
    Click(list_, AfterAPause);
    Click(list_, Quickly);
    // Each click hits the middle of its window, so this one is 50 pixels to the right of the last one.
    Click(editor_, Quickly);
    EXPECT_EQ(clicked_, QStringList({"list", "list", "editor"}));
}

TEST_F(ClickFilterTest, AfterAMenuCommandAQuickClickReachesTheWindowBelow) {
    // If a click closes a window, the program ignores a quick next click on the window behind it, because the user may
    // have double-clicked by mistake. Menus are an exception: every click on a command closes them.
    QMenu menu;
    QAction* copy = menu.addAction("Copy");
    QObject::connect(copy, &QAction::triggered, [this] { clicked_ << "Copy"; });
    Click(list_, AfterAPause);
    ChooseQuickly(menu, copy);
    Click(list_, Quickly);
    EXPECT_EQ(clicked_, QStringList({"list", "Copy", "list"}));
}

TEST_F(ClickFilterTest, AfterAMenuCommandAQuickClickDoesNotReachTheDialogThatTheCommandHasOpened) {
    QMenu menu;
    QAction* deleteCommand = menu.addAction("Delete…");
    QObject::connect(deleteCommand, &QAction::triggered, &dialog_, &QWidget::show);
    // The dialog opens under the pointer.
    dialog_.move(menu.actionGeometry(deleteCommand).center() - dialog_.rect().center());
    ChooseQuickly(menu, deleteCommand);
    EXPECT_TRUE(dialog_.isVisible());
    Click(dialog_, Quickly);
    EXPECT_EQ(clicked_, QStringList());
}

TEST_F(ClickFilterTest, AClickThatClosesAMenuDoesNotStartADoubleClick) {
    int doubleClicks = 0;
    list_.DoubleClicked.connect([&] { ++doubleClicks; });
    list_.move(400, 300);
    QMenu menu;
    menu.addAction("Edit");
    menu.popup({});
    // The first click only closes the menu. So the second one is a single click.
    Click(list_, AfterAPause);
    EXPECT_FALSE(menu.isVisible());
    Click(list_, Quickly);
    EXPECT_EQ(clicked_, QStringList("list"));
    EXPECT_EQ(doubleClicks, 0);
    // Without a menu, the same clicks are a double click.
    Click(list_, AfterAPause);
    Click(list_, Quickly);
    EXPECT_EQ(doubleClicks, 1);
}

// These tests simulate Wayland with Qt 6.4. Later versions send a press beside a menu to the menu.
#if QT_VERSION < QT_VERSION_CHECK(6, 8, 0)

TEST_F(ClickFilterTest, AClickWhereQtWronglyExpectsAMenuRunsNoCommandButClosesTheMenu) {
    // Under Wayland, Qt 6.4 doesn't know where a menu has opened. The user clicks the window "list", but Qt may believe
    // that the command "Delete" of an open menu covers this place, and would run it. The program notices this, because
    // the window system has sent the click to "list" and not to the menu.
    //
    // Two menus are open, like a menu with its submenu. Qt expects one of them over "list".
    QMenu menu, submenu;
    for (QMenu* each : {&menu, &submenu}) {
        each->addAction("Delete");
        QObject::connect(each, &QMenu::triggered, [this](const QAction* entry) { clicked_ << entry->text(); });
    }
    const QPoint overList = PositionWithCommandOverList(menu);
    const QPoint elsewhere(600, 400);

    const struct {
        const char* label;
        QPoint menuPosition;
        QPoint submenuPosition;
    } cases[] = {
        {.label = "Qt expects the menu there", .menuPosition = overList, .submenuPosition = elsewhere},
        {.label = "Qt expects the submenu there", .menuPosition = elsewhere, .submenuPosition = overList},
    };

    int doubleClicks = 0;
    list_.DoubleClicked.connect([&] { ++doubleClicks; });
    for (const auto& [label, menuPosition, submenuPosition] : cases) {
        SCOPED_TRACE(label);
        menu.popup(menuPosition);
        submenu.popup(submenuPosition);
        Click(list_, AfterAPause);
        EXPECT_FALSE(menu.isVisible() || submenu.isVisible()) << "a menu is still open";
        EXPECT_EQ(clicked_, QStringList()) << "the click has also run a command or reached the list";

        // The next click reaches the list as usual.
        Click(list_, Quickly);
        EXPECT_EQ(std::exchange(clicked_, {}), QStringList("list"));
        EXPECT_EQ(doubleClicks, 0) << "the click that closed the menus counts as the first of a double click";
    }
}

TEST_F(ClickFilterTest, AContextMenuIsDeletedWhenAClickOnAWindowClosesIt) {
    // The program's context menus delete themselves when they are closed, but not when they are only hidden. Then they
    // would stay in memory.
    const QPointer menu = new QMenu;
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction("Delete");
    // Usually, Qt closes a menu when the user clicks a window. But under Wayland, Qt 6.4 may wrongly believe that the
    // menu covers the place of the click. Then the program itself closes the menu. Simulate this case.
    menu->popup(PositionWithCommandOverList(*menu));
    Click(list_, AfterAPause);
    // Let Qt delete the menu, if that was requested.
    QCoreApplication::sendPostedEvents(menu, QEvent::DeferredDelete);
    EXPECT_FALSE(menu) << "the menu still exists";
}

#endif

/// A form with drop-downs and other fields. The tests click at positions of the screen, and type into whatever has the
/// keyboard focus.
class DropDownTest : public testing::Test {
protected:
    /// The items of the drop-down `country_`.
    static constexpr int NoCountry = 0, Bermuda = 1, Germany = 2, Uganda = 3;

    /// The keys that close a list without choosing an item.
    static constexpr std::pair<Qt::Key, Qt::KeyboardModifiers> ClosingKeys[] = {
        {Qt::Key_Escape, {}}, {Qt::Key_F4, {}}, {Qt::Key_Down, Qt::AltModifier}};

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

    /// The two kinds of fields with a list: a choice between fixed items, and a text field with proposals.
    std::array<QComboBox*, 2> BothKindsOfFieldsWithList() { return {&country_, &title_}; }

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

    /// Clicks a field of the form, even if Qt believes that another window covers it.
    void ClickOnForm(const QWidget& field) const {
        SendClick(form_, field.mapTo(&form_, QPoint(10, field.height() / 2)), clock_ += 1000);
    }

    /// Opens the list of a drop-down field, with a click on its arrow.
    static void OpenList(const QComboBox& field) {
        ClickAt(field.mapToGlobal(QPoint(field.width() - 5, 5)));
        EXPECT_TRUE(field.view()->isVisible());
    }

    /// Moves the mouse over an item of the open list of countries.
    void HoverOver(int item) {
        const auto* view = country_.view();
        const QPoint position = view->visualRect(view->model()->index(item, 0)).center();
        Send(QEvent::MouseMove, view->viewport()->mapToGlobal(position), Qt::NoButton, Qt::NoButton);
        EXPECT_EQ(view->currentIndex().row(), item);
    }

    /// Types into the widget that has the keyboard focus.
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
    // With its list open, the user types the country. The click on the next field closes the list.
    ClickOn(country_);
    Type("Germany");
    ClickOn(city_);
    Type("Berlin");
    EXPECT_EQ(country_.currentText(), "Germany");
    EXPECT_EQ(city_.text(), "Berlin");
    EXPECT_EQ(chosenCountries_, QList({Germany}));
}

TEST_F(DropDownTest, ADoubleClickBesideAnOpenListSelectsAWordAndChoosesNothingFromTheList) {
    for (const bool isMouseOverItem : {false, true}) {
        city_.setText("Berlin");
        ClickOn(country_);
        if (isMouseOverItem)
            HoverOver(Uganda);
        ClickOn(city_, /*times*/ 2);
        Type("Bremen");
        EXPECT_EQ(city_.text(), "Bremen") << "the double click hasn't selected the word";
    }
    EXPECT_EQ(chosenCountries_, QList<int>());
}

TEST_F(DropDownTest, AClickOnAnotherWindowChoosesTheItemThatTheUserHasTyped) {
    ClickOn(country_);
    Type("ug");
    // The mouse passes another item on its way.
    HoverOver(Bermuda);
    ClickOn(otherWindow_);
    ASSERT_TRUE(QTest::qWaitForWindowActive(&otherWindow_));
    Type("Kampala");
    EXPECT_EQ(chosenCountries_, QList({Uganda}));
    EXPECT_EQ(otherWindow_.text(), "Kampala") << "the other window didn't get the text";
}

TEST_F(DropDownTest, AClickBesideAnOpenListAlsoTogglesACheckBox) {
    // By default, Qt would only close the list, and the user would have to click again.
    for (auto* field : BothKindsOfFieldsWithList()) {
        isForSale_.setChecked(false);
        OpenList(*field);
        ClickOn(isForSale_);
        EXPECT_FALSE(field->view()->isVisible());
        EXPECT_TRUE(isForSale_.isChecked());
        OpenList(*field);
        ClickOn(isForSale_, /*times*/ 2);
        EXPECT_TRUE(isForSale_.isChecked()) << "the check box got only one click of two";
    }
    EXPECT_TRUE(chosenCountries_.isEmpty()) << "a click has also chosen a country from the list";
}

TEST_F(DropDownTest, AClickBesideAnOpenListAlsoOpensTheListOfAnotherField) {
    // By default, Qt would only close the first list, and the user would have to click again.
    for (auto* field : BothKindsOfFieldsWithList()) {
        OpenList(*field);
        ClickOn(gender_);
        EXPECT_FALSE(field->view()->isVisible());
        EXPECT_TRUE(gender_.view()->isVisible());
        ClickOn(gender_);
        EXPECT_FALSE(gender_.view()->isVisible()) << "a click on the field didn't close its list";
    }
    EXPECT_TRUE(chosenCountries_.isEmpty()) << "a click has also chosen a country from the list";
}

TEST_F(DropDownTest, ARightClickBesideAnOpenListClosesItAndOpensAContextMenu) {
    // By default, Qt would only close the list, and the user would have to click again.
    int contextMenus = 0;
    city_.setContextMenuPolicy(Qt::CustomContextMenu);
    QObject::connect(&city_, &QWidget::customContextMenuRequested, [&] { ++contextMenus; });
    for (auto* field : BothKindsOfFieldsWithList()) {
        OpenList(*field);
        ClickOn(city_, /*times*/ 1, Qt::RightButton);
        EXPECT_FALSE(field->view()->isVisible());
        EXPECT_EQ(std::exchange(contextMenus, 0), 1);
    }
    EXPECT_TRUE(chosenCountries_.isEmpty()) << "a click has also chosen a country from the list";
}

TEST_F(DropDownTest, AClickOutsideAllWindowsClosesAnOpenList) {
    const QPoint outsideAllWindows(1500, 900);
    for (auto* field : BothKindsOfFieldsWithList()) {
        OpenList(*field);
        ClickAt(outsideAllWindows);
        EXPECT_FALSE(field->view()->isVisible());
    }
    EXPECT_TRUE(chosenCountries_.isEmpty()) << "a click has also chosen a country from the list";
}

TEST_F(DropDownTest, ASecondClickOnAFieldClosesItsListAndChoosesTheTypedItem) {
    ClickOn(country_, /*times*/ 2);
    EXPECT_FALSE(country_.view()->isVisible());
    EXPECT_EQ(chosenCountries_, QList<int>());
    ClickOn(country_);
    Type("ger");
    ClickOn(country_);
    EXPECT_FALSE(country_.view()->isVisible());
    EXPECT_EQ(chosenCountries_, QList({Germany}));
}

TEST_F(DropDownTest, AClickBesideAnOpenListWorksEvenIfTheListGetsTheReleaseOfTheMouseButton) {
    // While a list is open, the window system sends all mouse events to it. If the user presses the mouse button beside
    // the list, the program closes the list and passes the press on to the widget under the pointer. But the window
    // system may not know yet that the list is closed, and send it the release, too. The program must also pass this
    // on, or the widget gets only half a click.
    ClickOn(country_);
    QWindow* list = country_.view()->window()->windowHandle();
    const QPoint onCheckBox = isForSale_.mapToGlobal(QPoint(10, isForSale_.height() / 2));
    // Simulates an event from the window system.
    const auto sendToList = [&](QEvent::Type type, Qt::MouseButton heldButton) {
        qt_handleMouseEvent(list, list->mapFromGlobal(onCheckBox), onCheckBox, heldButton, Qt::LeftButton, type, {},
                            clock_ += 1000);
    };
    sendToList(QEvent::MouseButtonPress, Qt::LeftButton);
    sendToList(QEvent::MouseButtonRelease, Qt::NoButton);
    EXPECT_FALSE(list->isVisible());
    EXPECT_TRUE(isForSale_.isChecked()) << "the check box under the pointer didn't get the whole click";
}

TEST_F(DropDownTest, AClickBesideAnOpenListInADialogDoesNotReachTheWindowBehindTheDialog) {
    QDialog dialog;
    NSPopUpButton format(&dialog);
    format.addItems({"JPEG", "TIFF"});
    dialog.setModal(true);
    dialog.move(600, 300);
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    ClickOn(format);
    ASSERT_TRUE(format.view()->isVisible());
    // This check box belongs to the window behind the dialog.
    ClickOn(isForSale_);
    EXPECT_FALSE(format.view()->isVisible());
    EXPECT_FALSE(isForSale_.isChecked());
    EXPECT_EQ(QApplication::activeWindow(), &dialog);
}

// These tests simulate Wayland with Qt 6.4. Later versions send a press beside a list to the list.
#if QT_VERSION < QT_VERSION_CHECK(6, 8, 0)

TEST_F(DropDownTest, AClickBesideAnOpenListReachesItsWindowEvenIfQtExpectsAnotherWindowInFront) {
    // Under Wayland, Qt 6.4 doesn't know which window covers another one. Here the user clicks the form, but Qt expects
    // the other window there.
    QPushButton windowInFront("Remove all keywords");
    windowInFront.setCheckable(true);
    windowInFront.setGeometry(form_.geometry());
    windowInFront.show();
    ClickOnForm(country_);
    EXPECT_TRUE(country_.view()->isVisible());
    ClickOnForm(isForSale_);
    EXPECT_TRUE(isForSale_.isChecked());
    EXPECT_FALSE(windowInFront.isChecked());
}

TEST_F(DropDownTest, AClickBesideAnOpenListReachesItsFieldEvenIfQtExpectsTheListThere) {
    // The user opens the list of countries and types "ug", which highlights Uganda. A click on the next field then
    // chooses Uganda and moves the keyboard focus to this field.
    ClickOn(country_);
    Type("ug");
    // Under Wayland, Qt 6.4 doesn't know where the list has opened. Here it believes that the list covers the next
    // field, and would take the click for one on the list.
    country_.view()->window()->move(city_.mapToGlobal(QPoint(0, -20)));
    // The window system sends the click to the form, because it knows better.
    ClickOnForm(city_);
    Type("Kampala");
    EXPECT_EQ(city_.text(), "Kampala");
    EXPECT_EQ(chosenCountries_, QList({Uganda}));
}

#endif

TEST_F(DropDownTest, TabAndReturnChooseTheTypedItemOfAnOpenListButEscapeDoesNot) {
    const struct {
        const char* label;
        int countryBefore;
        const char* typed;
        Qt::Key key;
        int countryAfter;
        const QWidget& focus;
    } cases[] = {
        {.label = "Tab also goes to the next field",
         .countryBefore = Bermuda,
         .typed = "ger",
         .key = Qt::Key_Tab,
         .countryAfter = Germany,
         .focus = city_},
        {.label = "Shift+Tab also goes to the previous field",
         .countryBefore = Germany,
         .typed = "ug",
         .key = Qt::Key_Backtab,
         .countryAfter = Uganda,
         .focus = title_},
        {.label = "Escape keeps the old item",
         .countryBefore = Uganda,
         .typed = "ger",
         .key = Qt::Key_Escape,
         .countryAfter = Uganda,
         .focus = country_},
        {.label = "Return stays in the field",
         .countryBefore = Uganda,
         .typed = "b",
         .key = Qt::Key_Return,
         .countryAfter = Bermuda,
         .focus = country_},
        {.label = "nothing was typed",
         .countryBefore = Bermuda,
         .typed = "",
         .key = Qt::Key_Tab,
         .countryAfter = Bermuda,
         .focus = city_},
        {.label = "no country begins with the typed text",
         .countryBefore = Bermuda,
         .typed = "ux",
         .key = Qt::Key_Tab,
         .countryAfter = Bermuda,
         .focus = city_},
    };

    for (const auto& [label, countryBefore, typed, key, countryAfter, focus] : cases) {
        SCOPED_TRACE(label);
        country_.setCurrentIndex(countryBefore);
        ClickOn(country_);
        // The item under the mouse doesn't count.
        HoverOver(NoCountry);
        Type(typed);
        Press(key);
        EXPECT_FALSE(country_.view()->isVisible());
        EXPECT_EQ(country_.currentIndex(), countryAfter);
        EXPECT_EQ(QApplication::focusWidget(), &focus);
    }
    EXPECT_EQ(chosenCountries_, QList({Germany, Uganda, Bermuda})) << "a country was reported without a change";
}

TEST_F(DropDownTest, TabChoosesTheItemThatTheArrowKeysHaveReached) {
    // The field shows Bermuda. The next country is Germany.
    ClickOn(country_);
    Press(Qt::Key_Down);
    Press(Qt::Key_Tab);
    EXPECT_EQ(chosenCountries_, QList({Germany}));
}

TEST_F(DropDownTest, ReturnChoosesNothingIfNoItemBeginsWithTheTypedText) {
    const int noItem = -1;
    gender_.setCurrentIndex(noItem);
    ClickOn(gender_);
    Type("x");
    Press(Qt::Key_Return);
    EXPECT_FALSE(gender_.view()->isVisible());
    EXPECT_EQ(gender_.currentIndex(), noItem);
}

TEST_F(DropDownTest, TextThatIsTypedWhileTheProposalsAreOpenGoesIntoTheField) {
    ClickOn(title_);
    Press(Qt::Key_Down);
    ASSERT_TRUE(title_.view()->isVisible());
    Type("Quay");
    EXPECT_EQ(title_.currentText(), "Quay");
    EXPECT_FALSE(title_.view()->isVisible());
}

TEST_F(DropDownTest, AClickBesideTheProposalsChoosesTheOneThatTheArrowKeysHaveReached) {
    // The proposals are "Harbour" and "Sunset". The first key opens their list.
    ClickOn(title_);
    Type("Quay");
    for (int i = 0; i < 3; ++i)
        Press(Qt::Key_Down);
    ClickOn(city_);
    EXPECT_EQ(title_.currentText(), "Sunset");
    Type("Bremen");
    EXPECT_EQ(city_.text(), "Bremen");
}

TEST_F(DropDownTest, OpeningAndClosingTheProposalsKeepsTheTypedText) {
    ClickOn(title_);
    for (const char* textBefore : {"", "Harbour"}) {
        SCOPED_TRACE(textBefore);
        title_.setCurrentText(textBefore);
        title_.lineEdit()->selectAll();
        Type("Quay");
        Press(Qt::Key_Down);
        ASSERT_TRUE(title_.view()->isVisible());
        Press(Qt::Key_Return);
        EXPECT_FALSE(title_.view()->isVisible());
        EXPECT_EQ(title_.currentText(), "Quay");
        // Open the list again, go to the first proposal and choose it.
        Press(Qt::Key_Down);
        Press(Qt::Key_Down);
        Press(Qt::Key_Return);
        EXPECT_EQ(title_.currentText(), "Harbour");
    }
}

TEST_F(DropDownTest, ClosingAListWithoutChoosingKeepsTheSelectedItem) {
    // The field shows Bermuda.
    for (const auto& [key, modifiers] : ClosingKeys) {
        SCOPED_TRACE(key);
        ClickOn(country_);
        HoverOver(Uganda);
        Press(key, modifiers);
        EXPECT_FALSE(country_.view()->isVisible());
        EXPECT_EQ(country_.currentText(), "Bermuda");
        ClickOn(country_);
        Press(Qt::Key_Return);
        EXPECT_EQ(country_.currentText(), "Bermuda") << "the list opened with another item highlighted";
    }
}

TEST_F(DropDownTest, ALetterThatWasTypedBeforeTheListClosedNoLongerCounts) {
    for (const auto& [key, modifiers] : ClosingKeys) {
        SCOPED_TRACE(key);
        country_.setCurrentIndex(Bermuda);
        ClickOn(country_);
        Type("b");
        Press(key, modifiers);
        // Without the list, a letter immediately chooses a country. None begins with "bu".
        Type("u");
        EXPECT_EQ(country_.currentText(), "Uganda");
    }
}

TEST(NSComboBoxTest, OnlyAFieldWithProposalsHasAnArrow) {
    NSComboBox field;
    const QImage withoutArrow = field.grab().toImage();
    field.AddProposal("Harbour");
    EXPECT_NE(field.grab().toImage(), withoutArrow);
    field.RemoveAllProposals();
    EXPECT_EQ(field.grab().toImage(), withoutArrow);
}

} // namespace

} // namespace Velmora
