#pragma once

#include "appkit/AccessibleParts.h"
#include "editing/KeywordCard.h"

#include <QFont>
#include <QRect>

class QPainter;

namespace Velmora {

/// Measures and draws the rows of a keyword panel, with a given font size.
class KeywordRowPainter {
public:
    struct State {
        bool isHovered = false;
        bool isCloseHovered = false;
        bool hasFocus = false;
    };

    explicit KeywordRowPainter(double fontSize = 13);

    /// Returns the distance between rows, between boxes, and from the edge of a box to its rows.
    int Gap() const { return Scale(3); }

    int CheckRowHeight() const { return Scale(25); }

    int MeasureHeight(const KeywordRow& row, int width) const;

    /// Returns an empty rectangle if the row has no close button.
    QRect GetCloseButtonRect(const KeywordRow& row, const QRect& frame) const;

    /// Returns the tooltip for this point of the row.
    QString GetToolTipAt(const KeywordRow& row, const QRect& frame, const QPoint& point) const;

    /// Returns what a screen reader says about the row.
    static AccessiblePart MakeAccessiblePart(const KeywordRow& row);

    void Paint(QPainter& painter, const KeywordRow& row, const QRect& frame, State state) const;

private:
    /// The positions of the parts of a row with a single line. If the row lacks a part, its rectangle is empty.
    struct RowLayout {
        QRect leading, text, popularity, count, trailing;
    };

    /// Converts a length that suits a font size of 14.5 pixels to the current font size.
    int Scale(double length) const { return qRound(length * fontSize_ / 14.5); }

    const QFont& GetFont(const KeywordRow& row) const;
    RowLayout LayOutRow(const KeywordRow& row, const QRect& frame) const;
    void PaintSingleLineRow(QPainter& painter, const KeywordRow& row, const QRect& frame, State state) const;

    double fontSize_;
    QFont font_, italicFont_, boldFont_, smallFont_, captionFont_;
};

} // namespace Velmora
