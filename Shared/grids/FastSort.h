#pragma once

#include "grids/SortKey.h"

#include <functional>

namespace Velmora {

/// Sorts records by the keys that `readKey` returns for them. Derived classes, such as AssetSort, choose the `readKey`
/// for the column to sort by.
template <typename T>
class FastSort {
public:
    using KeyReader = std::function<SortKey(const T&)>;

    /// Without `readKey`, all records are equal.
    FastSort(int direction, KeyReader readKey) : ascending_(direction > 0), readKey_(std::move(readKey)) {}

    bool IsAscending() const { return ascending_; }

    /// Main thread only, because this function reads the record.
    SortKey GetSortKey(const T& record) const { return readKey_ ? readKey_(record) : SortKey(); }

    /// Returns a negative number if `a` comes first.
    int Compare(const T& a, const T& b) const {
        const int order = SortKey::Compare(GetSortKey(a), GetSortKey(b));
        return ascending_ ? order : -order;
    }

    /// Sorts the records and blocks the thread meanwhile. For a long list, add the keys to a SortKeys object instead,
    /// and sort them on the thread pool.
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
