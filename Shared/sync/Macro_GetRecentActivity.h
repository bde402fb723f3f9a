#pragma once

#include "operations/Macro.h"
#include "sync/SyncRun.h"

namespace Velmora {

/// Reads the list of recently viewed assets on the portal's web site. Stores how often each asset was viewed, and adds
/// assets that are missing in the catalogue. So far, only tests use this class.
class Macro_GetRecentActivity final : public Macro {
public:
    /// Adds an entry with the result to the history. If a request is cancelled, it throws TaskCancelled. It reports all
    /// other failures to the backend.
    Task<> GetAsync(SyncRun run);
};

} // namespace Velmora
