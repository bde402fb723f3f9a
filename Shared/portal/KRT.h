#pragma once

#include "backend/ServiceClient.h"

namespace Velmora {

/// The client of the portal's API. KRTCmd knows what to ask it.
class KRT {
public:
    /// The key that a sign-in has brought. It goes with every request from now on.
    static void SetApiKeyHeader(const QString& key);

    /// Sends a request with the account's token, three times at most, and reads the answer. A failure is reported, and
    /// thrown as APIHttpException with the portal's words, APITimeoutException, APIKRTAuthException, or Exception for
    /// an answer that can't be read. A cancellation is thrown and not reported.
    template <typename T>
    static Task<T> ClientSendAndParseAsync(HttpRequest request, std::stop_token stop,
                                           std::optional<AppEvent> answerEvent = {}) {
        return Client().ReadAsync<T>(CallOf(std::move(request), std::move(stop), answerEvent));
    }

private:
    static const ServiceClient& Client();
    static ServiceCall CallOf(HttpRequest request, std::stop_token stop, std::optional<AppEvent> answerEvent);
};

} // namespace Velmora
