#pragma once

#include "sync/SyncRun.h"

namespace Velmora {

// These functions get the user's royalty rates, downloads and rewards. So far, only tests use them.

/// Reads the profile page of the accounting service. Stores the royalty rates and the profile in the account. Stores
/// the number of this year's downloads as an Activity, with the day on which the sync started. Returns false if the
/// page doesn't show the downloads.
Task<bool> GetProfileYTDCountsAsync(SyncRun run);

/// Stores the user's reward level and points if they have changed. Returns false if the agency's answer can't be read.
Task<bool> GetRewardsAsync(SyncRun run);

} // namespace Velmora
