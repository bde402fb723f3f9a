#pragma once

#include "viewmodels/ControlInterfaces.h"

#include <algorithm>

namespace Velmora {

/// Lets a view-model use values instead of indexes for the items of a control. Add items only with this class, so that
/// items and values match.
template <typename T>
class ChoiceVM {
public:
    explicit ChoiceVM(IChoiceVM& control) : control_(control) {}

    /// Use the control itself only for what doesn't depend on the values, such as events, texts and visibility.
    IChoiceVM& Control() const { return control_; }

    void Clear() {
        control_.Clear();
        values_.clear();
    }

    void AddItem(const QString& text, T value) {
        control_.AddItem(text);
        values_.push_back(std::move(value));
    }

    const std::vector<T>& Values() const { return values_; }

    /// Returns a default value if nothing is selected.
    T SelectedValue() const {
        const int index = control_.SelectedIndex();
        return index >= 0 && index < int(values_.size()) ? values_[size_t(index)] : T();
    }

    /// Selects the first item with this value. If there is none, nothing is selected afterwards.
    void SetSelectedValue(const T& value) {
        const auto found = std::ranges::find(values_, value);
        control_.SetSelectedIndex(found == values_.end() ? -1 : int(found - values_.begin()));
    }

private:
    IChoiceVM& control_;
    std::vector<T> values_;
};

} // namespace Velmora
