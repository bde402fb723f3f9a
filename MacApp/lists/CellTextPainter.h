#pragma once

#include <QCache>
#include <QPainter>
#include <QTextLayout>

namespace Velmora {

/// Draws the texts of a list's cells. To shape a text takes longer than to draw it, and most come again and again, in
/// other rows and at the next paint, so it keeps them.
class CellTextPainter {
public:
    /// In the painter's font and in the middle of the room's height. A text that is too long ends in dots.
    void Draw(QPainter& painter, const QRectF& area, Qt::Alignment alignment, const QString& text);

    /// The width that a text needs to be drawn in full.
    static qreal MeasureWidth(const QString& text, const QFont& font);

    /// On two lines if one is too short and the room is high enough.
    void DrawWrapped(QPainter& painter, const QRectF& area, const QString& text);

    /// Where the second line of a name begins, or 0 if there is one line. A first word that is too long ends in dots.
    qsizetype FindSecondLineStart(const QString& text, const QFont& font, QSizeF area);

private:
    void SetFont(const QFont& font);

    /// The texts of a few screens.
    static constexpr int MaxLayouts = 2000;

    QTextLine GetCachedLine(const QString& text, qreal width);

    QFont font_;
    QCache<std::pair<QString, qreal>, QTextLayout> layouts_{MaxLayouts};
    QCache<std::pair<QString, qreal>, qsizetype> secondLineStarts_{MaxLayouts};
};

} // namespace Velmora
