#pragma once

#include "base/Event.h"

#include <algorithm>
#include <iterator>
#include <stdexcept>
#include <utility>
#include <vector>

namespace Velmora {

enum class ListAction { Add, Remove, Replace, Move, Reset };

/// A change of an ObservableList. The event CollectionChanged passes it to the listeners.
template <typename T>
struct ListChange {
    ListAction Action = ListAction::Reset;
    std::vector<T> NewItems = {};
    std::vector<T> OldItems = {};
    /// The index of the first new item, and the index of the first old item. -1 if the list doesn't report indexes.
    int NewStartingIndex = -1;
    int OldStartingIndex = -1;

    bool operator==(const ListChange&) const = default;
};

/// A list that raises CollectionChanged after each call that may change it, even if that call has added or removed no
/// item. An index outside the list throws std::out_of_range and changes nothing.
template <typename T>
class ObservableList {
public:
    Event<const ListChange<T>&> CollectionChanged;

    const std::vector<T>& Items() const { return items_; }

    int Count() const { return int(items_.size()); }

    const T& operator[](int index) const { return items_.at(size_t(index)); }

    void Add(T item) { Insert(Count(), std::move(item)); }

    void AddRange(std::vector<T> items) { InsertRange(Count(), std::move(items)); }

    void Insert(int index, T item) { InsertRange(index, {std::move(item)}); }

    void InsertRange(int index, std::vector<T> items) {
        items_.insert(CheckRangeAndGetIterator(index), items.begin(), items.end());
        CollectionChanged({.Action = ListAction::Add, .NewItems = std::move(items)});
    }

    void Set(int index, T item) {
        T old = std::exchange(items_.at(size_t(index)), item);
        CollectionChanged({ListAction::Replace, {std::move(item)}, {std::move(old)}});
    }

    void Remove(T item) {
        if (const auto found = std::ranges::find(items_, item); found != items_.end())
            items_.erase(found);
        NotifyRemoved({std::move(item)});
    }

    template <typename Predicate>
    void RemoveAll(Predicate matches) {
        std::vector<T> kept, removed;
        std::ranges::partition_copy(items_, std::back_inserter(removed), std::back_inserter(kept), matches);
        items_ = std::move(kept);
        NotifyRemoved(std::move(removed));
    }

    void RemoveAt(int index) { RemoveRange(index, 1); }

    void RemoveRange(int index, int count) {
        const auto first = CheckRangeAndGetIterator(index, count);
        std::vector<T> removed(first, first + count);
        items_.erase(first, first + count);
        NotifyRemoved(std::move(removed));
    }

    void Clear() {
        items_.clear();
        CollectionChanged({});
    }

private:
    auto CheckRangeAndGetIterator(int index, int count = 0) {
        if (index < 0 || count < 0 || count > Count() - index)
            throw std::out_of_range("The list has no such place");
        return items_.begin() + index;
    }

    void NotifyRemoved(std::vector<T> items) {
        CollectionChanged({.Action = ListAction::Remove, .OldItems = std::move(items)});
    }

    std::vector<T> items_;
};

} // namespace Velmora
