#pragma once

#include "base/HttpClient.h"

namespace Velmora {

enum class Service;

/// Signs in to the portal's web site by sending its sign-in form, as a browser would. The session is stored in the
/// cookies of KRTUI::GetPortalSiteCookies.
class KRTUIAuth {
public:
    /// True if the site accepted the last sign-in form.
    static bool LoggedIn();

    /// True if the site redirected the request to its sign-in page.
    static bool IsSignInUrl(const HttpResponse& answer);

    /// True if the answer came from this page of the service. Ignores upper and lower case, and the query.
    static bool IsFromPage(const HttpResponse& answer, Service service, QStringView page);

    /// Forgets the session by deleting its cookies.
    static void ClearCookies();

    /// Sends the sign-in form. If the site accepts the form, it opens the page `returnPath`. Otherwise it opens its
    /// sign-in page again. Returns the path of the opened page. Without a name and password, the site signs in the user
    /// who has last signed in at the portal. Throws APIKRTEmptyAuthException if the name or password is an empty text,
    /// and the exceptions of HttpClient.
    static Task<QString> GetLoginAsync(QString returnPath, std::optional<QString> userName,
                                       std::optional<QString> password, std::stop_token stop);

    /// Calls GetLoginAsync up to three times, until the site accepts the form.
    static Task<QString> GetLoginWithRetriesAsync(QString returnPath, std::optional<QString> userName,
                                                  std::optional<QString> password, std::stop_token stop);
};

} // namespace Velmora
