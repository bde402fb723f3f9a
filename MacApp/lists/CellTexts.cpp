/*
 * Turns a cell's text into one or two drawn lines, and shapes a text again only if no layout is
 * kept for it at that width. Draw handles a single line; DrawName first gets a break from
 * SecondLineOf and then calls Draw for each part. What is kept belongs to the current font, so
 * UseFont comes before each lookup and empties both caches when the font changes.
 */
#include "lists/CellTexts.h"

#include <memory>

namespace Velmora {

namespace {

/// Cuts the text at each x between digits. Our font would turn it into a sign of multiplication, as in the file name
/// 5640x3172.jpg, if it saw the three together.
QList<QTextLayout::FormatRange> CutsOf(const QString& text) {
    QList<QTextLayout::FormatRange> cuts;
    for (qsizetype at = text.indexOf('x', 1); at > 0 && at + 1 < text.size(); at = text.indexOf('x', at + 1))
        if (text[at - 1].isDigit() && text[at + 1].isDigit()) {
            cuts.append({int(at), 1, {}});
            // An empty format would cut nothing.
            cuts.last().format.setProperty(QTextFormat::UserProperty, true);
        }
    return cuts;
}

// Expects a text that has been through OnOneLine, because a line separator would end the line even
// without wrapping. The one line then holds the whole text, so its advance can be compared with
// the room's width.
std::unique_ptr<QTextLayout> LaidOut(const QString& text, const QFont& font) {
    auto layout = std::make_unique<QTextLayout>(text, font);
    QTextOption option(Qt::AlignLeft | Qt::AlignAbsolute);
    option.setWrapMode(QTextOption::NoWrap);
    layout->setTextOption(option);
    layout->setCacheEnabled(true);
    layout->setFormats(CutsOf(text));
    layout->beginLayout();
    layout->createLine();
    layout->endLayout();
    return layout;
}

QString OnOneLine(QString text) {
    for (const QChar gap : {u'\n', u'\r', u'\t', u'\u2028'})
        text.replace(gap, u' ');
    return text;
}

} // namespace

qreal CellTexts::WidthOf(const QString& text, const QFont& font) {
    // The temporary layout lives until the end of this statement, so its line can still be read
    // here.
    return LaidOut(OnOneLine(text), font)->lineAt(0).horizontalAdvance();
}

void CellTexts::UseFont(const QFont& font) {
    if (std::exchange(font_, font) == font)
        return;
    kept_.clear();
    breaks_.clear();
}

void CellTexts::DrawName(QPainter& painter, const QRectF& room, const QString& text) {
    const qsizetype second = SecondLineOf(text, painter.font(), room.size());
    if (second == 0)
        return Draw(painter, room, Qt::AlignLeft, text);
    const qreal height = QFontMetricsF(painter.font()).height();
    QRectF line(room.left(), room.center().y() - height, room.width(), height);
    Draw(painter, line, Qt::AlignLeft, text.first(second).trimmed());
    line.translate(0, height);
    Draw(painter, line, Qt::AlignLeft, text.sliced(second));
}

qsizetype CellTexts::SecondLineOf(const QString& text, const QFont& font, QSizeF room) {
    if (room.height() < 2 * QFontMetricsF(font).height())
        return 0;
    UseFont(font);
    const std::pair key(text, room.width());
    if (!breaks_.contains(key)) {
        QTextLayout layout(OnOneLine(text), font_);
        layout.beginLayout();
        QTextLine first = layout.createLine();
        first.setLineWidth(room.width());
        layout.endLayout();
        // The result 0 means one line: either the first line took the whole text, or its first
        // word alone is wider than the room. If 12 of 20 characters fit, the second line begins at
        // 12.
        const bool isWord = first.textLength() == text.size() || first.naturalTextWidth() > room.width();
        breaks_.insert(key, new qsizetype(isWord ? 0 : first.textLength()));
    }
    return *breaks_[key];
}

void CellTexts::Draw(QPainter& painter, const QRectF& room, Qt::Alignment alignment, const QString& text) {
    UseFont(painter.font());
    const QTextLine line = LineOf(text, room.width());
    // In a room 100 wide, a text 60 wide leaves 40. It then starts at 40 if right-aligned and at
    // 20 if centred.
    const qreal spare = room.width() - line.horizontalAdvance();
    const qreal left = alignment.testFlag(Qt::AlignRight)     ? spare
                       : alignment.testFlag(Qt::AlignHCenter) ? spare / 2
                                                              : 0;
    line.draw(&painter, room.topLeft() + QPointF(left, (room.height() - line.ascent() - line.descent()) / 2));
}

QTextLine CellTexts::LineOf(const QString& text, qreal width) {
    const std::pair key(text, width);
    if (!kept_.contains(key)) {
        const QString plain = OnOneLine(text);
        auto layout = LaidOut(plain, font_);
        // A single character is not shortened even if it is too wide, so the spare width in Draw
        // can be negative.
        if (plain.size() > 1 && layout->lineAt(0).horizontalAdvance() > width)
            layout = LaidOut(QFontMetricsF(font_).elidedText(plain, Qt::ElideRight, width), font_);
        kept_.insert(key, layout.release());
    }
    return kept_[key]->lineAt(0);
}

} // namespace Velmora
