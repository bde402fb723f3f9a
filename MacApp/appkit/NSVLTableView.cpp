#include "appkit/NSVLTableView.h"

#include "appkit/AccessibleParts.h"
#include "appkit/Guard.h"
#include "appkit/ThemePainting.h"

#include <QContextMenuEvent>
#include <QScopedValueRollback>
#include <QScrollBar>

namespace Velmora {

std::vector<NSVLTableView::Run> NSVLTableView::RunsOf(const std::vector<int>& rows) {
    std::vector<Run> runs;
    for (const int row : rows)
        if (!runs.empty() && runs.back().end == row)
            ++runs.back().end;
        else
            runs.push_back({row, row + 1});
    return runs;
}

NSVLTableHeaderView::NSVLTableHeaderView(QWidget* parent) : QHeaderView(Qt::Horizontal, parent) {
    setObjectName("header");
    setSectionsClickable(true);
    setHighlightSections(false);
    setStretchLastSection(false);
    setMinimumSectionSize(24);
    setFixedHeight(Theme::RowHeight);
    setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
}

void NSVLTableHeaderView::contextMenuEvent(QContextMenuEvent* event) {
    QPoint place = event->globalPos();
    int column = logicalIndexAt(event->pos());
    if (event->reason() == QContextMenuEvent::Keyboard) {
        column = Current();
        place = mapToGlobal(QPoint(std::max(0, sectionViewportPosition(column)), height()));
    }
    menuColumn_ = column >= 0 ? column : std::max(0, count() - 1);
    Guarded([&] { MenuRequested(place); });
}

void NSVLTableHeaderView::focusInEvent(QFocusEvent* event) {
    QHeaderView::focusInEvent(event);
    GoTo(Current());
}

void NSVLTableHeaderView::keyPressEvent(QKeyEvent* event) {
    // No other key goes on to the list: its commands are about selected rows, which nobody looks at here.
    switch (event->key()) {
    case Qt::Key_Left:
        return GoTo(Current() - 1);
    case Qt::Key_Right:
        return GoTo(Current() + 1);
    case Qt::Key_Home:
        return GoTo(0);
    case Qt::Key_End:
        return GoTo(count() - 1);
    case Qt::Key_Space:
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (!event->isAutoRepeat() && count() > 0)
            Q_EMIT sectionClicked(Current());
        return;
    case Qt::Key_F10:
        if (event->modifiers() == Qt::ShiftModifier) {
            QContextMenuEvent menu(QContextMenuEvent::Keyboard, {}, {});
            contextMenuEvent(&menu);
        }
        return;
    default:
        return;
    }
}

void NSVLTableHeaderView::GoTo(int column) {
    current_ = column;
    current_ = Current();
    viewport()->update();
    if (count() == 0)
        return;
    auto* list = static_cast<NSVLTableView*>(parentWidget());
    auto* bar = list->horizontalScrollBar();
    const int left = sectionPosition(current_), right = left + sectionSize(current_);
    bar->setValue(std::min(left, std::max(bar->value(), right - viewport()->width())));
    // Qt tells screen readers of the header as a whole, right after focusInEvent.
    QMetaObject::invokeMethod(
        this,
        [this] {
            if (!hasFocus() || !QAccessible::isActive())
                return;
            if (auto* cell = AccessibleCell(Current())) {
                QAccessibleEvent focus(cell, QAccessible::Focus);
                QAccessible::updateAccessibility(&focus);
            }
        },
        Qt::QueuedConnection);
}

QAccessibleInterface* NSVLTableHeaderView::AccessibleCell(int column) const {
    auto* list = QAccessible::queryAccessibleInterface(parentWidget());
    // Qt counts the header of the rows, too, though it is hidden.
    return list ? list->child(column + 1) : nullptr;
}

void NSVLTableHeaderView::paintSection(QPainter* painter, const QRect& rect, int column) const {
    QHeaderView::paintSection(painter, rect, column);
    if (column == Current() && Painting::HasKeyboardFocus(*this))
        Painting::FocusRing(painter, rect);
}

/// Where a selection replaces another one, Qt compares each range of the one with each of the other, which takes
/// minutes when there are tens of thousands. So this first takes away, without a word, what goes. When Qt finds nothing
/// else to tell of then, it tells of that.
class NSVLTableView::RowSelection final : public QItemSelectionModel {
public:
    RowSelection(QAbstractItemModel& rows, const NSVLTableView& list) : QItemSelectionModel(&rows, &rows), list_(list) {
        connect(this, &QItemSelectionModel::selectionChanged, [this] { isTold_ = true; });
    }

