#include "previews/SetupStep.h"

#include "operations/Macro_FormLogin.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "viewmodels/PreferencesTab.h"

namespace Velmora {

std::optional<SetupStep> GetNextSetupStep() {
    const AdminFields& account = Dbs::Admin().Data();
    if (!account.LoginData.LoginIsOk())
        return SetupStep::SignIn;
    return account.LastSyncOn ? std::nullopt : std::optional(SetupStep::OpenSync);
}

Phrase GetSetupStepTitle(SetupStep step) {
    switch (step) {
    case SetupStep::SignIn:
        return Phrase::SignIn;
    case SetupStep::OpenSync:
        return Phrase::Sync;
    case SetupStep::ImportStatements:
        break;
    }
    return Phrase::ImportStatements;
}

void StartSetupStep(SetupStep step) {
    switch (step) {
    case SetupStep::SignIn:
        Dbs::Admin().CountUse(UIEvent::AccountSignIn);
        // The user has already clicked "Sign In", so open the sign-in page in the browser, too. The preferences show
        // the progress. An outdated page may still show "Sign In" when the user has signed in, and another request
        // would delete this sign-in.
        if (!Dbs::Admin().Data().LoginData.LoginIsOk())
            Macros::FormLogin().Request();
        return Env::Platform().DoPreferences(PreferencesTab::General);
    case SetupStep::OpenSync:
        return Env::Platform().GoToUISection(UISection::Sync);
    case SetupStep::ImportStatements:
        return Env::Platform().DoAddStatements();
    }
}

} // namespace Velmora
