#pragma once

#include "store/PersistableRootCollection.h"

namespace Velmora {

/// A collection whose records come, change and go one by one, with no more to it.
template <typename T>
class EditableCollection : public PersistableRootCollection<T> {
public:
    using Base = PersistableRootCollection<T>;
    using Item = Base::Item;

    /// Stores a new record, or gives the stored one the values of an edited copy. Returns the stored one.
    Item AddOrUpdate(const Item& record) {
        Item stored = record;
        const auto merged = this->Merge(stored);
        if (merged == Base::MergeResult::Added)
            this->NotifyItemAdded(stored, true);
        if (merged == Base::MergeResult::Changed) {
            UpdateTimestamp(*stored);
            this->NotifyItemChanged(stored, true);
        }
        return stored;
    }

    void Remove(const Item& record) {
        this->Take(record->ID());
        this->NotifyItemRemoved(record, true);
    }

protected:
    /// Notes on a stored record that it has changed.
    virtual void UpdateTimestamp(T& record) const { Q_UNUSED(record); }
};

} // namespace Velmora
