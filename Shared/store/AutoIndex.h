#pragma once

#include "store/PersistableRootCollection.h"

namespace Velmora {

/// Finds the records of a small collection by one of their fields. The index listens to the events of the collection,
/// and updates itself after each change. Loading the collection's file raises no event, so call Invalidate afterwards.
///
/// For a large collection, use RecordIndex, which can be built without blocking the main thread.
template <typename T, typename Key>
class AutoIndex {
public:
    using Collection = PersistableRootCollection<T>;
    using Item = std::shared_ptr<T>;

    /// Records whose `field` is empty aren't in the index.
    AutoIndex(Collection& collection, Key T::Fields::* field)
        : collection_(collection),
          field_(field),
          onChanged_(collection.CollectionChangedUnthrottled.connect(
              [this](const auto& change) { OnCollectionChanged(change); })) {}

    /// Returns all records with this value, in no particular order.
    std::vector<Item> FindAll(const Key& key) const {
        if (!std::exchange(isBuilt_, true))
            for (const Item& record : collection_)
                AddEntry(*record);
        std::vector<Item> found;
        for (const QUuid& id : idsByKey_.value(key))
            found.push_back(collection_[id]);
        return found;
    }

    /// Returns any record with this value, or null.
    Item Find(const Key& key) const {
        const auto found = FindAll(key);
        return found.empty() ? Item() : found.front();
    }

    /// Empties the index. The next search builds it again.
    void Invalidate() {
        isBuilt_ = false;
        idsByKey_.clear();
        keysByID_.clear();
    }

private:
    void OnCollectionChanged(const Collection::Change& change) {
        if (!isBuilt_ || !change.item)
            return Invalidate();
        const QUuid id = change.item->ID();
        const Item stored = collection_[id];
        if (stored && keysByID_.value(id) == stored->Data().*field_)
            return;
        if (keysByID_.contains(id))
            idsByKey_[keysByID_.take(id)].removeOne(id);
        if (stored)
            AddEntry(*stored);
    }

    void AddEntry(const T& record) const {
        if (const Key& key = record.Data().*field_; key != Key()) {
            idsByKey_[key] << record.ID();
            keysByID_.insert(record.ID(), key);
        }
    }

    const Collection& collection_;
    Key T::Fields::* field_;
    mutable bool isBuilt_ = false;
    mutable QHash<Key, QList<QUuid>> idsByKey_;
    mutable QHash<QUuid, Key> keysByID_;
    Connection onChanged_;
};

} // namespace Velmora
