/*
 * Shows a two-level tree whose rows are numbered as one flat list, whether groups are open or not.
 * SelectedRow and SelectRow number rows by the same walk over the model, so a model must be set
 * first, and a row number holds only until the model's rows change.
 */
#include "appkit/NSOutlineView.h"

#include <QHeaderView>

namespace Velmora {

NSOutlineView::NSOutlineView(QWidget* parent) : QTreeView(parent) {
    setHeaderHidden(true);
    setEditTriggers(NoEditTriggers);
    setSelectionMode(SingleSelection);
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    header()->setMinimumSectionSize(1);
    header()->setStretchLastSection(false);
}

void NSOutlineView::resizeEvent(QResizeEvent* event) {
    QTreeView::resizeEvent(event);
    // Keep the only column as wide as the view. Qt doesn't do this, because the constructor has turned off the
    // stretching of the last column.
    header()->resizeSection(0, viewport()->width());
}

void NSOutlineView::ReloadData() {
    scheduleDelayedItemsLayout();
    viewport()->update();
}

// Two groups with two children and one child give rows 0 to 4, the second group being row 3.
QList<QModelIndex> NSOutlineView::GetAllRowsIncludingCollapsed() const {
    QList<QModelIndex> rows;
    for (int group = 0; group < model()->rowCount(); ++group) {
        rows << model()->index(group, 0);
        for (int child = 0; child < model()->rowCount(model()->index(group, 0)); ++child)
            rows << model()->index(child, 0, model()->index(group, 0));
    }
    return rows;
}

int NSOutlineView::SelectedRow() const {
    const auto selected = selectionModel()->selectedIndexes();
    return selected.isEmpty() ? -1 : int(GetAllRowsIncludingCollapsed().indexOf(selected.constFirst()));
}

void NSOutlineView::SelectRow(int row) {
    // For -1 or a row past the end, value() returns an invalid index, which leaves no current row.
    setCurrentIndex(GetAllRowsIncludingCollapsed().value(row));
}

} // namespace Velmora
