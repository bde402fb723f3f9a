#pragma once

#include "StandIn/AgencyMessages.h"

namespace Velmora {

/// Our own web site, with the pages that the program opens in the browser. Their texts come from README.md.
class SimulatedProductSite : public SimulatedService {
public:
    AgencyAnswer Answer(const AgencyRequest& request) override;
};

} // namespace Velmora
