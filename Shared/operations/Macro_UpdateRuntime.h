#pragma once

#include "operations/Macro.h"

namespace Velmora {

/// Brings the run-time items up to date: video tools, vocabularies and phrases.
class Macro_UpdateRuntime final : public Macro {
public:
    /// Starts it, unless it runs already.
    void Request();

private:
    Task<> RequestAsync();
};

} // namespace Velmora
