#pragma once

#include "StandIn/AgencyMessages.h"

namespace Velmora {

class SimulatedAgency;

/// One more API of the agency (WEX). It only returns the user's account.
class SimulatedExchangeAPI : public SimulatedService {
public:
    explicit SimulatedExchangeAPI(SimulatedAgency& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

private:
    SimulatedAgency& server_;
};

} // namespace Velmora
