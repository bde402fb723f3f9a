#pragma once

#include "appkit/NSVLTableView.h"
#include "lists/GridModel.h"

namespace Velmora {

/// Distributes the width of a list among its columns.
///
/// A column keeps the width that the user has given it. Each other column grows until its texts fit, if there is enough
/// space, and the widest text column gets the rest. In a narrow list, titles and names are cut off first. Headers,
/// numbers, dates and statuses are shown in full, since half a number is useless.
///
/// The program stores only the widths that the user has chosen.
class ColumnWidths {
public:
    ColumnWidths(NSVLTableView& table, GridModel& model) : table_(table), model_(model) {}

    /// Sets the width of each column from the settings. Call this function after each change of the list's columns. It
    /// fits the columns that still have their default width to their texts.
    void SetStoredWidths(std::vector<int> widths);

    /// Stores the width that the user has given to a column. The other columns keep their widths until the list itself
    /// is resized. Otherwise the border that the user is dragging would slip away from the mouse.
    void SetUserWidth(int column, int width);

    /// Forgets the widths that the user has chosen, and fits all columns into the list by narrowing the text columns,
    /// the widest first. If there are too many columns, the user must still scroll sideways.
    void ResetAndFit();

    const std::vector<int>& GetStoredWidths() const { return storedWidths_; }

    /// Makes sure that the user sees this column without scrolling sideways. In a narrow list, other columns get less
    /// width for this: the widest text column, the icons, and the names of the agency's collections.
    void SetAlwaysVisibleColumn(ColumnID column);

    /// Widens columns in which the text of this row no longer fits. For rows far down in the list, checks only the
    /// column of SetAlwaysVisibleColumn. Columns never get narrower here, or they would move all the time.
    void WidenForRow(int row);

    /// Widens the columns of numbers, dates and statuses if texts that were scrolled into view don't fit.
    void WidenAfterScrolling();

    /// Measures the texts of the first rows again, for example after a change of the language. The next DistributeWidth
    /// may then make columns narrower, too.
    void MeasureColumns();

    /// Widens columns for the rows of a reloaded list. No column gets narrower, or the columns would jump with each
    /// search.
    void WidenForNewRows();

    /// Distributes the current width of the list among its columns.
    void DistributeWidth();

    /// True while this class resizes columns. At any other time, it is the user who does.
    bool IsResizing() const { return isResizing_; }

private:
    struct WidthRange {
        int minimum;
        /// The width at which the measured texts fit. The column gets it if there is enough space.
        int preferred;
    };

    /// Returns the width that the column needs for these rows. The row `endRow` isn't included.
    WidthRange MeasureColumn(int column, int firstRow, int endRow) const;
    /// True for titles, names and similar texts, which may be cut off. Numbers, dates and statuses aren't aligned to
    /// the left.
    bool IsLeftAlignedText(int column) const;
    /// Raises the width ranges of columns in which texts of the visible rows don't fit. Returns true if there were any.
    /// The columns themselves get wider only in DistributeWidth.
    bool WidenForVisibleRows(bool includeLeftAlignedText);
    /// Raises the column's minimum and preferred width to those of `range`, if they are larger. Returns true if they
    /// were.
    bool ExtendRange(int column, WidthRange range);
    /// Finds the text column that gets the unused width. It is never a column whose width the user has changed.
    void FindWidestTextColumn();
    void ShrinkOthersForAlwaysVisibleColumn();

    NSVLTableView& table_;
    GridModel& model_;
    std::vector<int> storedWidths_;
    std::vector<WidthRange> ranges_;
    int widestTextColumn_ = -1;
    ColumnID alwaysVisibleColumn_ = ColumnID::None;
    int measuredRows_ = 0;
    /// The width of the list when the user last resized a column. While the list has this width, DistributeWidth
    /// changes no column. -1 if the list was resized or got other columns since.
    int userArrangedAtWidth_ = -1;
    bool isResizing_ = false;
};

} // namespace Velmora
