#pragma once

namespace Velmora {

/// The brand whose API key and sign-in a request to the image API uses. AccountSite is the brand of the user's account,
/// SecondBrand is always Lumbre, and Agency is always Quarrin.
enum class QRNKey { AccountSite = 0, SecondBrand = 1, Agency = 2 };

/// Which sign-in a request to the image API needs, besides the API key.
enum class QRNAuthenticate {
    ApiKeyOnly = 0,
    /// The user's own sign-in at the brand of the QRNKey.
    User = 1,
    /// The user's own sign-in. If the user has entered no credentials, the program's own ones are used.
    UserOrFallback = 2,
};

} // namespace Velmora
