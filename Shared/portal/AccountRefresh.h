#pragma once

#include "base/Task.h"

// They bring the account up to date from the portal. A failure is reported and leaves all as it was.

namespace Velmora {

/// Who the user is, on which site and with which roles. False when it failed.
Task<bool> RefreshUserDataAsync(std::stop_token stop);

/// The field rules of every kind of asset that those roles may upload.
Task<> FetchFieldRestrictionsFromKRTAsync(std::stop_token stop);

} // namespace Velmora
