/*
 * Shows the state of the shared sign-in macro and of the stored login in one group of controls.
 * The buttons start or cancel the macro, or sign out. Signals of the macros and of the account
 * settings then lead back to ModelToView, which derives texts and visibility from the current
 * state. No sign-in state is kept here, so the order of these signals doesn't matter.
 */
#include "viewmodels/PortalSignInVM.h"

#include "operations/Macro_AfterLogin.h"
#include "operations/Macro_FormLogin.h"
#include "operations/Macros.h"
#include "portal/AccountRefresh.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"

namespace Velmora {

void PortalSignInVM::OnLoad() {
    Macro_FormLogin& signIn = Macros::FormLogin();
    ui_.progress.SetIndeterminate(false);
    ui_.cancel.SetText(Env::rsc(Phrase::Cancel));
    ui_.help.SetText(Env::rsc(Phrase::Help));
    listeners_.emplace_back(ui_.signInOrOut.Clicked.connect([this] { SignInOrOut(); }));
    listeners_.emplace_back(ui_.cancel.Clicked.connect([&signIn] { signIn.Cancel(); }));
    listeners_.emplace_back(ui_.help.Clicked.connect(Help_Clicked));
    listeners_.emplace_back(signIn.Progressed.connect([this](int percentage) { ui_.progress.SetValue(percentage); }));
    // The argument isn't needed, because ModelToView asks the macro itself whether it is running
    // and whether it has failed.
    listeners_.emplace_back(signIn.StatusChanged.connect([this](bool) { ModelToView(); }));
    listeners_.emplace_back(Macros::AfterLogin().SignedIn.connect([this] { ModelToView(); }));
    listeners_.emplace_back(Dbs::Admin().CredentialsChanged.connect([this] { ModelToView(); }));
}

void PortalSignInVM::ModelToView() {
    const LoginData& login = Dbs::Admin().Data().LoginData;
    const bool running = Macros::FormLogin().Running();
    // While a sign-in is running, a login that is still valid doesn't count. So the mark and the
    // user name stay hidden until it ends.
    const bool signedIn = !running && login.LoginIsOk();
    ui_.signInOrOut.SetText(Env::rsc(signedIn ? Phrase::SignOut : Phrase::SignInButton));
    // Show the new button before hiding the other one. Then the keyboard focus can move to the new one.
    (running ? ui_.cancel : ui_.signInOrOut).SetVisible(true);
    (running ? ui_.signInOrOut : ui_.cancel).SetVisible(false);
    ui_.progress.SetVisible(running);
    ui_.signedInMark.SetVisible(signedIn);
    const std::optional<Phrase> failure = Macros::FormLogin().Failure();
    // A failure is shown only when no sign-in is running and the user isn't signed in. A later
    // success therefore hides an old failure.
    ui_.status.SetText(running ? Env::rsc(Phrase::SigningIn) + " – " + Env::rsc(Phrase::ContinueInYourBrowser)
                       : !signedIn && failure ? Env::rsc(*failure)
                                              : QString());
    ui_.result.SetText(signedIn ? Env::rsc(Phrase::SignedInAs, login.UserName) : QString());
}

void PortalSignInVM::SignInOrOut() {
    Dbs::Admin().CountUse(UIEvent::PortalSignIn);
    if (!Dbs::Admin().Data().LoginData.LoginIsOk())
        return Macros::FormLogin().Request();
    SignOut();
}

void PortalSignInVM::Help_Clicked() {
    Dbs::Admin().CountUse(UIEvent::PreferencesHelp);
    Env::Platform().ShowInBrowser(Deployment::Current().pages.Help);
}

} // namespace Velmora
