#pragma once

#include "base/Event.h"
#include "runtime/Singleton.h"
#include "services/PasswordGrant.h"
#include "services/QRNKey.h"

namespace Velmora {

using QRN_AuthToken = AuthToken;

/// Signs in at the agency's image API, separately for each brand. Use `Singleton<QRNAuth>::Instance()`.
class QRNAuth {
public:
    QRNAuth();

    /// Tries to sign in with these credentials, but doesn't store the token. The credentials are correct if the answer
    /// has a token.
    static Task<QRN_AuthToken> GetLoginAsync(QRNKey key, Credentials user, std::stop_token stop);

    /// Adds the brand's token to a request, and signs in first if necessary. If `allowFallback` is true and the user
    /// has no credentials for this brand, uses the program's own ones. Throws APIQRNAuthException if the sign-in is
    /// refused.
    static Task<HttpRequest> AuthorizeRequestAsync(QRNKey key, HttpRequest request, bool allowFallback,
                                                   std::stop_token stop);

    /// Returns the token of the latest sign-in at this brand.
    SharedToken& Token(QRNKey key);

    void InvalidateAuthToken(QRNKey key) { Token(key) = MakeEmptyToken(); }

private:
    SharedToken lumbre_ = MakeEmptyToken(), quarrin_ = MakeEmptyToken();
    Connection onCredentialsChanged_;
};

} // namespace Velmora
