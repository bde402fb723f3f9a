#pragma once

#include "runtime/Phrase.h"
#include "settings/ViewSections.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <vector>

namespace Velmora {

/// The chooser of a list's views: sets of columns, each with a number. The settings keep the choice.
class ViewSelectorVM : public VM {
public:
    ViewSelectorVM(IChoiceVM& choice, ViewSectionID section, std::vector<Phrase> names)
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
    void OnSelectionChanged();

    IChoiceVM& choice_;
    const ViewSectionID section_;
    /// The phrase of each view's tooltip.
    const std::vector<Phrase> names_;
    Connection onSelection_;
    Connection onLanguage_;
};

class AssetViewSelectorVM final : public ViewSelectorVM {
public:
    explicit AssetViewSelectorVM(IChoiceVM& choice)
        : ViewSelectorVM(choice, ViewSectionID::Assets,
                         {Phrase::ViewGeneral, Phrase::ViewStatistics, Phrase::ViewSales}) {}
};

class BatchViewSelectorVM final : public ViewSelectorVM {
public:
    explicit BatchViewSelectorVM(IChoiceVM& choice)
        : ViewSelectorVM(choice, ViewSectionID::Batches,
                         {Phrase::ViewGeneral, Phrase::ViewStatistics, Phrase::ViewSales}) {}
};

class BoardViewSelectorVM final : public ViewSelectorVM {
public:
    explicit BoardViewSelectorVM(IChoiceVM& choice)
        : ViewSelectorVM(choice, ViewSectionID::Boards, {Phrase::BoardViewGeneral, Phrase::ViewStatistics}) {}
};

} // namespace Velmora
