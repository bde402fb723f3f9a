#pragma once

#include <QCache>
#include <QPainter>
#include <QTextLayout>

namespace Velmora {

/// Draws the texts of a list's cells, and caches their layouts. Computing a layout takes longer than drawing it, and
/// most texts are drawn many times: in several rows, and whenever the list is repainted.
class CellTextPainter {
public:
    /// Draws the text on one line, vertically centred in the area, with the painter's font. A text that is too wide
    /// ends with an ellipsis.
    void Draw(QPainter& painter, const QRectF& area, Qt::Alignment alignment, const QString& text);

    /// Returns the width that the whole text needs on one line.
    static qreal MeasureWidth(const QString& text, const QFont& font);

    /// Draws the text on two lines if it is too wide for one line and the area is high enough.
    void DrawWrapped(QPainter& painter, const QRectF& area, const QString& text);

    /// Returns the index at which the second line of the text begins, or 0 if the text is drawn on one line. A text
    /// whose first word is wider than the area has one line, too, which is cut off within this word.
    qsizetype FindSecondLineStart(const QString& text, const QFont& font, QSizeF area);

private:
    void SetFont(const QFont& font);

    /// Enough for the texts of several screens.
    static constexpr int MaxLayouts = 2000;

    QTextLine GetCachedLine(const QString& text, qreal width);

    QFont font_;
    QCache<std::pair<QString, qreal>, QTextLayout> layouts_{MaxLayouts};
    QCache<std::pair<QString, qreal>, qsizetype> secondLineStarts_{MaxLayouts};
};

} // namespace Velmora
