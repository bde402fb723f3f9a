#pragma once

#include "base/Task.h"
#include "operations/Macro.h"

namespace Velmora {

/// Calculates the totals of each statement again from its sales. This is needed after some updates of the program.
class Macro_RecalcStatements final : public Macro {
public:
    /// Starts the calculation if AdminFlag::RecalcStatements is set, and returns immediately.
    void RequestIfNeeded();

    /// Calculates the totals and clears the flag. After a failure the flag stays set, so the next start of the program
    /// tries again.
    Task<> RequestAsync();
};

} // namespace Velmora
