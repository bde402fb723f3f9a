#pragma once

#include "runtime/ViewSections.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <vector>

namespace Velmora {

/// The chooser of a list's views: sets of columns, each with a number. The settings keep the choice.
class ViewSelectorVM : public VM {
public:
    ViewSelectorVM(IChoiceVM& choice, ViewSectionID section, std::vector<int> names)
        : choice_(choice), section_(section), names_(std::move(names)) {}

    /// Raised while the stored view is still the one before.
    Event<> WillChange;
    Event<> Changed;

    /// Shows the stored view as chosen.
    void Activate();
    void Localize();

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    void SelectionChanged();

    IChoiceVM& choice_;
    const ViewSectionID section_;
    /// The phrase of each view's tooltip.
    const std::vector<int> names_;
    Connection onSelection_;
    Connection onLanguage_;
};

class AssetViewSelectorVM final : public ViewSelectorVM {
public:
    explicit AssetViewSelectorVM(IChoiceVM& choice) : ViewSelectorVM(choice, ViewSectionID::Assets, {837, 838, 839}) {}
};

class BatchViewSelectorVM final : public ViewSelectorVM {
public:
    explicit BatchViewSelectorVM(IChoiceVM& choice) : ViewSelectorVM(choice, ViewSectionID::Batches, {837, 838, 839}) {}
};

class BoardViewSelectorVM final : public ViewSelectorVM {
public:
    explicit BoardViewSelectorVM(IChoiceVM& choice) : ViewSelectorVM(choice, ViewSectionID::Boards, {935, 838}) {}
};

} // namespace Velmora