    using QItemSelectionModel::select;

    void select(const QItemSelection& selection, SelectionFlags command) override {
        const bool replaces = command.testFlag(Select) && command & (Clear | Current);
        if (replaces && (selection.size() > 1 || list_.SelectedRuns().size() > 1)) {
            const QSignalBlocker silent(this);
            QItemSelectionModel::select(QItemSelection(), command);
            isTold_ = false;
        }
        QItemSelectionModel::select(selection, command);
        if (!isTold_)
            Q_EMIT selectionChanged({}, {});
    }

private:
    const NSVLTableView& list_;
    bool isTold_ = true;
};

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

void NSVLTableView::LetTabReachHeader() {
    header_->setFocusPolicy(Qt::TabFocus);
    setTabOrder(header_, this);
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

void NSVLTableView::setModel(QAbstractItemModel* model) {
    QTableView::setModel(model);
    runs_.reset();
    if (!model)
        return;
    const std::unique_ptr<QItemSelectionModel> plain(selectionModel());
    setSelectionModel(new RowSelection(*model, *this));
    // The selection moves with its rows, and tells of it only when some are taken from it.
    const auto forget = [this] { runs_.reset(); };
    connect(model, &QAbstractItemModel::rowsInserted, this, forget);
    connect(model, &QAbstractItemModel::rowsRemoved, this, forget);
    connect(model, &QAbstractItemModel::modelReset, this, forget);
}

auto NSVLTableView::SelectedRuns() const -> const std::vector<Run>& {
    if (runs_)
        return *runs_;
    std::vector<Run>& runs = runs_.emplace();
    if (!selectionModel())
        return runs;
    std::vector<Run> ranges;
    for (const auto& range : selectionModel()->selection())
        ranges.push_back({range.top(), range.bottom() + 1});
    std::ranges::sort(ranges, {}, &Run::begin);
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
    SelectRuns(RunsOf(rows));
}

void NSVLTableView::SelectRuns(const std::vector<Run>& runs) {
    using enum QItemSelectionModel::SelectionFlag;
    QItemSelection selection;
    selection.reserve(qsizetype(runs.size()));
    const int lastColumn = model()->columnCount() - 1;
    for (const auto [begin, end] : runs)
        selection.append(QItemSelectionRange(model()->index(begin, 0), model()->index(end - 1, lastColumn)));
    selectionModel()->select(selection, ClearAndSelect);
}

void NSVLTableView::SelectRow(int row) {
    const auto cell = model()->index(row, std::max(0, columnAt(0)));
    // From Qt 6.8 on its anchor stays where it is when this is the current cell already.
    selectionModel()->setCurrentIndex({}, QItemSelectionModel::NoUpdate);
    setCurrentIndex(cell);
    scrollTo(cell);
}

NSVLTableView::Selection NSVLTableView::SaveSelection() const {
    return {SelectedRuns(), currentIndex().row(), anchor_.row()};
}

void NSVLTableView::RestoreSelection(const Selection& selection) {
    const QScopedValueRollback silent(restoring_, true);
    const auto cell = [this](int row) { return model()->index(row, std::max(0, columnAt(0))); };
    setAutoScroll(false);
    // The only way to set Qt's anchor.
    setCurrentIndex(cell(selection.anchor));
    SelectRuns(selection.runs);
    runs_ = selection.runs;
    selectionModel()->setCurrentIndex(cell(selection.current), QItemSelectionModel::NoUpdate);
    setAutoScroll(true);
}

QItemSelectionModel::SelectionFlags NSVLTableView::selectionCommand(const QModelIndex& index,
                                                                    const QEvent* event) const {
    using enum QItemSelectionModel::SelectionFlag;
    // From Qt 6.8 on this only asks whether Shift now goes on from here.
    if (currentChanging_)
        return index == anchor_ ? ClearAndSelect : SelectCurrent;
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
        const int before = HoveredRow();
        hoveredAt_.reset();
        if (type != QEvent::HoverLeave)
            hoveredAt_ = int(static_cast<QHoverEvent*>(event)->position().y());
        if (HoveredRow() != before)
            viewport()->update();
    }
    return QTableView::viewportEvent(event);
}

void NSVLTableView::scrollContentsBy(int dx, int dy) {
    QTableView::scrollContentsBy(dx, dy);
    // Or the frame of the focus would move with the cells.
    if (Painting::HasKeyboardFocus(*this))
        viewport()->update();
}

void NSVLTableView::paintEvent(QPaintEvent* event) {
    QPainter painter(viewport());
    if (model())
        PaintRows(painter, event->rect());
    if (Painting::HasKeyboardFocus(*this))
        PaintFocus(painter);
    if (!model() || model()->rowCount() > 0)
        return;
    painter.setPen(Theme::Current().Secondary);
    const QMargins margins(Theme::Margin, Theme::Margin, Theme::Margin, Theme::Margin);
    painter.drawText(viewport()->rect() - margins, int(Qt::AlignCenter) | Qt::TextWordWrap, emptyText_);
}

void NSVLTableView::PaintFocus(QPainter& painter) {
    const QRect seen = viewport()->rect();
    QRect row;
    if (const int current = currentIndex().row(); current >= 0)
        row = QRect(0, rowViewportPosition(current), std::min(seen.width(), header_->length() - header_->offset()),
                    rowHeight(current));
    // Selected rows show by their colour that the list has the focus.
    if (row.intersects(seen))
        Painting::FocusRing(&painter, row, Theme::Radius / 2.0);
    else if (SelectedRuns().empty())
        Painting::Box(&painter, seen, {}, Theme::Current().AccentInk, 0);
}

void NSVLTableView::PaintRows(QPainter& painter, const QRect& part) {
    const auto& runs = SelectedRuns();
    const auto isSelected = [&](int row) {
        const auto next = std::ranges::upper_bound(runs, row, {}, &Run::begin);
        return next != runs.begin() && row < std::prev(next)->end;
    };
    QStyleOptionViewItem all;
    initViewItemOption(&all);
    all.state.setFlag(QStyle::State_HasFocus, false);
    const int left = std::max(0, columnAt(part.left()));
    const int rows = model()->rowCount(), columns = model()->columnCount();
    for (int row = rowAt(part.top()); row >= 0 && row < rows && rowViewportPosition(row) <= part.bottom(); ++row) {
        QStyleOptionViewItem option = all;
        option.state.setFlag(QStyle::State_Selected, isSelected(row));
        option.features.setFlag(QStyleOptionViewItem::Alternate, alternatingRowColors() && row % 2 == 1);
        for (int column = left; column < columns && columnViewportPosition(column) <= part.right(); ++column) {
            const auto cell = model()->index(row, column);
            option.rect = visualRect(cell);
            style()->drawPrimitive(QStyle::PE_PanelItemViewRow, &option, &painter, this);
            itemDelegateForIndex(cell)->paint(&painter, option, cell);
        }
    }
}

void NSVLTableView::contextMenuEvent(QContextMenuEvent* event) {
    setFocus(Qt::MouseFocusReason);
    const bool isByKey = event->reason() == QContextMenuEvent::Keyboard;
    menuCell_ = isByKey ? currentIndex() : indexAt(event->pos());
    // Select All makes no row the current one, and Ctrl+click one that it takes out of the selection.
    if (isByKey && selectionModel()->hasSelection()
        && !(menuCell_.isValid() && selectionModel()->isRowSelected(menuCell_.row())))
        menuCell_ = model()->index(SelectedRuns().front().begin, 0);
    if (!menuCell_.isValid())
        return;
    if (!selectionModel()->isRowSelected(menuCell_.row()))
        SelectRow(menuCell_.row());
    if (!selectionModel()->hasSelection())
        return;
    QPoint place = event->globalPos();
    if (isByKey) {
        // The row may be scrolled far out of sight, and the menu would be too.
        const QRect seen = viewport()->rect();
        const QPoint below = visualRect(menuCell_).bottomLeft();
        place = viewport()->mapToGlobal(
            QPoint(std::clamp(below.x(), seen.left(), seen.right()), std::clamp(below.y(), seen.top(), seen.bottom())));
    }
    Guarded([&] { MenuRequested(place); });
}

void NSVLTableView::keyPressEvent(QKeyEvent* event) {
    // Qt knows the menu key alone, which many keyboards lack.
    if (event->keyCombination() == QKeyCombination(Qt::SHIFT, Qt::Key_F10)) {
        QContextMenuEvent menu(QContextMenuEvent::Keyboard, {}, {});
        return contextMenuEvent(&menu);
    }
    bool isDone = false;
    if (KeyDown)
        Guarded([&] { isDone = KeyDown(*event); });
    if (isDone)
        return;
    const QScopedValueRollback sideways(steppingSideways_,
                                        event->key() == Qt::Key_Left || event->key() == Qt::Key_Right);
    if (event->key() != Qt::Key_Home && event->key() != Qt::Key_End)
        return QTableView::keyPressEvent(event);
    // With Ctrl Qt would leave the selection where it is, out of sight, and the next command would mean that.
    QKeyEvent press(event->type(), event->key(), event->modifiers() & ~Qt::ControlModifier);
    QTableView::keyPressEvent(&press);
}

QModelIndex NSVLTableView::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) {
    if (action != MoveHome && action != MoveEnd)
        return QTableView::moveCursor(action, modifiers);
    return model()->index(action == MoveHome ? 0 : model()->rowCount() - 1, std::max(0, columnAt(0)));
}

