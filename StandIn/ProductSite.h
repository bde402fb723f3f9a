#pragma once

#include "StandIn/AgencyMessages.h"

namespace Velmora {

/// The product's own web site: the pages that the program opens in the browser.
class ProductSite : public AgencyService {
public:
    AgencyAnswer Answer(const AgencyRequest& request) override;
};

} // namespace Velmora
