#pragma once

#include "store/PersistableRootCollection.h"

namespace Velmora {

/// Finds records by something other than their Guid that tells them apart, such as their ID on the portal.
///
/// It is made when it is first asked, or before that on the pool: `index.Take(index.MakeFor(values))`. From then on its
/// collection tells it of each record that comes, goes or changes. Of several records with the same key it finds any.
template <typename T, typename Key>
class RecordIndex {
public:
    using Fields = typename T::Fields;

    struct Entries {
        QHash<Key, QUuid> first;
        /// The further records with a key that is taken already. There should be none.
        QMultiHash<Key, QUuid> others;
    };

    /// `keyOf` gives the key of a record. Those with the key `none` are not found by it.
    explicit RecordIndex(Key (*keyOf)(const Fields&), Key none = {}) : keyOf_(keyOf), none_(std::move(none)) {}

    std::shared_ptr<T> Find(const PersistableRootCollection<T>& all, const Key& key) {
        if (key == none_)
            return {};
        if (!made_)
            Take(MakeFor(all.Values()));
        return all[entries_.first.value(key)];
    }

    /// Whether `is` holds for any record with that key.
    bool HasAny(const PersistableRootCollection<T>& all, const Key& key, auto is) {
        const auto found = Find(all, key);
        if (!found || is(*found))
            return found != nullptr;
        const auto [begin, end] = std::as_const(entries_.others).equal_range(key);
        return std::any_of(begin, end, [&](const QUuid& id) { return is(*all[id]); });
    }

    /// Any thread may call it.
    Entries MakeFor(const RecordTable<Fields>& values) const {
        Entries entries;
        entries.first.reserve(values.Count());
        values.ForEach([&](const auto& record) { Insert(entries, keyOf_(*record), record->ID); });
        return entries;
    }

    void Take(Entries entries) {
        entries_ = std::move(entries);
        made_ = true;
    }

    /// The values are none where the record wasn't there before, or isn't any more.
    void Update(const Fields* before, const Fields* after) {
        if (!made_)
            return;
        const Key old = before ? keyOf_(*before) : none_;
        const Key now = after ? keyOf_(*after) : none_;
        if (old == now)
            return;
        if (before)
            Remove(old, before->ID);
        if (after)
            Insert(entries_, now, after->ID);
    }

    /// Forgets everything, to be made anew when it is next asked.
    void Drop() {
        made_ = false;
        entries_ = {};
    }

private:
    void Insert(Entries& entries, const Key& key, const QUuid& id) const {
        if (key == none_)
            return;
        QUuid& first = entries.first[key];
        if (first.isNull())
            first = id;
        else
            entries.others.insert(key, id);
    }

    void Remove(const Key& key, const QUuid& id) {
        if (key == none_)
            return;
        if (entries_.first.value(key) != id)
            entries_.others.remove(key, id);
        else if (const auto other = entries_.others.find(key); other != entries_.others.end()) {
            entries_.first[key] = *other;
            entries_.others.erase(other);
        } else
            entries_.first.remove(key);
    }

    Key (*keyOf_)(const Fields&);
    Key none_;
    bool made_ = false;
    Entries entries_;
};

} // namespace Velmora
