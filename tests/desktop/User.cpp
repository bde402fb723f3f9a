/*
 * Imitates a user with coroutines that poll until the program is ready and then send it input.
 * Widgets are searched only in the window that GetFrontWindow returns. A typical step gets its
 * widget from WaitForWidget, which also activates the window, and passes the actual click or key
 * press to SendInput. That function returns even if the input has opened a dialog which is still
 * running, so the test can go on to operate the dialog. Steps such as FillField are made of
 * smaller ones.
 */
#include "desktop/User.h"

#include "desktop/FileDrag.h"
#include "shell/MainWindowController.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QDeadlineTimer>
#include <QLabel>
#include <QTest>
#include <QTextEdit>
#include <QThread>
#include <QTimer>
#include <QWindow>

namespace Velmora::User {

namespace {

constexpr int MaxWaitMs = 60'000;

/// Waits for five milliseconds of real time, even if the test has replaced the program's clock.
struct PollAwaiter : std::suspend_always {
    // A Qt timer also fires in the nested event loop of a dialog, so polling continues while a
    // dialog is open.
    void await_suspend(std::coroutine_handle<> waiting) const {
        QTimer::singleShot(5, [waiting] { waiting.resume(); });
    }
};

QStringList GetTextsInFront() {
    QStringList texts;
    // Without a front window the result is empty, so WaitUntil can still write its error message.
    for (const auto* widget : GetFrontWindow() ? GetFrontWindow()->findChildren<QWidget*>() : QWidgetList()) {
        if (!widget->isVisible())
            continue;
        if (qobject_cast<const QLabel*>(widget) || qobject_cast<const QAbstractButton*>(widget))
            texts << widget->property("text").toString();
        // This is the message of an alert.
        if (const auto* message = qobject_cast<const QTextEdit*>(widget))
            texts << message->toPlainText();
    }
    texts.removeAll(QString());
    return texts;
}

QWidget* FindUsableWidget(const QString& name) {
    for (auto* widget : GetFrontWindow() ? GetFrontWindow()->findChildren<QWidget*>(name) : QWidgetList())
        if (widget->isVisible() && widget->isEnabled())
            return widget;
    return nullptr;
}

QModelIndex FindCell(const QAbstractItemModel& list, const QStringList& texts, const QModelIndex& group = {}) {
    for (int row = 0; row < list.rowCount(group); ++row) {
        // A row with children is a group. Only its children are searched, so the group's own texts
        // never match.
        if (const auto first = list.index(row, 0, group); list.hasChildren(first)) {
            if (const auto found = FindCell(list, texts, first); found.isValid())
                return found;
            continue;
        }
        QStringList cells;
        for (int column = 0; column < list.columnCount(group); ++column)
            cells << list.index(row, column, group).data().toString();
        // The texts may be in any columns of the row, but the result is the cell of the first one.
        // For {"Ash", "New"} and a row with "New" and "Ash", it is column 1. So `texts` must not
        // be empty.
        if (std::ranges::all_of(texts, [&](const QString& text) { return cells.contains(text); }))
            return list.index(row, int(cells.indexOf(texts.first())), group);
    }
    return {};
}

/// Sends input, and waits until the program has handled it or has opened a dialog.
Task<> SendInput(std::function<void()> input) {
    struct State {
        std::optional<int> level;
        bool isOver = false;
        std::exception_ptr failure;
    };

    // The input may still be running in a dialog's event loop when this coroutine has ended, so
    // both share the ownership of the state.
    const auto state = std::make_shared<State>();
    const auto level = [] { return QThread::currentThread()->loopLevel(); };
    PostToMainThread([=] {
        state->level = level();
        try {
            input();
        } catch (...) {
            // Keep the exception, so that it reaches the test that awaits this task and not the
            // event loop.
            state->failure = std::current_exception();
        }
        state->isOver = true;
    });
    co_await WaitUntil("the program to handle the input", [=] {
        // If the input runs at loop level 1 and opens a modal dialog with its own loop, the level
        // here is 2 and the wait ends, although `input` hasn't returned. A nested loop without a
        // modal dialog doesn't end it.
        return state->isOver || (state->level && level() > state->level && QApplication::activeModalWidget());
    });
    if (state->failure)
        std::rethrow_exception(state->failure);
}

/// Makes the front window active. The tests run without a window manager, which would do that otherwise.
Task<> ActivateFrontWindow() {
    return WaitUntil("a window to become active", [] {
        QWidget* front = GetFrontWindow();
        if (!front || QApplication::activeWindow() == front)
            return front != nullptr;
        // If the window got the focus while a dialog was still closing, Qt would ignore another request to activate it.
        if (QGuiApplication::focusWindow() == front->windowHandle())
            QApplication::setActiveWindow(front);
        else
            front->activateWindow();
        // The request may take effect later, so the next poll checks whether the window is active.
        return false;
    });
}

/// Sends the click to the window, not to the widget. So if another widget covers this one, that one gets the click, as
/// with a real mouse.
void ClickAt(QWidget& widget, QPoint position, Clicks clicks = Clicks::One) {
    // The position must be converted to the window's coordinates. If the widget is at (100, 40) in
    // its window, its point (12, 10) becomes (112, 50).
    QTest::mouseEvent(clicks == Clicks::One ? QTest::MouseClick : QTest::MouseDClick, widget.window()->windowHandle(),
                      Qt::LeftButton, {}, widget.mapTo(widget.window(), position));
}

// A widget 300 pixels wide is clicked at x = 12, but one of 16 pixels at x = 8, its middle.
void ClickOn(QWidget& widget) {
    // Click near the left edge, because the middle of a wide check box may be beyond its text, where clicks do nothing.
    ClickAt(widget, {std::min(widget.width() / 2, 12), widget.height() / 2});
}

QWidget& GetFocusWidget() {
    if (auto* focus = QApplication::focusWidget())
        return *focus;
    throw Exception("No widget has the keyboard focus");
}

} // namespace

// The parameters are values, because the coroutine may still need them when the caller's temporary
// objects are gone.
Task<> WaitUntil(QString description, std::function<bool()> condition) {
    // The condition is checked before the deadline, so a condition that is already true costs no
    // wait, and one that becomes true during the last pause still counts.
    for (const QDeadlineTimer deadline(MaxWaitMs); !condition(); co_await PollAwaiter())
        if (deadline.hasExpired())
            throw Exception("Waited in vain for " + description + ". In front: " + GetTextsInFront().join(" | "));
}

QWidget* GetFrontWindow() {
    if (auto* dialog = QApplication::activeModalWidget())
        return dialog;
    for (auto* window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->objectName() == "AssetsWindow")
            return window;
    // This is null as long as there is no main window, so the functions that poll must expect
    // null.
    return MainWindowController::Instance() ? &MainWindowController::Instance()->Window() : nullptr;
}

Task<QWidget*> WaitForWidget(QString name) {
    co_await WaitUntil(name, [name] { return FindUsableWidget(name) != nullptr; });
    co_await ActivateFrontWindow();
    // Search again, because events have run while the window was being activated, and the widget
    // may have been replaced.
    co_return FindUsableWidget(name);
}

Task<> WaitForText(QString text) {
    return WaitUntil('"' + text + '"', [text] {
        return std::ranges::any_of(GetTextsInFront(), [&](const QString& shown) { return shown.startsWith(text); });
    });
}

Task<> WaitForRow(QString list, QStringList texts) {
    // The cast isn't checked, so `list` must be the name of an item view.
    const auto* view = static_cast<QAbstractItemView*>(co_await WaitForWidget(list));
    co_await WaitUntil("a row of " + texts.join(", "), [=] { return FindCell(*view->model(), texts).isValid(); });
}

Task<> Click(QString name) {
    auto* widget = co_await WaitForWidget(name);
    co_await SendInput([widget] { ClickOn(*widget); });
}

Task<> ClickSegment(QString name, int segment) {
    auto* segments = co_await WaitForWidget(name);
    co_await SendInput([=] { ClickOn(*segments->findChildren<QAbstractButton*>().at(segment)); });
}

Task<> ClickRow(QString list, QString text, Clicks clicks) {
    auto* view = static_cast<QAbstractItemView*>(co_await WaitForWidget(list));
    co_await WaitForRow(list, {text});
    co_await SendInput([=] {
        // Find the cell only now, because an index from the earlier wait might be outdated if the
        // list has changed.
        const QModelIndex cell = FindCell(*view->model(), {text});
        view->scrollTo(cell);
        // Click the middle of the visible part. In a viewport of 600 pixels, the middle of a cell
        // 1400 pixels wide could be outside, at about 700, but that of its visible part is at
        // about 300.
        ClickAt(*view->viewport(), (view->visualRect(cell) & view->viewport()->rect()).center(), clicks);
    });
}

Task<> ChooseFromMenuBar(QString menu, QString entry) {
    auto* bar = static_cast<QMenuBar*>(co_await WaitForWidget("menuBar"));
    for (auto* title : bar->actions()) {
        // Mnemonics are ignored here, so "&File" matches "File". The entry below must equal the
        // text of its action exactly.
        if (title->text().remove('&') != menu)
            continue;
        // Look for the entry before opening the menu, so that a wrong name doesn't leave a menu
        // open.
        const auto entries = title->menu()->actions();
        const auto found = std::ranges::find(entries, entry, &QAction::text);
        if (found == entries.end())
            break;
        co_await SendInput([=] { ClickAt(*bar, bar->actionGeometry(title).center()); });
        co_await WaitUntil("the menu", [=] { return title->menu()->isVisible(); });
        co_return co_await SendInput([popup = title->menu(), item = *found] {
            QTest::mouseClick(popup, Qt::LeftButton, {}, popup->actionGeometry(item).center());
        });
    }
    throw Exception("The menu bar has no " + menu + " > " + entry);
}

Task<> Press(Qt::Key key, Qt::KeyboardModifiers modifiers) {
    co_await ActivateFrontWindow();
    // The focused widget is determined when the key is sent, after the activation, since a program
    // without an active window has no focused widget.
    co_await SendInput([=] { QTest::keyClick(&GetFocusWidget(), key, modifiers); });
}

Task<> Type(QString text) {
    co_await ActivateFrontWindow();
    co_await SendInput([text] { QTest::keyClicks(&GetFocusWidget(), text); });
}

Task<> FillField(QString name, QString text) {
    co_await Click(name);
    // This selects the old text, so that typing replaces it. Otherwise the new text would be
    // inserted into it.
    co_await Press(Qt::Key_A, Qt::ControlModifier);
    co_await Type(text);
}

Task<> ConfirmAlert(QString text) {
    co_await WaitForText(text);
    // An alert ignores keys at first, in case the user is still typing when it opens.
    co_await WaitUntil("the text to be read", [reading = QDeadlineTimer(600)] { return reading.hasExpired(); });
    co_await Press(Qt::Key_Return);
}

Task<> ChooseFile(QString path) {
    // This is the name of the text field in Qt's own file dialog, so the system's native dialog
    // wouldn't work here.
    co_await FillField("fileNameEdit", path);
    co_await Press(Qt::Key_Return);
}

Task<> DropFiles(QStringList paths) {
    // Unlike a click, this doesn't wait for a widget, so a front window must already exist. Drop
    // is tried only if the window has accepted Enter.
    return SendInput([paths] {
        if (FileDrag drag(*GetFrontWindow(), paths); !drag.Enter() || !drag.Drop())
            throw Exception("The window doesn't accept " + paths.join(", "));
    });
}

} // namespace Velmora::User
