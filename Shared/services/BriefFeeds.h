#pragma once

#include "base/Task.h"
#include "services/DO_Briefs.h"

namespace Velmora {

// Neither feed needs a sign-in. Failures are reported, and thrown as ServiceClient::ReadAsync does.

/// The creative-brief feed.
class FIRCmd {
public:
    static Task<FIR_Briefs> GetBriefs(std::stop_token stop);
};

/// The second brief feed.
class DOCmd {
public:
    static Task<DO_Briefs> GetBriefsAsync(std::stop_token stop);
};

} // namespace Velmora
