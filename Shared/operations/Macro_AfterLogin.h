#pragma once

#include "operations/Macro.h"

namespace Velmora {

/// Runs after each sign-in. It refreshes the account and its field rules, tells the portal the keyword language, starts
/// the automatic sync, and updates the vocabularies and tools that the program downloads.
class Macro_AfterLogin final : public Macro {
public:
    /// Raised when the program can send requests to the portal. The account's roles and field rules have been refreshed
    /// by then, unless that failed.
    Event<> SignedIn;

    /// Starts the run. If `refresh` is true, it first asks the portal who the user is.
    void Request(bool refresh);

private:
    Task<> RequestAsync(bool refresh);
};

} // namespace Velmora
