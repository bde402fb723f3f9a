#pragma once

#include "backend/RelayClient.h"

// Functions that sign out, or update the stored account with data from the portal. If a request fails, the account
// keeps its old data.

namespace Velmora {

/// Forgets the account's sign-in at the portal, and the session of the portal's web site.
void SignOut();

/// Refreshes the signed-in user's name, site and roles. If the catalogue contains uploaded work of another user, or if
/// the user already has another account on this computer, signs out, shows an alert and returns false. Also returns
/// false if a request fails.
Task<bool> RefreshUserDataAsync(std::stop_token stop);

/// Checks a new sign-in, and stores it in the account. Also refreshes the user's name, site and roles. Refuses the same
/// users as RefreshUserDataAsync, and returns false for them. Throws if a request fails.
Task<bool> VerifyAndStoreSignInAsync(PortalSignIn signIn, std::stop_token stop);

/// Fetches the portal's rules for the fields of assets, for example which fields are required. Does this for each type
/// of asset that the user may upload. Doesn't throw if a request fails.
Task<> FetchFieldRestrictionsFromKRTAsync(std::stop_token stop);

} // namespace Velmora
