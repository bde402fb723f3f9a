#pragma once

#include "base/HttpClient.h"

namespace Velmora {

/// The sign-in at the accounting service. The session of the portal's web site mostly does; else it takes a password.
class TRUAuth {
public:
    /// Whether the last sign-in succeeded.
    static bool LoggedIn();

    /// Whether it is signed in afterwards. Without a password it takes the account's. Throws as HttpClient does when
    /// the form can't be sent.
    static Task<bool> GetLoginAsync(std::optional<QString> password, std::stop_token stop);

    // Whether a request ended on that page of the service.

    static bool IsSignInUrl(const HttpResponse& answer);
    static bool IsErrorUrl(const HttpResponse& answer);

    /// Ends the session.
    static void ClearCookies();
};

} // namespace Velmora
