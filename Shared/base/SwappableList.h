#pragma once

#include <algorithm>
#include <memory>
#include <vector>

namespace Velmora {

/// A list that can be replaced while other code still iterates over the old one. Main thread only. So far, only tests
/// use it.
template <typename T>
class SwappableList {
public:
    /// Returns the current list, which the caller may read and change. It stays valid after SwapList, as long as the
    /// caller keeps the pointer.
    std::shared_ptr<std::vector<T>> List() const { return list_; }

    std::vector<T>* operator->() const { return list_.get(); }

    void SwapList(std::vector<T> list) { list_ = std::make_shared<std::vector<T>>(std::move(list)); }

    /// Returns -1 if the list doesn't contain the item.
    int IndexOf(const T& item) const {
        const auto found = std::ranges::find(*list_, item);
        return found == list_->end() ? -1 : int(found - list_->begin());
    }

    /// Searches a sorted list. Returns the item's index or, if the item is missing, the complement (`~`) of the index
    /// where it would be inserted.
    template <typename Less = std::ranges::less>
    int BinarySearch(const T& item, Less less = {}) const {
        const auto found = std::ranges::lower_bound(*list_, item, less);
        const int index = int(found - list_->begin());
        return found != list_->end() && !less(item, *found) ? index : ~index;
    }

private:
    std::shared_ptr<std::vector<T>> list_ = std::make_shared<std::vector<T>>();
};

} // namespace Velmora
