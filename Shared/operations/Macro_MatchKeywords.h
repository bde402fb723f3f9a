#pragma once

#include "base/Clock.h"
#include "operations/Macro.h"

namespace Velmora {

/// Looks up all keywords of the catalogue that were not looked up yet, for example because the program quit before the
/// portal answered. Runs after each sign-in, and each time keywords were looked up for a submission.
class Macro_MatchKeywords final : public Macro {
public:
    Macro_MatchKeywords();

    /// Starts a run, unless one is active.
    void Request();

private:
    Task<> MatchAllAsync();

    Timer retryTimer_;
    Connection onSignedIn_;
};

} // namespace Velmora
