#include "services/TRUAuth.h"

#include "portal/KRTUI.h"
#include "portal/KRTUIAuth.h"
#include "runtime/Dbs.h"
#include "runtime/Singleton.h"
#include "services/ServiceProtocol.h"
#include "services/WebSession.h"
#include "settings/Admin.h"
#include "settings/Options.h"

namespace Velmora {

using namespace ServiceProtocol::Accounting;

namespace {

struct AccountingSession {
    bool loggedIn = false;
};

bool SetLoggedIn(bool loggedIn) {
    return Singleton<AccountingSession>::Instance().loggedIn = loggedIn;
}

Task<bool> IsPortalSessionAccepted(std::stop_token stop) {
    try {
        co_await KRTUI::ClientSendAndParseAsync<QByteArray>(
            {.address = Dbs::Options().GetServiceAddress(Service::TRU) + EntryPath}, false, stop);
        co_return true;
    } catch (const Exception&) {
        co_return false;
    }
}

} // namespace

bool TRUAuth::LoggedIn() {
    return Singleton<AccountingSession>::Instance().loggedIn;
}

Task<bool> TRUAuth::GetLoginAsync(std::optional<QString> password, std::stop_token stop) {
    if (SetLoggedIn(co_await IsPortalSessionAccepted(stop)))
        co_return true;
    const HttpClient client({.baseAddress = Dbs::Options().GetServiceAddress(Service::TRUAUTH),
                             .headers = {{"Accept", "text/html"}},
                             .cookies = KRTUI::GetPortalSiteCookies(),
                             .maxRedirects = 25,
                             // After the sign-in, the service may send a very long page. The program only needs its
                             // address, but the request would fail if the page was longer than this limit.
                             .maxAnswerBytes = 256'000'000,
                             .timeout = 30'000});
    const auto form =
        HttpBody::Form({{ServiceProtocol::Grant::Password, password.value_or(Dbs::Admin().Data().TRU.Password)}});
    const HttpResponse answer = co_await client.Send({.method = "POST", .address = SignInPath, .body = form}, stop);
    co_return SetLoggedIn(answer.IsSuccess() && !WebSession::IsFromSignInPage(answer));
}

bool TRUAuth::IsSignInUrl(const HttpResponse& answer) {
    return KRTUIAuth::IsFromPage(answer, Service::TRUAUTH, QString(SignInPath));
}

bool TRUAuth::IsErrorUrl(const HttpResponse& answer) {
    return KRTUIAuth::IsFromPage(answer, Service::TRUAUTH, QString(ErrorPath));
}

void TRUAuth::ClearCookies() {
    for (const Service service : {Service::TRU, Service::TRUAUTH})
        KRTUI::GetPortalSiteCookies()->Clear(QUrl(Dbs::Options().GetServiceAddress(service)).host());
    SetLoggedIn(false);
}

} // namespace Velmora
