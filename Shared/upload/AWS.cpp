#include "upload/AWS.h"

#include "backend/API.h"
#include "runtime/AppEvent.h"
#include "runtime/Crypto.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "settings/Admin.h"

#include <openssl/sha.h>

namespace Velmora {

namespace {

constexpr qint64 TimeoutMs = qint64(15) * 60 * 1000;

QString UserName() {
    return Dbs::Admin().Data().LoginData.UserName;
}

/// OpenSSL computes this digest several times faster than Qt. That matters because it is computed for every uploaded
/// byte.
QByteArray Sha256(const QByteArray& bytes) {
    QByteArray digest(SHA256_DIGEST_LENGTH, 0);
    SHA256(reinterpret_cast<const uchar*>(bytes.constData()), size_t(bytes.size()),
           reinterpret_cast<uchar*>(digest.data()));
    return digest;
}

QString ProxyAddress(const QString& target) {
    return Deployment::Current().addresses.UploadProxy
           + "?target=" + QString::fromLatin1(QUrl::toPercentEncoding(target, " !*()", "~").replace(' ', '+'));
}

/// Lists the names of the headers for an error report. Their values are left out, because any of them may be a secret
/// that gives access to the storage.
QString FormatHeaderNames(const AWS::Headers& headers) {
    QMap<QString, QString> names;
    for (const auto& [name, value] : headers)
        names.insert(name, QStringLiteral("…"));
    return Util::StringDictToString(names);
}

} // namespace

AWS::AWS() : client_({.timeout = TimeoutMs}) {}

QString AWS::encrypt(const QByteArray& chunk) {
    return QString::fromLatin1(Sha256(chunk).toHex());
}

QString AWS::createVLSignature(const QString& address, const Headers& headers) {
    QString authorization = headers.value("X-Storage-Authorization");
    if (authorization.isNull())
        authorization = headers.value("Authorization");
    const QString text = address + authorization + Deployment::Current().keys.ProxySignature + UserName();
    return QString::fromLatin1(Sha256(text.toUtf8()).toBase64());
}

Task<QString> AWS::UploadWithProxyRetryAsync(QString address, Headers headers, QByteArray chunk, bool allowProxy,
                                             std::stop_token stop, OnSent onSent) {
    if (address.isEmpty())
        throw APIParseException(nullptr);
    try {
        co_return co_await UploadAsync(address, headers, chunk, stop, onSent);
    } catch (...) {
        if (!allowProxy || stop.stop_requested())
            throw;
        VL::ReportAppEvent(AppEvent::StorageProxyUsed, std::current_exception(), "Through " + ProxyAddress(address));
    }
    headers["X-VL-Signature"] = createVLSignature(address, headers);
    headers["X-VL-User"] = Crypto::EncryptAesToString(Deployment::Current().passphrases.Proxy, UserName());
    co_return co_await UploadAsync(ProxyAddress(address), headers, chunk, stop, onSent);
}

Task<QString> AWS::UploadAsync(QString address, Headers headers, QByteArray chunk, std::stop_token stop,
                               OnSent onSent) {
    HttpRequest request{.method = "PUT", .address = address, .body = HttpBody{chunk}, .onBytesSent = std::move(onSent)};
    for (const auto& [name, value] : headers)
        request.headers.Add(name.toUtf8(), value.toUtf8());
    std::optional<HttpResponse> response;
    try {
        response = co_await ClientSendWithRetryAsync(std::move(request), stop);
        response->RequireSuccess();
    } catch (...) {
        VL::ReportAppEvent(AppEvent::StoragePartNotSent, std::current_exception(),
                           QStringLiteral("%1\nTo: %2\nBytes: %3\nHeaders: %4\nAnswer: %5")
                               .arg(API::GetHttpErrorString(response ? &*response : nullptr), address,
                                    QString::number(chunk.size()), FormatHeaderNames(headers),
                                    response ? QString::fromUtf8(response->body) : QString()));
        const QString userMessage = Env::rsc(Phrase::FileNotSentToStorage);
        if (response && response->status == 403)
            throw AddressRefused(response->status, userMessage);
        API::RethrowAsAPIException(std::current_exception(), userMessage);
    }
    // A weak entity tag looks like W/"abc". The portal only needs the text in quotes.
    const QString entityTag = QString::fromUtf8(response->headers.Get("ETag"));
    // An answer without an entity tag may be a web page from a proxy or a firewall. Then the storage has not received
    // the chunk.
    if (entityTag.isEmpty() && response->body.contains('<'))
        throw APIParseException(nullptr);
    co_return entityTag.sliced(entityTag.startsWith("W/") ? 2 : 0).remove('"');
}

Task<HttpResponse> AWS::ClientSendWithRetryAsync(HttpRequest request, std::stop_token stop) {
    auto response = co_await client_.Send(request, stop);
    if (API::WorthRetrying(response.status))
        response = co_await client_.Send(request, stop);
    co_return response;
}

} // namespace Velmora
