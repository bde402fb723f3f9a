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
constexpr int ProgressBarHeight = 3;
constexpr QColor BorderColor(128, 128, 128, 80);

/// Paints a thumbnail. `iconOrOwner` is the ID of the record whose thumbnail to paint, or the name of an icon to paint
/// instead.
void PaintThumbnail(QPainter* painter, const QRect& cell, const QVariant& iconOrOwner) {
    const QRect area = cell.adjusted(Inset, PictureGap, -PictureGap, -PictureGap);
    const qreal pixelRatio = painter->device()->devicePixelRatio();
    const bool isIcon = iconOrOwner.typeId() == QMetaType::QString;
    const QUuid owner = isIcon ? QUuid() : iconOrOwner.toUuid();
    QPixmap picture = owner.isNull() ? QPixmap() : Thumbnails::Get(owner, (QSizeF(area.size()) * pixelRatio).toSize());
    if (picture.isNull()) {
        const auto centerInArea = [&](QSize size) {
            return QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size, area);
        };
        Painting::DrawBox(painter, centerInArea(QSize(3, 2).scaled(area.size(), Qt::KeepAspectRatio)),
                          Theme::Current().Hover, {}, 3);
        if (owner.isNull() || Thumbnails::IsMissing(owner))
            NSImage::Named(isIcon ? iconOrOwner.toString() : QStringLiteral("BrokenImg"), NSImage::Color::Secondary)
                .paint(painter, centerInArea(QSize(IconSize, IconSize).boundedTo(area.size())));
        return;
    }
    picture.setDevicePixelRatio(pixelRatio);
    const QSize size = picture.deviceIndependentSize().toSize();
    const QRect pictureRect = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size, area);
    painter->drawPixmap(pictureRect.topLeft(), picture);
    // Draw a border, because scanned documents are as white as the list.
    painter->setPen(BorderColor);
    painter->drawRect(QRectF(pictureRect).adjusted(0.5, 0.5, -0.5, -0.5));
}

/// Returns the width of a character in a number. Each digit is as wide as a zero, so that the digits of all rows are
/// exactly below each other. Qt 6.4 can't ask the font for digits of equal width.
qreal GetAdvanceInNumber(QChar character, const QFontMetricsF& metrics) {
    return metrics.horizontalAdvance(character.isDigit() ? QChar('0') : character);
}

qreal MeasureNumber(const QString& text, const QFontMetricsF& metrics) {
    qreal width = 0;
    for (const QChar character : text)
        width += GetAdvanceInNumber(character, metrics);
    return width;
}

/// Paints a number, aligned to the right. Returns false and paints nothing if the text contains letters or doesn't fit.
bool PaintNumber(QPainter* painter, CellTextPainter& textPainter, const QRectF& area, const QString& text) {
    const QFontMetricsF metrics(painter->font());
    if (std::ranges::any_of(text, [](QChar character) { return character.isLetter() || character.isSurrogate(); }))
        return false;
    qreal left = area.right() - MeasureNumber(text, metrics);
    if (left < area.left())
        return false;
    for (const QChar character : text) {
        const qreal advance = GetAdvanceInNumber(character, metrics);
        textPainter.Draw(*painter, QRectF(left, area.top(), advance, area.height()), Qt::AlignCenter, character);
        left += advance;
    }
    return true;
}

/// Paints a progress bar below the cell's text.
void PaintProgress(QPainter* painter, const QRect& area, int percentage) {
    const int top =
        std::min(area.center().y() + painter->fontMetrics().height() / 2 + 3, area.bottom() - ProgressBarHeight + 1);
    QRectF bar(area.left(), top, area.width(), ProgressBarHeight);
    Painting::DrawBox(painter, bar, BorderColor, {}, ProgressBarHeight / 2.0);
    bar.setWidth(bar.width() * percentage / 100);
    Painting::DrawBox(painter, bar, Theme::Current().AccentText, {}, ProgressBarHeight / 2.0);
}

QRect GetIconRect(const QRect& cell) {
    const QSize size(IconSize, IconSize);
    return QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size, cell);
}

} // namespace

