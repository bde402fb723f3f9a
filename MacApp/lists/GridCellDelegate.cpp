#include "lists/GridCellDelegate.h"

#include "appkit/NSImage.h"
#include "appkit/ThemePainting.h"
#include "lists/GridModel.h"
#include "lists/Thumbnails.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QMouseEvent>

namespace Velmora {

namespace {

constexpr int Inset = 8;
constexpr int IconSize = 16;
constexpr int PictureGap = 3;
constexpr QColor FaintEdge(128, 128, 128, 80);

void PaintThumbnail(QPainter* painter, const QRect& cell, const QUuid& owner) {
    const QRect room = cell.adjusted(PictureGap, PictureGap, -PictureGap, -PictureGap);
    const qreal density = painter->device()->devicePixelRatio();
    QPixmap picture = Thumbnails::Get(owner, (QSizeF(room.size()) * density).toSize());
    if (picture.isNull()) {
        const QSize size = QSize(3, 2).scaled(room.size(), Qt::KeepAspectRatio);
        const QRect frame(room.center() - QPoint(size.width() / 2, size.height() / 2), size);
        Painting::Box(painter, frame, Theme::Current().Hover, {}, 3);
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

QRect CheckBoxIn(const QRect& cell) {
    const QSize size(IconSize, IconSize);
    return QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size, cell);
}

} // namespace

GridCellDelegate::GridCellDelegate(QAbstractItemView* view) : QStyledItemDelegate(view) {
    onThumbnails_ = Thumbnails::Changed.connect([view] { view->viewport()->update(); });
}

int GridCellDelegate::TextWidth(const QString& text, const QFontMetrics& metrics) {
    return text.isEmpty() ? 0 : metrics.horizontalAdvance(text) + 2 * Inset + 1;
}

int GridCellDelegate::ThumbnailWidth(int rowHeight) {
    return (rowHeight - 2 * PictureGap) * 3 / 2 + 2 * PictureGap;
}

void GridCellDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const {
    const auto* model = static_cast<const GridModel*>(index.model());
    const QStyle* style = option.widget->style();
    const Painting::Scope scope(painter);
    QStyleOptionViewItem cell = option;
    style->drawPrimitive(QStyle::PE_PanelItemViewItem, &cell, painter, option.widget);

    switch (model->Column(index.column()).Type) {
    case ColumnType::Thumbnail:
        if (const auto owner = index.data(GridModel::PictureRole).toUuid(); !owner.isNull())
            PaintThumbnail(painter, option.rect, owner);
        return;
    case ColumnType::Icon: {
        const QIcon icon = NSImage::Named(index.data(GridModel::PictureRole).toString());
        icon.paint(painter, CheckBoxIn(option.rect));
        return;
    }
    case ColumnType::EditCheckBox:
    case ColumnType::CheckBox: {
        const auto state = Qt::CheckState(index.data(Qt::CheckStateRole).toInt());
        cell.rect = CheckBoxIn(option.rect);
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
    painter->setPen(Theme::Current().Text);
    painter->drawText(room, int(alignment) | Qt::TextSingleLine,
                      option.fontMetrics.elidedText(QString(text).replace('\n', ' '), Qt::ElideRight, room.width()));
}

bool GridCellDelegate::editorEvent(QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                                   const QModelIndex& index) {
    if (event->type() != QEvent::MouseButtonRelease || !index.flags().testFlag(Qt::ItemIsUserCheckable)
        || !CheckBoxIn(option.rect).adjusted(-4, -4, 4, 4).contains(static_cast<QMouseEvent*>(event)->pos()))
        return false;
    return model->setData(index, {}, Qt::CheckStateRole);
}

} // namespace Velmora
