#include "appkit/NSVLTableView.h"

#include "appkit/AccessibleParts.h"
#include "appkit/Guard.h"
#include "appkit/ThemePainting.h"

#include <QContextMenuEvent>
#include <QScopedValueRollback>
#include <QScrollBar>

namespace Velmora {

std::vector<NSVLTableView::RowRange> NSVLTableView::GroupIntoRanges(const std::vector<int>& rows) {
    std::vector<RowRange> ranges;
    for (const int row : rows)
        if (!ranges.empty() && ranges.back().end == row)
            ++ranges.back().end;
        else
            ranges.push_back({row, row + 1});
    return ranges;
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
    QPoint menuPosition = event->globalPos();
    int column = logicalIndexAt(event->pos());
    if (event->reason() == QContextMenuEvent::Keyboard) {
        column = GetFocusedColumn();
        menuPosition = mapToGlobal(QPoint(std::max(0, sectionViewportPosition(column)), height()));
    }
    menuColumn_ = column >= 0 ? column : std::max(0, count() - 1);
    RunCatchingExceptions([&] { MenuRequested(menuPosition); });
}

void NSVLTableHeaderView::focusInEvent(QFocusEvent* event) {
    QHeaderView::focusInEvent(event);
    FocusColumn(GetFocusedColumn());
}

void NSVLTableHeaderView::keyPressEvent(QKeyEvent* event) {
    // Don't pass any key on to the list. It would run commands on the selected rows, although the user is working in
    // the header.
    switch (event->key()) {
    case Qt::Key_Left:
        return FocusColumn(GetFocusedColumn() - 1);
    case Qt::Key_Right:
        return FocusColumn(GetFocusedColumn() + 1);
    case Qt::Key_Home:
        return FocusColumn(0);
    case Qt::Key_End:
        return FocusColumn(count() - 1);
    case Qt::Key_Space:
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (!event->isAutoRepeat() && count() > 0)
            Q_EMIT sectionClicked(GetFocusedColumn());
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

void NSVLTableHeaderView::FocusColumn(int column) {
    focusedColumn_ = column;
    focusedColumn_ = GetFocusedColumn();
    viewport()->update();
    if (count() == 0)
        return;
    auto* list = static_cast<NSVLTableView*>(parentWidget());
    auto* bar = list->horizontalScrollBar();
    const int left = sectionPosition(focusedColumn_), right = left + sectionSize(focusedColumn_);
    bar->setValue(std::min(left, std::max(bar->value(), right - viewport()->width())));
    // Qt reports the focus of the whole header right after focusInEvent. Report the column later, because screen
    // readers follow the last report.
    QMetaObject::invokeMethod(
        this,
        [this] {
            if (!hasFocus() || !QAccessible::isActive())
                return;
            if (auto* cell = GetAccessibleCell(GetFocusedColumn())) {
                QAccessibleEvent focus(cell, QAccessible::Focus);
                QAccessible::updateAccessibility(&focus);
            }
        },
        Qt::QueuedConnection);
}

QAccessibleInterface* NSVLTableHeaderView::GetAccessibleCell(int column) const {
    auto* list = QAccessible::queryAccessibleInterface(parentWidget());
    // Child 0 is the corner above the row header, which Qt counts although it is hidden.
    return list ? list->child(column + 1) : nullptr;
}

void NSVLTableHeaderView::paintSection(QPainter* painter, const QRect& rect, int column) const {
    QHeaderView::paintSection(painter, rect, column);
    if (column == GetFocusedColumn() && Painting::HasKeyboardFocus(*this))
        Painting::DrawFocusRing(painter, rect);
}

/// A selection model that is fast even with tens of thousands of selected ranges. If one selection replaces another, Qt
/// compares each old range with each new one, which would take minutes. So this class first clears the old selection
/// without a signal. If nothing new is selected afterwards, Qt sends no signal at all, so this class sends one.
class NSVLTableView::RowSelectionModel final : public QItemSelectionModel {
public:
    RowSelectionModel(QAbstractItemModel& rows, const NSVLTableView& list)
        : QItemSelectionModel(&rows, &rows), list_(list) {
        connect(this, &QItemSelectionModel::selectionChanged, [this] { hasSignaledChange_ = true; });
    }

    using QItemSelectionModel::select;

    void select(const QItemSelection& selection, SelectionFlags command) override {
        const bool replaces = command.testFlag(Select) && command & (Clear | Current);
        if (replaces && (selection.size() > 1 || list_.SelectedRanges().size() > 1)) {
            const QSignalBlocker silent(this);
            QItemSelectionModel::select(QItemSelection(), command);
            hasSignaledChange_ = false;
        }
        QItemSelectionModel::select(selection, command);
        if (!hasSignaledChange_)
            Q_EMIT selectionChanged({}, {});
    }

private:
    const NSVLTableView& list_;
    bool hasSignaledChange_ = true;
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
    // Let the header keep its own selection model, which is empty. With the list's model, the header would check each
    // selected row at each paint, to find out whether a column is selected.
    QItemSelectionModel* headerSelection = header_->selectionModel();
    QTableView::setSelectionModel(selection);
    header_->setSelectionModel(headerSelection);
}

void NSVLTableView::setModel(QAbstractItemModel* model) {
    QTableView::setModel(model);
    selectedRanges_.reset();
    if (!model)
        return;
    const std::unique_ptr<QItemSelectionModel> defaultSelection(selectionModel());
    setSelectionModel(new RowSelectionModel(*model, *this));
    // If rows are added or removed, the selected rows may get other numbers. Qt signals a change of the selection only
    // if selected rows are removed, so forget the stored ranges here.
    const auto forgetRanges = [this] { selectedRanges_.reset(); };
    connect(model, &QAbstractItemModel::rowsInserted, this, forgetRanges);
    connect(model, &QAbstractItemModel::rowsRemoved, this, forgetRanges);
    connect(model, &QAbstractItemModel::modelReset, this, forgetRanges);
}

auto NSVLTableView::SelectedRanges() const -> const std::vector<RowRange>& {
    if (selectedRanges_)
        return *selectedRanges_;
    std::vector<RowRange>& merged = selectedRanges_.emplace();
    if (!selectionModel())
        return merged;
    std::vector<RowRange> ranges;
    for (const auto& range : selectionModel()->selection())
        ranges.push_back({range.top(), range.bottom() + 1});
    std::ranges::sort(ranges, {}, &RowRange::begin);
    for (const RowRange& range : ranges)
        if (!merged.empty() && range.begin <= merged.back().end)
            merged.back().end = std::max(merged.back().end, range.end);
        else
            merged.push_back(range);
    return merged;
}

std::vector<int> NSVLTableView::SelectedRows() const {
    std::vector<int> rows;
    for (const auto [begin, end] : SelectedRanges())
        for (int row = begin; row < end; ++row)
            rows.push_back(row);
    return rows;
}

int NSVLTableView::SelectedRowCount() const {
    int count = 0;
    for (const auto [begin, end] : SelectedRanges())
        count += end - begin;
    return count;
}

void NSVLTableView::SelectRows(const std::vector<int>& rows) {
    SelectRanges(GroupIntoRanges(rows));
}

void NSVLTableView::SelectRanges(const std::vector<RowRange>& ranges) {
    using enum QItemSelectionModel::SelectionFlag;
    QItemSelection selection;
    selection.reserve(qsizetype(ranges.size()));
    const int lastColumn = model()->columnCount() - 1;
    for (const auto [begin, end] : ranges)
        selection.append(QItemSelectionRange(model()->index(begin, 0), model()->index(end - 1, lastColumn)));
    selectionModel()->select(selection, ClearAndSelect);
}

void NSVLTableView::SelectRow(int row) {
    const auto cell = model()->index(row, std::max(0, columnAt(0)));
    // Make this row the anchor, from which a click with Shift selects a range. Since Qt 6.8, setCurrentIndex does this
    // only if the current cell changes. So unset the current cell first.
    selectionModel()->setCurrentIndex({}, QItemSelectionModel::NoUpdate);
    setCurrentIndex(cell);
    scrollTo(cell);
}

NSVLTableView::SelectionState NSVLTableView::SaveSelection() const {
    return {SelectedRanges(), currentIndex().row(), anchor_.row()};
}

void NSVLTableView::RestoreSelection(const SelectionState& selection) {
    const QScopedValueRollback silent(isRestoringSelection_, true);
    const auto cell = [this](int row) { return model()->index(row, std::max(0, columnAt(0))); };
    setAutoScroll(false);
    // Qt has no function that sets the row from which a click with Shift selects a range. So make that row the current
    // one first, which has this effect.
    setCurrentIndex(cell(selection.anchorRow));
    SelectRanges(selection.ranges);
    selectedRanges_ = selection.ranges;
    selectionModel()->setCurrentIndex(cell(selection.currentRow), QItemSelectionModel::NoUpdate);
    setAutoScroll(true);
}

QItemSelectionModel::SelectionFlags NSVLTableView::selectionCommand(const QModelIndex& index,
                                                                    const QEvent* event) const {
    using enum QItemSelectionModel::SelectionFlag;
    // Since Qt 6.8, currentChanged calls this function, too. Unless the result is SelectCurrent, Qt then lets `index`
    // begin the range that a click with Shift selects. Only `anchor_` may begin this range.
    if (isChangingCurrent_)
        return index == anchor_ ? ClearAndSelect : SelectCurrent;
    // If there is no event, the program itself selects rows. So ignore Shift and Ctrl, which the user may be holding.
    const auto command = event ? QTableView::selectionCommand(index, event) : ClearAndSelect | Rows;
    const bool startsRange = !event || event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress;
    if (startsRange && !command.testFlag(Current))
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
        const int previousRow = HoveredRow();
        const QPointF position = static_cast<QHoverEvent*>(event)->position();
        // Compare positions on the screen. The list itself may also move, for example when the progress of an import
        // appears below it.
        const QPointF screenPosition = viewport()->mapToGlobal(position);
        if (type == QEvent::HoverEnter || !hoveredY_) {
            mouseEntry_ = screenPosition;
            hasMouseMoved_ = false;
        }
        constexpr int MinMovement = 10;
        hasMouseMoved_ |= (screenPosition - mouseEntry_).manhattanLength() >= MinMovement;
        hoveredY_.reset();
        if (type != QEvent::HoverLeave)
            hoveredY_ = int(position.y());
        if (HoveredRow() != previousRow)
            viewport()->update();
    }
    return QTableView::viewportEvent(event);
}

void NSVLTableView::scrollContentsBy(int dx, int dy) {
    QTableView::scrollContentsBy(dx, dy);
    // Repaint the whole list. Otherwise the focus frame would scroll with the cells.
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
    const QRect visibleArea = viewport()->rect();
    QRect row;
    if (const int current = currentIndex().row(); current >= 0)
        row = QRect(0, rowViewportPosition(current),
                    std::min(visibleArea.width(), header_->length() - header_->offset()), rowHeight(current));
    // If the current row isn't visible, the colour of the selected rows shows that the list has the focus. If no rows
    // are selected either, draw a frame around the whole list.
    if (row.intersects(visibleArea))
        Painting::DrawFocusRing(&painter, row, Theme::CornerRadius / 2.0);
    else if (SelectedRanges().empty())
        Painting::DrawBox(&painter, visibleArea, {}, Theme::Current().AccentText, 0);
}

void NSVLTableView::PaintRows(QPainter& painter, const QRect& area) {
    const auto& selected = SelectedRanges();
    const auto isSelected = [&](int row) {
        const auto next = std::ranges::upper_bound(selected, row, {}, &RowRange::begin);
        return next != selected.begin() && row < std::prev(next)->end;
    };
    QStyleOptionViewItem baseOption;
    initViewItemOption(&baseOption);
    baseOption.state.setFlag(QStyle::State_HasFocus, false);
    const int left = std::max(0, columnAt(area.left()));
    const int rows = model()->rowCount(), columns = model()->columnCount();
    for (int row = rowAt(area.top()); row >= 0 && row < rows && rowViewportPosition(row) <= area.bottom(); ++row) {
        QStyleOptionViewItem option = baseOption;
        option.state.setFlag(QStyle::State_Selected, isSelected(row));
        option.features.setFlag(QStyleOptionViewItem::Alternate, alternatingRowColors() && row % 2 == 1);
        for (int column = left; column < columns && columnViewportPosition(column) <= area.right(); ++column) {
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
    // The current row may not be selected: Select All sets no current row, and a Ctrl+click can deselect it. In this
    // case, open the menu at the first selected row.
    if (isByKey && selectionModel()->hasSelection()
        && !(menuCell_.isValid() && selectionModel()->isRowSelected(menuCell_.row())))
        menuCell_ = model()->index(SelectedRanges().front().begin, 0);
    if (!menuCell_.isValid())
        return;
    if (!selectionModel()->isRowSelected(menuCell_.row()))
        SelectRow(menuCell_.row());
    if (!selectionModel()->hasSelection())
        return;
    QPoint menuPosition = event->globalPos();
    if (isByKey) {
        // Keep the menu within the list, even if its row is scrolled out of view.
        const QRect visibleArea = viewport()->rect();
        const QPoint cellBottom = visualRect(menuCell_).bottomLeft();
        menuPosition =
            viewport()->mapToGlobal(QPoint(std::clamp(cellBottom.x(), visibleArea.left(), visibleArea.right()),
                                           std::clamp(cellBottom.y(), visibleArea.top(), visibleArea.bottom())));
    }
    RunCatchingExceptions([&] { MenuRequested(menuPosition); });
}

void NSVLTableView::keyPressEvent(QKeyEvent* event) {
    // Qt opens the context menu only with the menu key, which many keyboards lack. So support Shift+F10, too.
    if (event->keyCombination() == QKeyCombination(Qt::SHIFT, Qt::Key_F10)) {
        QContextMenuEvent menu(QContextMenuEvent::Keyboard, {}, {});
        return contextMenuEvent(&menu);
    }
    bool isDone = false;
    if (KeyDown)
        RunCatchingExceptions([&] { isDone = KeyDown(*event); });
    if (isDone)
        return;
    const QScopedValueRollback sideways(isSteppingSideways_,
                                        event->key() == Qt::Key_Left || event->key() == Qt::Key_Right);
    if (event->key() != Qt::Key_Home && event->key() != Qt::Key_End)
        return QTableView::keyPressEvent(event);
    // Ignore Ctrl. With Ctrl, Qt would scroll to the first or last row, but leave the selection where it was. The user
    // wouldn't see the selected rows, and the next command would change them.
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
    if (!isSteppingSideways_)
        horizontalScrollBar()->setValue(left);
}

void NSVLTableView::ScrollRowTo(int row, int top) {
    // Update the scroll bar first. Its range may still be that of the previous rows.
    updateGeometries();
    auto* bar = verticalScrollBar();
    bar->setValue(bar->value() + rowViewportPosition(row) - top);
}

void NSVLTableView::mouseDoubleClickEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return QTableView::mouseDoubleClickEvent(event);
    // Use the row that the first click has selected, because another row may have moved under the pointer since. If the
    // first click was below the last row, `anchor_` is invalid, and the double click does nothing.
    const int clickedRow = anchor_.isValid() ? currentIndex().row() : -1;
    if (const auto cell = indexAt(event->position().toPoint()); cell.flags().testFlag(Qt::ItemIsUserCheckable)) {
        if (cell.row() != clickedRow)
            return;
        // Treat a double click on a check box as two clicks. The second one undoes the first.
        QMouseEvent press(QEvent::MouseButtonPress, event->position(), event->scenePosition(), event->globalPosition(),
                          event->button(), event->buttons(), event->modifiers());
        return mousePressEvent(&press);
    }
    if (clickedRow < 0 || !selectionModel()->isRowSelected(clickedRow))
        return;
    SelectRow(clickedRow);
    RunCatchingExceptions([&] { DoubleClicked(clickedRow); });
}

void NSVLTableView::resizeEvent(QResizeEvent* event) {
    QTableView::resizeEvent(event);
    RunCatchingExceptions([&] { Resized(); });
}

void NSVLTableView::rowsAboutToBeRemoved(const QModelIndex& parent, int start, int end) {
    // If the list allows only one selected row and this row is removed, Qt selects the next one, although the user
    // hasn't chosen it. To prevent this, allow several selected rows during the removal.
    const auto mode = selectionMode();
    setSelectionMode(ExtendedSelection);
    QTableView::rowsAboutToBeRemoved(parent, start, end);
    setSelectionMode(mode);
}

void NSVLTableView::currentChanged(const QModelIndex& current, const QModelIndex& previous) {
    const QScopedValueRollback changing(isChangingCurrent_, true);
    // Call QTableView's function only if the list has the focus. That function tells screen readers (at least in Qt
    // 6.4) that the row has the focus, even if the user is typing elsewhere.
    if (hasFocus()) {
        ReportNameChangesToScreenReader(*this);
        QTableView::currentChanged(current, previous);
    } else {
        QAbstractItemView::currentChanged(current, previous);
    }
    // Repaint the whole list. Qt repaints only the old and the new current cell, but the focus frame surrounds the
    // whole row.
    viewport()->update();
}

void NSVLTableView::selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) {
    selectedRanges_.reset();
    // Pass on only the first cell of each selection. Qt would list all selected cells, just to tell screen readers
    // about the first one.
    const auto firstCellOf = [](const QItemSelection& cells) {
        return cells.isEmpty() ? cells : QItemSelection(cells[0].topLeft(), cells[0].topLeft());
    };
    QTableView::selectionChanged(firstCellOf(selected), firstCellOf(deselected));
    viewport()->update();
    if (!isRestoringSelection_)
        RunCatchingExceptions([&] { SelectionDidChange(); });
}

} // namespace Velmora
