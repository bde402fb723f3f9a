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
/// - It quickly followed another click, but hit another window, because one has opened or closed in between. The user
///   can't have meant this window (see BelongsToUnintendedSecondClick).
/// - It was beside an open menu, and only closed the menu (see CloseMenuOnOutsidePress).
///
/// ARCHITECTURE.md lists the other places that may swallow a click.
///
/// This class also redirects some clicks: they reach the widget that the user meant, although Qt would send them
/// elsewhere.
class ClickFilter {
public:
    /// True if the receiver must not get this event. If the click is meant for another widget, this function has
    /// already sent it there.
    bool FilterEvent(QObject& receiver, const QEvent& event);

private:
    /// True if this event belongs to a click that hits the wrong window. For example, the first click of a careless
    /// double click opens a dialog, and the second one would press a button there. Also records which windows open and
    /// close, so FilterEvent calls this function for all events of widgets.
    bool BelongsToUnintendedSecondClick(const QWidget& receiver, const QEvent& event);

    /// True if Qt reports a double click, but its first click was on a menu or drop-down list that has closed. The
    /// widget under the pointer has got no first click, so FilterEvent sends it a single click.
    bool IsDoubleClickAfterPopup(const QEvent& event) const;

    /// True if this press is beside the open list of a drop-down field. Closes the list and sends the press to the
    /// widget under the pointer. Qt would only close the list: the field would keep the keyboard focus, and the next
    /// letters that the user types would change its value.
    bool CloseDropDownAndForwardPress(QWindow& receiver, const QEvent& event);

    /// If CloseDropDownAndForwardPress has forwarded a press, Qt may still send the release to the closed list (since
    /// Qt 6.8), and the click would have no effect. In this case, forwards the release to the window that got the
    /// press, and returns true.
    bool RedirectReleaseToPressedWindow(const QWindow& receiver, const QEvent& event);

    /// True if this press is on a normal window, but Qt believes that a menu covers this place. Under Wayland, the menu
    /// may have opened elsewhere, and Qt would run a command that the user didn't click. So this function closes all
    /// menus and swallows the press.
    bool CloseMenuOnOutsidePress(const QWindow& receiver, const QEvent& event);

    /// The window that the user last clicked on purpose. Swallowed clicks on a wrong window don't count.
    const QWidget* clickedWindow_ = nullptr;
    /// The windows that have opened or come to the front since the click on `clickedWindow_`.
    QSet<const QWidget*> windowsShownSinceClick_;
    /// Set by a double click, and by a click that closes its window. If a quick next click then hits another window, it
    /// is an accident and is swallowed. Clicks on menus and drop-down lists never set this flag.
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
    /// Where the pointer was when it last entered a window, such as a drop-down list that has opened under it. This
    /// shows whether the user has moved the pointer since the list opened.
    QPointF enterPosition_;
};

} // namespace Velmora
