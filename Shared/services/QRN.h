#pragma once

#include "backend/ServiceClient.h"
#include "catalogue/Language.h"
#include "runtime/Deployment.h"
#include "runtime/Singleton.h"
#include "services/QRNKey.h"

namespace Velmora {

/// The HTTP client of the agency's image API. QRNCmd has a function for each request. Use `Singleton<QRN>::Instance()`.
class QRN {
public:
    QRN();

    static bool KeyIsQuarrin(QRNKey key);

    /// Returns the API key, client ID and secret for the brand that `key` stands for.
    static const Deployment::Client& GetImageApiCredentialsOfBrand(QRNKey key);

    /// Returns the domain of the web site of the brand that `key` stands for.
    static QString QRNKeyStr(QRNKey key);

    /// Returns how long to wait before the second, third and fourth attempt. LBRCmd uses the same values.
    static std::vector<int> GetRetryDelaySeconds() { return {2, 10, 30}; }

    /// Sends a request and returns the body of the answer. Reports a failure to our backend, and throws it as one of
    /// the exceptions in APIExceptions.h. If `mode` requires a sign-in and the API refuses it, throws
    /// APIQRNAuthException.
    Task<QByteArray> ClientSendAsync(QRNKey key, HttpRequest request, const Language& language, QRNAuthenticate mode,
                                     std::stop_token stop) const;

    /// Uploads the asset's large thumbnail, and returns the address of the uploaded file. QRNCmd::GetSearchByImageAsync
    /// needs this address. Doesn't repeat the request or report a failure.
    static Task<QString> UploadThumb(QUuid assetID, std::stop_token stop);

private:
    ServiceClient client_;
};

} // namespace Velmora
