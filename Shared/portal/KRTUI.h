#pragma once

#include "backend/ServiceClient.h"

namespace Velmora {

/// The HTTP client of the portal's web site, which offers some data that the API lacks. KRTUICmd has a function for
/// each request.
class KRTUI {
public:
    /// Returns the cookies of the sign-in session. The clients of the agency's other web sites use the same cookies.
    static std::shared_ptr<CookieJar> GetPortalSiteCookies();

    /// Adds a cookie that chooses the language of the answer: English if `defaultLocale` is true, otherwise the keyword
    /// language. The shared cookies can't contain it, since requests that run at the same time may need different
    /// languages.
    static HttpRequest AddLocaleCookie(HttpRequest request, bool defaultLocale);

    /// Signs in if necessary, sends the request, and parses the answer. If T is QByteArray, returns the answer
    /// unparsed. Reports a failure, and throws one of the exceptions in APIExceptions.h.
    ///
    /// If the session has expired, this request fails with APIKRTAuthException. But it also signs in again, so the next
    /// request succeeds.
    template <typename T>
    static Task<T> ClientSendAndParseAsync(HttpRequest request, bool defaultLocale, std::stop_token stop) {
        return GetPortalSiteHttpClient().SendAndParseAsync<T>(
            AddSignInToPortalSiteRequest(AddLocaleCookie(std::move(request), defaultLocale), std::move(stop)),
            []([[maybe_unused]] const T& record) {
                if constexpr (requires { record.Status; })
                    ThrowIfUserSignedOut(record.Status);
            });
    }

private:
    static const ServiceClient& GetPortalSiteHttpClient();
    static ServiceCall AddSignInToPortalSiteRequest(HttpRequest request, std::stop_token stop);
    static void ThrowIfUserSignedOut(const QString& status);
};

} // namespace Velmora
