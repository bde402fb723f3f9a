#pragma once

#include "sync/SyncRun.h"

namespace Velmora {

// The user's royalty rates, downloads and rewards. All of this stands ready, but no sync calls it yet.

/// Reads the profile page of the accounting service. Stores the royalty rates in the account. Stores this year's
/// downloads as an activity of the day on which the sync started.
Task<bool> GetProfileYTDCountsAsync(SyncRun run);

/// Stores the user's reward level and points if they have changed.
Task<bool> GetRewardsAsync(SyncRun run);

} // namespace Velmora
