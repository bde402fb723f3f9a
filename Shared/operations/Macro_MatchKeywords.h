#pragma once

#include "base/Clock.h"
#include "operations/Macro.h"

namespace Velmora {

/// After each sign-in, and after a submission that had to look up its own, looks up all keywords of the catalogue that
/// still wait: what had no answer before the program ended, and what came in another keyword language.
class Macro_MatchKeywords final : public Macro {
public:
    Macro_MatchKeywords();

    /// Does nothing while it is under way.
    void Request();

private:
    Task<> MatchAllAsync();

    Timer retryTimer_;
    Connection onSignedIn_;
};

} // namespace Velmora
