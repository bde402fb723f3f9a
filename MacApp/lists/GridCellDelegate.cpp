#include "lists/GridCellDelegate.h"

#include "appkit/ControlText.h"
#include "appkit/NSImage.h"
#include "appkit/NSVLTableView.h"
#include "appkit/ThemePainting.h"
#include "lists/GridModel.h"
#include "lists/Thumbnails.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QMouseEvent>
#include <QToolTip>

namespace Velmora {

namespace {

constexpr int Inset = Theme::CellMargin;
constexpr int IconSize = 16;
constexpr int PictureGap = 3;
constexpr int BarHeight = 3;
constexpr QColor FaintEdge(128, 128, 128, 80);

/// The cell names a record, or an icon that stands in for its picture.
void PaintThumbnail(QPainter* painter, const QRect& cell, const QVariant& named) {
    const QRect room = cell.adjusted(Inset, PictureGap, -PictureGap, -PictureGap);
    const qreal density = painter->device()->devicePixelRatio();
    const bool isIcon = named.typeId() == QMetaType::QString;
    const QUuid owner = isIcon ? QUuid() : named.toUuid();
    QPixmap picture = owner.isNull() ? QPixmap() : Thumbnails::Get(owner, (QSizeF(room.size()) * density).toSize());
    if (picture.isNull()) {
        const auto centred = [&](QSize size) {
            return QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size, room);
        };
        Painting::DrawBox(painter, centred(QSize(3, 2).scaled(room.size(), Qt::KeepAspectRatio)),
                          Theme::Current().Hover, {}, 3);
        if (owner.isNull() || Thumbnails::IsMissing(owner))
            NSImage::Named(isIcon ? named.toString() : QStringLiteral("BrokenImg"), NSImage::Color::Secondary)
                .paint(painter, centred(QSize(IconSize, IconSize).boundedTo(room.size())));
        return;
    }
    picture.setDevicePixelRatio(density);
    const QSize size = picture.deviceIndependentSize().toSize();
    const QRect place = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size, room);
    painter->drawPixmap(place.topLeft(), picture);
    // Scanned documents are as white as the list.
    painter->setPen(FaintEdge);
    painter->drawRect(QRectF(place).adjusted(0.5, 0.5, -0.5, -0.5));
}

/// All digits get the width of a zero, so that those of a column stand below each other. Qt cannot ask the font for
/// that.
qreal GetAdvanceInNumber(QChar letter, const QFontMetricsF& metrics) {
    return metrics.horizontalAdvance(letter.isDigit() ? QChar('0') : letter);
}

qreal MeasureNumber(const QString& text, const QFontMetricsF& metrics) {
    qreal width = 0;
    for (const QChar letter : text)
        width += GetAdvanceInNumber(letter, metrics);
    return width;
}

/// False for what is more than a figure, or doesn't fit.
bool PaintNumber(QPainter* painter, CellTextPainter& texts, const QRectF& room, const QString& text) {
    const QFontMetricsF metrics(painter->font());
    if (std::ranges::any_of(text, [](QChar letter) { return letter.isLetter() || letter.isSurrogate(); }))
        return false;
    qreal left = room.right() - MeasureNumber(text, metrics);
    if (left < room.left())
        return false;
    for (const QChar letter : text) {
        const qreal advance = GetAdvanceInNumber(letter, metrics);
        texts.Draw(*painter, QRectF(left, room.top(), advance, room.height()), Qt::AlignCenter, letter);
        left += advance;
    }
    return true;
}

/// Below the cell's text.
void PaintProgress(QPainter* painter, const QRect& room, int percentage) {
    const int top =
        std::min(room.center().y() + painter->fontMetrics().height() / 2 + 3, room.bottom() - BarHeight + 1);
    QRectF bar(room.left(), top, room.width(), BarHeight);
    Painting::DrawBox(painter, bar, FaintEdge, {}, BarHeight / 2.0);
    bar.setWidth(bar.width() * percentage / 100);
    Painting::DrawBox(painter, bar, Theme::Current().AccentText, {}, BarHeight / 2.0);
}

QRect GetIconRect(const QRect& cell) {
    const QSize size(IconSize, IconSize);
    return QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size, cell);
}

} // namespace

GridCellDelegate::GridCellDelegate(QAbstractItemView* view) : QStyledItemDelegate(view) {
    onThumbnails_ = Thumbnails::Changed.connect([view] { view->viewport()->update(); });
}

int GridCellDelegate::TextWidth(const QString& text, const QFontMetrics& metrics, bool isFigure) {
    const int width = isFigure ? qCeil(MeasureNumber(text, QFontMetricsF(metrics))) : metrics.horizontalAdvance(text);
    return text.isEmpty() ? 0 : width + 2 * Inset + 1;
}

int GridCellDelegate::ThumbnailWidth(int rowHeight) {
    return (rowHeight - 2 * PictureGap) * 3 / 2 + Inset + PictureGap;
}

void GridCellDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const {
    const auto* model = static_cast<const GridModel*>(index.model());
    const QStyle* style = option.widget->style();
    QStyleOptionViewItem cell = option;
    cell.state.setFlag(QStyle::State_MouseOver,
                       static_cast<const NSVLTableView*>(option.widget)->HoveredRow() == index.row());
    // With smooth edges, light lines would part the cells of a marked row on screens that are scaled.
    style->drawPrimitive(QStyle::PE_PanelItemViewItem, &cell, painter, option.widget);
    const Painting::PainterStateGuard scope(painter);

    switch (model->Column(index.column()).Type) {
    case ColumnType::Thumbnail:
        PaintThumbnail(painter, option.rect, index.data(GridModel::PictureRole));
        return;
    case ColumnType::Icon: {
        const QIcon icon = NSImage::Named(index.data(GridModel::PictureRole).toString());
        icon.paint(painter, GetIconRect(option.rect));
        return;
    }
    case ColumnType::EditCheckBox:
    case ColumnType::CheckBox: {
        const auto state = Qt::CheckState(index.data(Qt::CheckStateRole).toInt());
        cell.rect = GetIconRect(option.rect);
        cell.state.setFlag(QStyle::State_Enabled, index.flags().testFlag(Qt::ItemIsUserCheckable));
        cell.state.setFlag(QStyle::State_On, state == Qt::Checked);
        cell.state.setFlag(QStyle::State_Off, state == Qt::Unchecked);
        cell.state.setFlag(QStyle::State_NoChange, state == Qt::PartiallyChecked);
        style->drawPrimitive(QStyle::PE_IndicatorCheckBox, &cell, painter, option.widget);
        return;
    }
    default:
        break;
    }

    const QString text = index.data().toString();
    if (text.isEmpty())
        return;
    const QRect room = option.rect.adjusted(Inset, 0, -Inset, 0);
    const auto alignment = Qt::Alignment(index.data(Qt::TextAlignmentRole).toInt());
    painter->setFont(option.font);
    if (const int percentage = index.data(GridModel::ProgressRole).toInt(); percentage > 0)
        PaintProgress(painter, room, percentage);
    painter->setPen(index.data(GridModel::FailureRole).toBool()   ? Theme::Current().Error
                    : index.data(GridModel::WarningRole).toBool() ? Theme::Current().Warning
                                                                  : Theme::Current().Text);
    if (alignment.testFlag(Qt::AlignRight) && PaintNumber(painter, textPainter_, room, text))
        return;
    if (alignment.testFlag(Qt::AlignLeft))
        textPainter_.DrawWrapped(*painter, room, text);
    else
        textPainter_.Draw(*painter, room, alignment, text);
}

bool GridCellDelegate::editorEvent(QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                                   const QModelIndex& index) {
    // Not when the button is let go: the list may be loaded anew after the tick before, and Qt forgets the press then.
    if (event->type() != QEvent::MouseButtonPress || !index.flags().testFlag(Qt::ItemIsUserCheckable))
        return false;
    const auto& press = static_cast<const QMouseEvent&>(*event);
    if (press.button() == Qt::LeftButton && GetIconRect(option.rect).adjusted(-4, -4, 4, 4).contains(press.pos()))
        model->setData(index, {}, Qt::CheckStateRole);
    // The row is selected, too.
    return false;
}

bool GridCellDelegate::helpEvent(QHelpEvent* event, QAbstractItemView* view, const QStyleOptionViewItem& option,
                                 const QModelIndex& index) {
    const QString text = index.data().toString();
    if (text.isEmpty() || !index.data(Qt::ToolTipRole).toString().isEmpty())
        return QStyledItemDelegate::helpEvent(event, view, option, index);
    const auto alignment = Qt::Alignment(index.data(Qt::TextAlignmentRole).toInt());
    const QRect room = option.rect.adjusted(Inset, 0, -Inset, 0);
    const qsizetype lastLine =
        alignment.testFlag(Qt::AlignLeft) ? textPainter_.FindSecondLineStart(text, option.font, room.size()) : 0;
    const qreal width = std::max(CellTextPainter::MeasureWidth(text.first(lastLine), option.font),
                                 CellTextPainter::MeasureWidth(text.sliced(lastLine), option.font));
    const QSize size(qCeil(width), 1);
    const QRect needed = QStyle::alignedRect(Qt::LeftToRight, alignment, size, room);
    // The edge of the list cuts off texts, too.
    const bool isWhole =
        needed.width() <= room.width() && needed.left() >= 0 && needed.right() < view->viewport()->width();
    // Qt wraps only markup, and a description may be long.
    constexpr int LongestLine = 100;
    const QString tip =
        text.size() > LongestLine ? Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal) : EscapeToolTip(text);
    QToolTip::showText(event->globalPos(), isWhole ? QString() : tip, view->viewport(), option.rect);
    return true;
}

} // namespace Velmora
