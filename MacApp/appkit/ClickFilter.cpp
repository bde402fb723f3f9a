#include "appkit/ClickFilter.h"

#include "appkit/DropDownField.h"

#include <QApplication>
#include <QMouseEvent>

namespace Velmora {

namespace {

/// A hurried hand slides less than this between two clicks on the same thing.
constexpr int MaxClickDistance = 30;

/// Hands a part of a click to whatever lies at that place of the screen in the window. It must not wait, since the next
/// part may do so already.
void SendClickEvent(QEvent::Type type, QWindow& window, QPointF globalPosition, const QMouseEvent& click) {
    const QPointF position = window.mapFromGlobal(globalPosition);
    QMouseEvent forwarded(type, position, position, globalPosition, click.button(), click.buttons(), click.modifiers(),
                          click.pointingDevice());
    forwarded.setTimestamp(click.timestamp());
    QCoreApplication::sendEvent(&window, &forwarded);
}

} // namespace

bool ClickFilter::HitsWrongWindow(const QWidget& receiver, const QEvent& event) {
    const auto type = event.type();
    // One that is open already is only raised.
    if ((type == QEvent::Show || type == QEvent::ZOrderChange) && receiver.isWindow())
        windowsShownSinceClick_ << &receiver;
    // Whoever closes a dialog with one click too many means nothing behind it.
    if (type == QEvent::Hide && &receiver == clickedWindow_ && receiver.windowType() != Qt::Popup)
        isClickSequenceDone_ = true;
    if (type == QEvent::MouseMove || type == QEvent::MouseButtonRelease) {
        const auto& mouseEvent = static_cast<const QMouseEvent&>(event);
        // Under Wayland a list may come up over its field, and the click that opens it ends there.
        const bool opensList =
            !wasLastClickOnPopup_ && receiver.window()->windowType() == Qt::Popup
            && QApplication::platformName().startsWith(u"wayland")
            && (mouseEvent.globalPosition() - enterPosition_).manhattanLength() < QApplication::startDragDistance();
        // Some widgets act only when the button is let go, or are dragged until then.
        return (hasHitWrongWindow_ || opensList) && (type != QEvent::MouseMove || mouseEvent.buttons());
    }
    if (type != QEvent::MouseButtonPress && type != QEvent::MouseButtonDblClick)
        return false;

    const QWidget* window = receiver.window();
    const auto& click = static_cast<const QMouseEvent&>(event);
    const quint64 previousTime = std::exchange(lastClickTime_, click.timestamp());
    const QPointF previousPosition = std::exchange(lastClickPosition_, click.globalPosition());
    // Whoever has moved the pointer on means what lies there.
    const bool isQuickNextClick = clickedWindow_
                                  && lastClickTime_ - previousTime < quint64(QApplication::doubleClickInterval())
                                  && (lastClickPosition_ - previousPosition).manhattanLength() < MaxClickDistance;
    // Whoever has chosen from a menu or a drop-down means something else by the next click, however quick it is.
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

bool ClickFilter::RedirectPressBesideList(QWindow& receiver, const QEvent& event) {
    QWidget* list = QApplication::activePopupWidget();
    auto* field = list ? qobject_cast<QComboBox*>(list->parentWidget()) : nullptr;
    if (!field || event.type() != QEvent::MouseButtonPress)
        return false;
    const auto& click = static_cast<const QMouseEvent&>(event);
    // Qt may move the click when the list closes.
    const QPointF position = click.globalPosition();
    const QWindow* fieldWindow = field->window()->windowHandle();
    const bool isWayland = QApplication::platformName().startsWith(u"wayland");
    QWindow* target = &receiver;
    if (receiver.type() == Qt::Popup) {
        // Under Wayland all windows seem to lie in the same place, and only the pointer tells them apart.
        const bool isInOtherWindow = isWayland && windowUnderPointer_ && windowUnderPointer_ != fieldWindow
                                     && windowUnderPointer_ != list->windowHandle();
        if (!isInOtherWindow && list->geometry().contains(position.toPoint()))
            return false;
        target = isWayland ? windowUnderPointer_.get() : QGuiApplication::topLevelAt(position.toPoint());
    }
    if (auto* dropDown = dynamic_cast<DropDownField*>(field))
        dropDown->ActivateKeyboardItem();
    // There it is only to close the list.
    if (target == fieldWindow && field->rect().contains(field->mapFromGlobal(position.toPoint())))
        return false;
    field->hidePopup();
    redirectTarget_ = target;
    if (target) {
        // Nothing behind a dialog takes the keyboard from it.
        if (!QApplication::activeModalWidget()) {
            if (!(QApplication::activeWindow() && QApplication::activeWindow()->windowHandle() == target))
                target->requestActivate();
            // A Wayland desktop may refuse that, and what is typed next must not change the field.
            if (isWayland && target != fieldWindow)
                field->window()->setFocus();
        }
        SendClickEvent(QEvent::MouseButtonPress, *target, position, click);
    }
    return true;
}

bool ClickFilter::RedirectLateRelease(const QWindow& receiver, const QEvent& event) {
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
    // The next click is no second one.
    HitsWrongWindow(*menu, event);
    for (; menu; menu = QApplication::activePopupWidget())
        menu->close();
    return true;
}

bool ClickFilter::FilterEvent(QObject& receiver, const QEvent& event) {
    if (receiver.isWindowType()) {
        auto& window = static_cast<QWindow&>(receiver);
        if (event.type() == QEvent::Enter) {
            // A list claims the pointer as it opens, before it is there, and so does the hidden window of a web page.
            if (window.handle() && (window.isExposed() || window.type() != Qt::Popup))
                windowUnderPointer_ = &window;
            enterPosition_ = static_cast<const QEnterEvent&>(event).globalPosition();
        }
        if (RedirectPressBesideList(window, event) || RedirectLateRelease(window, event)
            || CloseMenuOnOutsidePress(window, event))
            return true;
        if (IsDoubleClickAfterPopup(event)) {
            const auto& click = static_cast<const QMouseEvent&>(event);
            SendClickEvent(QEvent::MouseButtonPress, window, click.globalPosition(), click);
            return true;
        }
    }
    return receiver.isWidgetType() && HitsWrongWindow(static_cast<const QWidget&>(receiver), event);
}

} // namespace Velmora
