#pragma once

#include <span>
#include <vector>

namespace Velmora {

class SimulatedAgency;

/// Something that the real services do only sometimes, such as confirming files late. Tests with random actions switch
/// on several options at once.
struct ServiceOption {
    /// What the portal does with this option. The text continues a sentence that begins with "The portal".
    const char* description;
    void (*Enable)(SimulatedAgency&);

    static std::span<const ServiceOption> All();

    /// Switches on the options that the environment variable HABITS names: "all", or their positions in All(), such as
    /// "0,3". Returns these options.
    static std::vector<ServiceOption> EnableFromEnvironment(SimulatedAgency& agency);
};

} // namespace Velmora
