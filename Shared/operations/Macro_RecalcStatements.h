#pragma once

#include "base/Task.h"
#include "operations/Macro.h"

namespace Velmora {

/// Brings what each statement made in line with its sales. A new version of the program may ask for it.
class Macro_RecalcStatements final : public Macro {
public:
    /// Starts it if it was asked for, and returns at once.
    void RequestIfNeeded();

    /// What failed is asked for again at the next start.
    Task<> RequestAsync();
};

} // namespace Velmora
