#pragma once

#include "base/Event.h"

#include <QAccessible>
#include <QHeaderView>
#include <QTableView>

#include <functional>
#include <optional>
#include <vector>

namespace Velmora {

/// The header of a list. Its context menu can add columns, so the header remembers which column the user clicked: new
/// columns appear there.
///
/// After LetTabReachHeader, the header can have the keyboard focus. The arrow keys then move between its columns, and
/// Space and Return act like a click.
class NSVLTableHeaderView final : public QHeaderView {
public:
    explicit NSVLTableHeaderView(QWidget* parent);

    /// Returns the column in which the user last opened the context menu. If that was to the right of all columns,
    /// returns the last one. Returns 0 if the header has no columns.
    int MenuColumn() const { return menuColumn_; }

    /// Returns the accessible object of this column's header.
    QAccessibleInterface* GetAccessibleCell(int column) const;

    /// The user wants to open the header's context menu at this position of the screen.
    Event<QPoint> MenuRequested;

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void paintSection(QPainter* painter, const QRect& rect, int column) const override;

private:
    /// Returns the column that the next key press is for.
    int GetFocusedColumn() const { return std::clamp(focusedColumn_, 0, std::max(0, count() - 1)); }

    void FocusColumn(int column);

    int menuColumn_ = 0;
    int focusedColumn_ = 0;
};

/// A list of records. The user always selects whole rows. A right click also selects the row under the pointer, unless
/// it is already selected.
class NSVLTableView : public QTableView {
    Q_OBJECT

public:
    explicit NSVLTableView(QWidget* parent = nullptr);

    /// The Edit menu's commands Copy and Paste call these functions, which simulate Ctrl+C and Ctrl+V. Each list
    /// handles these keys in KeyDown.
    Q_INVOKABLE void copy();
    Q_INVOKABLE void paste();

    NSVLTableHeaderView& Header() { return *header_; }

    /// Lets the user focus the header with Tab, just before the list.
    void LetTabReachHeader();

    void SetAllowsMultipleSelection(bool allow);

    int RowHeight() const { return verticalHeader()->defaultSectionSize(); }

    void SetRowHeight(int height);

    /// Consecutive rows. `end` is the row after the last one.
    struct RowRange {
        int begin;
        int end;

        bool operator==(const RowRange&) const = default;
    };

    /// Combines consecutive rows into ranges. `rows` must be sorted.
    static std::vector<RowRange> GroupIntoRanges(const std::vector<int>& rows);

    /// Returns the selected rows as sorted ranges. This is faster than SelectedRows: even a million selected rows are
    /// usually just one range.
    const std::vector<RowRange>& SelectedRanges() const;
    std::vector<int> SelectedRows() const;
    int SelectedRowCount() const;

    /// Selects only these rows. `rows` must be sorted.
    void SelectRows(const std::vector<int>& rows);

    /// The selected rows and the current row. The list forgets them when its model is reset, so save them before and
    /// restore them afterwards. -1 means that there is no such row.
    struct SelectionState {
        std::vector<RowRange> ranges;
        /// The row from which the arrow keys continue.
        int currentRow = -1;
        /// The row from which a click with Shift selects a range.
        int anchorRow = -1;

        bool operator==(const SelectionState&) const = default;
    };

    SelectionState SaveSelection() const;

    /// Restores the selection without scrolling or raising SelectionDidChange.
    void RestoreSelection(const SelectionState& selection);

    /// Sets the text that appears while the list has no rows.
    void SetEmptyText(const QString& text);

    const QString& EmptyText() const { return emptyText_; }

    /// Returns the row under the mouse pointer, or -1.
    int HoveredRow() const { return hoveredY_ ? rowAt(*hoveredY_) : -1; }

    /// Returns the same as HoveredRow, but -1 until the user has moved the mouse inside the list. After files were
    /// dropped on the list, for example, the pointer only happens to be over a row.
    int GetRowUserPointsAt() const { return hasMouseMoved_ ? HoveredRow() : -1; }

    /// Scrolls until the top of this row is `top` pixels below the top of the list, or as far as possible.
    void ScrollRowTo(int row, int top);

    /// Selects only this row, and scrolls to it.
    void SelectRow(int row);

    /// Returns the row on which the user last opened the context menu, or -1.
    int MenuRow() const { return menuCell_.row(); }

    int MenuColumn() const { return menuCell_.column(); }

    /// The user wants to open the context menu of the selected rows at this position of the screen.
    Event<QPoint> MenuRequested;
    Event<int> DoubleClicked;
    Event<> SelectionDidChange;
    Event<> Resized;

    /// Called before the list handles a key. If this function returns true, the list ignores the key.
    std::function<bool(const QKeyEvent&)> KeyDown;

    /// Scrolls vertically to the row. The list scrolls sideways only if the user has pressed the left or right arrow
    /// key.
    void scrollTo(const QModelIndex& index, ScrollHint hint = EnsureVisible) override;

    void setModel(QAbstractItemModel* model) override;
    void setSelectionModel(QItemSelectionModel* selection) override;

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    /// Makes Home and End move to the first and last row. In Qt, they move to the first and last cell of the current
    /// row.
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

    /// Letters are commands in our lists. By default, Qt would search for a row that begins with them.
    void keyboardSearch(const QString&) override {}

private:
    class RowSelectionModel;

    void SelectRanges(const std::vector<RowRange>& ranges);
    /// Paints the rows. Qt's own function gets slow with many selected ranges, because it checks all of them for each
    /// cell.
    void PaintRows(QPainter& painter, const QRect& area);
    /// Paints a frame around the current row. Users need to see this row, because Ctrl with an arrow key moves it
    /// without changing the selection.
    void PaintFocus(QPainter& painter);

    NSVLTableHeaderView* header_;
    QModelIndex menuCell_;
    /// The result of SelectedRanges, until the selection changes. Qt's own function is slow, because it copies and
    /// merges all ranges at each call.
    mutable std::optional<std::vector<RowRange>> selectedRanges_;
    /// The row from which a click with Shift selects a range. Qt stores this row, too, but has no function that returns
    /// it.
    mutable QPersistentModelIndex anchor_;
    bool isChangingCurrent_ = false;
    bool isRestoringSelection_ = false;
    bool isSteppingSideways_ = false;
    /// The vertical position of the mouse pointer. The list doesn't store the row under the pointer, because this may
    /// be another one after rows are added or removed.
    std::optional<int> hoveredY_;
    /// Where on the screen the mouse pointer has entered the list.
    QPointF mouseEntry_;
    /// True if the pointer has moved away from `mouseEntry_` since.
    bool hasMouseMoved_ = false;
    QString emptyText_;
};

} // namespace Velmora
