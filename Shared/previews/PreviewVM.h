#pragma once

#include "grids/Selected.h"
#include "previews/PreviewPaneVM.h"

namespace Velmora {

/// The preview pane beside a list of records of one kind.
template <typename T>
class PreviewVM : public PreviewPaneVM {
public:
    void SelectionChanged(Selected<T> records) {
        selection_ = std::move(records);
        OnSelectionChanged();
    }

protected:
    using PreviewPaneVM::PreviewPaneVM;

    const Selected<T>& Selection() const { return selection_; }

    std::optional<size_t> SelectedCount() const override { return selection_->size(); }

private:
    Selected<T> selection_ = Select<T>({});
};

} // namespace Velmora
