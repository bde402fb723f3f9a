#include "submission/Reasons.h"

#include "runtime/Dbs.h"
#include "submission/Reviews.h"

namespace Velmora {

Reasons::Item Reasons::GetForKRTID(const QString& id) const {
    const auto found = std::find_if(begin(), end(), [&](const Item& reason) { return reason->KRTID() == id; });
    return found == end() ? Item() : *found;
}

Reasons::Item Reasons::AddOrUpdate(const Item& reason) {
    Item stored = reason;
    const auto merged = Merge(stored);
    if (merged == Merged::Same)
        return stored;
    if (merged == Merged::Added)
        NotifyItemAdded(stored, true);
    else
        NotifyItemChanged(stored, true);
    auto& reviews = Dbs::Reviews();
    if (const auto review = reviews[stored->ReviewID()])
        reviews.NotifyItemChanged(review, false);
    return stored;
}

void Reasons::Remove(const Item& reason) {
    Take(reason->ID());
    NotifyItemRemoved(reason, true);
}

} // namespace Velmora
