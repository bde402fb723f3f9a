#pragma once

#include "StandIn/AgencyMessages.h"

namespace Velmora {

class AgencyServer;

/// One more API of the agency (WEX). It only returns the user's account.
class SimulatedExchangeAPI : public SimulatedService {
public:
    explicit SimulatedExchangeAPI(AgencyServer& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

private:
    AgencyServer& server_;
};

} // namespace Velmora
