#pragma once

#include "operations/Macro.h"

namespace Velmora {

/// What follows every sign-in: the account's data, field rules and keyword language, then the automatic sync and the
/// run-time items.
class Macro_AfterLogin final : public Macro {
public:
    /// The portal takes requests, and the account's roles and field rules are as fresh as they could be had.
    Event<> SignedIn;

    /// With `refresh` it begins by asking who the user is.
    void Request(bool refresh);

private:
    Task<> RequestAsync(bool refresh);
};

} // namespace Velmora
