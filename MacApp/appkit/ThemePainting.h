#pragma once

#include "appkit/Theme.h"

#include <QPainter>
#include <QStyleOption>
#include <QWidget>

/// What the style's drawing routines, and controls that paint themselves, share.
namespace Velmora::Painting {

/// Keeps the painter as it was, and smooths what is drawn meanwhile.
class PainterStateGuard {
public:
    explicit PainterStateGuard(QPainter* painter) : painter_(painter) {
        painter_->save();
        painter_->setRenderHint(QPainter::Antialiasing);
    }

    PainterStateGuard(const PainterStateGuard&) = delete;
    PainterStateGuard& operator=(const PainterStateGuard&) = delete;

    ~PainterStateGuard() { painter_->restore(); }

private:
    QPainter* painter_;
};

/// A box with a crisp outline inside its rectangle. An invalid colour leaves that part out.
void DrawBox(QPainter* painter, const QRectF& rect, const QColor& fill, const QColor& outline,
             double radius = Theme::CornerRadius);

/// The ring that shows where the keyboard is, inside the rectangle.
void DrawFocusRing(QPainter* painter, const QRectF& rect, double radius = Theme::CornerRadius,
                   const QColor& color = Theme::Current().AccentText);

/// Text fields and text areas have the same frame, which shows the keyboard focus.
void DrawFieldFrame(const QStyleOption* option, QPainter* painter, const QColor& background);

enum class Direction { Up, Down, Left, Right };

void DrawChevron(QPainter* painter, const QRectF& rect, Direction direction, const QColor& color, double size = 8);
void DrawCheckMark(QPainter* painter, const QRectF& rect, const QColor& color);

inline bool HasState(const QStyleOption* option, QStyle::StateFlag flag) {
    return option->state.testFlag(flag);
}

/// True if a control has the focus and the user works with the keyboard. Only then it shows a focus frame.
inline bool HasKeyboardFocus(const QStyleOption* option) {
    return HasState(option, QStyle::State_HasFocus) && HasState(option, QStyle::State_KeyboardFocusChange);
}

inline bool HasKeyboardFocus(const QWidget& control) {
    return control.hasFocus() && control.window()->testAttribute(Qt::WA_KeyboardFocusChange);
}

} // namespace Velmora::Painting
