/*
 * Exchanges a user name and password for a bearer token that is good for one brand, and later
 * turns that token back into its owner. Answer records each token it issues in tokens_, and
 * GetTokenOwner looks it up there, so both must be called on the same object.
 */
#include "StandIn/services/SimulatedTokenService.h"

#include "StandIn/ServiceTools.h"
#include "runtime/Deployment.h"
#include "services/ServiceProtocol.h"

namespace Velmora {

AgencyAnswer SimulatedTokenService::Answer(const AgencyRequest& request) {
    using namespace ServiceProtocol::Grant;
    constexpr int Lifetime = 1800;
    if (request.method != "POST" || request.path.section('/', 1) != TokenPath)
        throw HttpError(404, "There is no such address.");
    const auto refuse = [](int status, const char* error, const char* why) {
        return MakeJsonAnswer(QJsonObject{{"error", error}, {"error_description", why}}, status);
    };
    const auto form = [&](const char* name) { return FormValue(request.body, QString(name)); };
    const auto& keys = Deployment::Current().keys;
    // An unknown client ID selects Lumbre's keys here and then fails the comparison of IDs below.
    const bool isQuarrin = form(ClientID) == keys.Quarrin.ID;
    const auto& client = isQuarrin ? keys.Quarrin : keys.Lumbre;
    if (form(ClientID) != client.ID || form(ClientSecret) != client.Secret)
        return refuse(401, "invalid_client", "This program is not known here.");
    // The name is qualified because the class has its own Password, which hides the one from the
    // using directive.
    if (form(GrantType) != ServiceProtocol::Grant::Password)
        return refuse(400, "unsupported_grant_type", "Only passwords are taken.");
    const QString user = form(UserName);
    // An unknown user gets an empty string, which the next check refuses even if the request's
    // password is empty too.
    const QString expected = user == keys.FallbackUser ? keys.FallbackPassword : passwords.value(user);
    if (expected.isEmpty() || form(ServiceProtocol::Grant::Password) != expected)
        return refuse(400, "invalid_grant", "The user name or the password is wrong.");
    const QString token = RandomText();
    // The key is the whole header value, prefix included, so GetTokenOwner needs no parsing.
    tokens_.insert(
        ServiceProtocol::BearerPrefix + token.toLatin1(),
        {{isQuarrin ? AgencySite::Quarrin : AgencySite::Lumbre, user}, GetCurrentUtcTime().addSecs(Lifetime)});
    return MakeJsonAnswer(QJsonObject{{"access_token", token},
                                      {"token_type", "Bearer"},
                                      {"expires_in", QString::number(Lifetime)},
                                      {"refresh_token", RandomText()}});
}

SimulatedTokenService::TokenOwner SimulatedTokenService::GetTokenOwner(const AgencyRequest& request,
                                                                       AgencySite brand) const {
    const auto token = tokens_.constFind(request.headers.Get(ServiceProtocol::AuthorizationHeader));
    // A token issued at 12:00:00 is still accepted at 12:30:00 and refused after that.
    if (token == tokens_.cend() || token->expiresAt < GetCurrentUtcTime() || token->owner.brand != brand)
        throw HttpError(401, "The token is missing, wrong or has run out.");
    return token->owner;
}

} // namespace Velmora
