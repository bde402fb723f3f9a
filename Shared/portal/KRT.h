#pragma once

#include "backend/ServiceClient.h"

namespace Velmora {

enum class AppEvent;

/// The HTTP client of the portal's API. KRTCmd has a function for each request.
class KRT {
public:
    /// Adds this API key to all later requests that use the account's token. Our backend supplies the key together with
    /// the token.
    static void SetApiKeyHeader(const QString& key);

    /// Returns the time of the portal's clock. The portal's answers contain this time in whole seconds, so the result
    /// may be about a second behind. Before the first answer, returns the time of this computer.
    static DateTime EstimateNowByPortalClock();

    /// Sends a request with the account's token, makes up to three attempts, and parses the answer. A failure is
    /// reported and thrown: APIHttpException with the portal's error text, APITimeoutException, APIKRTAuthException if
    /// nobody is signed in, or Exception if the answer can't be parsed. A cancellation is thrown but not reported.
    template <typename T>
    static Task<T> ClientSendAndParseAsync(HttpRequest request, std::stop_token stop,
                                           std::optional<AppEvent> answerEvent = {}) {
        return SendAsync<T>(AddSignInToPortalRequest(std::move(request), std::move(stop), answerEvent));
    }

    /// Sends a request like ClientSendAndParseAsync, but makes only one attempt. Use this for requests that must not
    /// arrive twice: after a failure, the caller first has to find out whether the request has reached the portal.
    template <typename T>
    static Task<T> SendOnceAsync(HttpRequest request, std::stop_token stop) {
        ServiceCall call = AddSignInToPortalRequest(std::move(request), std::move(stop), {});
        call.sendOnce = true;
        return SendAsync<T>(std::move(call));
    }

private:
    template <typename T>
    static Task<T> SendAsync(ServiceCall call) {
        if constexpr (std::same_as<T, APIVoid>)
            call.checkAnswer = call.sendOnce ? ThrowIfHtmlOrRefusal : ThrowIfHtml;
        return GetPortalHttpClient().SendAndParseAsync<T>(std::move(call));
    }

    static const ServiceClient& GetPortalHttpClient();
    /// Throws if the answer is a web page, for example of a proxy or a Wi-Fi login. If a request expects no data, its
    /// answer isn't parsed, so such a page would count as success.
    static void ThrowIfHtml(const HttpResponse& answer);
    /// Throws if the answer is a web page or contains errors. The portal may refuse a submission and still answer with
    /// a successful HTTP status. Don't check other requests like this: their answer may contain `errors` that only name
    /// the fields that the user still has to fill in.
    static void ThrowIfHtmlOrRefusal(const HttpResponse& answer);
    static ServiceCall AddSignInToPortalRequest(HttpRequest request, std::stop_token stop,
                                                std::optional<AppEvent> answerEvent);
};

} // namespace Velmora
