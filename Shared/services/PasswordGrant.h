#pragma once

#include "backend/API.h"
#include "portal/KRT_Response.h"
#include "settings/Credentials.h"

namespace Velmora {

enum class AppEvent;

/// What a sign-in address answers: a token, or why there is none.
struct AuthToken : KRT_Response {
    /// Services send it as a number or as a text. What is neither counts as 0.
    struct Seconds {
        int value = 0;

        friend void ReadJson(const JsonValue& from, Seconds& to, const Detail::JsonPath&) {
            to.value = QString::fromStdString(from.is_string() ? from.get<std::string>() : from.dump()).toInt();
        }
    };

    QString access_token, token_type, refresh_token;
    Seconds expires_in;
    /// In UTC. The sign-in sets it.
    DateTime ExpiryDate;

    /// Empty when the sign-in was refused or has run out.
    QString Token() const { return DateTime::UtcNow() > ExpiryDate ? QString() : access_token; }

    template <class V>
    void Fields(V& v) {
        KRT_Response::Fields(v);
        v("access_token", access_token)("token_type", token_type)("expires_in", expires_in);
        v("refresh_token", refresh_token);
    }
};

/// The token of a sign-in while it is good. A sign-in that ends after another token took its place leaves that alone.
using SharedToken = std::shared_ptr<AuthToken>;

inline SharedToken MakeEmptyToken() {
    return std::make_shared<AuthToken>();
}

/// The password grant of OAuth 2.0 at one sign-in address.
struct PasswordGrant {
    QString address;
    QString clientID, clientSecret;
    AppEvent failureEvent;
    /// For how many seconds a token is used, of those that it is good for.
    int (*getUsableSeconds)(int expiresIn);

    /// One attempt. A refusal is no failure: it comes back without a token. Failures are reported.
    static Task<AuthToken> SignInAsync(PasswordGrant grant, Credentials user, std::stop_token stop);

    /// The token kept, after a sign-in if it has run out. Empty when that is refused.
    static Task<QString> GetTokenAsync(SharedToken storedToken, std::function<Task<AuthToken>()> signIn);

    static HttpRequest AddBearerToken(HttpRequest request, const QString& token);
};

} // namespace Velmora
