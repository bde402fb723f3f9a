#pragma once

#include "base/Event.h"
#include "submission/HistoryItem.h"

#include <memory>
#include <vector>

namespace Velmora {

/// The uploads, syncs and imports that have finished since the program started, the earliest first. The history isn't
/// stored.
class History {
public:
    using Item = std::shared_ptr<const HistoryItem>;

    /// Raised with each new entry, and with null when the history was cleared.
    Event<const Item&> CollectionChanged;

    /// Sets the number and the end time of the entry, and adds it to the history.
    void Add(HistoryItem item);
    void Add(HistoryItem item, const QString& result);
    void Clear();

    const std::vector<Item>& AsList() const { return items_; }

private:
    std::vector<Item> items_;
};

} // namespace Velmora
