#pragma once

namespace Velmora {

/// The brand whose API key and sign-in a request to the image API uses. AccountSite is the brand of the user's account,
/// SecondBrand is always Lumbre, and Agency is always Quarrin.
enum class QRNKey { AccountSite = 0, SecondBrand = 1, Agency = 2 };

/// Says how the program signs in for a request to the image API. Every request also contains the API key.
enum class QRNAuthenticate {
    ApiKeyOnly = 0,
    /// Sign in with the name and password that the user has entered for this brand.
    User = 1,
    /// Sign in with the user's name and password. If the user hasn't entered any, use those of the program.
    UserOrFallback = 2,
};

} // namespace Velmora
