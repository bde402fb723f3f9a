#include "StandIn/SimulatedAgency.h"
#include "StandIn/SimulatedBackend.h"
#include "StandIn/SimulatedBlobStore.h"
#include "StandIn/SimulatedProductSite.h"
#include "StandIn/SimulatedSignInRelay.h"
#include "StandIn/portal/SimulatedObjectStorage.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "StandIn/services/SimulatedAccounting.h"
#include "StandIn/services/SimulatedBrandSite.h"
#include "StandIn/services/SimulatedBriefFeeds.h"
#include "StandIn/services/SimulatedContributorApp.h"
#include "StandIn/services/SimulatedExchangeAPI.h"
#include "StandIn/services/SimulatedImageAPI.h"
#include "StandIn/services/SimulatedTokenService.h"

#include <QJsonDocument>

namespace Velmora {

std::map<QString, std::shared_ptr<SimulatedService>> SimulatedAgency::MakeServices(SimulatedAgency& server) {
    const auto backend = std::make_shared<SimulatedBackend>(server);
    const auto blob = std::make_shared<SimulatedBlobStore>();
    const auto storage = std::make_shared<SimulatedObjectStorage>(server);
    const auto feeds = std::make_shared<SimulatedBriefFeeds>(server);
    const auto portal = std::make_shared<SimulatedPortal>(server);
    portal->makeBriefList = [feeds](const PortalAccount&) {
        return QJsonDocument(feeds->MakeBriefsJsonKeyedByID()).toJson();
    };
    return {
        {"backend", backend},
        {"backend-fallback", backend},
        {"blob", blob},
        {"blob-backup", blob},
        {"site", std::make_shared<SimulatedProductSite>()},
        {"sign-in", std::make_shared<SimulatedSignInRelay>(server)},
        {"portal", portal},
        {"storage", storage},
        {"upload-proxy", storage},
        {"library", std::make_shared<SimulatedLibrary>(server)},
        {"auth", std::make_shared<SimulatedTokenService>()},
        {"images", std::make_shared<SimulatedImageAPI>(server)},
        {"quarrin", std::make_shared<SimulatedBrandSite>(server, AgencySite::Quarrin)},
        {"lumbre", std::make_shared<SimulatedBrandSite>(server, AgencySite::Lumbre)},
        {"accounting", std::make_shared<SimulatedAccounting>(server)},
        {"contributor", std::make_shared<SimulatedContributorApp>(server)},
        {"briefs", feeds},
        {"more-briefs", feeds},
        {"exchange", std::make_shared<SimulatedExchangeAPI>(server)},
    };
}

} // namespace Velmora
