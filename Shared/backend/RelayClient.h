#pragma once

#include "backend/RelayProofs.h"
#include "base/Task.h"

#include <optional>

namespace Velmora {

/// What the relay has got from the portal. Empty where it has not.
struct PortalSignIn {
    /// The portal's API key.
    QString apiKey;
    QString token;
    /// Renews the token.
    QString refreshToken;
    /// Of the token, in seconds.
    qint32 lifetimeSeconds = 0;

    bool IsComplete() const { return !apiKey.isEmpty() && !token.isEmpty() && !refreshToken.isEmpty(); }

    /// As long as the user has not finished signing in.
    bool IsEmpty() const { return apiKey.isEmpty() && token.isEmpty() && refreshToken.isEmpty(); }
};

/// The plain form of the relay's messages, in both directions.
struct VL_Knock {
    /// The state of the sign-in.
    std::optional<QString> Id = {};
    std::optional<qint32> Seq = {};
    std::optional<QString> Username = {}, Form = {}, Authcode = {}, Token = {}, Handle = {};
    std::optional<qint32> Exp = {};
    std::optional<QString> Key = {}, Error = {};

    PortalSignIn GetSignIn() const;

    template <class V>
    void Fields(V& v) {
        v("Id", Id)("Seq", Seq)("Username", Username)("Form", Form)("Authcode", Authcode)("Token", Token);
        v("Handle", Handle)("Exp", Exp)("Key", Key)("Error", Error);
    }
};

/// The program never signs in at the portal itself: the product's backend does each step for it. The state names one
/// sign-in. A step that fails is reported and throws; an answer with a wrong proof fails too, and is counted.
class RelayClient {
public:
    /// The address of the page on which the user signs in. Empty when the relay gives none.
    static Task<QString> GetSignInPageAsync(QString state);

    /// Complete once the user has signed in.
    static Task<PortalSignIn> GetSignInAsync(std::optional<QString> state);

    /// A new token for the stored sign-in. Without key or token when the portal no longer honours that.
    static Task<PortalSignIn> RenewSignInAsync(std::optional<QString> state);

    static Task<VL_Knock> Knock(VL_Knock knock);
};

} // namespace Velmora
