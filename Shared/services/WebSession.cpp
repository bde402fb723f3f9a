#include "services/WebSession.h"

#include "portal/KRTUI.h"
#include "portal/KRTUIAuth.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "services/TRUAuth.h"
#include "settings/Options.h"

namespace Velmora {

HttpClient::Settings WebSession::SettingsFor(Service service, qint64 largestAnswer) {
    return {.baseAddress = Dbs::Options().Map(service),
            .headers = API::MixedHeaders(),
            .cookies = KRTUI::Cookies(),
            .redirects = 25,
            .largestAnswer = largestAnswer,
            .timeout = 180'000};
}

ServiceClient::Rules WebSession::RulesFor(AppEvent failed, std::vector<int> waits) {
    return {.failed = failed, .waits = std::move(waits), .failureText = [](const HttpResponse*) {
                return Env::rsc(Phrase::ServerError);
            }};
}

bool WebSession::EndedOnSignInPage(const HttpResponse& answer) {
    return TRUAuth::IsSignInUrl(answer) || TRUAuth::IsErrorUrl(answer) || KRTUIAuth::IsSignInUrl(answer);
}

void WebSession::RefuseSignInPage(const HttpResponse& answer) {
    if (EndedOnSignInPage(answer))
        throw APIKRTAuthException();
}

} // namespace Velmora
