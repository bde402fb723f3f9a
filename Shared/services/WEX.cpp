#include "services/WEX.h"

#include "portal/KRT_Response.h"
#include "portal/KRT_UserAccount.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "services/ServiceProtocol.h"
#include "settings/Admin.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

struct WEXSession {
    SharedToken token = MakeEmptyToken();
    Connection onCredentialsChanged = Dbs::Admin().CredentialsChanged.connect([this] { token = MakeEmptyToken(); });
};

Task<HttpResponse> DropRefusedToken(HttpResponse answer) {
    if (answer.status == 401)
        WEXAuth::InvalidateAuthToken();
    co_return answer;
}

} // namespace

ServiceClient WEX::MakeAgencyHttpClient() {
    return {{.baseAddress = Deployment::Current().addresses.Wex,
             .headers = API::JsonHeaders(),
             .maxRedirects = 25,
             .maxAnswerBytes = 2'000'000},
            {.failureEvent = AppEvent::PortalCallFailed,
             .retryDelaySeconds = {5, 30},
             .failureText = GetErrorStr,
             .reportsCancellation = false,
             .reportsHeaders = true}};
}

ServiceCall WEX::AddSignInToAgencyRequest(HttpRequest request, std::stop_token stop,
                                          std::optional<AppEvent> answerEvent) {
    using namespace ServiceProtocol;
    request.headers.Set(ApiKeyHeader, Deployment::Current().keys.Quarrin.ID.toUtf8());
    request.headers.Set(Exchange::LanguageHeader,
                        Exchange::LanguagePrefix + Dbs::Options().KeywordLanguage().Locale.toUtf8());
    return {
        .request = std::move(request),
        .stop = stop,
        .authorize =
            [stop](HttpRequest plainRequest) { return WEXAuth::AuthorizeRequestAsync(std::move(plainRequest), stop); },
        .onAnswer = DropRefusedToken,
        .answerEvent = answerEvent};
}

QString WEX::GetErrorStr(const HttpResponse* answer) {
    QString text;
    try {
        if (answer)
            text = Json::Read<KRT_Response>(answer->body).ErrorStr();
    } catch (const JsonException&) {
        text = answer->reason;
    }
    return text.isEmpty() ? Env::rsc(Phrase::ServerError) : text;
}

Task<WEX_AuthToken> WEXAuth::GetLoginAsync(Credentials user, std::stop_token stop) {
    if (!user.ArePresent())
        throw APIKRTEmptyAuthException();
    const auto& client = Deployment::Current().keys.Quarrin;
    co_return co_await PasswordGrant::SignInAsync(
        {.address = Dbs::Options().GetServiceAddress(Service::KRTAUTH),
         .clientID = client.ID,
         .clientSecret = client.Secret,
         .failureEvent = AppEvent::ExchangeSignInFailed,
         .getUsableSeconds = [](int expiresIn) { return std::max(expiresIn - 30, 0); }},
        user, stop);
}

Task<HttpRequest> WEXAuth::AuthorizeRequestAsync(HttpRequest request, std::stop_token stop) {
    try {
        const QString token = co_await PasswordGrant::GetTokenAsync(Singleton<WEXSession>::Instance().token, [stop] {
            return GetLoginAsync(Dbs::Admin().DomainCredentials(), stop);
        });
        if (token.isEmpty())
            throw APIKRTAuthException();
        co_return PasswordGrant::AddBearerToken(std::move(request), token);
    } catch (...) {
        VL::ReportAppEvent(AppEvent::PortalAuthorizationFailed, std::current_exception());
        throw;
    }
}

void WEXAuth::InvalidateAuthToken() {
    Singleton<WEXSession>::Instance().token = MakeEmptyToken();
}

Task<> WEXCmd::TestAPIAsync() {
    // There is no event for a failure of this request. So use the event of KRTCmd::SetKeywordsLocaleAsync.
    co_await ReportFailureAs(
        AppEvent::SetKeywordsLocaleFailed,
        WEX::ClientSendAndParseAsync<KRT_UserAccount>({.address = ServiceProtocol::Exchange::AccountPath}, {}));
}

} // namespace Velmora
