#pragma once

#include "grids/SortKey.h"

#include <functional>

namespace Velmora {

/// How a list sorts: by one property of its records, up or down. Each kind of record has its own class, whose
/// constructor takes the direction (+1 or -1) and the column's `Property`, and picks what to read of a record.
template <typename T>
class FastSort {
public:
    using KeyReader = std::function<SortKey(const T&)>;

    /// Without a reader all records are equal.
    FastSort(int direction, KeyReader readKey) : ascending_(direction > 0), readKey_(std::move(readKey)) {}

    bool IsAscending() const { return ascending_; }

    /// Main thread, as it reads the record.
    SortKey GetSortKey(const T& record) const { return readKey_ ? readKey_(record) : SortKey(); }

    /// Negative when `a` comes first.
    int Compare(const T& a, const T& b) const {
        const int order = SortKey::Compare(GetSortKey(a), GetSortKey(b));
        return ascending_ ? order : -order;
    }

    /// Sorts a list of shared records at once. A window with a long list reads the keys and lets the pool sort them.
    void Sort(std::vector<std::shared_ptr<T>>& records) const {
        SortKeys keys;
        for (const auto& record : records)
            keys.Add(GetSortKey(*record));
        std::vector<std::shared_ptr<T>> sorted;
        sorted.reserve(records.size());
        for (const qint32 index : std::move(keys).GetSortedIndexes(ascending_))
            sorted.push_back(std::move(records[index]));
        records = std::move(sorted);
    }

private:
    bool ascending_;
    KeyReader readKey_;
};

} // namespace Velmora
