#pragma once

#include "operations/Macro.h"

namespace Velmora {

/// After each sign-in, looks up all keywords of the catalogue that still wait: what had no answer before the program
/// ended, and what came in another keyword language.
class Macro_MatchKeywords final : public Macro {
public:
    Macro_MatchKeywords();

private:
    Task<> MatchAllAsync();

    Connection onSignedIn_;
};

} // namespace Velmora
