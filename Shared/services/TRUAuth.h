#pragma once

#include "base/HttpClient.h"

namespace Velmora {

/// Signs in at the agency's accounting service. Usually, the service accepts the session of the portal's web site. If
/// it doesn't, this class sends the password that the user has for the service.
class TRUAuth {
public:
    /// True if the last sign-in succeeded.
    static bool LoggedIn();

    /// Signs in, and returns true if that succeeds. Without a `password`, uses the one that is stored in the account.
    /// Throws the exception of HttpClient if the service doesn't answer.
    static Task<bool> GetLoginAsync(std::optional<QString> password, std::stop_token stop);

    // These functions return true if the service redirected the request to its sign-in page or error page.

    static bool IsSignInUrl(const HttpResponse& answer);
    static bool IsErrorUrl(const HttpResponse& answer);

    /// Ends the session by deleting its cookies.
    static void ClearCookies();
};

} // namespace Velmora
