/*
 * Answers version queries from a JSON object that tests fill, stores the reports posted to paths
 * ending in "/events" in decrypted form, and hands other POST requests to SimulatedSignInRelay.
 * That hand-over locks the server's mutex again on the same thread, which works because the mutex
 * is recursive.
 */
#include "StandIn/SimulatedBackend.h"

#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/SimulatedSignInRelay.h"
#include "base/Json.h"
#include "runtime/Crypto.h"
#include "runtime/Deployment.h"

namespace Velmora {

AgencyAnswer SimulatedBackend::Answer(const AgencyRequest& request) {
    if (request.method == "GET" && request.path.endsWith("/versions"))
        return MakeJsonAnswer(versions);
    if (request.method != "POST")
        return AgencyAnswer::Json("{}", 404);
    if (!request.path.endsWith("/events"))
        return server_.GetService<SimulatedSignInRelay>()->AnswerSignInRequest(request);
    try {
        auto data = Json::Read<UiData>(request.body);
        // Must come before `data` is moved. If it throws an Exception, the report is answered with
        // 400 and isn't stored.
        auto content = Crypto::DecryptAesString(Deployment::Current().passphrases.Event, data.e240054);
        events_.push_back({std::move(data), std::move(content)});
        if (onEventReceived)
            onEventReceived(events_.back());
    } catch (const Exception& e) {
        return {400, e.Message().toUtf8()};
    }
    return AgencyAnswer::Json("{}");
}

} // namespace Velmora