GridCellDelegate::GridCellDelegate(QAbstractItemView* view) : QStyledItemDelegate(view) {
    onThumbnails_ = Thumbnails::Changed.connect([view] { view->viewport()->update(); });
}

int GridCellDelegate::TextWidth(const QString& text, const QFontMetrics& metrics, bool isNumber) {
    const int width = isNumber ? qCeil(MeasureNumber(text, QFontMetricsF(metrics))) : metrics.horizontalAdvance(text);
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
    // Paint the background before PainterStateGuard turns on antialiasing. Otherwise thin lines would appear between
    // the cells of a selected row on scaled screens.
    style->drawPrimitive(QStyle::PE_PanelItemViewItem, &cell, painter, option.widget);
    const Painting::PainterStateGuard painterState(painter);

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
    const QRect area = option.rect.adjusted(Inset, 0, -Inset, 0);
    const auto alignment = Qt::Alignment(index.data(Qt::TextAlignmentRole).toInt());
    painter->setFont(option.font);
    if (const int percentage = index.data(GridModel::ProgressRole).toInt(); percentage > 0)
        PaintProgress(painter, area, percentage);
    painter->setPen(index.data(GridModel::FailureRole).toBool()   ? Theme::Current().Error
                    : index.data(GridModel::WarningRole).toBool() ? Theme::Current().Warning
                                                                  : Theme::Current().Text);
    if (alignment.testFlag(Qt::AlignRight) && PaintNumber(painter, textPainter_, area, text))
        return;
    if (alignment.testFlag(Qt::AlignLeft))
        textPainter_.DrawWrapped(*painter, area, text);
    else
        textPainter_.Draw(*painter, area, alignment, text);
}

bool GridCellDelegate::editorEvent(QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                                   const QModelIndex& index) {
    // Toggle the check box when the mouse button is pressed, not when it is released. Between the two, the list may be
    // reloaded because of an earlier click, and Qt then forgets that the button was pressed.
    if (event->type() != QEvent::MouseButtonPress || !index.flags().testFlag(Qt::ItemIsUserCheckable))
        return false;
    const auto& press = static_cast<const QMouseEvent&>(*event);
    if (press.button() == Qt::LeftButton && GetIconRect(option.rect).adjusted(-4, -4, 4, 4).contains(press.pos()))
        model->setData(index, {}, Qt::CheckStateRole);
    // Return false, so that Qt also selects the row.
    return false;
}

bool GridCellDelegate::helpEvent(QHelpEvent* event, QAbstractItemView* view, const QStyleOptionViewItem& option,
                                 const QModelIndex& index) {
    const QString text = index.data().toString();
    if (text.isEmpty() || !index.data(Qt::ToolTipRole).toString().isEmpty())
        return QStyledItemDelegate::helpEvent(event, view, option, index);
    const auto alignment = Qt::Alignment(index.data(Qt::TextAlignmentRole).toInt());
    const QRect area = option.rect.adjusted(Inset, 0, -Inset, 0);
    const qsizetype lastLineStart =
        alignment.testFlag(Qt::AlignLeft) ? textPainter_.FindSecondLineStart(text, option.font, area.size()) : 0;
    const qreal width = std::max(CellTextPainter::MeasureWidth(text.first(lastLineStart), option.font),
                                 CellTextPainter::MeasureWidth(text.sliced(lastLineStart), option.font));
    const QSize size(qCeil(width), 1);
    const QRect textRect = QStyle::alignedRect(Qt::LeftToRight, alignment, size, area);
    // The text may also be cut off because part of the column is scrolled out of view.
    const bool isFullyVisible =
        textRect.width() <= area.width() && textRect.left() >= 0 && textRect.right() < view->viewport()->width();
    // Qt wraps a tooltip only if it is HTML, so convert long texts such as descriptions.
    constexpr int MaxLineLength = 100;
    const QString toolTip =
        text.size() > MaxLineLength ? Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal) : EscapeToolTip(text);
    QToolTip::showText(event->globalPos(), isFullyVisible ? QString() : toolTip, view->viewport(), option.rect);
    return true;
}

} // namespace Velmora
