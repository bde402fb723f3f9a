#include "StandIn/AgencyServer.h"
#include "StandIn/Backend.h"
#include "StandIn/BlobStore.h"
#include "StandIn/ProductSite.h"
#include "StandIn/SignInRelay.h"
#include "StandIn/portal/ObjectStorage.h"
#include "StandIn/portal/Portal.h"
#include "StandIn/services/Accounting.h"
#include "StandIn/services/BrandSite.h"
#include "StandIn/services/BriefFeeds.h"
#include "StandIn/services/ContributorApp.h"
#include "StandIn/services/ExchangeAPI.h"
#include "StandIn/services/ImageAPI.h"
#include "StandIn/services/TokenService.h"

#include <QJsonDocument>

namespace Velmora {

std::map<QString, std::shared_ptr<AgencyService>> AgencyServer::MakeServices(AgencyServer& server) {
    const auto backend = std::make_shared<Backend>(server);
    const auto blob = std::make_shared<BlobStore>();
    const auto storage = std::make_shared<ObjectStorage>(server);
    const auto feeds = std::make_shared<BriefFeeds>(server);
    const auto portal = std::make_shared<Portal>(server);
    portal->makeBriefList = [feeds](const PortalAccount&) { return QJsonDocument(feeds->MakeListByID()).toJson(); };
    return {
        {"backend", backend},
        {"backend-fallback", backend},
        {"blob", blob},
        {"blob-backup", blob},
        {"site", std::make_shared<ProductSite>()},
        {"sign-in", std::make_shared<SignInRelay>(server)},
        {"portal", portal},
        {"storage", storage},
        {"upload-proxy", storage},
        {"library", std::make_shared<Library>(server)},
        {"auth", std::make_shared<TokenService>()},
        {"images", std::make_shared<ImageAPI>(server)},
        {"quarrin", std::make_shared<BrandSite>(server, AgencySite::Quarrin)},
        {"lumbre", std::make_shared<BrandSite>(server, AgencySite::Lumbre)},
        {"accounting", std::make_shared<Accounting>(server)},
        {"contributor", std::make_shared<ContributorApp>(server)},
        {"briefs", feeds},
        {"more-briefs", feeds},
        {"exchange", std::make_shared<ExchangeAPI>(server)},
    };
}

} // namespace Velmora
