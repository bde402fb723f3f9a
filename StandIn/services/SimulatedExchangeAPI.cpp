/*
 * Answers a single GET address with the name of the user to whom the request's token belongs,
 * after checking the API key and the language.
 */
#include "StandIn/services/SimulatedExchangeAPI.h"

#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/services/SimulatedTokenService.h"
#include "runtime/Deployment.h"
#include "services/ServiceProtocol.h"

namespace Velmora {

AgencyAnswer SimulatedExchangeAPI::Answer(const AgencyRequest& request) {
    using namespace ServiceProtocol::Exchange;
    // The header must contain the member ID of Quarrin's keys here, whereas SimulatedImageAPI
    // compares the same header with ApiKey.
    if (request.headers.Get(ServiceProtocol::ApiKeyHeader) != Deployment::Current().keys.Quarrin.ID)
        throw HttpError(403, "The API key is missing or wrong.");
    const QString user = server_.GetService<SimulatedTokenService>()->GetTokenOwner(request, AgencySite::Quarrin).user;
    if (!request.headers.Get(LanguageHeader).startsWith(LanguagePrefix))
        throw HttpError(400, "The language is missing.");
    // section drops the first segment of the path before the comparison.
    if (request.method != "GET" || request.path.section('/', 1) != AccountPath)
        throw HttpError(404, "There is no such address.");
    return MakeJsonAnswer(QJsonObject{{"id", "1"}, {"username", user}});
}

} // namespace Velmora
