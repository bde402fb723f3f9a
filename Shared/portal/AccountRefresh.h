#pragma once

#include "backend/RelayClient.h"

// Functions that read the user's data from the portal into the account. A failure is reported, and leaves the account's
// data unchanged.

namespace Velmora {

/// Forgets the account's sign-in at the portal, and the session of the portal's web site.
void SignOut();

/// Reads who has signed in, for which of the agency's sites, and with which roles. If the account holds work of another
/// contributor, signs out and shows an alert. Returns false then, and also if the request failed.
Task<bool> RefreshUserDataAsync(std::stop_token stop);

/// Reads the same data with a new sign-in, and then stores this sign-in in the account. Returns false, without storing
/// it, if the account holds work of another contributor. Throws if the request failed.
Task<bool> VerifyAndStoreSignInAsync(PortalSignIn signIn, std::stop_token stop);

/// Reads the portal's field rules for all types of assets that the user's roles allow to upload.
Task<> FetchFieldRestrictionsFromKRTAsync(std::stop_token stop);

} // namespace Velmora
