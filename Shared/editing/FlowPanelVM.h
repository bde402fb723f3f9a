#pragma once

#include "editing/FlowPanelItemVM.h"

#include <QHash>

#include <algorithm>

namespace Velmora {

/// Says how the boxes of a panel have changed, so that the panel knows what to draw again.
enum class KeywordAction { Render = 0, ResizeItems = 1, RemoveItem = 2, RemoveAll = 3, AddItem = 4 };

/// A panel of the keyword pane. Each of its boxes shows one keyword of the selected assets, or suggests other keywords.
/// After changing the boxes, call Update once. A derived class in MacApp/ draws the boxes.
template <typename T>
class FlowPanelVM : public virtual IControlVM {
public:
    using Item = std::shared_ptr<FlowPanelItemVM<T>>;

    virtual void Update(KeywordAction action, bool scrollToTop = false) = 0;

    /// Sets the text that the panel shows while it has no boxes.
    void SetPlaceholder(const QString& text) override = 0;

    const std::vector<Item>& Items() const { return items_; }

    /// Returns the box with this key. Null if there is none, or if it has another type.
    template <typename Box>
    std::shared_ptr<Box> GetForKey(const T& key) const {
        return std::dynamic_pointer_cast<Box>(itemsByKey_.value(key));
    }

    bool ContainsKey(const T& key) const { return itemsByKey_.contains(key); }

    // The next three functions do nothing and return false if another box already has the same key.

    bool Add(const Item& item) { return Insert(items_.size(), item); }

    bool Insert(size_t index, const Item& item) {
        if (ContainsKey(item->Key()))
            return false;
        itemsByKey_.insert(item->Key(), item);
        items_.insert(items_.begin() + qsizetype(index), item);
        return true;
    }

    /// Inserts the box before the first one that must come after it. Don't use a binary search: the boxes may be out of
    /// order, because a box stays in its place when its count changes.
    template <typename IsBefore>
    bool AddSorted(const Item& item, IsBefore isBefore) {
        const auto next = std::ranges::find_if(items_, [&](const Item& other) { return isBefore(*item, *other); });
        return Insert(size_t(next - items_.begin()), item);
    }

    bool Remove(const T& key) {
        const Item item = itemsByKey_.take(key);
        return item && std::erase(items_, item) > 0;
    }

    void Clear() {
        itemsByKey_.clear();
        items_.clear();
    }

private:
    std::vector<Item> items_;
    QHash<T, Item> itemsByKey_;
};

} // namespace Velmora
