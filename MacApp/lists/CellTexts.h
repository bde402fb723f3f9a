#pragma once

#include <QCache>
#include <QPainter>
#include <QTextLayout>

namespace Velmora {

/// Draws the texts of a list's cells. To shape a text takes longer than to draw it, and most come again and again, in
/// other rows and at the next paint, so it keeps them.
class CellTexts {
public:
    /// On one line, in the painter's font and in the middle of the room's height. One that is too long ends in dots.
    void Draw(QPainter& painter, const QRectF& room, Qt::Alignment alignment, const QString& text);

    /// The width that a text needs to be drawn in full.
    static qreal WidthOf(const QString& text, const QFont& font);

private:
    /// The texts of a few screens.
    static constexpr int MostKept = 2000;

    QTextLine LineOf(const QString& text, qreal width);

    QFont font_;
    QCache<std::pair<QString, qreal>, QTextLayout> kept_{MostKept};
};

} // namespace Velmora
