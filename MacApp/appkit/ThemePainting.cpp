#include "appkit/ThemePainting.h"

#include <QPainterPath>

namespace Velmora::Painting {

void Box(QPainter* painter, const QRectF& rect, const QColor& fill, const QColor& outline, double radius) {
    const Scope scope(painter);
    painter->setPen(Qt::NoPen);
    if (outline.isValid()) {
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

void FieldFrame(const QStyleOption* option, QPainter* painter, const QColor& ground) {
    const auto& colors = Theme::Current();
    const bool enabled = Has(option, QStyle::State_Enabled);
    Box(painter, option->rect, enabled ? ground : colors.Chrome, enabled ? colors.Outline : colors.Hairline);
    // A locked text that can be read has the focus, too.
    if (Has(option, QStyle::State_HasFocus))
        FocusRing(painter, option->rect);
}

void FocusRing(QPainter* painter, const QRectF& rect, double radius, const QColor& color) {
    const Scope scope(painter);
    painter->setPen(QPen(color, 2));
    painter->setBrush(Qt::NoBrush);
    painter->drawRoundedRect(rect.adjusted(1, 1, -1, -1), radius - 1, radius - 1);
}

void Chevron(QPainter* painter, const QRectF& rect, Direction direction, const QColor& color, double size) {
    const Scope scope(painter);
    painter->translate(rect.center());
    painter->rotate(direction == Direction::Down   ? 0
                    : direction == Direction::Left ? 90
                    : direction == Direction::Up   ? 180
                                                   : 270);
    painter->setPen(QPen(color, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter->setBrush(Qt::NoBrush);
    const double half = size / 2;
    painter->drawPolyline(QPolygonF({{-half, -half / 2}, {0, half / 2}, {half, -half / 2}}));
}

void CheckMark(QPainter* painter, const QRectF& rect, const QColor& color) {
    const Scope scope(painter);
    painter->translate(rect.center());
    painter->setPen(QPen(color, 1.75, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter->setBrush(Qt::NoBrush);
    painter->drawPolyline(QPolygonF({{-3.6, 0.2}, {-1.1, 2.7}, {3.8, -2.6}}));
}

} // namespace Velmora::Painting
