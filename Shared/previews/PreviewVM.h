#pragma once

#include "grids/SharedList.h"
#include "previews/PreviewPaneVM.h"

namespace Velmora {

/// The preview pane beside a list. It shows a page about the selected records of type T.
template <typename T>
class PreviewVM : public PreviewPaneVM {
public:
    void SelectionChanged(SharedList<T> records) {
        selection_ = std::move(records);
        OnSelectionChanged();
    }

protected:
    using PreviewPaneVM::PreviewPaneVM;

    const SharedList<T>& Selection() const { return selection_; }

    std::optional<size_t> SelectedCount() const override { return selection_->size(); }

private:
    SharedList<T> selection_ = MakeSharedList<T>({});
};

} // namespace Velmora
