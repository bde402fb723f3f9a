#pragma once

#include "operations/Macro.h"

namespace Velmora {

/// Runs after each sign-in. Refreshes the user's data and the portal's rules for fields, and tells the portal the
/// keyword language. Then starts the automatic sync, and updates the vocabularies and tools that the program downloads.
class Macro_AfterLogin final : public Macro {
public:
    /// Raised when the program can send requests to the portal. The user's roles and the rules for fields have been
    /// refreshed by then, unless that failed.
    Event<> SignedIn;

    /// Starts the run. If `refresh` is true, it first asks the portal who the user is.
    void Request(bool refresh);

private:
    Task<> RequestAsync(bool refresh);
};

} // namespace Velmora
