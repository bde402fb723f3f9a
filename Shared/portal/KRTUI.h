#pragma once

#include "backend/ServiceClient.h"

namespace Velmora {

/// The client of the portal's web site, for what its API doesn't tell. KRTUICmd knows what to ask it.
class KRTUI {
public:
    /// The session, which the clients of the agency's other sites share.
    static std::shared_ptr<CookieJar> Cookies();

    /// Asks for the keyword language, or for English. It goes with the request and not into the jar, where requests
    /// that run side by side would take each other's.
    static HttpRequest AddLocaleCookie(HttpRequest request, bool defaultLocale);

    /// Signs in when needed, sends, and reads the answer; a QByteArray takes it as it is. A failure is reported, and
    /// thrown as the API family does. An answer for a stranger is APIKRTAuthException, but the next call has a session.
    template <typename T>
    static Task<T> ClientSendAndParseAsync(HttpRequest request, bool defaultLocale, std::stop_token stop) {
        return Client().SendAndParseAsync<T>(
            MakeCall(AddLocaleCookie(std::move(request), defaultLocale), std::move(stop)),
            []([[maybe_unused]] const T& record) {
                if constexpr (requires { record.Status; })
                    RequireSession(record.Status);
            });
    }

private:
    static const ServiceClient& Client();
    static ServiceCall MakeCall(HttpRequest request, std::stop_token stop);
    static void RequireSession(const QString& status);
};

} // namespace Velmora
