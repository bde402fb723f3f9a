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
void SendClickEvent(QEvent::Type type, QWindow& window, QPointF onScreen, const QMouseEvent& click) {
    const QPointF place = window.mapFromGlobal(onScreen);
    QMouseEvent part(type, place, place, onScreen, click.button(), click.buttons(), click.modifiers(),
                     click.pointingDevice());
    part.setTimestamp(click.timestamp());
    QCoreApplication::sendEvent(&window, &part);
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
        const auto& move = static_cast<const QMouseEvent&>(event);
        // Under Wayland a list may come up over its field, and the click that opens it ends there.
        const bool opensList =
            !wasLastClickOnPopup_ && receiver.window()->windowType() == Qt::Popup
            && QApplication::platformName().startsWith(u"wayland")
            && (move.globalPosition() - enterPosition_).manhattanLength() < QApplication::startDragDistance();
        // Some widgets act only when the button is let go, or are dragged until then.
        return (hasHitWrongWindow_ || opensList) && (type != QEvent::MouseMove || move.buttons());
    }
    if (type != QEvent::MouseButtonPress && type != QEvent::MouseButtonDblClick)
        return false;

    const QWidget* window = receiver.window();
    const auto& click = static_cast<const QMouseEvent&>(event);
    const quint64 before = std::exchange(lastClickTime_, click.timestamp());
    const QPointF place = std::exchange(lastClickPosition_, click.globalPosition());
    // Whoever has moved the pointer on means what lies there.
    const bool isOneMore = clickedWindow_ && lastClickTime_ - before < quint64(QApplication::doubleClickInterval())
                           && (lastClickPosition_ - place).manhattanLength() < MaxClickDistance;
    // Whoever has chosen from a menu or a drop-down means something else by the next click, however quick it is.
    const bool isPopup = wasLastClickOnPopup_ = window->windowType() == Qt::Popup;
    hasHitWrongWindow_ =
        isOneMore && !isPopup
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
    const QPointF place = click.globalPosition();
    const QWindow* own = field->window()->windowHandle();
    const bool isWayland = QApplication::platformName().startsWith(u"wayland");
    QWindow* there = &receiver;
    if (receiver.type() == Qt::Popup) {
        // Under Wayland all windows seem to lie in the same place, and only the pointer tells them apart.
        const bool isInAnother = isWayland && windowUnderPointer_ && windowUnderPointer_ != own
                                 && windowUnderPointer_ != list->windowHandle();
        if (!isInAnother && list->geometry().contains(place.toPoint()))
            return false;
        there = isWayland ? windowUnderPointer_.get() : QGuiApplication::topLevelAt(place.toPoint());
    }
    if (auto* ours = dynamic_cast<DropDownField*>(field))
        ours->ActivateKeyboardItem();
    // There it is only to close the list.
    if (there == own && field->rect().contains(field->mapFromGlobal(place.toPoint())))
        return false;
    field->hidePopup();
    redirectTarget_ = there;
    if (there) {
        // Nothing behind a dialog takes the keyboard from it.
        if (!QApplication::activeModalWidget()) {
            if (!(QApplication::activeWindow() && QApplication::activeWindow()->windowHandle() == there))
                there->requestActivate();
            // A Wayland desktop may refuse that, and what is typed next must not change the field.
            if (isWayland && there != own)
                field->window()->setFocus();
        }
        SendClickEvent(QEvent::MouseButtonPress, *there, place, click);
    }
    return true;
}

bool ClickFilter::RedirectLateRelease(const QWindow& receiver, const QEvent& event) {
    if (event.type() != QEvent::MouseButtonRelease)
        return false;
    const QPointer<QWindow> there = std::exchange(redirectTarget_, nullptr);
    if (!there || receiver.type() != Qt::Popup || receiver.isVisible())
        return false;
    const auto& click = static_cast<const QMouseEvent&>(event);
    SendClickEvent(event.type(), *there, click.globalPosition(), click);
    return true;
}

bool ClickFilter::CloseMenuOnOutsidePress(const QWindow& receiver, const QEvent& event) {
    QWidget* menu = QApplication::activePopupWidget();
    if (!menu || event.type() != QEvent::MouseButtonPress || receiver.type() == Qt::Popup)
        return false;
    const QPoint place = static_cast<const QMouseEvent&>(event).globalPosition().toPoint();
    const auto isBelievedThere = [place](const QWidget* window) {
        return window->windowType() == Qt::Popup && window->isVisible() && window->geometry().contains(place);
    };
    if (std::ranges::none_of(QApplication::topLevelWidgets(), isBelievedThere))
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
