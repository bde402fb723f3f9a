#include "submission/Releases.h"

namespace Velmora {

Releases::Item Releases::AddOrUpdate(const Item& release, std::optional<QUuid> origin) {
    Item stored = release;
    const auto merged = Merge(stored);
    if (merged == Merged::Added)
        NotifyItemAdded(stored, true, origin);
    if (merged == Merged::Changed)
        NotifyItemChanged(stored, true, origin);
    return stored;
}

} // namespace Velmora
