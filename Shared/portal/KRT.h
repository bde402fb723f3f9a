#pragma once

#include "backend/ServiceClient.h"

namespace Velmora {

enum class AppEvent;

/// The HTTP client of the portal's API. KRTCmd has a function for each request.
class KRT {
public:
    /// Sends this API key with every later request. It belongs to the account's sign-in.
    static void SetApiKeyHeader(const QString& key);

    /// Returns the time of the portal's clock, which its answers contain without fractions of a second. So the result
    /// may be about a second late. Before the first answer, it is the time of this computer.
    static DateTime GetPortalTime();

    /// Sends a request with the account's token, makes up to three attempts, and parses the answer. A failure is
    /// reported and thrown: APIHttpException with the portal's error text, APITimeoutException, APIKRTAuthException if
    /// nobody is signed in, or Exception if the answer can't be parsed. A cancellation is thrown but not reported.
    template <typename T>
    static Task<T> ClientSendAndParseAsync(HttpRequest request, std::stop_token stop,
                                           std::optional<AppEvent> answerEvent = {}) {
        return SendAsync<T>(MakeCall(std::move(request), std::move(stop), answerEvent));
    }

    /// Sends a request like ClientSendAndParseAsync, but only once. For requests that must not be repeated blindly: the
    /// caller has to find out first whether the failed attempt has reached the portal.
    template <typename T>
    static Task<T> SendOnceAsync(HttpRequest request, std::stop_token stop) {
        ServiceCall call = MakeCall(std::move(request), std::move(stop), {});
        call.sendOnce = true;
        return SendAsync<T>(std::move(call));
    }

private:
    template <typename T>
    static Task<T> SendAsync(ServiceCall call) {
        if constexpr (std::same_as<T, APIVoid>)
            call.checkAnswer = call.sendOnce ? ThrowIfHtmlOrRefusal : ThrowIfHtml;
        return Client().SendAndParseAsync<T>(std::move(call));
    }

    static const ServiceClient& Client();
    /// Throws if the answer is a web page. A request without a result accepts any other answer, so the page of a proxy
    /// or a Wi-Fi login would count as success.
    static void ThrowIfHtml(const HttpResponse& answer);
    /// Throws if the answer is a web page or a refusal. The portal may refuse a submission with a successful status.
    /// Other requests can't be checked like this: they may return the contribution, whose `errors` only name the fields
    /// that are still missing.
    static void ThrowIfHtmlOrRefusal(const HttpResponse& answer);
    static ServiceCall MakeCall(HttpRequest request, std::stop_token stop, std::optional<AppEvent> answerEvent);
};

} // namespace Velmora
