#pragma once

#include "appkit/AccessibleParts.h"
#include "editing/KeywordCard.h"

#include <QFont>
#include <QRect>

class QPainter;

namespace Velmora {

/// Measures and draws the rows of the keyword panels at one size of text.
class KeywordRowStyle {
public:
    struct State {
        bool isHovered = false;
        bool isCloseHovered = false;
        bool hasFocus = false;
    };

    explicit KeywordRowStyle(double fontSize = 13);

    /// Between rows, between boxes, and around the rows in a box.
    int Gap() const { return Scaled(3); }

    int CheckRowHeight() const { return Scaled(25); }

    int HeightOf(const KeywordRow& row, int width) const;

    /// Empty for a row that has none.
    QRect CloseButtonOf(const KeywordRow& row, const QRect& frame) const;

    /// What to tell about a point of the row.
    QString ToolTipAt(const KeywordRow& row, const QRect& frame, const QPoint& point) const;

    /// What a screen reader says of the row.
    static AccessiblePart PartOf(const KeywordRow& row);

    void Paint(QPainter& painter, const KeywordRow& row, const QRect& frame, State state) const;

private:
    /// Where the parts of a row of one line are. Those that it lacks are empty.
    struct Parts {
        QRect lead, text, popularity, count, end;
    };

    /// A length that is meant for text of 14.5 pixels.
    int Scaled(double length) const { return qRound(length * fontSize_ / 14.5); }

    const QFont& FontOf(const KeywordRow& row) const;
    Parts PartsOf(const KeywordRow& row, const QRect& frame) const;
    void PaintLine(QPainter& painter, const KeywordRow& row, const QRect& frame, State state) const;

    double fontSize_;
    QFont font_, italic_, strong_, small_, caption_;
};

} // namespace Velmora
