#pragma once

#include "backend/ServiceClient.h"
#include "services/PasswordGrant.h"

namespace Velmora {

enum class AppEvent;

using WEX_AuthToken = AuthToken;

/// The HTTP client of WEX, an API of the agency that returns the user's account. So far, only tests send requests to
/// it.
class WEX {
public:
    /// Sends a request with an access token, and parses the answer. Reports a failure to our backend, and throws it as
    /// one of the exceptions in APIExceptions.h.
    template <typename T>
    static Task<T> ClientSendAndParseAsync(HttpRequest request, std::stop_token stop,
                                           std::optional<AppEvent> answerEvent = {}) {
        return MakeAgencyHttpClient().SendAndParseAsync<T>(
            AddSignInToAgencyRequest(std::move(request), std::move(stop), answerEvent));
    }

    /// Returns the reason for a failed request: the service's own text, or a general text if the service sent none.
    /// `answer` is null if no answer came.
    static QString GetErrorStr(const HttpResponse* answer);

private:
    static ServiceClient MakeAgencyHttpClient();
    static ServiceCall AddSignInToAgencyRequest(HttpRequest request, std::stop_token stop,
                                                std::optional<AppEvent> answerEvent);
};

/// Gets the access token that a request to the agency's API WEX needs. Signs in with the name and password that the
/// user has for the account's site, Quarrin or Lumbre.
class WEXAuth {
public:
    /// Tries once to sign in. If the service refuses, the result has no token. Throws APIKRTEmptyAuthException if the
    /// name or the password is empty.
    static Task<WEX_AuthToken> GetLoginAsync(Credentials user, std::stop_token stop);

    /// Adds a token to the request, and signs in first if necessary. Throws APIKRTAuthException if the sign-in is
    /// refused.
    static Task<HttpRequest> AuthorizeRequestAsync(HttpRequest request, std::stop_token stop);

    static void InvalidateAuthToken();
};

/// The requests to WEX, an API of the agency that returns the user's account. So far, only tests use this.
class WEXCmd {
public:
    /// Checks that WEX accepts the user's name and password. Throws if it doesn't.
    static Task<> TestAPIAsync();
};

} // namespace Velmora
