#include "lists/CellTexts.h"

#include <memory>

namespace Velmora {

namespace {

std::unique_ptr<QTextLayout> LaidOut(const QString& text, const QFont& font) {
    auto layout = std::make_unique<QTextLayout>(text, font);
    QTextOption option(Qt::AlignLeft | Qt::AlignAbsolute);
    option.setWrapMode(QTextOption::NoWrap);
    layout->setTextOption(option);
    layout->setCacheEnabled(true);
    layout->beginLayout();
    layout->createLine();
    layout->endLayout();
    return layout;
}

} // namespace

void CellTexts::Draw(QPainter& painter, const QRectF& room, Qt::Alignment alignment, const QString& text) {
    if (std::exchange(font_, painter.font()) != painter.font())
        kept_.clear();
    const QTextLine line = LineOf(text, room.width());
    const qreal spare = room.width() - line.horizontalAdvance();
    const qreal left = alignment.testFlag(Qt::AlignRight)     ? spare
                       : alignment.testFlag(Qt::AlignHCenter) ? spare / 2
                                                              : 0;
    line.draw(&painter, room.topLeft() + QPointF(left, (room.height() - line.ascent() - line.descent()) / 2));
}

QTextLine CellTexts::LineOf(const QString& text, qreal width) {
    const std::pair key(text, width);
    if (!kept_.contains(key)) {
        QString plain = text;
        for (const QChar gap : {u'\n', u'\r', u'\t', u'\u2028'})
            plain.replace(gap, u' ');
        auto layout = LaidOut(plain, font_);
        if (plain.size() > 1 && layout->lineAt(0).horizontalAdvance() > width)
            layout = LaidOut(QFontMetricsF(font_).elidedText(plain, Qt::ElideRight, width), font_);
        kept_.insert(key, layout.release());
    }
    return kept_[key]->lineAt(0);
}

} // namespace Velmora
