#include "viewmodels/AccountStatusVM.h"

#include "operations/Macro_AfterLogin.h"
#include "operations/Macro_AutoLogin.h"
#include "operations/Macro_FormLogin.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "viewmodels/PreferencesTab.h"

namespace Velmora {

void AccountStatusVM::OnLoad() {
    const auto show = [this](bool running) { Login_StatusChanged(running); };
    listeners_.emplace_back(button_.Clicked.connect([] {
        Dbs::Admin().CountUse(UIEvent::AccountSignIn);
        Env::Platform().DoPreferences(PreferencesTab::General);
    }));
    listeners_.emplace_back(Macros::FormLogin().StatusChanged.connect(show));
    listeners_.emplace_back(Macros::AutoLogin().StatusChanged.connect(show));
    listeners_.emplace_back(Dbs::Admin().CredentialsChanged.connect([show] { show(false); }));
    // After a sign-in, the program asks the portal for the user's name and site. They are up to date when this event is
    // raised, so show them again.
    listeners_.emplace_back(Macros::AfterLogin().SignedIn.connect([show] { show(false); }));
    // If a sign-in is stored, Macro_AutoLogin is about to use it. So show from the beginning that the user is being
    // signed in.
    show(Dbs::Admin().Data().LoginData.AuthRefreshIsPossible());
}

void AccountStatusVM::Login_StatusChanged(bool running) {
    const LoginData& login = Dbs::Admin().Data().LoginData;
    state_ = !login.ArePresent() ? LoginState::Never
             : running           ? LoginState::Running
             : login.LoginIsOk() ? LoginState::SignedIn
                                 : LoginState::SignedOut;
    Localize();
}

void AccountStatusVM::Localize() {
    switch (state_) {
    case LoginState::Never:
        return button_.SetText(Env::rsc(Phrase::SignIn));
    case LoginState::Running:
        return button_.SetText(Env::rsc(Phrase::SigningIn) + Literals::Ellipsis.toString());
    case LoginState::SignedIn:
        return button_.SetText(Dbs::Admin().Data().LoginData.UserName + (Dbs::Admin().DomainIsQUARRIN() ? " (Q)" : ""));
    case LoginState::SignedOut:
        return button_.SetText(Env::rsc(Phrase::SignInAgain));
    }
}

} // namespace Velmora
