#pragma once

#include "base/Clock.h"
#include "operations/Macro.h"

namespace Velmora {

/// Looks up all keywords of the catalogue that have no answer yet, for example because the program quit before the
/// portal answered. It runs after each sign-in, and after a submission for which keywords were looked up.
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
