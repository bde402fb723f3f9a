#pragma once

#include <span>
#include <vector>

namespace Velmora {

class AgencyServer;

/// A habit that a service may have, for trials that choose several at random.
struct Oddity {
    /// What "the portal …" does.
    const char* told;
    void (*Begin)(AgencyServer&);

    static std::span<const Oddity> All();

    /// Begins those that the variable HABITS names: "all", or by their places in that list, as in "0,3".
    /// Returns them.
    static std::vector<Oddity> BeginAsAsked(AgencyServer& agency);
};

} // namespace Velmora
