#include "services/PasswordGrant.h"

#include "runtime/VL.h"
#include "services/ServiceProtocol.h"

namespace Velmora {

Task<AuthToken> PasswordGrant::SignInAsync(PasswordGrant grant, Credentials user, std::stop_token stop) {
    using namespace ServiceProtocol::Grant;
    const HttpClient client({.baseAddress = grant.address, .headers = API::JsonHeaders()});
    const auto form = HttpBody::Form({{ClientID, grant.clientID},
                                      {ClientSecret, grant.clientSecret},
                                      {GrantType, Password},
                                      {UserName, user.UserName},
                                      {Password, user.Password}});
    QByteArray text;
    try {
        text = (co_await client.Send({.method = "POST", .address = TokenPath, .body = form}, stop)).body;
        auto token = API::Deserialize<AuthToken>(text);
        token.ExpiryDate = DateTime::UtcNow().AddSeconds(grant.getUsableSeconds(std::max(token.expires_in.value, 0)));
        co_return token;
    } catch (...) {
        VL::ReportAppEvent(grant.failureEvent, std::current_exception(),
                           QStringLiteral("%1 (%2): %3").arg(user.UserName, user.PLen(), QString::fromUtf8(text)));
        API::RethrowAsAPIException(std::current_exception());
    }
}

Task<QString> PasswordGrant::GetTokenAsync(SharedToken storedToken, std::function<Task<AuthToken>()> signIn) {
    if (storedToken->Token().isEmpty())
        *storedToken = co_await signIn();
    co_return storedToken->Token();
}

HttpRequest PasswordGrant::AddBearerToken(HttpRequest request, const QString& token) {
    request.headers.Set(ServiceProtocol::AuthorizationHeader, ServiceProtocol::BearerPrefix + token.toUtf8());
    return request;
}

} // namespace Velmora
