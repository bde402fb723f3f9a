#pragma once

namespace Velmora {

/// The brand whose key and sign-in a request to the image API goes with.
enum class QRNKey { AccountSite = 0, SecondBrand = 1, Agency = 2 };

/// What a request to the image API shows besides the brand's key.
enum class QRNAuthenticate {
    ApiKeyOnly = 0,
    /// The account's sign-in at that brand.
    User = 1,
    /// The installation's, when the account has none.
    UserOrFallback = 2,
};

} // namespace Velmora
