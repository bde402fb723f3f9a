#include "services/WebSession.h"

#include "portal/KRTUI.h"
#include "portal/KRTUIAuth.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "services/TRUAuth.h"
#include "settings/Options.h"

namespace Velmora {

HttpClient::Settings WebSession::MakeHttpSettings(Service service, qint64 maxBytes) {
    return {.baseAddress = Dbs::Options().GetServiceAddress(service),
            .headers = API::JsonAndHtmlHeaders(),
            .cookies = KRTUI::GetPortalSiteCookies(),
            .maxRedirects = 25,
            .maxAnswerBytes = maxBytes,
            .timeout = 180'000};
}

ServiceClient::Rules WebSession::MakeFailureAndRetryRules(AppEvent event, std::vector<int> delaySeconds) {
    return {.failureEvent = event,
            .retryDelaySeconds = std::move(delaySeconds),
            .failureText = [](const HttpResponse*) { return Env::rsc(Phrase::ServerError); }};
}

bool WebSession::IsFromSignInPage(const HttpResponse& answer) {
    return TRUAuth::IsSignInUrl(answer) || TRUAuth::IsErrorUrl(answer) || KRTUIAuth::IsSignInUrl(answer);
}

void WebSession::ThrowIfSignInPage(const HttpResponse& answer) {
    if (IsFromSignInPage(answer))
        throw APIKRTAuthException();
}

} // namespace Velmora
