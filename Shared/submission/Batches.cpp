#include "submission/Batches.h"

namespace Velmora {

Batches::Item Batches::GetForKRTID(const QString& id) const {
    const auto found = std::find_if(begin(), end(), [&](const Item& batch) { return batch->Data().KRTID == id; });
    return found == end() ? Item() : *found;
}

Batches::Item Batches::AddOrUpdate(const Item& batch) {
    Item stored = batch;
    const auto merged = Merge(stored);
    if (merged == Merged::Added)
        NotifyItemAdded(stored, true);
    if (merged == Merged::Changed) {
        stored->Change([](BatchFields& fields) { fields.UpdatedAt = DateTime::Now(); });
        NotifyItemChanged(stored, true);
    }
    return stored;
}

void Batches::Remove(const Item& batch) {
    Take(batch->ID());
    NotifyItemRemoved(batch, true);
}

} // namespace Velmora
