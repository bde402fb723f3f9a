/*
 * Draws cell texts from layouts kept per text and width, and finds where a text that is too wide
 * breaks into two lines. DrawWrapped asks FindSecondLineStart for the break and passes each piece
 * to Draw, which takes its line from GetCachedLine. Both caches hold results for font_ alone, so
 * SetFont must run before either is looked up. MeasureWidth uses neither cache.
 */
#include "lists/CellTextPainter.h"

#include <memory>

namespace Velmora {

namespace {

/// Gives each "x" between two digits a format of its own, so that the font sees these characters separately. Otherwise
/// our font would replace the "x" with a multiplication sign, for example in the file name 5640x3172.jpg.
QList<QTextLayout::FormatRange> SeparateXBetweenDigits(const QString& text) {
    QList<QTextLayout::FormatRange> ranges;
    // The search starts at 1 and stops before the last character, since an "x" at either end lacks
    // a neighbour. In "640x480" it finds index 3 and adds the range {3, 1}.
    for (qsizetype index = text.indexOf('x', 1); index > 0 && index + 1 < text.size();
         index = text.indexOf('x', index + 1))
        if (text[index - 1].isDigit() && text[index + 1].isDigit()) {
            ranges.append({int(index), 1, {}});
            // Qt ignores empty formats, so set a property that has no effect.
            ranges.last().format.setProperty(QTextFormat::UserProperty, true);
        }
    return ranges;
}

std::unique_ptr<QTextLayout> CreateLayout(const QString& text, const QFont& font) {
    auto layout = std::make_unique<QTextLayout>(text, font);
    QTextOption option(Qt::AlignLeft | Qt::AlignAbsolute);
    option.setWrapMode(QTextOption::NoWrap);
    layout->setTextOption(option);
    layout->setCacheEnabled(true);
    layout->setFormats(SeparateXBetweenDigits(text));
    layout->beginLayout();
    layout->createLine();
    layout->endLayout();
    return layout;
}

// Puts one space in place of one character, so the length stays the same and an index into the
// result also fits the original text. DrawWrapped relies on this when it cuts the original.
QString ReplaceLineBreaks(QString text) {
    for (const QChar separator : {u'\n', u'\r', u'\t', u'\u2028'})
        text.replace(separator, u' ');
    return text;
}

} // namespace

qreal CellTextPainter::MeasureWidth(const QString& text, const QFont& font) {
    return CreateLayout(ReplaceLineBreaks(text), font)->lineAt(0).horizontalAdvance();
}

void CellTextPainter::SetFont(const QFont& font) {
    // font_ already holds the new font when the old one is compared. The cache keys contain no
    // font, so entries for the old one would be found again if they stayed.
    if (std::exchange(font_, font) == font)
        return;
    layouts_.clear();
    secondLineStarts_.clear();
}

void CellTextPainter::DrawWrapped(QPainter& painter, const QRectF& area, const QString& text) {
    const qsizetype secondLineStart = FindSecondLineStart(text, painter.font(), area.size());
    if (secondLineStart == 0)
        return Draw(painter, area, Qt::AlignLeft, text);
    // The two lines meet at the area's centre. With a top of 0, a height of 40 and a line height
    // of 16, they begin at 4 and 20.
    const qreal height = QFontMetricsF(painter.font()).height();
    QRectF line(area.left(), area.center().y() - height, area.width(), height);
    Draw(painter, line, Qt::AlignLeft, text.first(secondLineStart).trimmed());
    line.translate(0, height);
    Draw(painter, line, Qt::AlignLeft, text.sliced(secondLineStart));
}

qsizetype CellTextPainter::FindSecondLineStart(const QString& text, const QFont& font, QSizeF area) {
    // This test comes before the lookup because the key has no height: a break stored for a high
    // row must not be used in a low one.
    if (area.height() < 2 * QFontMetricsF(font).height())
        return 0;
    SetFont(font);
    const std::pair key(text, area.width());
    if (!secondLineStarts_.contains(key)) {
        QTextLayout layout(ReplaceLineBreaks(text), font_);
        layout.beginLayout();
        QTextLine firstLine = layout.createLine();
        firstLine.setLineWidth(area.width());
        layout.endLayout();
        // Check the width, too: Qt wraps some texts that are exactly as wide as the area.
        const bool isOneLine = firstLine.textLength() == text.size() || firstLine.naturalTextWidth() > area.width()
                               || MeasureWidth(text, font_) <= area.width();
        secondLineStarts_.insert(key, new qsizetype(isOneLine ? 0 : firstLine.textLength()));
    }
    return *secondLineStarts_[key];
}

void CellTextPainter::Draw(QPainter& painter, const QRectF& area, Qt::Alignment alignment, const QString& text) {
    SetFont(painter.font());
    const QTextLine line = GetCachedLine(text, area.width());
    const qreal unusedWidth = area.width() - line.horizontalAdvance();
    const qreal left = alignment.testFlag(Qt::AlignRight)     ? unusedWidth
                       : alignment.testFlag(Qt::AlignHCenter) ? unusedWidth / 2
                                                              : 0;
    line.draw(&painter, area.topLeft() + QPointF(left, (area.height() - line.ascent() - line.descent()) / 2));
}

QTextLine CellTextPainter::GetCachedLine(const QString& text, qreal width) {
    const std::pair key(text, width);
    if (!layouts_.contains(key)) {
        const QString singleLineText = ReplaceLineBreaks(text);
        auto layout = CreateLayout(singleLineText, font_);
        if (singleLineText.size() > 1 && layout->lineAt(0).horizontalAdvance() > width)
            layout = CreateLayout(QFontMetricsF(font_).elidedText(singleLineText, Qt::ElideRight, width), font_);
        layouts_.insert(key, layout.release());
    }
    // The line points into a layout that the cache owns, so use it before another insertion or a
    // change of font can delete that layout.
    return layouts_[key]->lineAt(0);
}

} // namespace Velmora
