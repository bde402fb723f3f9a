#pragma once

#include "base/Task.h"
#include "services/DO_Briefs.h"

namespace Velmora {

// The feeds list briefs: requests of the agency for certain pictures or videos. Neither feed needs a sign-in. Both
// classes report a failure to our backend, and throw it as one of the exceptions in APIExceptions.h.

/// The client of the first feed of briefs. So far, only tests use this.
class FIRCmd {
public:
    static Task<FIR_Briefs> GetBriefs(std::stop_token stop);
};

/// The client of the second feed of briefs. The sync uses this feed instead of the portal if Switch::UseFIRForBriefs is
/// set. In spite of the switch's name, the sync doesn't use FIRCmd.
class DOCmd {
public:
    static Task<DO_Briefs> GetBriefsAsync(std::stop_token stop);
};

} // namespace Velmora
