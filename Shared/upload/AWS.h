#pragma once

#include "backend/APIExceptions.h"
#include "base/HttpClient.h"
#include "base/Json.h"

namespace Velmora {

/// The storage refuses the address that the portal signed for a part. It runs out while the computer sleeps, and
/// another attempt gets a new one.
class AddressRefused : public APIHttpException {
public:
    using APIHttpException::APIHttpException;
};

/// The object storage, through which files reach the agency: in parts, each to an address that the portal signed for
/// it.
class AWS {
public:
    /// The headers that the portal wants sent with a part.
    using Headers = OrderedMap<QString>;

    /// Gets the bytes of a part that have left, and starts again with each attempt.
    using OnSent = std::function<void(qint64)>;

    /// Only a file's last part is shorter.
    static constexpr qint64 ChunkSize = 5 * 1024 * 1024;

    AWS();

    /// The part that begins there: empty at the file's end. Throws Exception. Any thread may call it.
    static QByteArray ReadFileChunk(const QString& path, qint64 offset);

    /// The digest that the portal wants to know before it signs. Any thread may call it.
    static QString encrypt(const QByteArray& chunk);

    /// By this the backend's proxy knows that a part comes from this program.
    static QString createVLSignature(const QString& address, const Headers& headers);

    /// Returns the part's entity tag, which may be empty. Throws AddressRefused. Where the storage can't be reached,
    /// the proxy often can.
    Task<QString> UploadWithProxyRetryAsync(QString address, Headers headers, QByteArray chunk, bool allowProxy,
                                            std::stop_token stop, OnSent onSent = {});

private:
    Task<QString> UploadAsync(QString address, Headers headers, QByteArray chunk, std::stop_token stop, OnSent onSent);
    Task<HttpResponse> ClientSendWithRetryAsync(HttpRequest request, std::stop_token stop);

    HttpClient client_;
};

} // namespace Velmora
