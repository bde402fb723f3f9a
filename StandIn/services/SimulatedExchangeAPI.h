#pragma once

#include "StandIn/AgencyMessages.h"

namespace Velmora {

class SimulatedAgency;

/// An API of the agency (WEX) that returns the user's account. With it, a program can check a user name and password.
class SimulatedExchangeAPI : public SimulatedService {
public:
    explicit SimulatedExchangeAPI(SimulatedAgency& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

private:
    SimulatedAgency& server_;
};

} // namespace Velmora
