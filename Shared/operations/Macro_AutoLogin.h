#pragma once

#include "operations/Macro.h"

namespace Velmora {

/// Signs the user in with the stored sign-in when the program starts.
class Macro_AutoLogin final : public Macro {
public:
    /// Starts the sign-in. Even if none is stored, the operation runs for a moment and raises StatusChanged, so that
    /// views can show that the user is signed out.
    void Request();

private:
    Task<> RequestAsync();
};

} // namespace Velmora
