#pragma once

#include "editing/FlowPanelItemVM.h"

#include <QHash>

#include <algorithm>

namespace Velmora {

/// What has happened to the boxes of a panel.
enum class KeywordAction { Render = 0, ResizeItems = 1, RemoveItem = 2, RemoveAll = 3, AddItem = 4 };

/// A column of boxes in the keyword pane. Its owner changes the boxes and then calls Update, once; the desktop derives
/// from it and draws them.
template <typename T>
class FlowPanelVM : public virtual IControlVM {
public:
    using Item = std::shared_ptr<FlowPanelItemVM<T>>;

    virtual void Update(KeywordAction action, bool scrollToTop = false) = 0;

    /// What stands there while it has no boxes.
    void SetPlaceholder(const QString& text) override = 0;

    const std::vector<Item>& Items() const { return items_; }

    /// None when there is no such box, or when it is of another kind.
    template <typename Box>
    std::shared_ptr<Box> GetForKey(const T& key) const {
        return std::dynamic_pointer_cast<Box>(itemsByKey_.value(key));
    }

    bool ContainsKey(const T& key) const { return itemsByKey_.contains(key); }

    // These three refuse a box whose key is taken.

    bool Add(const Item& item) { return Insert(items_.size(), item); }

    bool Insert(size_t index, const Item& item) {
        if (ContainsKey(item->Key()))
            return false;
        itemsByKey_.insert(item->Key(), item);
        items_.insert(items_.begin() + qsizetype(index), item);
        return true;
    }

    /// Boxes keep their places when they change, so the others needn't be in order any more.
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
