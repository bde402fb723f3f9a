#pragma once

#include "backend/API.h"
#include "portal/KRT_Response.h"
#include "settings/Credentials.h"

namespace Velmora {

enum class AppEvent;

/// The answer to a sign-in: a token, or the reason why there is none.
struct AuthToken : KRT_Response {
    /// A number of seconds. Some services send it as a number, others as a text. Any other value counts as 0.
    struct Seconds {
        int value = 0;

        friend void ReadJson(const JsonValue& from, Seconds& to, const Detail::JsonPath&) {
            to.value = QString::fromStdString(from.is_string() ? from.get<std::string>() : from.dump()).toInt();
        }
    };

    QString access_token, token_type, refresh_token;
    Seconds expires_in;
    /// When the program stops using the token, in UTC. The service doesn't send this: PasswordGrant::SignInAsync sets
    /// it.
    DateTime ExpiryDate;

    /// Returns the token. Returns an empty text if the sign-in was refused or the token has expired.
    QString Token() const { return DateTime::UtcNow() > ExpiryDate ? QString() : access_token; }

    template <class V>
    void Fields(V& v) {
        KRT_Response::Fields(v);
        v("access_token", access_token)("token_type", token_type)("expires_in", expires_in);
        v("refresh_token", refresh_token);
    }
};

/// The token that a client uses at the moment. To discard it, replace the pointer with MakeEmptyToken(). A sign-in that
/// is still running then fills the old object, which nobody uses any more.
using SharedToken = std::shared_ptr<AuthToken>;

inline SharedToken MakeEmptyToken() {
    return std::make_shared<AuthToken>();
}

/// Signs in at a service with a user name and a password (the password grant of OAuth 2.0). The members describe the
/// service.
struct PasswordGrant {
    QString address;
    QString clientID, clientSecret;
    AppEvent failureEvent;
    /// Returns for how many seconds the program uses a token that is valid for `expiresIn` seconds.
    int (*getUsableSeconds)(int expiresIn);

    /// Tries once to sign in. If the service refuses, returns its answer, which has no token. Reports any other failure
    /// to our backend, and throws it as one of the exceptions in APIExceptions.h.
    static Task<AuthToken> SignInAsync(PasswordGrant grant, Credentials user, std::stop_token stop);

    /// Returns the stored token. If there is none or it has expired, signs in first. Returns an empty text if the
    /// service refuses the sign-in.
    static Task<QString> GetTokenAsync(SharedToken storedToken, std::function<Task<AuthToken>()> signIn);

    static HttpRequest AddBearerToken(HttpRequest request, const QString& token);
};

} // namespace Velmora
