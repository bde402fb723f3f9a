#pragma once

#include "StandIn/SimulatedAgency.h"
#include "StandIn/SimulatedSignInRelay.h"
#include "portal/AccountRefresh.h"
#include "portal/KRTAuth.h"
#include "runtime/Crypto.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "settings/Admin.h"
#include "support/WaitFor.h"

namespace Velmora {

/// Signs in at the stand-in without a sign-in page. The account then has everything that the program gets from a
/// sign-in: a token, its site, its roles and its field rules. Call `SimulatedAgency::RedirectProgramHere` before. The
/// clock may stand still.
inline void SignIn(const SimulatedSignInRelay::SignInResult& signIn) {
    KRTAuth::InvalidateAuthToken();
    Dbs::Admin().SetLogin(signIn.apiKey,
                          Crypto::EncryptAesToString(Deployment::Current().passphrases.Handle, signIn.refreshToken));
    if (!WaitFor(RefreshUserDataAsync({})))
        throw Exception("The stand-in didn't let the test sign in");
    WaitFor(FetchFieldRestrictionsFromKRTAsync({}));
}

inline void SignIn(SimulatedAgency& agency, AgencySite site = AgencySite::Lumbre) {
    const SimulatedSignInRelay::SignInResult signIn =
        agency.GetService<SimulatedSignInRelay>()->SignInWithoutWebPage(site);
    SignIn(signIn);
}

} // namespace Velmora
