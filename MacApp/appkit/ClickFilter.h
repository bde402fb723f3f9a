#pragma once

#include <QPointer>
#include <QSet>
#include <QWidget>
#include <QWindow>

namespace Velmora {

/// Tells what each click was meant for. That isn't always what lies under it.
class ClickFilter {
public:
    /// Whether this is a part of a click that mustn't reach its receiver as it is. If it is meant for something else,
    /// that has got it by then.
    bool FilterEvent(QObject& receiver, const QEvent& event);

private:
    /// Whether this is a part of a click that reaches a window that it wasn't meant for, mostly as one too many.
    bool HitsWrongWindow(const QWidget& receiver, const QEvent& event);

    /// Whether this is a double click whose first one was for a menu or a drop-down: what lies under that has had none.
    bool IsDoubleClickAfterPopup(const QEvent& event) const;

    /// Whether this is a press beside the open list of a field. It closes the list, and counts where it lands as well,
    /// while Qt would only close it, and what is typed next would go on searching there.
    bool RedirectPressBesideList(QWindow& receiver, const QEvent& event);

    /// Whether this is the release of such a press that was so quick that the closed list still gets it. It belongs to
    /// what was pressed, and from Qt 6.8 on it would not get there.
    bool RedirectLateRelease(const QWindow& receiver, const QEvent& event);

    /// Whether this is a press on a window where Qt believes a menu. Under Wayland it may have come up elsewhere, and
    /// whoever presses beside it only closes it.
    bool CloseMenuOnOutsidePress(const QWindow& receiver, const QEvent& event);

    /// The window of the latest click that was meant, and those that have come up since.
    const QWidget* clickedWindow_ = nullptr;
    QSet<const QWidget*> windowsShownSinceClick_;
    /// Whether that was a double click, or has closed its window: the next one there means no other window.
    bool isClickSequenceDone_ = false;
    /// Of the latest click, meant or not.
    quint64 lastClickTime_ = 0;
    QPointF lastClickPosition_;
    /// Whether it was for a menu or a drop-down.
    bool wasLastClickOnPopup_ = false;
    bool hasHitWrongWindow_ = false;
    /// The window that was pressed beside an open list.
    QPointer<QWindow> redirectTarget_;
    /// The window that the pointer has entered last. Under Wayland nothing else tells what lies there.
    QPointer<QWindow> windowUnderPointer_;
    /// Where it did so, or was when a list claimed it.
    QPointF enterPosition_;
};

} // namespace Velmora
