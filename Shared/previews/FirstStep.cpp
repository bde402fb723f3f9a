/*
 * Finds out from the account what a new user must do next, and supplies the button's text and
 * action for a step. Nothing is stored: NextFirstStep reads the account on each call, so the
 * answer changes once the login works or a sync is recorded. It never returns ImportStatements,
 * which callers have to choose themselves.
 */
#include "previews/FirstStep.h"

#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "viewmodels/PreferencesTab.h"

namespace Velmora {

std::optional<FirstStep> NextFirstStep() {
    const AdminFields& account = Dbs::Admin().Data();
    // The login is checked first, so an account with an earlier sync still gets SignIn if its
    // login isn't OK.
    if (!account.LoginData.LoginIsOk())
        return FirstStep::SignIn;
    return account.LastSyncOn ? std::nullopt : std::optional(FirstStep::OpenSync);
}

Phrase TitleOf(FirstStep step) {
    switch (step) {
    case FirstStep::SignIn:
        return Phrase::SignIn;
    case FirstStep::OpenSync:
        return Phrase::Sync;
    case FirstStep::ImportStatements:
        break;
    }
    return Phrase::ImportStatements;
}

void StartFirstStep(FirstStep step) {
    switch (step) {
    case FirstStep::SignIn:
        Dbs::Admin().CountUse(UIEvent::AccountSignIn);
        return Env::Platform().DoPreferences(PreferencesTab::General);
    case FirstStep::OpenSync:
        return Env::Platform().GoToUISection(UISection::Sync);
    case FirstStep::ImportStatements:
        return Env::Platform().DoAddStatements();
    }
}

} // namespace Velmora
