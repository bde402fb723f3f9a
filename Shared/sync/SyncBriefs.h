#pragma once

#include "sync/SyncRun.h"

namespace Velmora {

/// Gets the list of briefs, stores those that this account can upload work for, and deletes all others. Returns true if
/// it succeeded.
Task<bool> SyncBriefsAsync(SyncRun run);

} // namespace Velmora
