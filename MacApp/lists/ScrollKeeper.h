#pragma once

#include "appkit/NSVLTableView.h"

#include <QScrollBar>

#include <algorithm>
#include <functional>
#include <memory>

namespace Velmora {

/// Scrolls a list when rows are added or removed, by these rules:
///
/// - One row stays in place: the one under the mouse, or else the selected one, or else the top one.
/// - But a list that is scrolled to its top stays there, so that the user sees new rows. It only leaves its top to keep
///   the row under the mouse in place, or a row that was selected after the start of the last import.
template <typename T>
class ScrollKeeper {
public:
    using Item = std::shared_ptr<T>;

    struct Callbacks {
        /// Returns how many imports into this list have started so far.
        std::function<int()> countImports;
        /// True if a list that is scrolled to its top stays there when it gets new rows above the visible ones.
        std::function<bool()> alwaysStaysAtTop;
    };

    /// A record, and how many pixels its row is below the top edge of the view. The record is null if there is no such
    /// row.
    struct VisibleRow {
        Item record;
        int position = 0;
    };

    /// What the user sees of the list.
    struct View {
        VisibleRow rowUnderMouse;
        /// If several visible rows are selected, this is the first one.
        VisibleRow selectedRow;
        VisibleRow topRow;
        /// True if the list is scrolled to its top, or has left it only to keep a row in place.
        bool isAtTop = false;
        int rowCount = 0;
        int importCountAtSelection = 0;
    };

    /// `rows` are the records that the table shows.
    ScrollKeeper(NSVLTableView& table, const std::vector<Item>& rows, Callbacks callbacks)
        : table_(table), rows_(rows), callbacks_(std::move(callbacks)) {}

    /// Call this when a row is selected or clicked, even if it was selected before.
    void OnRowSelected() { importCountAtSelection_ = callbacks_.countImports(); }

    /// Call this before rows are added or removed, and RestoreView afterwards.
    View GetView() const {
        return {.rowUnderMouse = GetVisibleRow(table_.GetRowUserPointsAt()),
                .selectedRow = GetVisibleRow(FindSelectedRowInView()),
                .topRow = GetVisibleRow(table_.rowAt(0)),
                .isAtTop = IsAtTop(),
                .rowCount = int(rows_.size()),
                .importCountAtSelection = importCountAtSelection_};
    }

    /// Scrolls the list so that it fits the rules above. `before` may also come from the list that the same section had
    /// when the user last left it.
    void RestoreView(const View& before) {
        importCountAtSelection_ = before.importCountAtSelection;
        const bool hasNewRows = int(rows_.size()) > before.rowCount;
        if (!KeepRowInPlace(before) && before.isAtTop && hasNewRows)
            ScrollBar().setValue(0);
        SetIsAtTop(before.isAtTop);
    }

    /// Defines whether the current scroll position counts as the top of the list.
    void SetIsAtTop(bool isAtTop) { positionAfterLeavingTop_ = isAtTop ? ScrollBar().value() : 0; }

private:
    bool IsAtTop() const {
        const int scrollPosition = ScrollBar().value();
        return scrollPosition == 0 || scrollPosition == positionAfterLeavingTop_;
    }

    /// Returns false if no row has to stay in place.
    bool KeepRowInPlace(const View& before) {
        if (!before.isAtTop)
            return RestorePosition(before.rowUnderMouse) || RestorePosition(before.selectedRow)
                   || RestorePosition(before.topRow);
        if (callbacks_.alwaysStaysAtTop())
            return false;
        const bool isSelectedSinceImport = importCountAtSelection_ == callbacks_.countImports();
        return RestorePosition(before.rowUnderMouse) || (isSelectedSinceImport && RestorePosition(before.selectedRow));
    }

    /// Scrolls until the row is where it was. Returns false if the list no longer has it.
    bool RestorePosition(const VisibleRow& row) {
        const auto found = row.record ? std::ranges::find(rows_, row.record) : rows_.end();
        if (found == rows_.end())
            return false;
        table_.ScrollRowTo(int(found - rows_.begin()), row.position);
        return true;
    }

    /// Returns -1 if no selected row is in view.
    int FindSelectedRowInView() const {
        const int topRow = table_.rowAt(0), bottomRow = table_.rowAt(table_.viewport()->height() - 1);
        const auto& ranges = table_.SelectedRanges();
        const auto selected = std::ranges::find_if(ranges, [&](const auto& range) { return range.end > topRow; });
        const bool isInView = selected != ranges.end() && (bottomRow < 0 || selected->begin <= bottomRow);
        return isInView ? std::max(selected->begin, topRow) : -1;
    }

    VisibleRow GetVisibleRow(int row) const {
        if (row < 0 || row >= int(rows_.size()))
            return {};
        return {rows_[row], table_.rowViewportPosition(row)};
    }

    QScrollBar& ScrollBar() const { return *table_.verticalScrollBar(); }

    NSVLTableView& table_;
    const std::vector<Item>& rows_;
    const Callbacks callbacks_;
    /// The result of `countImports` when a row was last selected or clicked.
    int importCountAtSelection_ = 0;
    /// The scroll position of a list that has left its top only to keep a row in place. Otherwise 0.
    int positionAfterLeavingTop_ = 0;
};

} // namespace Velmora
