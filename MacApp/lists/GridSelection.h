#pragma once

#include "appkit/NSVLTableView.h"

#include <algorithm>
#include <memory>

namespace Velmora {

/// Remembers which records of a list are selected, and finds them again after the list has got other rows. It compares
/// only pointers and reads no record, so it may run in the thread pool.
template <typename T>
class GridSelection {
public:
    using Item = std::shared_ptr<T>;

    GridSelection(const NSVLTableView::SelectionState& selection, const std::vector<Item>& rows) {
        const auto getRecord = [&](int row) { return row >= 0 && row < int(rows.size()) ? rows[row].get() : nullptr; };
        size_t count = 0;
        for (const auto [begin, end] : selection.ranges)
            count += size_t(end - begin);
        selected_.reserve(count);
        for (const auto [begin, end] : selection.ranges)
            for (int row = begin; row < end; ++row)
                selected_.push_back(getRecord(row));
        current_ = getRecord(selection.currentRow);
        anchor_ = getRecord(selection.anchorRow);
    }

    bool IsEmpty() const { return selected_.empty() && !current_; }

    /// Returns the numbers of the rows that contain the remembered records. These records must still exist. Otherwise a
    /// new record could have the address of a deleted one, and would be selected by mistake.
    NSVLTableView::SelectionState FindIn(const std::vector<Item>& rows) const {
        auto selected = selected_;
        std::ranges::sort(selected);
        std::vector<int> selectedRows;
        NSVLTableView::SelectionState found;
        for (int row = 0; row < int(rows.size()); ++row) {
            const T* record = rows[row].get();
            if (std::ranges::binary_search(selected, record))
                selectedRows.push_back(row);
            if (record == current_)
                found.currentRow = row;
            if (record == anchor_)
                found.anchorRow = row;
        }
        found.ranges = NSVLTableView::GroupIntoRanges(selectedRows);
        if (found.currentRow < 0 && !selectedRows.empty())
            found.currentRow = selectedRows.front();
        if (found.anchorRow < 0)
            found.anchorRow = found.currentRow;
        return found;
    }

private:
    std::vector<const T*> selected_;
    const T* current_ = nullptr;
    const T* anchor_ = nullptr;
};

} // namespace Velmora
