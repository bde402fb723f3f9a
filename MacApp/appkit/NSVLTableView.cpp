#include "appkit/NSVLTableView.h"

#include "appkit/Guard.h"
#include "appkit/ThemePainting.h"

#include <QContextMenuEvent>
#include <QScopedValueRollback>
#include <QScrollBar>

namespace Velmora {

NSVLTableHeaderView::NSVLTableHeaderView(QWidget* parent) : QHeaderView(Qt::Horizontal, parent) {
    setSectionsClickable(true);
    setHighlightSections(false);
    setStretchLastSection(false);
    setMinimumSectionSize(24);
    setFixedHeight(Theme::RowHeight);
    setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
}

void NSVLTableHeaderView::contextMenuEvent(QContextMenuEvent* event) {
    const int column = logicalIndexAt(event->pos());
    menuColumn_ = column >= 0 ? column : std::max(0, count() - 1);
    Guarded([&] { MenuRequested(event->globalPos()); });
}

NSVLTableView::NSVLTableView(QWidget* parent) : QTableView(parent), header_(new NSVLTableHeaderView(this)) {
    setHorizontalHeader(header_);
    header_->setSortIndicatorShown(true);
    verticalHeader()->hide();
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    setFrameShape(NoFrame);
    setShowGrid(false);
    setWordWrap(false);
    setAlternatingRowColors(true);
    setSelectionBehavior(QTableView::SelectRows);
    setSelectionMode(ExtendedSelection);
    setEditTriggers(NoEditTriggers);
    setHorizontalScrollMode(ScrollPerPixel);
    setVerticalScrollMode(ScrollPerPixel);
    setTabKeyNavigation(false);
    setCornerButtonEnabled(false);
    viewport()->setAttribute(Qt::WA_Hover);
}

void NSVLTableView::copy() {
    QKeyEvent press(QEvent::KeyPress, Qt::Key_C, Qt::ControlModifier);
    keyPressEvent(&press);
}

void NSVLTableView::paste() {
    QKeyEvent press(QEvent::KeyPress, Qt::Key_V, Qt::ControlModifier);
    keyPressEvent(&press);
}

void NSVLTableView::SetAllowsMultipleSelection(bool allow) {
    setSelectionMode(allow ? ExtendedSelection : SingleSelection);
}

void NSVLTableView::SetRowHeight(int height) {
    verticalHeader()->setMinimumSectionSize(height);
    verticalHeader()->setDefaultSectionSize(height);
    verticalScrollBar()->setSingleStep(height);
}

void NSVLTableView::setSelectionModel(QItemSelectionModel* selection) {
    // The header keeps its own, empty one. Else it asks each selected row at every paint whether a column is selected.
    QItemSelectionModel* own = header_->selectionModel();
    QTableView::setSelectionModel(selection);
    header_->setSelectionModel(own);
}

auto NSVLTableView::SelectedRuns() const -> std::vector<Run> {
    if (!selectionModel())
        return {};
    std::vector<Run> ranges;
    for (const auto& range : selectionModel()->selection())
        ranges.push_back({range.top(), range.bottom() + 1});
    std::ranges::sort(ranges, {}, &Run::begin);
    std::vector<Run> runs;
    for (const Run& range : ranges)
        if (!runs.empty() && range.begin <= runs.back().end)
            runs.back().end = std::max(runs.back().end, range.end);
        else
            runs.push_back(range);
    return runs;
}

std::vector<int> NSVLTableView::SelectedRows() const {
    std::vector<int> rows;
    for (const auto [begin, end] : SelectedRuns())
        for (int row = begin; row < end; ++row)
            rows.push_back(row);
    return rows;
}

int NSVLTableView::SelectedRowCount() const {
    int count = 0;
    for (const auto [begin, end] : SelectedRuns())
        count += end - begin;
    return count;
}

void NSVLTableView::SelectRows(const std::vector<int>& rows) {
    QItemSelection selection;
    const int lastColumn = model()->columnCount() - 1;
    for (size_t first = 0; first < rows.size();) {
        size_t last = first;
        while (last + 1 < rows.size() && rows[last + 1] == rows[last] + 1)
            ++last;
        selection.append(QItemSelectionRange(model()->index(rows[first], 0), model()->index(rows[last], lastColumn)));
        first = last + 1;
    }
    selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect);
}

void NSVLTableView::SelectRow(int row) {
    const auto cell = model()->index(row, std::max(0, columnAt(0)));
    setCurrentIndex(cell);
    scrollTo(cell);
}

NSVLTableView::Selection NSVLTableView::SaveSelection() const {
    return {SelectedRows(), currentIndex().row(), anchor_.row()};
}

