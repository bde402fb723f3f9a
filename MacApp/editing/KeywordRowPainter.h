#pragma once

#include "appkit/AccessibleParts.h"
#include "editing/KeywordCard.h"

#include <QFont>
#include <QRect>

class QPainter;

namespace Velmora {

/// Measures and draws the rows of the keyword panels at one size of text.
class KeywordRowPainter {
public:
    struct State {
        bool isHovered = false;
        bool isCloseHovered = false;
        bool hasFocus = false;
    };

    explicit KeywordRowPainter(double fontSize = 13);

    /// Between rows, between boxes, and around the rows in a box.
    int Gap() const { return Scale(3); }

    int CheckRowHeight() const { return Scale(25); }

    int MeasureHeight(const KeywordRow& row, int width) const;

    /// Empty for a row that has none.
    QRect GetCloseButtonRect(const KeywordRow& row, const QRect& frame) const;

    /// What to tell about a point of the row.
    QString GetToolTipAt(const KeywordRow& row, const QRect& frame, const QPoint& point) const;

    /// What a screen reader says of the row.
    static AccessiblePart MakeAccessiblePart(const KeywordRow& row);

    void Paint(QPainter& painter, const KeywordRow& row, const QRect& frame, State state) const;

private:
    /// Where the parts of a row of one line are. Those that it lacks are empty.
    struct RowLayout {
        QRect leading, text, popularity, count, trailing;
    };

    /// A length that is meant for text of 14.5 pixels.
    int Scale(double length) const { return qRound(length * fontSize_ / 14.5); }

    const QFont& GetFont(const KeywordRow& row) const;
    RowLayout LayOutRow(const KeywordRow& row, const QRect& frame) const;
    void PaintSingleLineRow(QPainter& painter, const KeywordRow& row, const QRect& frame, State state) const;

    double fontSize_;
    QFont font_, italicFont_, boldFont_, smallFont_, captionFont_;
};

} // namespace Velmora
