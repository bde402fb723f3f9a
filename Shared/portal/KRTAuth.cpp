#include "portal/KRTAuth.h"

#include "backend/APIExceptions.h"
#include "portal/KRT.h"
#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "runtime/Crypto.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Singleton.h"
#include "settings/Admin.h"
#include "store/GuidTools.h"

namespace Velmora {

namespace {

/// What a provider keeps. Its coroutines share it.
struct AuthSession {
    KRT_AuthToken token;
    /// Names the latest sign-in to the relay.
    std::optional<QString> state;
    AsyncMutex renewalMutex;

    QString CreateState() { return *(state = GuidTools::ToBase64(QUuid::createUuid())); }
};

template <typename Provider>
std::shared_ptr<AuthSession> GetAuthSession() {
    struct Own {
        std::shared_ptr<AuthSession> held = std::make_shared<AuthSession>();
    };

    return Singleton<Own>::Instance().held;
}

using RenewFunction = Task<PortalSignIn> (*)(std::optional<QString> state);

Task<QString> GetOrRenewToken(std::shared_ptr<AuthSession> held, RenewFunction renew) {
    if (QString token = held->token.Token(); !token.isEmpty())
        co_return token;
    const auto pass = co_await held->renewalMutex.LockAsync();
    const LoginData login = Dbs::Admin().Data().LoginData;
    if (!held->token.Token().isEmpty() || !login.AuthRefreshIsPossible())
        co_return held->token.Token();

    const PortalSignIn grant = co_await renew(held->state);
    // The answer is about a sign-in that the user has ended or replaced meanwhile.
    if (Dbs::Admin().Data().LoginData.RefreshToken != login.RefreshToken)
        co_return held->token.Token();
    held->token = {grant.token, grant.lifetimeSeconds};
    if (grant.apiKey.isEmpty() || grant.token.isEmpty())
        Dbs::Admin().InvalidateLogin();
    else
        KRT::SetApiKeyHeader(grant.apiKey);
    co_return held->token.Token();
}

QByteArray FormatBearerToken(const QString& token) {
    return PortalProtocol::Header::BearerPrefix + token.toUtf8();
}

Task<HttpRequest> AddToken(HttpRequest request, Task<QString> coming) {
    try {
        const QString token = co_await std::move(coming);
        if (token.isEmpty())
            throw APIKRTAuthException();
        request.headers.Set(PortalProtocol::Header::Authorization, FormatBearerToken(token));
        co_return request;
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::PortalAuthorizationFailed, std::current_exception());
        throw;
    }
}

Task<PortalSignIn> RenewByStep(std::optional<QString> state) {
    return ReportFailureAs(AppEvent::RenewalRelayFailed, RelayClient::RenewSignInAsync(std::move(state)));
}

Task<PortalSignIn> RenewByKnock(std::optional<QString> state) {
    const VL_Knock answer =
        co_await RelayClient::Knock({.Id = state, .Seq = Relay::RenewKnock, .Handle = QString(), .Key = QString()});
    co_return answer.GetSignIn();
}

Task<VL_Knock> KnockAsUser(std::optional<QString> state, int seq) {
    return RelayClient::Knock({.Id = std::move(state), .Seq = seq, .Username = Dbs::Admin().Data().LoginData.UserName});
}

Task<QString> GetPageByKnock(QString state) {
    co_return (co_await KnockAsUser(state, Relay::PageKnock)).Form.value_or(QString());
}

Task<QString> GetPageByStepOrKnock(QString state) {
    const QString address = co_await RelayClient::GetSignInPageAsync(state);
    if (!address.isEmpty())
        co_return address;
    co_return co_await GetPageByKnock(state);
}

} // namespace

bool KRTAuth::IsLoggedIn() {
    return !GetAuthSession<KRTAuth>()->token.Token().isEmpty();
}

void KRTAuth::InvalidateAuthToken() {
    GetAuthSession<KRTAuth>()->token = {};
}

Task<QString> KRTAuth::GetTokenAsync() {
    return GetOrRenewToken(GetAuthSession<KRTAuth>(), RenewByStep);
}

Task<HttpRequest> KRTAuth::AuthorizeRequestAsync(HttpRequest request) {
    return AddToken(std::move(request), GetTokenAsync());
}

Task<QString> KRTAuth::GetLoginV2UrlAsync() {
    return ReportFailureAs(AppEvent::SignInAddressFailed,
                           GetPageByStepOrKnock(GetAuthSession<KRTAuth>()->CreateState()));
}

Task<PortalSignIn> KRTAuth::GetLoginV2TokenAsync() {
    return ReportFailureAs(AppEvent::RenewalRelayFailed, RelayClient::GetSignInAsync(GetAuthSession<KRTAuth>()->state));
}

HttpHeaders KRTAuth::MakeHeaders(const PortalSignIn& signIn) {
    return {{PortalProtocol::Header::Authorization, FormatBearerToken(signIn.token)},
            {PortalProtocol::Header::ApiKey, signIn.apiKey.toUtf8()}};
}

void KRTAuth::StoreSignIn(const PortalSignIn& signIn) {
    GetAuthSession<KRTAuth>()->token = {signIn.token, signIn.lifetimeSeconds};
    KRT::SetApiKeyHeader(signIn.apiKey);
    Dbs::Admin().SetLogin(signIn.apiKey,
                          Crypto::EncryptAesToString(Deployment::Current().passphrases.Handle, signIn.refreshToken));
}

bool KRTAuthV4::IsLoggedIn() {
    return !GetAuthSession<KRTAuthV4>()->token.Token().isEmpty();
}

void KRTAuthV4::InvalidateAuthToken() {
    GetAuthSession<KRTAuthV4>()->token = {};
}

Task<QString> KRTAuthV4::GetTokenAsync() {
    return GetOrRenewToken(GetAuthSession<KRTAuthV4>(), RenewByKnock);
}

Task<HttpRequest> KRTAuthV4::AuthorizeRequestAsync(HttpRequest request) {
    return AddToken(std::move(request), GetTokenAsync());
}

Task<QString> KRTAuthV4::GetLoginV4UrlAsync() {
    return GetPageByKnock(GetAuthSession<KRTAuthV4>()->CreateState());
}

Task<bool> KRTAuthV4::GetLoginV4TokenAsync() {
    const auto held = GetAuthSession<KRTAuthV4>();
    const PortalSignIn grant = (co_await KnockAsUser(held->state, Relay::TokenKnock)).GetSignIn();
    held->token = {grant.token, grant.lifetimeSeconds};
    if (grant.IsComplete())
        KRT::SetApiKeyHeader(grant.apiKey);
    else
        VL::ReportAppEvent(AppEvent::SignInWithoutToken, nullptr, QStringLiteral("Key, token or handle is missing"));
    co_return grant.IsComplete();
}

} // namespace Velmora
