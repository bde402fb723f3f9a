#pragma once

#include "store/PersistableRootCollection.h"

namespace Velmora {

/// Finds the records of a small collection by one of their fields, and keeps up with the changes that it announces.
/// Records that were read from the file are not announced: call Drop then.
template <typename T, typename Key>
class FollowingIndex {
public:
    using Collection = PersistableRootCollection<T>;
    using Item = std::shared_ptr<T>;

    /// Records whose field is empty are not found by it.
    FollowingIndex(Collection& all, Key T::Fields::* field)
        : all_(all),
          field_(field),
          onChanged_(all.CollectionChangedUnthrottled.connect([this](const auto& change) { Follow(change); })) {}

    /// In the order of their coming.
    std::vector<Item> FindAll(const Key& key) const {
        if (!std::exchange(made_, true))
            for (const Item& record : all_)
                Enter(*record);
        std::vector<Item> found;
        for (const QUuid& id : byKey_.value(key))
            found.push_back(all_[id]);
        return found;
    }

    Item Find(const Key& key) const {
        const auto found = FindAll(key);
        return found.empty() ? Item() : found.front();
    }

    /// Forgets everything, to be made anew when it is next asked.
    void Drop() {
        made_ = false;
        byKey_.clear();
        keys_.clear();
    }

private:
    void Follow(const Collection::Change& change) {
        if (!made_ || !change.item)
            return Drop();
        const QUuid id = change.item->ID();
        const Item stored = all_[id];
        if (stored && keys_.value(id) == stored->Data().*field_)
            return;
        if (keys_.contains(id))
            byKey_[keys_.take(id)].removeOne(id);
        if (stored)
            Enter(*stored);
    }

    void Enter(const T& record) const {
        if (const Key& key = record.Data().*field_; key != Key()) {
            byKey_[key] << record.ID();
            keys_.insert(record.ID(), key);
        }
    }

    const Collection& all_;
    Key T::Fields::* field_;
    mutable bool made_ = false;
    mutable QHash<Key, QList<QUuid>> byKey_;
    mutable QHash<QUuid, Key> keys_;
    Connection onChanged_;
};

} // namespace Velmora
