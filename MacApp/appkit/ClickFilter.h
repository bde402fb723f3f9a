#pragma once

#include <QPointer>
#include <QSet>
#include <QWidget>
#include <QWindow>

namespace Velmora {

/// Checks each mouse event before Qt delivers it, and decides whether its widget gets it. NSApplication::notify calls
/// this class.
///
/// If a click does nothing, this class may have swallowed it for one of two reasons:
/// - BelongsToUnintendedSecondClick: the click followed another one so quickly that the user can't have meant this
/// window.
///   Usually, the window has only just opened or come to the front, or it was behind a window that the first click
///   closed.
/// - CloseMenuOnOutsidePress: the click was beside an open menu and only closed the menu.
///
/// ARCHITECTURE.md lists the other places where a click may end.
///
/// This class also redirects some clicks: they reach the widget that the user meant, although Qt would send them
/// elsewhere.
class ClickFilter {
public:
    /// True if the receiver must not get this event. If the click is meant for another widget, this function has
    /// already sent it there.
    bool FilterEvent(QObject& receiver, const QEvent& event);

private:
    /// True if this event belongs to a click on a window that the user didn't mean, usually because of a double click
    /// that should have been a single one. Also records which windows open and close, so FilterEvent calls this
    /// function for all events of widgets.
    bool BelongsToUnintendedSecondClick(const QWidget& receiver, const QEvent& event);

    /// True if Qt reports a double click, but its first click was on a menu or drop-down list that has closed. The
    /// widget under the pointer has got no first click, so FilterEvent sends it a single click.
    bool IsDoubleClickAfterPopup(const QEvent& event) const;

    /// True if this press is beside the open list of a drop-down field. Closes the list and sends the press to the
    /// widget under the pointer. Qt would only close the list: the field would keep the keyboard focus, and the next
    /// letters that the user types would change its value.
    bool CloseDropDownAndForwardPress(QWindow& receiver, const QEvent& event);

    /// After CloseDropDownAndForwardPress has redirected a press, its release may still arrive at the list that the
    /// press has closed. In this case, this function returns true and sends the release to the window that got the
    /// press. Since version 6.8, Qt wouldn't do that, and the click would have no effect.
    bool RedirectReleaseToPressedWindow(const QWindow& receiver, const QEvent& event);

    /// True if this press is on a normal window, but Qt believes that a menu covers this place. Under Wayland, the menu
    /// may have opened elsewhere, and Qt would run a command that the user didn't click. So this function closes all
    /// menus and swallows the press.
    bool CloseMenuOnOutsidePress(const QWindow& receiver, const QEvent& event);

    /// The window of the last click that BelongsToUnintendedSecondClick didn't swallow.
    const QWidget* clickedWindow_ = nullptr;
    /// The windows that have opened or come to the front since the click on `clickedWindow_`.
    QSet<const QWidget*> windowsShownSinceClick_;
    /// True if the last click that wasn't swallowed was a double click, or closed its window. Then a quick next click
    /// is swallowed if it hits another window.
    bool isClickSequenceDone_ = false;
    /// Time and position of the last click, even if it was swallowed.
    quint64 lastClickTime_ = 0;
    QPointF lastClickPosition_;
    /// True if the last click was on a menu or drop-down list.
    bool wasLastClickOnPopup_ = false;
    /// True if the last press was on a window that the user didn't mean. Then its release is swallowed, too.
    bool hasHitWrongWindow_ = false;
    /// The window to which CloseDropDownAndForwardPress has sent a press. The release must go there, too.
    QPointer<QWindow> redirectTarget_;
    /// The last window that the pointer entered. Under Wayland, only this shows which window is under the pointer.
    QPointer<QWindow> windowUnderPointer_;
    /// Where the pointer was when it last entered a window. This may be a drop-down list that has opened under the
    /// pointer. BelongsToUnintendedSecondClick then compares this position with the current one, to find out whether
    /// the user has moved the pointer since the list opened.
    QPointF enterPosition_;
};

} // namespace Velmora
