#pragma once

#include "operations/Macro.h"

namespace Velmora {

/// Takes up the stored sign-in again, without the user.
class Macro_AutoLogin final : public Macro {
public:
    /// It runs for a moment even when nothing is stored, so that its listeners learn of that too.
    void Request();

private:
    Task<> RequestAsync();
};

} // namespace Velmora
