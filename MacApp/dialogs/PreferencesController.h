#pragma once

#include "dialogs/DialogController.h"
#include "viewmodels/PreferencesTab.h"

#include <memory>

namespace Ui {
class Preferences;
}

namespace Velmora {

/// The dialog with the program's settings.
class PreferencesController : public DialogController {
public:
    explicit PreferencesController(PreferencesTab tab, QWidget* parent = nullptr);
    ~PreferencesController() override;

    /// Shows the dialog until it closes, and then saves the settings. There is no way to cancel.
    void ShowWindow();

    static bool IsOpen();

    /// Saves the settings in the open dialog, if there is one. The dialog stays open.
    static void SaveSettingsIfDialogIsOpen();

private:
    struct Adapters;

    void Localize();
    /// Chooses the button that Return presses. On the General tab, this is Sign In until the user has signed in,
    /// because the program can do little before. The user must also sign in again if the data was copied from another
    /// computer. In all other cases, the button is OK.
    void ChooseDefaultButton();
    void OnSigningInFinished();

    std::unique_ptr<Ui::Preferences> ui_;
    std::unique_ptr<Adapters> adapters_;
    Connection onSignIn_;
    Connection onSignInResult_;
};

} // namespace Velmora
