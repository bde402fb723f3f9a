#pragma once

#include "operations/Macro.h"
#include "sync/SyncRun.h"

namespace Velmora {

/// Stores how often each asset was viewed lately, as the portal's web site lists it, and adds listed assets that the
/// catalogue lacks. It stands ready, but no sync calls it yet.
class Macro_GetRecentActivity final : public Macro {
public:
    /// Adds an entry with the result to the history. If a request is cancelled, it throws TaskCancelled; it reports all
    /// other failures.
    Task<> GetAsync(SyncRun run);
};

} // namespace Velmora