void NSVLTableView::RestoreSelection(const Selection& selection) {
    const QScopedValueRollback silent(restoring_, true);
    const auto cell = [this](int row) { return model()->index(row, std::max(0, columnAt(0))); };
    setAutoScroll(false);
    // The only way to set Qt's anchor.
    setCurrentIndex(cell(selection.anchor));
    SelectRows(selection.rows);
    selectionModel()->setCurrentIndex(cell(selection.current), QItemSelectionModel::NoUpdate);
    setAutoScroll(true);
}

QItemSelectionModel::SelectionFlags NSVLTableView::selectionCommand(const QModelIndex& index,
                                                                    const QEvent* event) const {
    using enum QItemSelectionModel::SelectionFlag;
    // What the program selects doesn't depend on the keys that happen to be held.
    const auto command = event ? QTableView::selectionCommand(index, event) : ClearAndSelect | Rows;
    const bool begins = !event || event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress;
    if (begins && !command.testFlag(Current))
        anchor_ = index;
    return command;
}

void NSVLTableView::SetEmptyText(const QString& text) {
    emptyText_ = text;
    viewport()->update();
}

bool NSVLTableView::viewportEvent(QEvent* event) {
    const auto type = event->type();
    if (type == QEvent::HoverEnter || type == QEvent::HoverMove || type == QEvent::HoverLeave) {
        const int row = type == QEvent::HoverLeave ? -1 : rowAt(int(static_cast<QHoverEvent*>(event)->position().y()));
        if (std::exchange(hoveredRow_, row) != row)
            viewport()->update();
    }
    return QTableView::viewportEvent(event);
}

void NSVLTableView::scrollContentsBy(int dx, int dy) {
    QTableView::scrollContentsBy(dx, dy);
    // Or the frame of the focus would move with the rows.
    if (hasFocus() && selectionModel() && !selectionModel()->hasSelection())
        viewport()->update();
}

void NSVLTableView::paintEvent(QPaintEvent* event) {
    QTableView::paintEvent(event);
    QPainter painter(viewport());
    // Selected rows show the focus by their colour.
    if (hasFocus() && selectionModel() && !selectionModel()->hasSelection())
        Painting::Box(&painter, viewport()->rect(), {}, Theme::Current().AccentInk, 0);
    if (!model() || model()->rowCount() > 0)
        return;
    painter.setPen(Theme::Current().Secondary);
    const QMargins margins(Theme::Margin, Theme::Margin, Theme::Margin, Theme::Margin);
    painter.drawText(viewport()->rect() - margins, int(Qt::AlignCenter) | Qt::TextWordWrap, emptyText_);
}

void NSVLTableView::contextMenuEvent(QContextMenuEvent* event) {
    setFocus(Qt::MouseFocusReason);
    if (event->reason() == QContextMenuEvent::Keyboard)
        menuCell_ = currentIndex();
    else
        menuCell_ = indexAt(event->pos());
    if (!menuCell_.isValid())
        return;
    if (!selectionModel()->isRowSelected(menuCell_.row()))
        SelectRow(menuCell_.row());
    if (!selectionModel()->hasSelection())
        return;
    const QPoint place = event->reason() == QContextMenuEvent::Keyboard
                             ? viewport()->mapToGlobal(visualRect(menuCell_).bottomLeft())
                             : event->globalPos();
    Guarded([&] { MenuRequested(place); });
}

void NSVLTableView::keyPressEvent(QKeyEvent* event) {
    bool isDone = false;
    if (KeyDown)
        Guarded([&] { isDone = KeyDown(*event); });
    if (isDone)
        return;
    const QScopedValueRollback sideways(
        steppingSideways_, QList<int>{Qt::Key_Left, Qt::Key_Right, Qt::Key_Home, Qt::Key_End}.contains(event->key()));
    QTableView::keyPressEvent(event);
}

void NSVLTableView::scrollTo(const QModelIndex& index, ScrollHint hint) {
    const int left = horizontalScrollBar()->value();
    QTableView::scrollTo(index, hint);
    if (!steppingSideways_)
        horizontalScrollBar()->setValue(left);
}

void NSVLTableView::mouseDoubleClickEvent(QMouseEvent* event) {
    QTableView::mouseDoubleClickEvent(event);
    const auto cell = indexAt(event->pos());
    if (event->button() != Qt::LeftButton || !cell.isValid())
        return;
    SelectRow(cell.row());
    Guarded([&] { DoubleClicked(cell.row()); });
}

void NSVLTableView::resizeEvent(QResizeEvent* event) {
    QTableView::resizeEvent(event);
    Guarded([&] { Resized(); });
}

void NSVLTableView::selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) {
    QTableView::selectionChanged(selected, deselected);
    viewport()->update();
    if (!restoring_)
        Guarded([&] { SelectionDidChange(); });
}

} // namespace Velmora
