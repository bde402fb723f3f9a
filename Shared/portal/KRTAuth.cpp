#include "portal/KRTAuth.h"

#include "backend/APIExceptions.h"
#include "portal/KRT.h"
#include "portal/PortalWire.h"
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
struct Held {
    KRT_AuthToken token;
    /// Names the latest sign-in to the relay.
    std::optional<QString> state;
    Gate renewal;

    QString NewState() { return *(state = GuidTools::ToBase64(QUuid::createUuid())); }
};

template <typename Provider>
std::shared_ptr<Held> HeldBy() {
    struct Own {
        std::shared_ptr<Held> held = std::make_shared<Held>();
    };

    return Singleton<Own>::Instance().held;
}

using Renewal = Task<RelayGrant> (*)(std::optional<QString> state);

Task<QString> TokenOrRenewed(std::shared_ptr<Held> held, Renewal renew) {
    if (QString token = held->token.Token(); !token.isEmpty())
        co_return token;
    const auto pass = co_await held->renewal.Enter();
    const LoginData login = Dbs::Admin().Data().LoginData;
    if (!held->token.Token().isEmpty() || !login.AuthRefreshIsPossible())
        co_return held->token.Token();

    const RelayGrant grant = co_await renew(held->state);
    // The answer is about a sign-in that the user has ended or replaced meanwhile.
    if (Dbs::Admin().Data().LoginData.RefreshToken != login.RefreshToken)
        co_return held->token.Token();
    held->token = {grant.token, grant.lifetime};
    if (grant.key.isEmpty() || grant.token.isEmpty())
        Dbs::Admin().InvalidateLogin();
    else
        KRT::SetApiKeyHeader(grant.key);
    co_return held->token.Token();
}

QByteArray Bearing(const QString& token) {
    return PortalWire::Header::BearerPrefix + token.toUtf8();
}

Task<HttpRequest> WithToken(HttpRequest request, Task<QString> coming) {
    try {
        const QString token = co_await std::move(coming);
        if (token.isEmpty())
            throw APIKRTAuthException();
        request.headers.Set(PortalWire::Header::Authorization, Bearing(token));
        co_return request;
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::PortalAuthorizationFailed, std::current_exception());
        throw;
    }
}

Task<RelayGrant> RenewByBundle(std::optional<QString> state) {
    return ReportingAs(AppEvent::RenewalRelayFailed, RelayClient::RenewAsync(std::move(state)));
}

Task<RelayGrant> RenewByKnock(std::optional<QString> state) {
    const VL_Knock answer =
        co_await RelayClient::Knock({.Id = state, .Seq = Relay::RenewKnock, .Handle = QString(), .Key = QString()});
    co_return answer.Grant();
}

Task<VL_Knock> KnockAsUser(std::optional<QString> state, int seq) {
    return RelayClient::Knock({.Id = std::move(state), .Seq = seq, .Username = Dbs::Admin().Data().LoginData.UserName});
}

Task<QString> PageByKnock(QString state) {
    co_return (co_await KnockAsUser(state, Relay::PageKnock)).Form.value_or(QString());
}

Task<QString> PageByBundleOrKnock(QString state) {
    const QString address = co_await RelayClient::PageAsync(state);
    if (!address.isEmpty())
        co_return address;
    co_return co_await PageByKnock(state);
}

} // namespace

bool KRTAuth::IsLoggedIn() {
    return !HeldBy<KRTAuth>()->token.Token().isEmpty();
}

void KRTAuth::InvalidateAuthToken() {
    HeldBy<KRTAuth>()->token = {};
}

Task<QString> KRTAuth::GetTokenAsync() {
    return TokenOrRenewed(HeldBy<KRTAuth>(), RenewByBundle);
}

Task<HttpRequest> KRTAuth::AuthorizeRequestAsync(HttpRequest request) {
    return WithToken(std::move(request), GetTokenAsync());
}

Task<QString> KRTAuth::GetLoginV2UrlAsync() {
    return ReportingAs(AppEvent::SignInAddressFailed, PageByBundleOrKnock(HeldBy<KRTAuth>()->NewState()));
}

Task<RelayGrant> KRTAuth::GetLoginV2TokenAsync() {
    return ReportingAs(AppEvent::RenewalRelayFailed, RelayClient::TokenAsync(HeldBy<KRTAuth>()->state));
}

HttpHeaders KRTAuth::HeadersOf(const RelayGrant& signIn) {
    return {{PortalWire::Header::Authorization, Bearing(signIn.token)},
            {PortalWire::Header::ApiKey, signIn.key.toUtf8()}};
}

void KRTAuth::TakeLogin(const RelayGrant& signIn) {
    HeldBy<KRTAuth>()->token = {signIn.token, signIn.lifetime};
    KRT::SetApiKeyHeader(signIn.key);
    Dbs::Admin().SetLogin(signIn.key,
                          Crypto::EncryptAesToString(Deployment::Current().passphrases.Handle, signIn.handle));
}

bool KRTAuthV4::IsLoggedIn() {
    return !HeldBy<KRTAuthV4>()->token.Token().isEmpty();
}

void KRTAuthV4::InvalidateAuthToken() {
    HeldBy<KRTAuthV4>()->token = {};
}

Task<QString> KRTAuthV4::GetTokenAsync() {
    return TokenOrRenewed(HeldBy<KRTAuthV4>(), RenewByKnock);
}

Task<HttpRequest> KRTAuthV4::AuthorizeRequestAsync(HttpRequest request) {
    return WithToken(std::move(request), GetTokenAsync());
}

Task<QString> KRTAuthV4::GetLoginV4UrlAsync() {
    return PageByKnock(HeldBy<KRTAuthV4>()->NewState());
}

Task<bool> KRTAuthV4::GetLoginV4TokenAsync() {
    const auto held = HeldBy<KRTAuthV4>();
    const RelayGrant grant = (co_await KnockAsUser(held->state, Relay::TokenKnock)).Grant();
    held->token = {grant.token, grant.lifetime};
    if (grant.IsComplete())
        KRT::SetApiKeyHeader(grant.key);
    else
        VL::ReportAppEvent(AppEvent::SignInWithoutToken, nullptr, QStringLiteral("Key, token or handle is missing"));
    co_return grant.IsComplete();
}

} // namespace Velmora
