#pragma once

#include "base/HttpClient.h"

namespace Velmora {

enum class Service;

/// Signs in at the portal's web site through its form, as a browser would. The session lives in KRTUI's cookies.
class KRTUIAuth {
public:
    /// Whether the last form was accepted.
    static bool LoggedIn();

    /// Whether the site sent a request on to its sign-in page.
    static bool IsSignInUrl(const HttpResponse& answer);

    /// Whether an answer came from this page of a service, whatever the case and the query.
    static bool IsFromPage(const HttpResponse& answer, Service service, QStringView page);

    /// Ends the session.
    static void ClearCookies();

    /// Returns the path on which the form ended; LoggedIn tells how it went. Without name and password the site goes by
    /// the sign-in at the portal, but empty ones throw APIKRTEmptyAuthException. Else it throws as HttpClient does.
    static Task<QString> GetLoginAsync(QString returnPath, std::optional<QString> userName,
                                       std::optional<QString> password, std::stop_token stop);

    /// Up to three times while the form is refused.
    static Task<QString> GetLoginWithRetriesAsync(QString returnPath, std::optional<QString> userName,
                                                  std::optional<QString> password, std::stop_token stop);
};

} // namespace Velmora
