#pragma once

#include "sync/SyncRun.h"

namespace Velmora {

/// Gets the list of briefs, which are the agency's requests for certain pictures or videos. Stores those that this
/// account can upload work for, and deletes all others. Returns true if it succeeded.
Task<bool> SyncBriefsAsync(SyncRun run);

} // namespace Velmora
