#include "appkit/NSApplication.h"

#include "appkit/AccessibleParts.h"
#include "appkit/Guard.h"
#include "appkit/ReturnKey.h"
#include "appkit/ThemePainting.h"
#include "runtime/Enum.h"

#include <QDropEvent>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QToolButton>
#include <QToolTip>
#include <QUrl>

namespace Velmora {

namespace {

bool IsFileDrag(const QEvent& event) {
    switch (event.type()) {
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop:
        return std::ranges::any_of(static_cast<const QDropEvent&>(event).mimeData()->urls(), &QUrl::isLocalFile);
    default:
        return false;
    }
}

/// True for the repeats of a held Return key, except in an editable text area, where they insert line breaks. Elsewhere
/// they would do harm: if the user holds the key a little too long, it would also press the default button of a dialog
/// that has just opened.
bool IsUnwantedRepeat(const QWidget& receiver, const QEvent& event) {
    if (event.type() != QEvent::KeyPress)
        return false;
    const auto& key = static_cast<const QKeyEvent&>(event);
    const auto* text = qobject_cast<const QPlainTextEdit*>(&receiver);
    return key.isAutoRepeat() && IsReturn(key) && !(text && !text->isReadOnly());
}

/// A copy of a key press that is marked as a repeat.
class RepeatedPress final : public QKeyEvent {
public:
    explicit RepeatedPress(const QKeyEvent& press) : QKeyEvent(press) { m_autoRepeat = true; }
};

/// Shows the focus frames of a window from a key press until the next mouse press. Qt itself would show them from the
/// first Tab until the window closes.
void UpdateFocusFrames(QWidget& window, const QEvent& event) {
    const bool isKey = event.type() == QEvent::KeyPress
                       && !IsOneOf(Qt::Key(static_cast<const QKeyEvent&>(event).key()),
                                   {Qt::Key_Shift, Qt::Key_Control, Qt::Key_Alt, Qt::Key_AltGr, Qt::Key_Meta});
    if (!isKey && event.type() != QEvent::MouseButtonPress)
        return;
    if (window.testAttribute(Qt::WA_KeyboardFocusChange) == isKey)
        return;
    window.setAttribute(Qt::WA_KeyboardFocusChange, isKey);
    QWidget* focus = window.focusWidget();
    if (const auto* scrollArea = qobject_cast<QAbstractScrollArea*>(focus))
        scrollArea->viewport()->update();
    else if (focus)
        focus->update();
}

/// True if Tab has moved the focus to this control, or if an arrow key may move it to another part of the control.
bool MovesFocusByKey(const QEvent& event) {
    if (event.type() == QEvent::KeyPress)
        return IsOneOf(Qt::Key(static_cast<const QKeyEvent&>(event).key()),
                       {Qt::Key_Left, Qt::Key_Right, Qt::Key_Up, Qt::Key_Down});
    return event.type() == QEvent::FocusIn
           && IsOneOf(static_cast<const QFocusEvent&>(event).reason(), {Qt::TabFocusReason, Qt::BacktabFocusReason});
}

/// Shows the tooltip of the focused button if the button has no text that says what it is for. Qt shows tooltips only
/// under the mouse.
void ShowToolTipOfIcon(QWidget& control) {
    auto* parts = qobject_cast<AccessibleParts*>(&control);
    const int part = parts ? parts->FocusedPart() : -1;
    QWidget* focused = part >= 0 ? control.childAt(parts->FrameOfPart(part).center()) : &control;
    const auto* button = qobject_cast<QAbstractButton*>(focused);
    const auto* toolButton = qobject_cast<QToolButton*>(focused);
    // If a part of a control has an icon, its text is only a number, and the tooltip says what the number means.
    const bool showsOnlyNumber = parts && button && !button->icon().isNull();
    const bool showsText = toolButton ? toolButton->toolButtonStyle() != Qt::ToolButtonIconOnly
                                      : button && !button->text().isEmpty() && !showsOnlyNumber;
    // Qt shows a tooltip at least this far below the given position, to leave space for the mouse pointer. Users of the
    // keyboard don't need that space, so start higher.
    constexpr int PointerHeight = 12;
    // Show the tooltip only if the user works with the keyboard. The focus may also have moved because a mouse click
    // has disabled a control, and Qt then reports the same event as for Tab.
    if (button && !showsText && Painting::HasKeyboardFocus(control))
        QToolTip::showText(button->mapToGlobal(QPoint(0, button->height() - PointerHeight)), button->toolTip(),
                           focused);
}

} // namespace

NSApplication::NSApplication(int& argc, char** argv) : QApplication(argc, argv) {
    // If the user searches a list or drop-down by typing, letters that follow within a second belong to the same
    // search. Qt's default is too short for people who type with one finger.
    setKeyboardInputInterval(1000);
    AccessibleParts::InstallFactory();
}

bool NSApplication::IsAltPressOvertakenByOtherKey(const QObject& receiver, const QEvent& event) {
    if (!receiver.isWindowType()
        || !IsOneOf(event.type(), {QEvent::ShortcutOverride, QEvent::KeyPress, QEvent::KeyRelease}))
        return false;
    const bool isAltPress =
        event.type() != QEvent::KeyRelease && static_cast<const QKeyEvent&>(event).key() == Qt::Key_Alt;
    if (event.spontaneous())
        altIsLatestKey_ = isAltPress;
    return isAltPress && !altIsLatestKey_;
}

bool NSApplication::IsUnmarkedRepeat(const QObject& receiver, const QEvent& event) {
    // Check only events that come from the window system. While a screen reader runs, Qt sends each key a second time,
    // and this second event has no time.
    if (!receiver.isWindowType() || !event.spontaneous()
        || !IsOneOf(event.type(), {QEvent::ShortcutOverride, QEvent::KeyPress, QEvent::KeyRelease}))
        return false;
    const auto& key = static_cast<const QKeyEvent&>(event);
    const std::pair keyAndTime(key.key(), key.timestamp());
    if (event.type() == QEvent::KeyRelease)
        lastRelease_ = keyAndTime;
    return event.type() != QEvent::KeyRelease && !key.isAutoRepeat() && keyAndTime == lastRelease_;
}

bool NSApplication::notify(QObject* receiver, QEvent* event) {
    if (IsUnmarkedRepeat(*receiver, *event)) {
        RepeatedPress repeat(static_cast<const QKeyEvent&>(*event));
        const bool handled = notify(receiver, &repeat);
        event->setAccepted(repeat.isAccepted());
        return handled;
    }
    if (IsAltPressOvertakenByOtherKey(*receiver, *event))
        return true;
    // If Alt is pressed or released, repaint the window: the shortcut letters of its menus are underlined only while
    // Alt is held (see ThemeStyle::styleHint).
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    if (isKey && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Alt && activeWindow())
        activeWindow()->update();
    // Widgets never get dropped files, because a text field would insert their names as text. MainWindow accepts them
    // earlier, with an event filter of its QWindow.
    if (IsFileDrag(*event) && receiver->isWidgetType()) {
        event->ignore();
        return true;
    }
    if (clickFilter_.FilterEvent(*receiver, *event))
        return true;
    if (receiver->isWidgetType()) {
        auto& widget = static_cast<QWidget&>(*receiver);
        UpdateFocusFrames(*widget.window(), *event);
        if (IsUnwantedRepeat(widget, *event))
            return true;
        if (event->type() == QEvent::FocusIn)
            ReportNewFocus(widget);
        // Show the tooltip later, because Qt hides all tooltips while the focus moves.
        if (MovesFocusByKey(*event))
            QMetaObject::invokeMethod(&widget, [&widget] { ShowToolTipOfIcon(widget); }, Qt::QueuedConnection);
    }
    bool handled = true;
    RunCatchingExceptions([&] { handled = QApplication::notify(receiver, event); });
    return handled;
}

} // namespace Velmora
