#pragma once

#include "backend/ServiceClient.h"

namespace Velmora {

enum class AppEvent;

/// The client of the portal's API. KRTCmd knows what to ask it.
class KRT {
public:
    /// The key that a sign-in has brought. It goes with every request from now on.
    static void SetApiKeyHeader(const QString& key);

    /// The time by the portal's clock, as its answers tell it. They cut off the parts of a second.
    static DateTime GetPortalTime();

    /// Sends a request with the account's token, three times at most, and reads the answer. A failure is reported, and
    /// thrown as APIHttpException with the portal's words, APITimeoutException, APIKRTAuthException, or Exception for
    /// an answer that can't be read. A cancellation is thrown and not reported.
    template <typename T>
    static Task<T> ClientSendAndParseAsync(HttpRequest request, std::stop_token stop,
                                           std::optional<AppEvent> answerEvent = {}) {
        return SendAsync<T>(MakeCall(std::move(request), std::move(stop), answerEvent));
    }

    /// Sends a request only once: before another attempt, whoever asks for it has to see whether it is still wanted,
    /// and what came of the one before. Else it is as ClientSendAndParseAsync.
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
    /// For operations that have nothing to tell: a web page from somewhere on the way would pass for their success.
    static void ThrowIfHtml(const HttpResponse& answer);
    /// For a submission, which may also be refused with the status of a success. Any other answer may be the
    /// contribution, whose errors name what it still lacks.
    static void ThrowIfHtmlOrRefusal(const HttpResponse& answer);
    static ServiceCall MakeCall(HttpRequest request, std::stop_token stop, std::optional<AppEvent> answerEvent);
};

} // namespace Velmora
