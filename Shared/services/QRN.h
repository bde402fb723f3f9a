#pragma once

#include "backend/ServiceClient.h"
#include "catalogue/Language.h"
#include "runtime/Deployment.h"
#include "runtime/Singleton.h"
#include "services/QRNKey.h"

namespace Velmora {

/// The client of the agency's public image API: `Singleton<QRN>::Instance()`. Its operations are in QRNCmd.
class QRN {
public:
    QRN();

    static bool KeyIsQuarrin(QRNKey key);

    /// The API key, client ID and secret of that brand.
    static const Deployment::Client& GetClientKeys(QRNKey key);

    /// The domain of that brand's site.
    static QString QRNKeyStr(QRNKey key);

    /// Seconds before the further attempts. The second brand's site asks for the same.
    static std::vector<int> GetRetryDelaySeconds() { return {2, 10, 30}; }

    /// The body of the successful answer. Throws as ServiceClient::SendAndParseAsync, and APIQRNAuthException.
    Task<QByteArray> ClientSendAsync(QRNKey key, HttpRequest request, const Language& language, QRNAuthenticate mode,
                                     std::stop_token stop) const;

    /// Uploads the asset's large thumbnail, and returns the address that QRNCmd::GetSearchByImageAsync takes. One
    /// attempt, and nothing is reported.
    static Task<QString> UploadThumb(QUuid assetID, std::stop_token stop);

private:
    ServiceClient client_;
};

} // namespace Velmora
