#pragma once

#include "store/PersistableRootCollection.h"

namespace Velmora {

/// Finds records by something other than their Guid that tells them apart, such as their ID on the portal.
///
/// It is made when it is first asked, or before that on the pool: `index.Take(index.BuildEntries(values))`. From then
/// on its collection tells it of each record that comes, goes or changes. Of several records with the same key it finds
/// any.
template <typename T, typename Key>
class RecordIndex {
public:
    using Fields = typename T::Fields;

    struct Entries {
        QHash<Key, QUuid> idsByKey;
        /// The further records with a key that is taken already. There should be none.
        QMultiHash<Key, QUuid> duplicates;
    };

    /// `getKey` gives the key of a record. Those with the key `emptyKey` are not found by it.
    explicit RecordIndex(Key (*getKey)(const Fields&), Key emptyKey = {})
        : getKey_(getKey), emptyKey_(std::move(emptyKey)) {}

    std::shared_ptr<T> Find(const PersistableRootCollection<T>& collection, const Key& key) {
        if (key == emptyKey_)
            return {};
        if (!isBuilt_)
            SetEntries(BuildEntries(collection.Values()));
        return collection[entries_.idsByKey.value(key)];
    }

    /// Whether `condition` holds for any record with that key.
    bool HasAny(const PersistableRootCollection<T>& collection, const Key& key, auto condition) {
        const auto found = Find(collection, key);
        if (!found || condition(*found))
            return found != nullptr;
        const auto [begin, end] = std::as_const(entries_.duplicates).equal_range(key);
        return std::any_of(begin, end, [&](const QUuid& id) { return condition(*collection[id]); });
    }

    /// Any thread may call it.
    Entries BuildEntries(const RecordTable<Fields>& values) const {
        Entries entries;
        entries.idsByKey.reserve(values.Count());
        values.ForEach([&](const auto& record) { Insert(entries, getKey_(*record), record->ID); });
        return entries;
    }

    void SetEntries(Entries entries) {
        entries_ = std::move(entries);
        isBuilt_ = true;
    }

    /// The values are none where the record wasn't there before, or isn't any more.
    void Update(const Fields* before, const Fields* after) {
        if (!isBuilt_)
            return;
        const Key oldKey = before ? getKey_(*before) : emptyKey_;
        const Key newKey = after ? getKey_(*after) : emptyKey_;
        if (oldKey == newKey)
            return;
        if (before)
            Remove(oldKey, before->ID);
        if (after)
            Insert(entries_, newKey, after->ID);
    }

    /// Forgets everything, to be made anew when it is next asked.
    void Invalidate() {
        isBuilt_ = false;
        entries_ = {};
    }

private:
    void Insert(Entries& entries, const Key& key, const QUuid& id) const {
        if (key == emptyKey_)
            return;
        QUuid& first = entries.idsByKey[key];
        if (first.isNull())
            first = id;
        else
            entries.duplicates.insert(key, id);
    }

    void Remove(const Key& key, const QUuid& id) {
        if (key == emptyKey_)
            return;
        if (entries_.idsByKey.value(key) != id)
            entries_.duplicates.remove(key, id);
        else if (const auto other = entries_.duplicates.find(key); other != entries_.duplicates.end()) {
            entries_.idsByKey[key] = *other;
            entries_.duplicates.erase(other);
        } else
            entries_.idsByKey.remove(key);
    }

    Key (*getKey_)(const Fields&);
    Key emptyKey_;
    bool isBuilt_ = false;
    Entries entries_;
};

} // namespace Velmora
