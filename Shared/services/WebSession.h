#pragma once

#include "backend/ServiceClient.h"

namespace Velmora {

enum class AppEvent;
enum class Service;

/// Functions for the clients that use the session of the portal's web site.
class WebSession {
public:
    static HttpClient::Settings MakeHttpSettings(Service service, qint64 maxBytes);
    static ServiceClient::Rules MakeFailureAndRetryRules(AppEvent event, std::vector<int> delaySeconds);

    /// True if the request was redirected to a sign-in page. This may be the page of the portal or of the accounting
    /// service. The accounting service's error page counts, too.
    static bool IsFromSignInPage(const HttpResponse& answer);

    /// Throws APIKRTAuthException if IsFromSignInPage returns true.
    static void ThrowIfSignInPage(const HttpResponse& answer);
};

} // namespace Velmora
