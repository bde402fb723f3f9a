#pragma once

#include "base/Task.h"

// What brings the account up to date from the portal. A failure is reported and leaves the account's data as they were.

namespace Velmora {

/// Ends the sign-in at the portal and at its web site.
void SignOut();

/// Who the user is, on which site and with which roles. False when it failed. Whoever isn't the contributor whose work
/// the account holds is signed out again, and told so.
Task<bool> RefreshUserDataAsync(std::stop_token stop);

/// The field rules of every kind of asset that those roles may upload.
Task<> FetchFieldRestrictionsFromKRTAsync(std::stop_token stop);

} // namespace Velmora