void NSVLTableView::scrollTo(const QModelIndex& index, ScrollHint hint) {
    const int left = horizontalScrollBar()->value();
    QTableView::scrollTo(index, hint);
    if (!steppingSideways_)
        horizontalScrollBar()->setValue(left);
}

void NSVLTableView::ScrollRowTo(int row, int top) {
    // The range of the scroll bar may still be that of the rows before.
    updateGeometries();
    auto* bar = verticalScrollBar();
    bar->setValue(bar->value() + rowViewportPosition(row) - top);
}

void NSVLTableView::mouseDoubleClickEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return QTableView::mouseDoubleClickEvent(event);
    // Another row may have come under the pointer since the first click, which chose the one that is meant. Below the
    // rows it chose none, though what was selected may still be.
    const int marked = anchor_.isValid() ? currentIndex().row() : -1;
    if (const auto cell = indexAt(event->position().toPoint()); cell.flags().testFlag(Qt::ItemIsUserCheckable)) {
        if (cell.row() != marked)
            return;
        // Ticked and unticked again.
        QMouseEvent press(QEvent::MouseButtonPress, event->position(), event->scenePosition(), event->globalPosition(),
                          event->button(), event->buttons(), event->modifiers());
        return mousePressEvent(&press);
    }
    if (marked < 0 || !selectionModel()->isRowSelected(marked))
        return;
    SelectRow(marked);
    Guarded([&] { DoubleClicked(marked); });
}

