/*
 * Implements a password sign-in whose tokens are held in memory. Answer checks the address, the
 * client, the grant type and the user, in this order, and the first check that fails decides the
 * reply. A successful sign-in adds an entry to tokens_, which HolderOf consults for later
 * requests.
 */
#include "StandIn/services/TokenService.h"

#include "StandIn/Wire.h"
#include "runtime/Deployment.h"
#include "services/ServiceWire.h"

namespace Velmora {

AgencyAnswer TokenService::Answer(const AgencyRequest& request) {
    using namespace ServiceWire::Grant;
    constexpr int Lifetime = 1800;
    // The section drops what precedes the first slash, so "/a/b" is compared as "a/b".
    if (request.method != "POST" || request.path.section('/', 1) != TokenPath)
        throw Refusal(404, "There is no such address.");
    const auto refuse = [](int status, const char* error, const char* why) {
        return JsonAnswer(QJsonObject{{"error", error}, {"error_description", why}}, status);
    };
    const auto form = [&](const char* name) { return FormValue(request.body, QString(name)); };
    const auto& keys = Deployment::Current().keys;
    const bool isQuarrin = form(ClientID) == keys.Quarrin.ID;
    const auto& client = isQuarrin ? keys.Quarrin : keys.Lumbre;
    if (form(ClientID) != client.ID || form(ClientSecret) != client.Secret)
        return refuse(401, "invalid_client", "This program is not known here.");
    if (form(GrantType) != ServiceWire::Grant::Password)
        return refuse(400, "unsupported_grant_type", "Only passwords are taken.");
    const QString user = form(UserName);
    // For the fallback user, an entry of the same name in `passwords` is ignored.
    const QString expected = user == keys.FallbackUser ? keys.FallbackPassword : passwords.value(user);
    if (expected.isEmpty() || form(ServiceWire::Grant::Password) != expected)
        return refuse(400, "invalid_grant", "The user name or the password is wrong.");
    const QString token = RandomText();
    // The entry remembers the brand whose client keys were used, because the same user can sign in
    // to both brands.
    tokens_.insert(ServiceWire::BearerPrefix + token.toLatin1(),
                   {{isQuarrin ? AgencySite::Quarrin : AgencySite::Lumbre, user}, AgencyNow().addSecs(Lifetime)});
    return JsonAnswer(QJsonObject{{"access_token", token},
                                  {"token_type", "Bearer"},
                                  {"expires_in", QString::number(Lifetime)},
                                  {"refresh_token", RandomText()}});
}

// Looks up the complete authorization header, so a token without its prefix is not found. A token
// issued for Quarrin gets the same 401 for Lumbre as an expired one.
TokenService::Holder TokenService::HolderOf(const AgencyRequest& request, AgencySite brand) const {
    const auto token = tokens_.constFind(request.headers.Get(ServiceWire::AuthorizationHeader));
    if (token == tokens_.cend() || token->until < AgencyNow() || token->holder.brand != brand)
        throw Refusal(401, "The token is missing, wrong or has run out.");
    return token->holder;
}

} // namespace Velmora
