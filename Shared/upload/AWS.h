#pragma once

#include "backend/APIExceptions.h"
#include "base/HttpClient.h"
#include "base/Json.h"

namespace Velmora {

/// Thrown when the storage refuses the signed address of a chunk. Such an address expires after a while, for example
/// while the computer sleeps. The next attempt gets a new address from the portal.
class AddressRefused : public APIHttpException {
public:
    using APIHttpException::APIHttpException;
};

/// The client of the object storage, which receives all files for the agency. A file is sent in chunks, and the portal
/// signs an address for each of them.
class AWS {
public:
    /// The HTTP headers to send with a chunk. The portal returns them together with the chunk's address.
    using Headers = OrderedMap<QString>;

    /// Receives how many bytes of the chunk have been sent. Each attempt starts at 0 again.
    using OnSent = std::function<void(qint64)>;

    /// The size of a chunk in bytes. Only the last chunk of a file may be smaller.
    static constexpr qint64 ChunkSize = 5 * 1024 * 1024;

    AWS();

    /// Returns the SHA-256 digest of a chunk. Despite the name, nothing is encrypted. The portal needs the digest to
    /// sign the chunk's address. Can be called from any thread.
    static QString encrypt(const QByteArray& chunk);

    /// Returns the signature that tells our upload proxy that a request comes from this program.
    static QString createVLSignature(const QString& address, const Headers& headers);

    /// Sends a chunk to the storage. If that fails and `allowProxy` is set, sends it through our upload proxy, which
    /// can often be reached when the storage can't. Returns the entity tag (ETag) of the chunk, which may be empty.
    /// Throws AddressRefused if the signed address has expired.
    Task<QString> UploadWithProxyRetryAsync(QString address, Headers headers, QByteArray chunk, bool allowProxy,
                                            std::stop_token stop, OnSent onSent = {});

private:
    Task<QString> UploadAsync(QString address, Headers headers, QByteArray chunk, std::stop_token stop, OnSent onSent);
    Task<HttpResponse> ClientSendWithRetryAsync(HttpRequest request, std::stop_token stop);

    HttpClient client_;
};

} // namespace Velmora
