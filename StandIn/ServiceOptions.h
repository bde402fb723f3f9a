#pragma once

#include <span>
#include <vector>

namespace Velmora {

class AgencyServer;

/// A habit that a service may have, for trials that choose several at random.
struct ServiceOption {
    /// What "the portal …" does.
    const char* description;
    void (*Enable)(AgencyServer&);

    static std::span<const ServiceOption> All();

    /// Begins those that the variable HABITS names: "all", or by their places in that list, as in "0,3".
    /// Returns them.
    static std::vector<ServiceOption> EnableFromEnvironment(AgencyServer& agency);
};

} // namespace Velmora
