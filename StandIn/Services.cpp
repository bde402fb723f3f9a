#include "StandIn/AgencyServer.h"
#include "StandIn/Backend.h"
#include "StandIn/Blob.h"
#include "StandIn/SignInRelay.h"
#include "StandIn/Sites.h"
#include "StandIn/portal/ObjectStorage.h"
#include "StandIn/portal/Portal.h"

namespace Velmora {

std::map<QString, std::shared_ptr<AgencyService>> AgencyServer::MakeServices(AgencyServer& server) {
    const auto backend = std::make_shared<Backend>(server);
    const auto blob = std::make_shared<Blob>();
    const auto storage = std::make_shared<ObjectStorage>(server);
    return {
        {"backend", backend},
        {"backend-fallback", backend},
        {"blob", blob},
        {"blob-backup", blob},
        {"site", std::make_shared<Sites>()},
        {"sign-in", std::make_shared<SignInRelay>(server)},
        {"portal", std::make_shared<Portal>(server)},
        {"storage", storage},
        {"upload-proxy", storage},
    };
}

} // namespace Velmora
