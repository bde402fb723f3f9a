#include "StandIn/AgencyServer.h"
#include "StandIn/Backend.h"
#include "StandIn/Blob.h"
#include "StandIn/Sites.h"

namespace Velmora {

std::map<QString, std::shared_ptr<AgencyService>> AgencyServer::MakeServices(AgencyServer& server) {
    Q_UNUSED(server);
    const auto backend = std::make_shared<Backend>();
    const auto blob = std::make_shared<Blob>();
    return {
        {"backend", backend},  {"backend-fallback", backend},       {"blob", blob},
        {"blob-backup", blob}, {"site", std::make_shared<Sites>()},
    };
}

} // namespace Velmora
