#pragma once

#include "base/CookieJar.h"
#include "base/Task.h"

#include <QUrl>

namespace Velmora {

/// The headers of a message, in their order. Names are compared without their case.
class HttpHeaders {
public:
    using Header = std::pair<QByteArray, QByteArray>;

    HttpHeaders() = default;

    HttpHeaders(std::initializer_list<Header> headers) : headers_(headers) {}

    /// The first value of that name, or a null one.
    QByteArray Get(QByteArrayView name) const;

    /// Replaces every header of that name.
    void Set(const QByteArray& name, const QByteArray& value);
    void Add(const QByteArray& name, const QByteArray& value);
    void Remove(QByteArrayView name);

    auto begin() const { return headers_.begin(); }

    auto end() const { return headers_.end(); }

private:
    QList<Header> headers_;
};

struct HttpBody {
    QByteArray bytes = {};
    /// The media type. Empty: the request's headers may name one.
    QByteArray type = {};

    static HttpBody Json(QByteArray text);
    static HttpBody Form(const QList<std::pair<QString, QString>>& fields);
};

struct HttpRequest {
    QByteArray method = "GET";
    /// Absolute, or relative to the client's base address.
    QString address = {};
    std::optional<HttpBody> body = {};
    HttpHeaders headers = {};
    /// It must not arrive twice. libcurl sends a request again by itself when a kept connection ends without an answer,
    /// so this one gets a connection of its own, as every POST does.
    bool sendOnce = false;
    /// Called on the main thread with the bytes of the body that are on their way.
    std::function<void(qint64)> onBytesSent = {};
    /// A file that takes the body of a successful answer, whatever its size. Without success none is left behind.
    QString saveTo = {};
};

struct HttpResponse {
    int status = 0;
    QString reason = {};
    HttpHeaders headers = {};
    QByteArray body = {};
    /// Where the answer came from, after all redirects.
    QUrl address = {};

    bool IsSuccess() const { return status >= 200 && status < 300; }

    /// Throws HttpException with the status unless it tells of success.
    void RequireSuccess() const;
};

/// An exchange failed: without a status when no whole answer came.
class HttpException : public Exception {
public:
    explicit HttpException(const QString& message, std::optional<int> status = {})
        : Exception(message), status_(status) {}

    std::optional<int> Status() const { return status_; }

private:
    std::optional<int> status_;
};

/// No answer came in the client's time.
class HttpTimeout : public Exception {
public:
    HttpTimeout();
};

/// An address of this machine itself.
bool IsLoopback(const QUrl& address);

/// Whether nobody can read on its way what goes to an address: by https, or because it never leaves this machine.
bool IsSecureAddress(const QUrl& address);

/// Speaks http and https for one service. Requests run side by side on a thread of their own; the main thread never
/// waits. Requests under way outlive their client.
///
/// A redirect within the same origin keeps what the request carries. To another origin it goes on without keys and
/// tokens, and without a body. A write that would go on as a GET ends with the redirect as its answer, since what that
/// GET brings would pass for success. Only a client with cookies is sent on then, as a browser is after a form.
class HttpClient {
public:
    struct Settings {
        QString baseAddress = {};
        /// Sent with every request, unless the request has a header of the same name.
        HttpHeaders headers = {};
        /// Clients may share one. None: cookies are neither kept nor sent.
        std::shared_ptr<CookieJar> cookies = {};
        /// The answer that would lead beyond is returned as it is.
        int maxRedirects = 50;
        /// In bytes, unpacked. A longer answer fails.
        qint64 maxAnswerBytes = 256'000;
        /// In milliseconds, for the whole exchange. None: it may take for ever.
        std::optional<qint64> timeout = 60'000;
        /// SHA-256 digests of public keys in Base64. Where there are any, the server must have one of them.
        QStringList pinnedKeys = {};
    };

    explicit HttpClient(Settings settings) : settings_(std::make_shared<const Settings>(std::move(settings))) {}

    /// Returns the answer, whatever its status. Throws HttpException when there is none, HttpTimeout, and TaskCancelled
    /// as soon as the token asks for it.
    Task<HttpResponse> Send(HttpRequest request, std::stop_token stop = {}) const;

    /// How all clients send from now on.
    struct Transport {
        bool expectContinue = false;
        /// Gathers small packets instead of sending each at once.
        bool nagle = false;
        /// In milliseconds. The line is dead when for so long nobody has taken what is being sent.
        unsigned tcpUserTimeoutMs = 60'000;
    };

    static void SetTransport(Transport transport);

private:
    std::shared_ptr<const Settings> settings_;
};

} // namespace Velmora
