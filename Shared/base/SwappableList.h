#pragma once

#include <algorithm>
#include <memory>
#include <vector>

namespace Velmora {

/// A list that can be replaced as a whole while somebody still walks through the old one. Main thread only. It
/// stands ready for lists that are loaded anew while they are shown.
template <typename T>
class SwappableList {
public:
    /// The list of the moment, to read and to change. It stays whole for whoever keeps the pointer.
    std::shared_ptr<std::vector<T>> List() const { return list_; }

    std::vector<T>* operator->() const { return list_.get(); }

    void SwapList(std::vector<T> list) { list_ = std::make_shared<std::vector<T>>(std::move(list)); }

    /// -1 for what is not there.
    int IndexOf(const T& item) const {
        const auto found = std::ranges::find(*list_, item);
        return found == list_->end() ? -1 : int(found - list_->begin());
    }

    /// In a sorted list: the item's place, or the complement (`~`) of the place where it would belong.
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
