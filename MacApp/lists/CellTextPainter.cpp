#include "lists/CellTextPainter.h"

#include <memory>

namespace Velmora {

namespace {

/// Cuts the text at each x between digits. Our font would turn it into a sign of multiplication, as in the file name
/// 5640x3172.jpg, if it saw the three together.
QList<QTextLayout::FormatRange> SeparateXBetweenDigits(const QString& text) {
    QList<QTextLayout::FormatRange> cuts;
    for (qsizetype at = text.indexOf('x', 1); at > 0 && at + 1 < text.size(); at = text.indexOf('x', at + 1))
        if (text[at - 1].isDigit() && text[at + 1].isDigit()) {
            cuts.append({int(at), 1, {}});
            // An empty format would cut nothing.
            cuts.last().format.setProperty(QTextFormat::UserProperty, true);
        }
    return cuts;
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

QString ReplaceLineBreaks(QString text) {
    for (const QChar gap : {u'\n', u'\r', u'\t', u'\u2028'})
        text.replace(gap, u' ');
    return text;
}

} // namespace

qreal CellTextPainter::MeasureWidth(const QString& text, const QFont& font) {
    return CreateLayout(ReplaceLineBreaks(text), font)->lineAt(0).horizontalAdvance();
}

void CellTextPainter::SetFont(const QFont& font) {
    if (std::exchange(font_, font) == font)
        return;
    layouts_.clear();
    secondLineStarts_.clear();
}

void CellTextPainter::DrawWrapped(QPainter& painter, const QRectF& room, const QString& text) {
    const qsizetype second = FindSecondLineStart(text, painter.font(), room.size());
    if (second == 0)
        return Draw(painter, room, Qt::AlignLeft, text);
    const qreal height = QFontMetricsF(painter.font()).height();
    QRectF line(room.left(), room.center().y() - height, room.width(), height);
    Draw(painter, line, Qt::AlignLeft, text.first(second).trimmed());
    line.translate(0, height);
    Draw(painter, line, Qt::AlignLeft, text.sliced(second));
}

qsizetype CellTextPainter::FindSecondLineStart(const QString& text, const QFont& font, QSizeF room) {
    if (room.height() < 2 * QFontMetricsF(font).height())
        return 0;
    SetFont(font);
    const std::pair key(text, room.width());
    if (!secondLineStarts_.contains(key)) {
        QTextLayout layout(ReplaceLineBreaks(text), font_);
        layout.beginLayout();
        QTextLine first = layout.createLine();
        first.setLineWidth(room.width());
        layout.endLayout();
        const bool isWord = first.textLength() == text.size() || first.naturalTextWidth() > room.width();
        secondLineStarts_.insert(key, new qsizetype(isWord ? 0 : first.textLength()));
    }
    return *secondLineStarts_[key];
}

void CellTextPainter::Draw(QPainter& painter, const QRectF& room, Qt::Alignment alignment, const QString& text) {
    SetFont(painter.font());
    const QTextLine line = GetCachedLine(text, room.width());
    const qreal spare = room.width() - line.horizontalAdvance();
    const qreal left = alignment.testFlag(Qt::AlignRight)     ? spare
                       : alignment.testFlag(Qt::AlignHCenter) ? spare / 2
                                                              : 0;
    line.draw(&painter, room.topLeft() + QPointF(left, (room.height() - line.ascent() - line.descent()) / 2));
}

QTextLine CellTextPainter::GetCachedLine(const QString& text, qreal width) {
    const std::pair key(text, width);
    if (!layouts_.contains(key)) {
        const QString plain = ReplaceLineBreaks(text);
        auto layout = CreateLayout(plain, font_);
        if (plain.size() > 1 && layout->lineAt(0).horizontalAdvance() > width)
            layout = CreateLayout(QFontMetricsF(font_).elidedText(plain, Qt::ElideRight, width), font_);
        layouts_.insert(key, layout.release());
    }
    return layouts_[key]->lineAt(0);
}

} // namespace Velmora
