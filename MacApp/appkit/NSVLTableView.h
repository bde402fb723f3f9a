#pragma once

#include "base/Event.h"

#include <QAccessible>
#include <QHeaderView>
#include <QTableView>

#include <functional>
#include <optional>
#include <vector>

namespace Velmora {

/// The header of a list. It remembers where its menu was asked for: a column chosen there is inserted there.
///
/// Where it may take the keyboard, the arrows go from column to column, and Space and Return do what a click does.
class NSVLTableHeaderView final : public QHeaderView {
public:
    explicit NSVLTableHeaderView(QWidget* parent);

    /// The column under the last context click; the last one for a click beside them, and 0 without any.
    int MenuColumn() const { return menuColumn_; }

    /// What screen readers know of this column's header.
    QAccessibleInterface* GetAccessibleCell(int column) const;

    /// Raised with the place on the screen.
    Event<QPoint> MenuRequested;

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void paintSection(QPainter* painter, const QRect& rect, int column) const override;

private:
    /// The column that the keys are for.
    int GetFocusedColumn() const { return std::clamp(focusedColumn_, 0, std::max(0, count() - 1)); }

    void FocusColumn(int column);

    int menuColumn_ = 0;
    int focusedColumn_ = 0;
};

/// A list of records. A row is selected as a whole, and a context click acts on the row beneath it.
class NSVLTableView : public QTableView {
    Q_OBJECT

public:
    explicit NSVLTableView(QWidget* parent = nullptr);

    /// The menu's Copy and Paste. Lists know them by their keys.
    Q_INVOKABLE void copy();
    Q_INVOKABLE void paste();

    NSVLTableHeaderView& Header() { return *header_; }

    /// Makes the header the stop of Tab before the list.
    void LetTabReachHeader();

    void SetAllowsMultipleSelection(bool allow);

    int RowHeight() const { return verticalHeader()->defaultSectionSize(); }

    void SetRowHeight(int height);

    /// Rows that stand together, without the one at `end`.
    struct RowRange {
        int begin;
        int end;

        bool operator==(const RowRange&) const = default;
    };

    /// The runs of these rows, which must rise.
    static std::vector<RowRange> GroupIntoRanges(const std::vector<int>& rows);

    /// The selected rows from the top. A million of them are mostly one run.
    const std::vector<RowRange>& SelectedRanges() const;
    std::vector<int> SelectedRows() const;
    int SelectedRowCount() const;

    /// Selects exactly these rows, which must rise.
    void SelectRows(const std::vector<int>& rows);

    /// Where the user is in the list: all that a reset of its model forgets. -1 is no row.
    struct SelectionState {
        std::vector<RowRange> ranges;
        /// Where the arrow keys go on from.
        int currentRow = -1;
        /// Where a range begins that is selected with Shift.
        int anchorRow = -1;

        bool operator==(const SelectionState&) const = default;
    };

    SelectionState SaveSelection() const;

    /// Restoring is no change of the selection: it raises nothing, and scrolls nowhere.
    void RestoreSelection(const SelectionState& selection);

    /// What stands in the list while it has no rows.
    void SetEmptyText(const QString& text);

    const QString& EmptyText() const { return emptyText_; }

    /// The row under the pointer, or -1.
    int HoveredRow() const { return hoveredY_ ? rowAt(*hoveredY_) : -1; }

    /// Scrolls so far that the row begins at this height of the view, if the list can.
    void ScrollRowTo(int row, int top);

    /// Makes the row the only selected one and shows it.
    void SelectRow(int row);

    /// The row and column under the last context click; -1 for none.
    int MenuRow() const { return menuCell_.row(); }

    int MenuColumn() const { return menuCell_.column(); }

    /// Raised with the place on the screen, when there are selected rows for a menu to act on.
    Event<QPoint> MenuRequested;
    Event<int> DoubleClicked;
    Event<> SelectionDidChange;
    Event<> Resized;

    /// Gets each key first. What it returns true for goes no further.
    std::function<bool(const QKeyEvent&)> KeyDown;

    /// Goes to the row. Only the keys that step through the columns move the list sideways.
    void scrollTo(const QModelIndex& index, ScrollHint hint = EnsureVisible) override;

    void setModel(QAbstractItemModel* model) override;
    void setSelectionModel(QItemSelectionModel* selection) override;

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    /// Home and End go to the first and the last row, not along the cells of one.
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override;
    void rowsAboutToBeRemoved(const QModelIndex& parent, int start, int end) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index, const QEvent* event) const override;
    bool viewportEvent(QEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void paintEvent(QPaintEvent* event) override;

    /// Letters are commands here and don't search.
    void keyboardSearch(const QString&) override {}

private:
    class RowSelectionModel;

    void SelectRanges(const std::vector<RowRange>& ranges);
    /// Qt's own asks each range of the selection at each cell.
    void PaintRows(QPainter& painter, const QRect& area);
    /// Ctrl with an arrow key moves the current row and leaves the selection, so a frame shows which row that is.
    void PaintFocus(QPainter& painter);

    NSVLTableHeaderView* header_;
    QModelIndex menuCell_;
    /// The selected runs, as long as they hold. Qt copies and merges its ranges each time that it is asked.
    mutable std::optional<std::vector<RowRange>> selectedRanges_;
    /// Qt keeps its own to itself.
    mutable QPersistentModelIndex anchor_;
    bool isChangingCurrent_ = false;
    bool isRestoringSelection_ = false;
    bool isSteppingSideways_ = false;
    /// The height at which the pointer is. The row there changes when rows come and go.
    std::optional<int> hoveredY_;
    QString emptyText_;
};

} // namespace Velmora
