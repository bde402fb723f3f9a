#pragma once

#include "backend/ServiceClient.h"
#include "services/PasswordGrant.h"

namespace Velmora {

enum class AppEvent;

using WEX_AuthToken = AuthToken;

/// The client of the agency's further API.
class WEX {
public:
    /// Throws as ServiceClient::SendAndParseAsync and as WEXAuth::AuthorizeRequestAsync.
    template <typename T>
    static Task<T> ClientSendAndParseAsync(HttpRequest request, std::stop_token stop,
                                           std::optional<AppEvent> answerEvent = {}) {
        return MakeClient().SendAndParseAsync<T>(MakeCall(std::move(request), std::move(stop), answerEvent));
    }

    /// Why a service refused, in its words if it has any. The answer is null when none came.
    static QString GetErrorStr(const HttpResponse* answer);

private:
    static ServiceClient MakeClient();
    static ServiceCall MakeCall(HttpRequest request, std::stop_token stop, std::optional<AppEvent> answerEvent);
};

/// The sign-in for that API: the account's at its own site, at the portal's sign-in address.
class WEXAuth {
public:
    /// A refusal comes back without a token. Throws APIKRTEmptyAuthException without a name or a password.
    static Task<WEX_AuthToken> GetLoginAsync(Credentials user, std::stop_token stop);

    /// The request with a token, after a sign-in if need be. Throws APIKRTAuthException when that is refused.
    static Task<HttpRequest> AuthorizeRequestAsync(HttpRequest request, std::stop_token stop);

    static void InvalidateAuthToken();
};

/// The requests to the further API. It stands ready to try the account there.
class WEXCmd {
public:
    /// Succeeds when the API answers about the account.
    static Task<> TestAPIAsync();
};

} // namespace Velmora
