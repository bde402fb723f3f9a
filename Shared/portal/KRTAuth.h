#pragma once

#include "backend/RelayClient.h"
#include "base/HttpClient.h"
#include "portal/KRT_AuthToken.h"

namespace Velmora {

/// Keeps the portal's token, renews it from the stored sign-in, and leads through a new sign-in. All of it goes through
/// the relay of the product's backend.
class KRTAuth {
public:
    /// Whether there is a token that hasn't run out. Admin's LoginData tell whether one can be had.
    static bool IsLoggedIn();
    static void InvalidateAuthToken();

    /// Empty when nobody is signed in. Callers that come during a renewal share it, and none can cancel it.
    static Task<QString> GetTokenAsync();

    /// Gives the request its token. Throws APIKRTAuthException when nobody is signed in.
    static Task<HttpRequest> AuthorizeRequestAsync(HttpRequest request);

    /// Begins a sign-in: the address of the page for the browser.
    static Task<QString> GetLoginV2UrlAsync();

    /// Complete once the user has finished that sign-in. Nobody else gets it until StoreSignIn: it may be another
    /// contributor's than the account.
    static Task<PortalSignIn> GetLoginV2TokenAsync();

    /// For a request that goes with that sign-in and not with the account's.
    static HttpHeaders MakeHeaders(const PortalSignIn& signIn);

    /// Makes it the account's sign-in, and stores it.
    static void StoreSignIn(const PortalSignIn& signIn);
};

/// The sign-in by knocks alone, which lasts for this run. It stands ready for a relay without the enciphered steps.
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
