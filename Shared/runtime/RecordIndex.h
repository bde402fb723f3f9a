#pragma once

#include "runtime/PersistableRootCollection.h"

namespace Velmora {

/// Finds records by something other than their Guid that tells them apart, such as their ID on the portal.
///
/// It is made when it is first asked. From then on its collection tells it of each record that comes, goes or changes.
/// Of several records with the same key it finds any.
template <typename T, typename Key>
class RecordIndex {
public:
    using Fields = typename T::Fields;

    /// `keyOf` gives the key of a record. Those with the key `none` are not found by it.
    explicit RecordIndex(Key (*keyOf)(const Fields&), Key none = {}) : keyOf_(keyOf), none_(std::move(none)) {}

    std::shared_ptr<T> Find(const PersistableRootCollection<T>& all, const Key& key) {
        if (key == none_)
            return {};
        if (!made_) {
            made_ = true;
            for (const auto& record : all)
                Insert(keyOf_(record->Data()), record.get());
        }
        const T* found = first_.value(key);
        return found ? all[found->Data().ID] : nullptr;
    }

    /// The values are none where the record wasn't there before, or isn't any more.
    void Update(T* record, const Fields* before, const Fields* after) {
        if (!made_)
            return;
        const Key old = before ? keyOf_(*before) : none_;
        const Key now = after ? keyOf_(*after) : none_;
        if (old == now)
            return;
        Remove(old, record);
        Insert(now, record);
    }

    /// Forgets everything, to be made anew when it is next asked.
    void Drop() {
        made_ = false;
        first_ = {};
        others_ = {};
    }

private:
    void Insert(const Key& key, T* record) {
        if (key == none_)
            return;
        T*& first = first_[key];
        if (first)
            others_.insert(key, record);
        else
            first = record;
    }

    void Remove(const Key& key, T* record) {
        if (key == none_)
            return;
        if (first_.value(key) != record)
            others_.remove(key, record);
        else if (const auto other = others_.find(key); other != others_.end()) {
            first_[key] = *other;
            others_.erase(other);
        } else
            first_.remove(key);
    }

    Key (*keyOf_)(const Fields&);
    Key none_;
    bool made_ = false;
    QHash<Key, T*> first_;
    /// The further records with a key that is taken already. There should be none.
    QMultiHash<Key, T*> others_;
};

} // namespace Velmora
