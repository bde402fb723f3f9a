#pragma once

#include "base/Event.h"
#include "lists/CellTextPainter.h"

#include <QStyledItemDelegate>

namespace Velmora {

/// Paints the cells of a list: texts on one or two lines, icons, check boxes, and thumbnails as large as the row
/// allows.
class GridCellDelegate final : public QStyledItemDelegate {
public:
    explicit GridCellDelegate(QAbstractItemView* view);

    /// Returns the column width at which the text fits on one line.
    static int TextWidth(const QString& text, const QFontMetrics& metrics, bool isNumber = false);
    /// Returns the column width for thumbnails of photos in rows of this height.
    static int ThumbnailWidth(int rowHeight);

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    bool editorEvent(QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                     const QModelIndex& index) override;
    /// Shows the cell's tooltip. If the model has none, and the cell's text is cut off, the tooltip is the whole text.
    bool helpEvent(QHelpEvent* event, QAbstractItemView* view, const QStyleOptionViewItem& option,
                   const QModelIndex& index) override;

private:
    mutable CellTextPainter textPainter_;
    Connection onThumbnails_;
};

} // namespace Velmora
