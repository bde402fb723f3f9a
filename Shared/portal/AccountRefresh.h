#pragma once

#include "backend/RelayClient.h"

// What brings the account up to date from the portal. A failure is reported and leaves the account's data as they were.

namespace Velmora {

/// Ends the sign-in at the portal and at its web site.
void SignOut();

/// Who the user is, on which site and with which roles. False when it failed. Whoever isn't the contributor whose work
/// the account holds is signed out again, and told so.
Task<bool> RefreshUserDataAsync(std::stop_token stop);

/// The same for somebody who has just signed in, whose sign-in is the account's from then on. Throws when it failed,
/// and is false for another contributor.
Task<bool> VerifyAndStoreSignInAsync(PortalSignIn signIn, std::stop_token stop);

/// The field rules of every kind of asset that those roles may upload.
Task<> FetchFieldRestrictionsFromKRTAsync(std::stop_token stop);

} // namespace Velmora
