#pragma once

#include "appkit/NSVLTableView.h"
#include "lists/GridModel.h"

namespace Velmora {

/// Shares out the width of a list among its columns.
///
/// A width that the user has chosen is kept. Columns that still have their first one grow to what they show as far as
/// there is room, and the widest text takes what is left. Where there is little, figures, dates and statuses are no
/// wider than what they show. Heads, figures, dates and short names are never cut, since
/// half of one says nothing. Only the chosen widths are stored.
class ColumnWidths {
public:
    ColumnWidths(NSVLTableView& table, GridModel& model) : table_(table), model_(model) {}

    /// For new columns: their stored widths.
    void SetStoredWidths(std::vector<int> widths);

    /// The user has made a column wider or narrower. No other one moves before the list itself gets another width, or
    /// the border would not stay under the mouse.
    void SetUserWidth(int column, int width);

    /// Forgets the widths that the user has chosen, and makes the columns end at the list's edge. Names give way for
    /// that, the widest first. In a list that is too narrow even so, the columns never get wider in all than they were.
    void ResetAndFit();

    const std::vector<int>& GetStoredWidths() const { return storedWidths_; }

    /// In a narrow list the widest text gives way, so that this column is seen without scrolling. So do icons and the
    /// names of collections.
    void KeepColumnVisible(ColumnID column);

    /// Columns grow with what the row shows now: all for one near the top, and the one that is kept in view for any.
    /// They don't shrink, or they would never stand still.
    void WidenForRow(int row);

    /// Figures, dates and statuses grow with the rows that have come into view, as they do with those at the top.
    void OnScrolled();

    /// Looks at the texts again: in another language, or with another font.
    void MeasureColumns();

    /// Other rows have come to the top. Columns widen for them, but none narrows: they would jitter with each search.
    void WidenForNewRows();

    /// Shares out the room that there is now.
    void DistributeWidth();

    /// Whether it is just changing the widths itself.
    bool IsResizing() const { return isResizing_; }

private:
    struct WidthRange {
        int minimum;
        /// The width that shows the first rows whole.
        int preferred;
    };

    /// What a column needs to show these rows.
    WidthRange MeasureColumn(int column, int firstRow, int endRow) const;
    /// Names may be cut, figures may not.
    bool IsLeftAlignedText(int column) const;
    bool WidenForVisibleRows(bool includeLeftAlignedText);
    /// Whether the column needs more than it had.
    bool ExtendRange(int column, WidthRange range);
    /// Looks only at columns that the user has left alone.
    void FindWidestTextColumn();
    void ShrinkForVisibleColumn();

    NSVLTableView& table_;
    GridModel& model_;
    std::vector<int> storedWidths_;
    std::vector<WidthRange> ranges_;
    int widestTextColumn_ = -1;
    ColumnID visibleColumn_ = ColumnID::None;
    int measuredRows_ = 0;
    /// The width of the list for which the user has arranged the columns, or -1.
    int userArrangedAtWidth_ = -1;
    bool isResizing_ = false;
};

} // namespace Velmora
