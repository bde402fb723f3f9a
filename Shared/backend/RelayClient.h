#pragma once

#include "backend/RelayProofs.h"
#include "base/Task.h"

#include <optional>

namespace Velmora {

/// The result of a sign-in at the portal, which our backend sends to the program. Values that the backend didn't send
/// are empty.
struct PortalSignIn {
    /// The portal's API key.
    QString apiKey;
    QString token;
    /// Our backend needs this to request a new token when the old one has expired.
    QString refreshToken;
    /// How long the token is valid.
    qint32 lifetimeSeconds = 0;

    bool IsComplete() const { return !apiKey.isEmpty() && !token.isEmpty() && !refreshToken.isEmpty(); }

    /// True until the user has signed in on the portal's web page.
    bool IsEmpty() const { return apiKey.isEmpty() && token.isEmpty() && refreshToken.isEmpty(); }
};

/// The message that RelayClient::Knock sends to our backend. The backend's answer has the same members. In an answer,
/// `Form` is the address of the web page for the sign-in, `Handle` the refresh token, and `Exp` the lifetime of the
/// token in seconds.
struct VL_Knock {
    /// Identifies the sign-in, like `state` in the functions of RelayClient.
    std::optional<QString> Id = {};
    /// The step of the sign-in: Relay::PageKnock, TokenKnock or RenewKnock.
    std::optional<qint32> Seq = {};
    std::optional<QString> Username = {}, Form = {}, Authcode = {}, Token = {}, Handle = {};
    std::optional<qint32> Exp = {};
    std::optional<QString> Key = {}, Error = {};

    PortalSignIn ConvertAnswerToPortalSignIn() const;

    template <class V>
    void Fields(V& v) {
        v("Id", Id)("Seq", Seq)("Username", Username)("Form", Form)("Authcode", Authcode)("Token", Token);
        v("Handle", Handle)("Exp", Exp)("Key", Key)("Error", Error);
    }
};

/// The client of the sign-in relay. This part of our backend gets the portal's access tokens for the program, after the
/// user has signed in on a web page. In all functions, `state` identifies a sign-in.
///
/// The functions report a failure to our backend, and throw APITimeoutException or APIHttpException. They also do this
/// if an answer lacks the proof that it comes from the relay (see RelayProofs.h).
class RelayClient {
public:
    /// Returns the address of the web page on which the user signs in. Returns an empty text if the relay has none.
    static Task<QString> GetSignInPageAsync(QString state);

    /// Returns the result of the sign-in. It is empty until the user has signed in on the web page, so the program
    /// calls this repeatedly.
    static Task<PortalSignIn> GetSignInAsync(std::optional<QString> state);

    /// Requests a new token for the stored sign-in. If the portal no longer accepts this sign-in, the result has no API
    /// key or no token.
    static Task<PortalSignIn> RenewSignInAsync(std::optional<QString> state);

    /// Does one step of the sign-in, which VL_Knock::Seq selects. The functions above encrypt their messages in
    /// addition to HTTPS, but this one doesn't. The program only uses it if GetSignInPageAsync returns an empty text.
    static Task<VL_Knock> Knock(VL_Knock knock);
};

} // namespace Velmora