void NSVLTableView::resizeEvent(QResizeEvent* event) {
    QTableView::resizeEvent(event);
    Guarded([&] { Resized(); });
}

void NSVLTableView::rowsAboutToBeRemoved(const QModelIndex& parent, int start, int end) {
    // Where one row can be selected, Qt selects the neighbour of one that goes, whom nobody has chosen.
    const auto mode = selectionMode();
    setSelectionMode(ExtendedSelection);
    QTableView::rowsAboutToBeRemoved(parent, start, end);
    setSelectionMode(mode);
}

void NSVLTableView::currentChanged(const QModelIndex& current, const QModelIndex& previous) {
    const QScopedValueRollback changing(currentChanging_, true);
    // Qt 6.4 would tell screen readers that the row has the focus, even while the user types elsewhere.
    if (hasFocus()) {
        RenewNames(*this);
        QTableView::currentChanged(current, previous);
    } else {
        QAbstractItemView::currentChanged(current, previous);
    }
    // Qt draws only the two cells again, and the frame of the focus surrounds the row.
    viewport()->update();
}

void NSVLTableView::selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) {
    runs_.reset();
    // For a screen reader it lists each cell of these, only to tell of the first one.
    const auto firstOf = [](const QItemSelection& cells) {
        return cells.isEmpty() ? cells : QItemSelection(cells[0].topLeft(), cells[0].topLeft());
    };
    QTableView::selectionChanged(firstOf(selected), firstOf(deselected));
    viewport()->update();
    if (!restoring_)
        Guarded([&] { SelectionDidChange(); });
}

} // namespace Velmora
