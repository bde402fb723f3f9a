#pragma once

#include "dialogs/DialogController.h"
#include "viewmodels/PreferencesTab.h"

#include <memory>

namespace Ui {
class Preferences;
}

namespace Velmora {

/// The window of the preferences.
class PreferencesController : public DialogController {
public:
    explicit PreferencesController(PreferencesTab tab, QWidget* parent = nullptr);
    ~PreferencesController() override;

    /// Returns when the window has closed, in whatever way, and what it shows is saved.
    void ShowWindow();

    static bool IsOpen();

    /// Saves what the open window shows, if there is one. The user may go on in it.
    static void SaveOpenWindow();

private:
    struct Adapters;

    void Localize();
    /// Little works without a sign-in, so Sign In is the default button until there is one. A second computer with the
    /// same data needs its own.
    void ChooseDefaultButton();
    void OnSignInEnded();

    std::unique_ptr<Ui::Preferences> ui_;
    std::unique_ptr<Adapters> adapters_;
    Connection onSignIn_;
};

} // namespace Velmora
