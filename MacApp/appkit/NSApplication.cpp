#include "appkit/NSApplication.h"

#include "appkit/Guard.h"
#include "appkit/ListField.h"

#include <QDropEvent>
#include <QKeyEvent>
#include <QMimeData>
#include <QUrl>
#include <QWindow>

namespace Velmora {

namespace {

/// A hurried hand slides less than this between two clicks on the same thing.
constexpr int MostSlide = 30;

bool BringsFiles(const QEvent& event) {
    switch (event.type()) {
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop:
        return std::ranges::any_of(static_cast<const QDropEvent&>(event).mimeData()->urls(), &QUrl::isLocalFile);
    default:
        return false;
    }
}

/// Hands a part of a click to whatever lies at that place of the screen in the window. It must not wait, since the next
/// part may do so already.
void HandOn(QEvent::Type type, QWindow& window, QPointF onScreen, const QMouseEvent& click) {
    const QPointF place = window.mapFromGlobal(onScreen);
    QMouseEvent part(type, place, place, onScreen, click.button(), click.buttons(), click.modifiers(),
                     click.pointingDevice());
    part.setTimestamp(click.timestamp());
    QCoreApplication::sendEvent(&window, &part);
}

} // namespace

NSApplication::NSApplication(int& argc, char** argv) : QApplication(argc, argv) {
    // Nobody who types a name into a list with one finger is to begin it anew.
    setKeyboardInputInterval(1000);
}

bool NSApplication::GoesAstray(const QWidget& receiver, const QEvent& event) {
    const auto type = event.type();
    // One that is open already is only raised.
    if ((type == QEvent::Show || type == QEvent::ZOrderChange) && receiver.isWindow())
        cameUp_ << &receiver;
    // Whoever closes a dialog with one click too many means nothing behind it.
    if (type == QEvent::Hide && &receiver == clicked_ && receiver.windowType() != Qt::Popup)
        isDone_ = true;
    if (type == QEvent::MouseMove || type == QEvent::MouseButtonRelease) {
        const auto& move = static_cast<const QMouseEvent&>(event);
        // Under Wayland a list may come up over its field, and the click that opens it ends there.
        const bool opensList = !wasForPopup_ && receiver.window()->windowType() == Qt::Popup
                               && platformName().startsWith(u"wayland")
                               && (move.globalPosition() - enteredAt_).manhattanLength() < startDragDistance();
        // Some widgets act only when the button is let go, or are dragged until then.
        return (wentAstray_ || opensList) && (type != QEvent::MouseMove || move.buttons());
    }
    if (type != QEvent::MouseButtonPress && type != QEvent::MouseButtonDblClick)
        return false;

    const QWidget* window = receiver.window();
    const auto& click = static_cast<const QMouseEvent&>(event);
    const quint64 before = std::exchange(clickedAt_, click.timestamp());
    const QPointF place = std::exchange(clickedPlace_, click.globalPosition());
    // Whoever has moved the pointer on means what lies there.
    const bool isOneMore = clicked_ && clickedAt_ - before < quint64(doubleClickInterval())
                           && (clickedPlace_ - place).manhattanLength() < MostSlide;
    // Whoever has chosen from a menu or a drop-down means something else by the next click, however quick it is.
    const bool isPopup = wasForPopup_ = window->windowType() == Qt::Popup;
    wentAstray_ = isOneMore && !isPopup && (cameUp_.contains(window) || (isDone_ && window != clicked_));
    if (!wentAstray_) {
        clicked_ = window;
        cameUp_.clear();
        isDone_ = type == QEvent::MouseButtonDblClick && !isPopup;
    }
    return wentAstray_;
}

bool NSApplication::IsFirstClick(const QEvent& event) const {
    return event.type() == QEvent::MouseButtonDblClick && wasForPopup_ && !activePopupWidget()
           && static_cast<const QMouseEvent&>(event).button() == Qt::LeftButton;
}

bool NSApplication::LeavesList(QWindow& receiver, const QEvent& event) {
    QWidget* list = activePopupWidget();
    auto* field = list ? qobject_cast<QComboBox*>(list->parentWidget()) : nullptr;
    if (!field || event.type() != QEvent::MouseButtonPress)
        return false;
    const auto& click = static_cast<const QMouseEvent&>(event);
    // Qt may move the click when the list closes.
    const QPointF place = click.globalPosition();
    const QWindow* own = field->window()->windowHandle();
    QWindow* there = &receiver;
    if (receiver.type() == Qt::Popup) {
        // Under Wayland all windows seem to lie in the same place, and only the pointer tells them apart.
        const bool isWayland = platformName().startsWith(u"wayland");
        const bool isInAnother = isWayland && pointed_ && pointed_ != own && pointed_ != list->windowHandle();
        if (!isInAnother && list->geometry().contains(place.toPoint()))
            return false;
        there = isWayland ? pointed_.get() : QGuiApplication::topLevelAt(place.toPoint());
    }
    if (auto* ours = dynamic_cast<ListField*>(field))
        ours->TakeTyped();
    // There it is only to close the list.
    if (there == own && field->rect().contains(field->mapFromGlobal(place.toPoint())))
        return false;
    field->hidePopup();
    beside_ = there;
    if (there) {
        // Nothing behind a dialog takes the keyboard from it.
        if (!activeModalWidget() && !(activeWindow() && activeWindow()->windowHandle() == there))
            there->requestActivate();
        HandOn(QEvent::MouseButtonPress, *there, place, click);
    }
    return true;
}

bool NSApplication::ComesLate(const QWindow& receiver, const QEvent& event) {
    if (event.type() != QEvent::MouseButtonRelease)
        return false;
    const QPointer<QWindow> there = std::exchange(beside_, nullptr);
    if (!there || receiver.type() != Qt::Popup || receiver.isVisible())
        return false;
    const auto& click = static_cast<const QMouseEvent&>(event);
    HandOn(event.type(), *there, click.globalPosition(), click);
    return true;
}

bool NSApplication::LeavesMenu(const QWindow& receiver, const QEvent& event) {
    QWidget* menu = activePopupWidget();
    if (!menu || event.type() != QEvent::MouseButtonPress || receiver.type() == Qt::Popup)
        return false;
    const QPoint place = static_cast<const QMouseEvent&>(event).globalPosition().toPoint();
    const auto isBelievedThere = [place](const QWidget* window) {
        return window->windowType() == Qt::Popup && window->isVisible() && window->geometry().contains(place);
    };
    if (std::ranges::none_of(topLevelWidgets(), isBelievedThere))
        return false;
    // The next click is no second one.
    GoesAstray(*menu, event);
    for (; menu; menu = activePopupWidget())
        menu->close();
    return true;
}

bool NSApplication::notify(QObject* receiver, QEvent* event) {
    // The letters that open menus are underlined while Alt is held (see ThemeStyle).
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    if (isKey && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Alt && activeWindow())
        activeWindow()->update();
    // The main window takes files before any widget in it can. A text field would take their names as text.
    if (BringsFiles(*event) && receiver->isWidgetType()) {
        event->ignore();
        return true;
    }
    if (receiver->isWindowType()) {
        auto& window = *static_cast<QWindow*>(receiver);
        if (event->type() == QEvent::Enter) {
            pointed_ = &window;
            enteredAt_ = static_cast<QEnterEvent*>(event)->globalPosition();
        }
        if (LeavesList(window, *event) || ComesLate(window, *event) || LeavesMenu(window, *event))
            return true;
        if (IsFirstClick(*event)) {
            const auto& click = *static_cast<QMouseEvent*>(event);
            HandOn(QEvent::MouseButtonPress, window, click.globalPosition(), click);
            return true;
        }
    }
    if (receiver->isWidgetType() && GoesAstray(*static_cast<QWidget*>(receiver), *event))
        return true;
    bool handled = true;
    Guarded([&] { handled = QApplication::notify(receiver, event); });
    return handled;
}

} // namespace Velmora
