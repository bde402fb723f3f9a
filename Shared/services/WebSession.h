#pragma once

#include "backend/ServiceClient.h"

namespace Velmora {

enum class AppEvent;
enum class Service;

/// What the clients have in common that ride on the session of the portal's web site.
class WebSession {
public:
    static HttpClient::Settings MakeHttpSettings(Service service, qint64 maxAnswerBytes);
    static ServiceClient::Rules MakeRules(AppEvent failureEvent, std::vector<int> retryDelaySeconds);

    /// Whether a request was sent on to a page for strangers: the portal's or the accounting service's.
    static bool IsFromSignInPage(const HttpResponse& answer);

    /// Throws APIKRTAuthException then.
    static void ThrowIfSignInPage(const HttpResponse& answer);
};

} // namespace Velmora
