#include "portal/KRTUI.h"

#include "catalogue/Refs.h"
#include "portal/KRTUIAuth.h"
#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "services/TRUAuth.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

namespace Site = PortalProtocol::Site;

struct WebSite {
    std::shared_ptr<CookieJar> cookies = std::make_shared<CookieJar>();
    ServiceClient client{{.baseAddress = Dbs::Options().GetServiceAddress(Service::KRTUI),
                          .headers = API::JsonAndHtmlHeaders(),
                          .cookies = cookies,
                          .maxRedirects = 26},
                         {.failureEvent = AppEvent::PortalSiteCallFailed,
                          .retryDelaySeconds = {0, 0},
                          .failureText = [](const HttpResponse*) { return Env::rsc(Phrase::ServerError); },
                          .parsesBeforeStatusCheck = true}};
};

Task<> SignInIfNeeded(bool needed, std::stop_token stop) {
    if (needed)
        co_await KRTUIAuth::GetLoginWithRetriesAsync(Site::ReturnPath.toString(), {}, {}, stop);
}

Task<HttpResponse> RenewExpiredSession(HttpResponse answer, std::stop_token stop) {
    co_await SignInIfNeeded(KRTUIAuth::IsSignInUrl(answer), stop);
    co_return answer;
}

void ThrowIfSignInPage(const HttpResponse& answer) {
    if (KRTUIAuth::IsSignInUrl(answer) || TRUAuth::IsSignInUrl(answer) || TRUAuth::IsErrorUrl(answer))
        throw APIKRTAuthException();
}

} // namespace

std::shared_ptr<CookieJar> KRTUI::GetPortalSiteCookies() {
    return Singleton<WebSite>::Instance().cookies;
}

HttpRequest KRTUI::AddLocaleCookie(HttpRequest request, bool defaultLocale) {
    const Language& language = defaultLocale ? Refs::Languages().DefaultLanguage() : Dbs::Options().KeywordLanguage();
    request.headers.Set("Cookie", Site::LocaleCookie.toLatin1() + '=' + language.Locale.toLatin1());
    return request;
}

const ServiceClient& KRTUI::GetPortalSiteHttpClient() {
    return Singleton<WebSite>::Instance().client;
}

ServiceCall KRTUI::AddSignInToPortalSiteRequest(HttpRequest request, std::stop_token stop) {
    return {.request = std::move(request),
            .stop = stop,
            .signIn = [stop] { return SignInIfNeeded(!KRTUIAuth::LoggedIn(), stop); },
            .onAnswer = [stop](HttpResponse answer) { return RenewExpiredSession(std::move(answer), stop); },
            .checkAnswer = ThrowIfSignInPage};
}

void KRTUI::ThrowIfUserSignedOut(const QString& status) {
    if (std::ranges::count(Site::SignedOutStatuses, QStringView(status)) > 0)
        throw APIKRTAuthException();
}

} // namespace Velmora
