#include "appkit/ClickFilter.h"

#include "appkit/DropDownField.h"

#include <QApplication>
#include <QMouseEvent>

namespace Velmora {

namespace {

/// The second of two quick clicks may be an accident only if it is nearer to the first one than this, in pixels.
/// Otherwise the user has moved the pointer on purpose.
constexpr int MaxClickDistance = 30;

/// Sends a press or release to the widget at this position of the window. The event isn't posted to the queue, because
/// the release may already be waiting there and would arrive before the press.
void SendClickEvent(QEvent::Type type, QWindow& window, QPointF globalPosition, const QMouseEvent& click) {
    const QPointF position = window.mapFromGlobal(globalPosition);
    QMouseEvent forwarded(type, position, position, globalPosition, click.button(), click.buttons(), click.modifiers(),
                          click.pointingDevice());
    forwarded.setTimestamp(click.timestamp());
    QCoreApplication::sendEvent(&window, &forwarded);
}

} // namespace

bool ClickFilter::BelongsToUnintendedSecondClick(const QWidget& receiver, const QEvent& event) {
    const auto type = event.type();
    // If the program shows a window that is already open, the window only comes to the front. Qt then sends
    // ZOrderChange instead of Show.
    if ((type == QEvent::Show || type == QEvent::ZOrderChange) && receiver.isWindow())
        windowsShownSinceClick_ << &receiver;
    // If a click closes a dialog, a quick second click isn't meant for the window behind it. Menus are different: after
    // choosing a command, users may click the window at once.
    if (type == QEvent::Hide && &receiver == clickedWindow_ && receiver.windowType() != Qt::Popup)
        isClickSequenceDone_ = true;
    if (type == QEvent::MouseMove || type == QEvent::MouseButtonRelease) {
        const auto& mouseEvent = static_cast<const QMouseEvent&>(event);
        // Under Wayland, a drop-down list may open right under the pointer. Then the release of the click that has
        // opened the list must not choose an item.
        const bool opensList =
            !wasLastClickOnPopup_ && receiver.window()->windowType() == Qt::Popup
            && QApplication::platformName().startsWith(u"wayland")
            && (mouseEvent.globalPosition() - enterPosition_).manhattanLength() < QApplication::startDragDistance();
        // If the press was swallowed, also swallow the release and all moves before it. Some widgets react to these
        // even without a press.
        return (hasHitWrongWindow_ || opensList) && (type != QEvent::MouseMove || mouseEvent.buttons());
    }
    if (type != QEvent::MouseButtonPress && type != QEvent::MouseButtonDblClick)
        return false;

    const QWidget* window = receiver.window();
    const auto& click = static_cast<const QMouseEvent&>(event);
    const quint64 previousTime = std::exchange(lastClickTime_, click.timestamp());
    const QPointF previousPosition = std::exchange(lastClickPosition_, click.globalPosition());
    // If the user has moved the pointer since the last click, this isn't a careless second click: the user has aimed at
    // the widget that is now under the pointer.
    const bool isQuickNextClick = clickedWindow_
                                  && lastClickTime_ - previousTime < quint64(QApplication::doubleClickInterval())
                                  && (lastClickPosition_ - previousPosition).manhattanLength() < MaxClickDistance;
    // Never swallow a click on a menu or drop-down list. Even if the list has only just opened, the user means to
    // choose an item.
    const bool isPopup = wasLastClickOnPopup_ = window->windowType() == Qt::Popup;
    hasHitWrongWindow_ =
        isQuickNextClick && !isPopup
        && (windowsShownSinceClick_.contains(window) || (isClickSequenceDone_ && window != clickedWindow_));
    if (!hasHitWrongWindow_) {
        clickedWindow_ = window;
        windowsShownSinceClick_.clear();
        isClickSequenceDone_ = type == QEvent::MouseButtonDblClick && !isPopup;
    }
    return hasHitWrongWindow_;
}

bool ClickFilter::IsDoubleClickAfterPopup(const QEvent& event) const {
    return event.type() == QEvent::MouseButtonDblClick && wasLastClickOnPopup_ && !QApplication::activePopupWidget()
           && static_cast<const QMouseEvent&>(event).button() == Qt::LeftButton;
}

bool ClickFilter::CloseDropDownAndForwardPress(QWindow& receiver, const QEvent& event) {
    QWidget* list = QApplication::activePopupWidget();
    auto* field = list ? qobject_cast<QComboBox*>(list->parentWidget()) : nullptr;
    if (!field || event.type() != QEvent::MouseButtonPress)
        return false;
    const auto& click = static_cast<const QMouseEvent&>(event);
    // Copy the position now, because Qt may change it in the event when the list closes.
    const QPointF position = click.globalPosition();
    const QWindow* fieldWindow = field->window()->windowHandle();
    const bool isWayland = QApplication::platformName().startsWith(u"wayland");
    QWindow* target = &receiver;
    if (receiver.type() == Qt::Popup) {
        // Under Wayland, Qt doesn't know where windows are on the screen. Only the last Enter event shows which of them
        // contains the pointer.
        const bool isInOtherWindow = isWayland && windowUnderPointer_ && windowUnderPointer_ != fieldWindow
                                     && windowUnderPointer_ != list->windowHandle();
        if (!isInOtherWindow && list->geometry().contains(position.toPoint()))
            return false;
        target = isWayland ? windowUnderPointer_.get() : QGuiApplication::topLevelAt(position.toPoint());
    }
    if (auto* dropDown = dynamic_cast<DropDownField*>(field))
        dropDown->ChooseItemHighlightedByKeyboard();
    // Leave a press on the field itself to Qt, which only closes the list.
    if (target == fieldWindow && field->rect().contains(field->mapFromGlobal(position.toPoint())))
        return false;
    field->hidePopup();
    redirectTarget_ = target;
    if (target) {
        // While a modal dialog is open, no window behind it may get the keyboard focus.
        if (!QApplication::activeModalWidget()) {
            if (!(QApplication::activeWindow() && QApplication::activeWindow()->windowHandle() == target))
                target->requestActivate();
            // A Wayland desktop may refuse to activate the window. So take the focus from the field, or the next
            // letters that the user types would change its value.
            if (isWayland && target != fieldWindow)
                field->window()->setFocus();
        }
        SendClickEvent(QEvent::MouseButtonPress, *target, position, click);
    }
    return true;
}

bool ClickFilter::RedirectReleaseToPressedWindow(const QWindow& receiver, const QEvent& event) {
    if (event.type() != QEvent::MouseButtonRelease)
        return false;
    const QPointer<QWindow> target = std::exchange(redirectTarget_, nullptr);
    if (!target || receiver.type() != Qt::Popup || receiver.isVisible())
        return false;
    const auto& click = static_cast<const QMouseEvent&>(event);
    SendClickEvent(event.type(), *target, click.globalPosition(), click);
    return true;
}

bool ClickFilter::CloseMenuOnOutsidePress(const QWindow& receiver, const QEvent& event) {
    QWidget* menu = QApplication::activePopupWidget();
    if (!menu || event.type() != QEvent::MouseButtonPress || receiver.type() == Qt::Popup)
        return false;
    const QPoint position = static_cast<const QMouseEvent&>(event).globalPosition().toPoint();
    const auto coversPosition = [position](const QWidget* window) {
        return window->windowType() == Qt::Popup && window->isVisible() && window->geometry().contains(position);
    };
    if (std::ranges::none_of(QApplication::topLevelWidgets(), coversPosition))
        return false;
    // This press only closes the menu, so record it as a click on the menu. If another click follows quickly, Qt
    // reports a double click, and FilterEvent then sends a single click instead.
    BelongsToUnintendedSecondClick(*menu, event);
    for (; menu; menu = QApplication::activePopupWidget())
        menu->close();
    return true;
}

bool ClickFilter::FilterEvent(QObject& receiver, const QEvent& event) {
    if (receiver.isWindowType()) {
        auto& window = static_cast<QWindow&>(receiver);
        if (event.type() == QEvent::Enter) {
            // Skip windows that report an Enter event although the pointer isn't in them. A list that is just opening
            // does this, and so does the hidden window of a web page.
            if (window.handle() && (window.isExposed() || window.type() != Qt::Popup))
                windowUnderPointer_ = &window;
            enterPosition_ = static_cast<const QEnterEvent&>(event).globalPosition();
        }
        if (CloseDropDownAndForwardPress(window, event) || RedirectReleaseToPressedWindow(window, event)
            || CloseMenuOnOutsidePress(window, event))
            return true;
        if (IsDoubleClickAfterPopup(event)) {
            const auto& click = static_cast<const QMouseEvent&>(event);
            SendClickEvent(QEvent::MouseButtonPress, window, click.globalPosition(), click);
            return true;
        }
    }
    return receiver.isWidgetType() && BelongsToUnintendedSecondClick(static_cast<const QWidget&>(receiver), event);
}

} // namespace Velmora
