#pragma once

#include "viewmodels/AccountSelectVM.h"
#include "viewmodels/MaintenanceVM.h"
#include "viewmodels/PortalSignInVM.h"
#include "viewmodels/SuggestionChoicesVM.h"
#include "viewmodels/UpdateStatusVM.h"

namespace Velmora {

struct Language;

/// The preferences dialog, with the settings of this computer and of the open account. It has no Cancel button: Save is
/// called when the window closes, and if the program ends while the window is open.
class PreferencesVM final : public VM {
public:
    struct Controls {
        PortalSignInVM& signIn;
        MaintenanceVM& maintenance;
        SuggestionChoicesVM& suggestions;
        UpdateStatusVM& updates;
        AccountSelectVM& accounts;
        IChoiceVM& keywordLanguage;
        IChoiceVM& uiLanguage;
        IChoiceVM& defaultCountry;
        IChoiceVM& uploadRegion;
        ICheckBoxVM& copyImages;
        ICheckBoxVM& copyIllustrations;
        ICheckBoxVM& copyVideo;
        ICheckBoxVM& submit;
        ICheckBoxVM& darkTheme;
        IButtonVM& ok;
    };

    Event<> Done;

    explicit PreferencesVM(Controls controls) : ui_(controls) {}

    void ModelToView();
    void Save();

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    std::array<VM*, 4> Sections() const { return {&ui_.signIn, &ui_.maintenance, &ui_.updates, &ui_.accounts}; }

    void FillChoices();
    void FillControlsWithStoredSettings();
    void SaveAccount();
    void SaveLanguages();

    Controls ui_;
    /// The languages before the user's changes. Save compares the selected languages with them. The stored languages
    /// aren't suitable for this, because a reset of the preferences changes them immediately.
    const Language* activeKeywordLanguage_ = nullptr;
    QString activeUILanguage_;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
