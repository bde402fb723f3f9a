#pragma once

#include "runtime/Phrase.h"
#include "settings/ViewSections.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <vector>

namespace Velmora {

/// Lets the user choose one of the views of a list. Each view shows other columns. The settings store the choice.
class ViewSelectorVM : public VM {
public:
    ViewSelectorVM(IChoiceVM& choice, ViewSectionID section, std::vector<Phrase> names)
        : choice_(choice), section_(section), names_(std::move(names)) {}

    /// Raised when the user has chosen another view, while the settings still contain the previous one.
    Event<> WillChange;
    Event<> Changed;

    /// Selects the view that is stored in the settings.
    void Activate();
    void Localize();

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    void OnSelectionChanged();

    IChoiceVM& choice_;
    const ViewSectionID section_;
    /// The phrases for the tooltips of the views.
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
