#pragma once

#include "appkit/Theme.h"

#include <QPainter>
#include <QStyleOption>
#include <QWidget>

/// Drawing functions for ThemeStyle, and for widgets that paint themselves.
namespace Velmora::Painting {

/// Saves the state of a painter and turns on antialiasing. The destructor restores the state.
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

/// Draws a rounded box. Its outline is one pixel wide and lies inside the rectangle. If a colour is invalid, the box
/// has no fill or no outline.
void DrawBox(QPainter* painter, const QRectF& rect, const QColor& fill, const QColor& outline,
             double radius = Theme::CornerRadius);

/// Draws the frame that marks the control with the keyboard focus. The frame lies inside the rectangle.
void DrawFocusRing(QPainter* painter, const QRectF& rect, double radius = Theme::CornerRadius,
                   const QColor& color = Theme::Current().AccentText);

/// Draws the background and the frame of a text field or text area. The frame changes if the field has the keyboard
/// focus.
void DrawFieldFrame(const QStyleOption* option, QPainter* painter, const QColor& background);

enum class Direction { Up, Down, Left, Right };

void DrawChevron(QPainter* painter, const QRectF& rect, Direction direction, const QColor& color, double size = 8);
void DrawCheckMark(QPainter* painter, const QRectF& rect, const QColor& color);

inline bool HasState(const QStyleOption* option, QStyle::StateFlag flag) {
    return option->state.testFlag(flag);
}

/// True if a control has the focus and the user works with the keyboard. Only then, the control shows a focus frame.
inline bool HasKeyboardFocus(const QStyleOption* option) {
    return HasState(option, QStyle::State_HasFocus) && HasState(option, QStyle::State_KeyboardFocusChange);
}

inline bool HasKeyboardFocus(const QWidget& control) {
    return control.hasFocus() && control.window()->testAttribute(Qt::WA_KeyboardFocusChange);
}

} // namespace Velmora::Painting
