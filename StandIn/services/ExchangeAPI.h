#pragma once

#include "StandIn/AgencyMessages.h"

namespace Velmora {

class AgencyServer;

/// One more API of the agency (WEX). It only returns the user's account.
class ExchangeAPI : public AgencyService {
public:
    explicit ExchangeAPI(AgencyServer& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

private:
    AgencyServer& server_;
};

} // namespace Velmora
