#pragma once

#include "base/Task.h"
#include "services/DO_Briefs.h"

namespace Velmora {

// FIR and DO are two services that list the agency's briefs, which are requests for certain pictures or videos. Neither
// service needs a sign-in. Both classes report a failure to our backend, and throw it as one of the exceptions in
// APIExceptions.h.

/// The client of the service FIR. So far, only tests use this.
class FIRCmd {
public:
    static Task<FIR_Briefs> GetBriefs(std::stop_token stop);
};

/// The client of the service DO. The sync gets briefs from DO instead of the portal if Switch::UseFIRForBriefs is set.
/// In spite of the switch's name, it doesn't use FIRCmd.
class DOCmd {
public:
    static Task<DO_Briefs> GetBriefsAsync(std::stop_token stop);
};

} // namespace Velmora
