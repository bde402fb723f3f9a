#pragma once

#include "viewmodels/ControlInterfaces.h"

namespace Velmora {

enum class FlowPanelItemType { MultiTermBox = 0, TagsBox = 1, SuggestBox = 2 };

/// A box in one of the two panels of the keyword pane. Each type of box has a derived class, which decides what the box
/// shows and what a click does.
class FlowPanelItem {
public:
    FlowPanelItem() = default;
    Q_DISABLE_COPY_MOVE(FlowPanelItem)
    virtual ~FlowPanelItem() = default;

    virtual FlowPanelItemType Type() const = 0;
};

template <typename T>
class FlowPanelItemVM : public FlowPanelItem {
public:
    FlowPanelItemVM(T key, IKeywordsController& controller) : key_(std::move(key)), controller_(controller) {}

    /// Returns the key, which is unique within the panel.
    const T& Key() const { return key_; }

    IKeywordsController& Controller() const { return controller_; }

private:
    const T key_;
    IKeywordsController& controller_;
};

} // namespace Velmora
