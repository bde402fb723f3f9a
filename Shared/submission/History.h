#pragma once

#include "base/Event.h"
#include "submission/HistoryItem.h"

#include <memory>
#include <vector>

namespace Velmora {

/// The jobs that have ended since the program started, in their order. It is not stored.
class History {
public:
    using Item = std::shared_ptr<const HistoryItem>;

    /// Raised for each new entry, and with none when the list was emptied.
    Event<const Item&> CollectionChanged;

    /// Numbers the entry, notes its end and appends it.
    void Add(HistoryItem item);
    void Add(HistoryItem item, const QString& result);
    void Clear();

    const std::vector<Item>& AsList() const { return items_; }

private:
    std::vector<Item> items_;
};

} // namespace Velmora
