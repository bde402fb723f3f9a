/*
 * Makes the table of services by name, with a new Sites under "site".
 */
#include "agency/AgencyServer.h"
#include "agency/Sites.h"

namespace Velmora {

std::map<QString, std::shared_ptr<AgencyService>> AgencyServer::MakeServices(AgencyServer& server) {
    Q_UNUSED(server);
    return {
        {"site", std::make_shared<Sites>()},
    };
}

} // namespace Velmora
