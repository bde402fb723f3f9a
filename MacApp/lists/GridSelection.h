#pragma once

#include "appkit/NSVLTableView.h"

#include <algorithm>
#include <memory>

namespace Velmora {

/// A list's selection by its records, so that it can be found again among other rows. It compares their addresses
/// alone, so the pool may search for a large one.
template <typename T>
class GridSelection {
public:
    using Item = std::shared_ptr<T>;

    GridSelection(const NSVLTableView::Selection& selection, const std::vector<Item>& rows) {
        const auto at = [&](int row) { return row >= 0 && row < int(rows.size()) ? rows[row].get() : nullptr; };
        size_t count = 0;
        for (const auto [begin, end] : selection.runs)
            count += size_t(end - begin);
        selected_.reserve(count);
        for (const auto [begin, end] : selection.runs)
            for (int row = begin; row < end; ++row)
                selected_.push_back(at(row));
        current_ = at(selection.current);
        anchor_ = at(selection.anchor);
    }

    bool IsEmpty() const { return selected_.empty() && !current_; }

    /// The rows that it was taken from must still be there.
    NSVLTableView::Selection Among(const std::vector<Item>& rows) const {
        auto selected = selected_;
        std::ranges::sort(selected);
        std::vector<int> places;
        NSVLTableView::Selection found;
        for (int row = 0; row < int(rows.size()); ++row) {
            const T* record = rows[row].get();
            if (std::ranges::binary_search(selected, record))
                places.push_back(row);
            if (record == current_)
                found.current = row;
            if (record == anchor_)
                found.anchor = row;
        }
        found.runs = NSVLTableView::RunsOf(places);
        if (found.current < 0 && !places.empty())
            found.current = places.front();
        if (found.anchor < 0)
            found.anchor = found.current;
        return found;
    }

private:
    std::vector<const T*> selected_;
    const T* current_ = nullptr;
    const T* anchor_ = nullptr;
};

} // namespace Velmora
