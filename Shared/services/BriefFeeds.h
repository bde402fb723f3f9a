#pragma once

#include "base/Task.h"
#include "services/DO_Briefs.h"

namespace Velmora {

// Neither feed needs a sign-in. Failures are reported, and thrown as ServiceClient::SendAndParseAsync does.

/// The creative-brief feed. It stands ready for briefs that neither the portal nor the second feed has.
class FIRCmd {
public:
    static Task<FIR_Briefs> GetBriefs(std::stop_token stop);
};

/// The second brief feed. The sync asks it in place of the portal where the settings say so.
class DOCmd {
public:
    static Task<DO_Briefs> GetBriefsAsync(std::stop_token stop);
};

} // namespace Velmora
