#pragma once

#include "base/ObservableList.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"

namespace Velmora {

/// A list that also reports the index of each change, and raises its event on the main thread. An index outside the
/// list throws std::out_of_range and changes nothing. So far, only tests use this class.
template <typename T>
class ObservableCollectionEx {
public:
    using Change = ListChange<T>;

    Event<const Change&>& CollectionChanged() { return *changed_; }

    const std::vector<T>& Items() const { return list_.Items(); }

    void Add(T item) { Insert(list_.Count(), std::move(item)); }

    void Insert(int index, T item) {
        list_.Insert(index, item);
        OnCollectionChanged({ListAction::Add, {std::move(item)}, {}, index});
    }

    void RemoveAt(int index) {
        T old = list_[index];
        list_.RemoveAt(index);
        OnCollectionChanged({ListAction::Remove, {}, {std::move(old)}, -1, index});
    }

    void Set(int index, T item) {
        T old = list_[index];
        list_.Set(index, item);
        OnCollectionChanged({ListAction::Replace, {std::move(item)}, {std::move(old)}, index, index});
    }

    void Move(int from, int to) {
        if (to < 0 || to >= list_.Count())
            throw std::out_of_range("The list has no such place");
        const T item = list_[from];
        list_.RemoveAt(from);
        list_.Insert(to, item);
        OnCollectionChanged({ListAction::Move, {item}, {item}, to, from});
    }

    void Clear() {
        list_.Clear();
        OnCollectionChanged({});
    }

private:
    void OnCollectionChanged(Change change) {
        Env::Platform().InvokeOnMainThread([changed = changed_, change = std::move(change)] { (*changed)(change); });
    }

    ObservableList<T> list_;
    /// The event behind CollectionChanged. When the list is destroyed, some changes may still be waiting for the main
    /// thread. They share this pointer, so that the event exists until then.
    std::shared_ptr<Event<const Change&>> changed_ = std::make_shared<Event<const Change&>>();
};

} // namespace Velmora
