#pragma once

#include "appkit/Theme.h"

#include <QPainter>
#include <QStyleOption>
#include <QWidget>

/// What the style's drawing routines, and controls that paint themselves, share.
namespace Velmora::Painting {

/// Keeps the painter as it was, and smooths what is drawn meanwhile.
class Scope {
public:
    explicit Scope(QPainter* painter) : painter_(painter) {
        painter_->save();
        painter_->setRenderHint(QPainter::Antialiasing);
    }

    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

    ~Scope() { painter_->restore(); }

private:
    QPainter* painter_;
};

/// A box with a crisp outline inside its rectangle. An invalid colour leaves that part out.
void Box(QPainter* painter, const QRectF& rect, const QColor& fill, const QColor& outline,
         double radius = Theme::Radius);

/// The ring that shows where the keyboard is, inside the rectangle.
void FocusRing(QPainter* painter, const QRectF& rect, double radius = Theme::Radius,
               const QColor& color = Theme::Current().AccentInk);

/// Text fields and text areas have the same frame, which shows the keyboard focus.
void FieldFrame(const QStyleOption* option, QPainter* painter, const QColor& ground);

enum class Direction { Up, Down, Left, Right };

void Chevron(QPainter* painter, const QRectF& rect, Direction direction, const QColor& color, double size = 8);
void CheckMark(QPainter* painter, const QRectF& rect, const QColor& color);

inline bool Has(const QStyleOption* option, QStyle::StateFlag flag) {
    return option->state.testFlag(flag);
}

/// True if a control has the focus and the user works with the keyboard. Only then it shows a focus frame.
inline bool HasKeyboardFocus(const QStyleOption* option) {
    return Has(option, QStyle::State_HasFocus) && Has(option, QStyle::State_KeyboardFocusChange);
}

inline bool HasKeyboardFocus(const QWidget& control) {
    return control.hasFocus() && control.window()->testAttribute(Qt::WA_KeyboardFocusChange);
}

} // namespace Velmora::Painting
