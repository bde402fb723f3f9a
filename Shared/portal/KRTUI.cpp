#include "portal/KRTUI.h"

#include "catalogue/Refs.h"
#include "portal/KRTUIAuth.h"
#include "portal/PortalWire.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "services/TRUAuth.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

namespace Site = PortalWire::Site;

struct WebSite {
    std::shared_ptr<CookieJar> cookies = std::make_shared<CookieJar>();
    ServiceClient client{{.baseAddress = Dbs::Options().Map(Service::KRTUI),
                          .headers = API::MixedHeaders(),
                          .cookies = cookies,
                          .redirects = 26},
                         {.failed = AppEvent::PortalSiteCallFailed,
                          .waits = {0, 0},
                          .failureText = [](const HttpResponse*) { return Env::rsc(Phrase::ServerError); },
                          .readsBeforeStatus = true}};
};

Task<> SignInIf(bool needed, std::stop_token stop) {
    if (needed)
        co_await KRTUIAuth::GetLoginWithRetriesAsync(Site::ReturnPath.toString(), {}, {}, stop);
}

Task<HttpResponse> RenewLapsedSession(HttpResponse answer, std::stop_token stop) {
    co_await SignInIf(KRTUIAuth::IsSignInUrl(answer), stop);
    co_return answer;
}

void RefuseSignInPages(const HttpResponse& answer) {
    if (KRTUIAuth::IsSignInUrl(answer) || TRUAuth::IsSignInUrl(answer) || TRUAuth::IsErrorUrl(answer))
        throw APIKRTAuthException();
}

} // namespace

std::shared_ptr<CookieJar> KRTUI::Cookies() {
    return Singleton<WebSite>::Instance().cookies;
}

HttpRequest KRTUI::WithLocale(HttpRequest request, bool defaultLocale) {
    const Language& language = defaultLocale ? Refs::Languages().DefaultLanguage() : Dbs::Options().KeywordLanguage();
    request.headers.Set("Cookie", Site::LocaleCookie.toLatin1() + '=' + language.Locale.toLatin1());
    return request;
}

const ServiceClient& KRTUI::Client() {
    return Singleton<WebSite>::Instance().client;
}

ServiceCall KRTUI::CallOf(HttpRequest request, std::stop_token stop) {
    return {.request = std::move(request),
            .stop = stop,
            .signIn = [stop] { return SignInIf(!KRTUIAuth::LoggedIn(), stop); },
            .answered = [stop](HttpResponse answer) { return RenewLapsedSession(std::move(answer), stop); },
            .check = RefuseSignInPages};
}

void KRTUI::RequireSession(const QString& status) {
    if (std::ranges::count(Site::SignedOut, QStringView(status)) > 0)
        throw APIKRTAuthException();
}

} // namespace Velmora
