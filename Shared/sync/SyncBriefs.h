#pragma once

#include "sync/SyncRun.h"

namespace Velmora {

/// Stores the briefs that this account may work for, and removes all others.
Task<bool> SyncBriefsAsync(SyncRun run);

} // namespace Velmora
