#pragma once

#include "base/Event.h"
#include "runtime/Singleton.h"
#include "services/PasswordGrant.h"
#include "services/QRNKey.h"

namespace Velmora {

using QRN_AuthToken = AuthToken;

/// The sign-ins at the image API, one for each brand: `Singleton<QRNAuth>::Instance()`.
class QRNAuth {
public:
    QRNAuth();

    /// Tries these credentials at that brand, and keeps nothing. They are good when the answer has a Token.
    static Task<QRN_AuthToken> GetLoginAsync(QRNKey key, Credentials user, std::stop_token stop);

    /// The request with the brand's token, after a sign-in if need be. Throws APIQRNAuthException when that is refused.
    static Task<HttpRequest> AuthorizeRequestAsync(QRNKey key, HttpRequest request, bool allowFallback,
                                                   std::stop_token stop);

    /// The token of the brand's latest sign-in.
    SharedToken& Token(QRNKey key);

    void InvalidateAuthToken(QRNKey key) { Token(key) = MakeEmptyToken(); }

private:
    SharedToken lumbre_ = MakeEmptyToken(), quarrin_ = MakeEmptyToken();
    Connection onCredentialsChanged_;
};

} // namespace Velmora
