#pragma once

#include "StandIn/AgencyMessages.h"

namespace Velmora {

class AgencyServer;

/// The agency's further API. All that it has is the account of whoever asks.
class ExchangeAPI : public AgencyService {
public:
    explicit ExchangeAPI(AgencyServer& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

private:
    AgencyServer& server_;
};

} // namespace Velmora
