#pragma once

#include "backend/RelayClient.h"
#include "base/HttpClient.h"
#include "portal/KRT_AuthToken.h"

namespace Velmora {

/// Keeps the access token for the portal, renews it, and requests new sign-ins. All these requests go to the sign-in
/// relay, a part of our own backend, and not to the portal.
class KRTAuth {
public:
    /// True if there is a token that hasn't expired. LoginData::AuthRefreshIsPossible tells whether it can be renewed.
    static bool IsLoggedIn();
    static void InvalidateAuthToken();

    /// Returns the token, after renewing it if it has expired. Returns an empty text if nobody is signed in. Calls
    /// during a renewal wait for the same result. That is why no caller can cancel the renewal.
    static Task<QString> GetTokenAsync();

    /// Adds the token to the request's headers. Throws APIKRTAuthException if nobody is signed in.
    static Task<HttpRequest> AuthorizeRequestAsync(HttpRequest request);

    /// Starts a sign-in, and returns the address of the page that the user must open in the browser.
    static Task<QString> GetLoginV2UrlAsync();

    /// Returns the result of the sign-in that GetLoginV2UrlAsync has started. The result is empty until the user has
    /// completed the sign-in page in the browser. The program doesn't use the new sign-in before StoreSignIn is called:
    /// the caller must check first whether the catalogue contains the work of another user.
    static Task<PortalSignIn> GetLoginV2TokenAsync();

    /// Returns the headers for a request that must use this sign-in instead of the account's.
    static HttpHeaders MakeHeaders(const PortalSignIn& signIn);

    /// Uses this sign-in for all later requests, and stores it in the account.
    static void StoreSignIn(const PortalSignIn& signIn);
};

/// A variant of KRTAuth that sends unencrypted messages to our backend (RelayClient::Knock). It doesn't store the
/// sign-in in the account. Nothing in the program uses this class yet.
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
