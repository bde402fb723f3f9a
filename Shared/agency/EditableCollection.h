#pragma once

#include "store/PersistableRootCollection.h"

namespace Velmora {

/// A collection with functions that add, change and remove single records. Collections that need special rules for
/// this, such as Batches, don't use this class.
template <typename T>
class EditableCollection : public PersistableRootCollection<T> {
public:
    using Base = PersistableRootCollection<T>;
    using Item = Base::Item;

    /// Stores a new record, or copies the values of an edited copy to the stored record. Returns the stored record.
    Item AddOrUpdate(const Item& record) {
        Item stored = record;
        const auto merged = this->AddOrUpdateWithoutEvent(stored);
        if (merged == Base::AddOrUpdateResult::Added)
            this->NotifyItemAdded(stored, true);
        if (merged == Base::AddOrUpdateResult::Changed) {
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
    /// Called when a stored record has changed. A collection can override this function to store the time.
    virtual void UpdateTimestamp(T& record) const { Q_UNUSED(record); }
};

} // namespace Velmora
