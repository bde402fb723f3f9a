#pragma once

#include "sync/SyncRun.h"

namespace Velmora {

// How the user stands with the agency. All of this stands ready, but no sync asks for it.

/// Reads the profile page of the accounting service: the royalty rates go into the account, and the downloads of the
/// year into the activity of the day on which the run started.
Task<bool> GetProfileYTDCountsAsync(SyncRun run);

/// Notes reward level and points when they have changed.
Task<bool> GetRewardsAsync(SyncRun run);

} // namespace Velmora
