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

/// The token and the sign-in of KRTAuth or KRTAuthV4. Coroutines share the ownership of this object, since they may
/// outlive the singleton.
struct AuthSession {
    KRT_AuthToken token;
    /// A random ID that identifies the latest sign-in in requests to our backend.
    std::optional<QString> state;
    AsyncMutex renewalMutex;

    QString CreateState() { return *(state = GuidTools::ToBase64(QUuid::createUuid())); }
};

template <typename Provider>
std::shared_ptr<AuthSession> GetAuthSession() {
    struct SessionHolder {
        std::shared_ptr<AuthSession> session = std::make_shared<AuthSession>();
    };

    return Singleton<SessionHolder>::Instance().session;
}

using RenewFunction = Task<PortalSignIn> (*)(std::optional<QString> state);

Task<QString> GetOrRenewToken(std::shared_ptr<AuthSession> session, RenewFunction renew) {
    if (QString token = session->token.Token(); !token.isEmpty())
        co_return token;
    const auto guard = co_await session->renewalMutex.LockAsync();
    const LoginData login = Dbs::Admin().Data().LoginData;
    if (!session->token.Token().isEmpty() || !login.AuthRefreshIsPossible())
        co_return session->token.Token();

    const PortalSignIn signIn = co_await renew(session->state);
    // If the stored sign-in has changed, the user has signed out or in again during the renewal. Then this answer is
    // outdated.
    if (Dbs::Admin().Data().LoginData.RefreshToken != login.RefreshToken)
        co_return session->token.Token();
    session->token = {signIn.token, signIn.lifetimeSeconds};
    // Our backend returns no key or no token if the portal no longer accepts the stored sign-in.
    if (signIn.apiKey.isEmpty() || signIn.token.isEmpty())
        Dbs::Admin().ForgetPortalSignIn();
    else
        KRT::SetApiKeyHeader(signIn.apiKey);
    co_return session->token.Token();
}

QByteArray FormatBearerToken(const QString& token) {
    return PortalProtocol::Header::BearerPrefix + token.toUtf8();
}

Task<HttpRequest> AddToken(HttpRequest request, Task<QString> tokenTask) {
    try {
        const QString token = co_await std::move(tokenTask);
        if (token.isEmpty())
            throw APIKRTAuthException();
        request.headers.Set(PortalProtocol::Header::Authorization, FormatBearerToken(token));
        co_return request;
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::PortalAuthorizationFailed, std::current_exception());
        throw;
    }
}

Task<PortalSignIn> RenewEncrypted(std::optional<QString> state) {
    return ReportFailureAs(AppEvent::RenewalRelayFailed, RelayClient::RenewSignInAsync(std::move(state)));
}

Task<PortalSignIn> RenewByKnock(std::optional<QString> state) {
    const VL_Knock answer =
        co_await RelayClient::Knock({.Id = state, .Seq = Relay::RenewKnock, .Handle = QString(), .Key = QString()});
    co_return answer.ConvertAnswerToPortalSignIn();
}

Task<VL_Knock> SendKnockWithUserName(std::optional<QString> state, int seq) {
    return RelayClient::Knock({.Id = std::move(state), .Seq = seq, .Username = Dbs::Admin().Data().LoginData.UserName});
}

Task<QString> GetSignInPageByKnock(QString state) {
    co_return (co_await SendKnockWithUserName(state, Relay::PageKnock)).Form.value_or(QString());
}

Task<QString> GetSignInPage(QString state) {
    const QString address = co_await RelayClient::GetSignInPageAsync(state);
    if (!address.isEmpty())
        co_return address;
    co_return co_await GetSignInPageByKnock(state);
}

} // namespace

bool KRTAuth::IsLoggedIn() {
    return !GetAuthSession<KRTAuth>()->token.Token().isEmpty();
}

void KRTAuth::InvalidateAuthToken() {
    GetAuthSession<KRTAuth>()->token = {};
}

Task<QString> KRTAuth::GetTokenAsync() {
    return GetOrRenewToken(GetAuthSession<KRTAuth>(), RenewEncrypted);
}

Task<HttpRequest> KRTAuth::AuthorizeRequestAsync(HttpRequest request) {
    return AddToken(std::move(request), GetTokenAsync());
}

Task<QString> KRTAuth::GetLoginV2UrlAsync() {
    return ReportFailureAs(AppEvent::SignInAddressFailed, GetSignInPage(GetAuthSession<KRTAuth>()->CreateState()));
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
    return GetSignInPageByKnock(GetAuthSession<KRTAuthV4>()->CreateState());
}

Task<bool> KRTAuthV4::GetLoginV4TokenAsync() {
    const auto session = GetAuthSession<KRTAuthV4>();
    const PortalSignIn signIn =
        (co_await SendKnockWithUserName(session->state, Relay::TokenKnock)).ConvertAnswerToPortalSignIn();
    session->token = {signIn.token, signIn.lifetimeSeconds};
    if (signIn.IsComplete())
        KRT::SetApiKeyHeader(signIn.apiKey);
    else
        VL::ReportAppEvent(AppEvent::SignInWithoutToken, nullptr, QStringLiteral("Key, token or handle is missing"));
    co_return signIn.IsComplete();
}

} // namespace Velmora
