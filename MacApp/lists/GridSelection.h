#pragma once

#include "appkit/NSVLTableView.h"

#include <memory>
#include <unordered_set>

namespace Velmora {

/// A list's selection by its records, so that it can be found again among other rows.
template <typename T>
class GridSelection {
public:
    using Item = std::shared_ptr<T>;

    GridSelection(const NSVLTableView::Selection& selection, const std::vector<Item>& rows) {
        const auto at = [&](int row) { return row >= 0 && row < int(rows.size()) ? rows[row].get() : nullptr; };
        for (const int row : selection.rows)
            selected_.insert(at(row));
        current_ = at(selection.current);
        anchor_ = at(selection.anchor);
    }

    /// The rows that it was taken from must still be there.
    NSVLTableView::Selection Among(const std::vector<Item>& rows) const {
        NSVLTableView::Selection found;
        if (selected_.empty() && !current_)
            return found;
        for (int row = 0; row < int(rows.size()); ++row) {
            const T* record = rows[row].get();
            if (selected_.contains(record))
                found.rows.push_back(row);
            if (record == current_)
                found.current = row;
            if (record == anchor_)
                found.anchor = row;
        }
        if (found.current < 0 && !found.rows.empty())
            found.current = found.rows.front();
        if (found.anchor < 0)
            found.anchor = found.current;
        return found;
    }

private:
    std::unordered_set<const T*> selected_;
    const T* current_ = nullptr;
    const T* anchor_ = nullptr;
};

} // namespace Velmora
