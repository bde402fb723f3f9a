#pragma once

#include "store/PersistableRootCollection.h"

namespace Velmora {

/// Finds records by a key other than their Guid, such as their ID on the portal.
///
/// The first search builds the index, unless a pool thread has built it before:
/// `index.SetEntries(index.BuildEntries(values))`. The collection must then call Update for each record that is added,
/// changed or removed. If several records have the same key, Find returns any of them.
template <typename T, typename Key>
class RecordIndex {
public:
    using Fields = typename T::Fields;

    struct Entries {
        QHash<Key, QUuid> idsByKey;
        /// If several records have the same key, `idsByKey` contains the first one, and `duplicates` the others.
        /// Usually there are none.
        QMultiHash<Key, QUuid> duplicates;
    };

    /// `getKey` returns the key of a record. Records with the key `emptyKey` aren't in the index.
    explicit RecordIndex(Key (*getKey)(const Fields&), Key emptyKey = {})
        : getKey_(getKey), emptyKey_(std::move(emptyKey)) {}

    std::shared_ptr<T> Find(const PersistableRootCollection<T>& collection, const Key& key) {
        if (key == emptyKey_)
            return {};
        if (!isBuilt_)
            SetEntries(BuildEntries(collection.Values()));
        return collection[entries_.idsByKey.value(key)];
    }

    /// True if `condition` is true for any record with this key.
    bool HasAny(const PersistableRootCollection<T>& collection, const Key& key, auto condition) {
        const auto found = Find(collection, key);
        if (!found || condition(*found))
            return found != nullptr;
        const auto [begin, end] = std::as_const(entries_.duplicates).equal_range(key);
        return std::any_of(begin, end, [&](const QUuid& id) { return condition(*collection[id]); });
    }

    /// Builds the entries of an index for SetEntries. Any thread may call this function.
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

    /// Updates the index after a change of a record. `before` is null if the record is new, and `after` is null if it
    /// was removed.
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

    /// Empties the index. The next search builds it again.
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
