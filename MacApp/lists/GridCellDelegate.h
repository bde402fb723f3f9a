#pragma once

#include "base/Event.h"
#include "lists/CellTextPainter.h"

#include <QStyledItemDelegate>

namespace Velmora {

/// Paints the cells of a list: texts on one line, icons, and small pictures as large as their row allows.
class GridCellDelegate final : public QStyledItemDelegate {
public:
    explicit GridCellDelegate(QAbstractItemView* view);

    /// How wide a column must be to show a text whole, and a photo as large as its row allows.
    static int TextWidth(const QString& text, const QFontMetrics& metrics, bool isNumber = false);
    static int ThumbnailWidth(int rowHeight);

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    bool editorEvent(QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                     const QModelIndex& index) override;
    /// Shows the whole text of a cell that is cut off, unless the model has a tooltip for it.
    bool helpEvent(QHelpEvent* event, QAbstractItemView* view, const QStyleOptionViewItem& option,
                   const QModelIndex& index) override;

private:
    mutable CellTextPainter textPainter_;
    Connection onThumbnails_;
};

} // namespace Velmora
