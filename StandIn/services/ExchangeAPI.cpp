/*
 * Answers one read-only question, whose account a request belongs to, with a fixed ID and the user
 * name that TokenService finds. The checks run in order, so a wrong address is reported last.
 */
#include "StandIn/services/ExchangeAPI.h"

#include "StandIn/AgencyServer.h"
#include "StandIn/Wire.h"
#include "StandIn/services/TokenService.h"
#include "runtime/Deployment.h"
#include "services/ServiceWire.h"

namespace Velmora {

AgencyAnswer ExchangeAPI::Answer(const AgencyRequest& request) {
    using namespace ServiceWire::Exchange;
    if (request.headers.Get(ServiceWire::ApiKeyHeader) != Deployment::Current().keys.Quarrin.ID)
        throw Refusal(403, "The API key is missing or wrong.");
    const QString user = server_.The<TokenService>()->HolderOf(request, AgencySite::Quarrin).user;
    if (!request.headers.Get(LanguageHeader).startsWith(LanguagePrefix))
        throw Refusal(400, "The language is missing.");
    // section('/', 1) drops what stands before the first slash, so AccountPath is compared without
    // that prefix.
    if (request.method != "GET" || request.path.section('/', 1) != AccountPath)
        throw Refusal(404, "There is no such address.");
    return JsonAnswer(QJsonObject{{"id", "1"}, {"username", user}});
}

} // namespace Velmora
