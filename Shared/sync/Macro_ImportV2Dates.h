#pragma once

#include "base/Task.h"
#include "operations/Macro.h"

namespace Velmora {

/// Sends the upload dates of the second version's assets to the product's backend, once for an account.
class Macro_ImportV2Dates final : public Macro {
public:
    void ImportIfNeeded();

private:
    Task<> ImportAsync();
};

} // namespace Velmora
