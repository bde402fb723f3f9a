#pragma once

#include "operations/Macro.h"
#include "sync/SyncRun.h"

namespace Velmora {

/// Notes on the assets how often they were looked at lately, as the portal's web site lists it, and adds those that the
/// catalogue lacks. It stands ready, but no sync asks for it.
class Macro_GetRecentActivity final : public Macro {
public:
    /// Leaves one entry in the history. A cancellation that ends a request is thrown on; other failures are reported.
    Task<> GetAsync(SyncRun run);
};

} // namespace Velmora
