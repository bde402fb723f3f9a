#pragma once

#include "backend/RelayClient.h"
#include "base/HttpClient.h"
#include "portal/KRT_AuthToken.h"

namespace Velmora {

/// Keeps the portal's access token, renews it from the stored sign-in, and guides the user through a new sign-in. All
/// these requests go to the sign-in relay of our own backend, not to the portal.
class KRTAuth {
public:
    /// True if there is a token that hasn't expired. LoginData::AuthRefreshIsPossible tells whether it can be renewed.
    static bool IsLoggedIn();
    static void InvalidateAuthToken();

    /// Returns the token, after renewing it if it has expired. Returns an empty text if nobody is signed in. Calls
    /// during a renewal wait for its result, so no caller can cancel it.
    static Task<QString> GetTokenAsync();

    /// Adds the token to the request's headers. Throws APIKRTAuthException if nobody is signed in.
    static Task<HttpRequest> AuthorizeRequestAsync(HttpRequest request);

    /// Starts a sign-in, and returns the address of the page that the user must open in the browser.
    static Task<QString> GetLoginV2UrlAsync();

    /// Asks the relay for the result of the latest sign-in. It is complete once the user has finished signing in in the
    /// browser. Other requests don't use it before StoreSignIn, since the user may be another contributor than the
    /// account's.
    static Task<PortalSignIn> GetLoginV2TokenAsync();

    /// Returns headers for a request that must use this sign-in in place of the account's.
    static HttpHeaders MakeHeaders(const PortalSignIn& signIn);

    /// Uses this sign-in for all later requests, and stores it in the account.
    static void StoreSignIn(const PortalSignIn& signIn);
};

/// Signs in through "knocks", the relay's messages without encryption of their own, and doesn't store the sign-in. The
/// program doesn't use this class yet: it stands ready for a relay that offers only knocks.
class KRTAuthV4 {
public:
    static bool IsLoggedIn();
    static void InvalidateAuthToken();
    static Task<QString> GetTokenAsync();
    static Task<HttpRequest> AuthorizeRequestAsync(HttpRequest request);
    static Task<QString> GetLoginV4UrlAsync();
    static Task<bool> GetLoginV4TokenAsync();
};

} // namespace Velmora
