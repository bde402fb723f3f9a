/*
 * Draws the shapes that controls are made of. DrawFieldFrame combines two of the others and picks
 * the colours for the enabled or disabled state. A PainterStateGuard in the functions that set
 * pens, brushes or transforms restores the painter, so callers don't notice these changes.
 */
#include "appkit/ThemePainting.h"

#include <QPainterPath>

namespace Velmora::Painting {

void DrawBox(QPainter* painter, const QRectF& rect, const QColor& fill, const QColor& outline, double radius) {
    const PainterStateGuard scope(painter);
    painter->setPen(Qt::NoPen);
    if (outline.isValid()) {
        // The outline is the area between two rounded shapes, filled after the background so that
        // it stays on top. The inner radius is one less, so the line keeps its width in the
        // corners.
        QPainterPath ring;
        ring.addRoundedRect(rect, radius, radius);
        QPainterPath inner;
        inner.addRoundedRect(rect.adjusted(1, 1, -1, -1), radius - 1, radius - 1);
        if (fill.isValid())
            painter->fillPath(ring, fill);
        painter->fillPath(ring - inner, outline);
    } else if (fill.isValid()) {
        painter->setBrush(fill);
        painter->drawRoundedRect(rect, radius, radius);
    }
}

void DrawFieldFrame(const QStyleOption* option, QPainter* painter, const QColor& background) {
    const auto& colors = Theme::Current();
    const bool enabled = HasState(option, QStyle::State_Enabled);
    DrawBox(painter, option->rect, enabled ? background : colors.Chrome, enabled ? colors.Outline : colors.Hairline);
    // Also draw the focus frame around a locked text area: it can have the focus, so that the user can scroll its text.
    if (HasState(option, QStyle::State_HasFocus))
        DrawFocusRing(painter, option->rect);
}

void DrawFocusRing(QPainter* painter, const QRectF& rect, double radius, const QColor& color) {
    const PainterStateGuard scope(painter);
    // The pen is two pixels wide and centred on its path. With the path one pixel further in, the
    // line covers the outer two pixels and stays inside the rectangle.
    painter->setPen(QPen(color, 2));
    painter->setBrush(Qt::NoBrush);
    painter->drawRoundedRect(rect.adjusted(1, 1, -1, -1), radius - 1, radius - 1);
}

void DrawChevron(QPainter* painter, const QRectF& rect, Direction direction, const QColor& color, double size) {
    const PainterStateGuard scope(painter);
    painter->translate(rect.center());
    painter->rotate(direction == Direction::Down   ? 0
                    : direction == Direction::Left ? 90
                    : direction == Direction::Up   ? 180
                                                   : 270);
    painter->setPen(QPen(color, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter->setBrush(Qt::NoBrush);
    const double half = size / 2;
    // At size 8 the points are (-4, -2), (0, 2) and (4, -2), which point down. Positive angles
    // turn clockwise, so 90 degrees point left.
    painter->drawPolyline(QPolygonF({{-half, -half / 2}, {0, half / 2}, {half, -half / 2}}));
}

void DrawCheckMark(QPainter* painter, const QRectF& rect, const QColor& color) {
    const PainterStateGuard scope(painter);
    painter->translate(rect.center());
    painter->setPen(QPen(color, 1.75, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter->setBrush(Qt::NoBrush);
    // Fixed offsets from the centre: the mark is about 7 pixels wide and doesn't scale with the
    // rectangle.
    painter->drawPolyline(QPolygonF({{-3.6, 0.2}, {-1.1, 2.7}, {3.8, -2.6}}));
}

} // namespace Velmora::Painting
