#pragma once

#include "base/CookieJar.h"
#include "base/Task.h"

#include <QUrl>

namespace Velmora {

/// The headers of a request or an answer, in their order. Names are compared without regard to upper and lower case.
class HttpHeaders {
public:
    using Header = std::pair<QByteArray, QByteArray>;

    HttpHeaders() = default;

    HttpHeaders(std::initializer_list<Header> headers) : headers_(headers) {}

    /// Returns the value of the first header with this name. Returns a null QByteArray if there is none.
    QByteArray Get(QByteArrayView name) const;

    /// Replaces all headers with this name.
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
    /// The media type, such as "application/json". If it is empty, the request's headers may contain one.
    QByteArray type = {};

    static HttpBody Json(QByteArray text);
    static HttpBody Form(const QList<std::pair<QString, QString>>& fields);
};

struct HttpRequest {
    QByteArray method = "GET";
    /// An absolute address, or one relative to the client's base address.
    QString address = {};
    std::optional<HttpBody> body = {};
    HttpHeaders headers = {};
    /// True if the server must not get this request twice. When a server closes a reused connection without an answer,
    /// libcurl sends the request again. So this request gets a new connection, like every POST.
    bool sendOnce = false;
    /// Called on the main thread with the number of bytes of the body that have been sent so far.
    std::function<void(qint64)> onBytesSent = {};
    /// The path of a file to which the body of a successful answer is written, whatever its size. If the download
    /// fails, the incomplete file is deleted.
    QString saveTo = {};
};

struct HttpResponse {
    int status = 0;
    QString reason = {};
    HttpHeaders headers = {};
    QByteArray body = {};
    /// The address from which the answer came, after all redirects.
    QUrl address = {};

    bool IsSuccess() const { return status >= 200 && status < 300; }

    /// Throws HttpException if the status isn't 2xx.
    void RequireSuccess() const;
};

/// A request has failed. The exception has a status if the server has answered with an error, and none if there is no
/// complete answer.
class HttpException : public Exception {
public:
    explicit HttpException(const QString& message, std::optional<int> status = {})
        : Exception(message), status_(status) {}

    std::optional<int> Status() const { return status_; }

private:
    std::optional<int> status_;
};

/// The server hasn't answered within the client's timeout.
class HttpTimeout : public Exception {
public:
    HttpTimeout();
};

/// True if the address belongs to this computer.
bool IsLoopback(const QUrl& address);

/// True if nobody can intercept what is sent to this address: it uses https or belongs to this computer.
bool IsSecureAddress(const QUrl& address);

/// Sends requests to a service by http or https:
///
///     const HttpClient client({.baseAddress = "https://agency.example/api/"});
///     const HttpResponse answer = co_await client.Send({.address = "batches?page=2"});
///     answer.RequireSuccess();
///
/// All requests run in parallel on one background thread, and never block the main thread. They continue if their
/// client is destroyed.
///
/// A redirect to the same origin keeps the request's headers. A redirect to another origin drops the body and all
/// headers that may contain keys or tokens.
///
/// If a redirect would turn a write request, such as a PUT, into a GET, Send returns the redirect instead of following
/// it. Otherwise the success of the GET would look like that of the write. Only clients with cookies follow such
/// redirects, as a browser does after the user has submitted a form.
class HttpClient {
public:
    struct Settings {
        QString baseAddress = {};
        /// Sent with each request, unless the request has a header with the same name.
        HttpHeaders headers = {};
        /// Several clients may share their cookies. If this is null, cookies are neither stored nor sent.
        std::shared_ptr<CookieJar> cookies = {};
        /// After this many redirects, Send returns the next one instead of following it.
        int maxRedirects = 50;
        /// The maximum size of an unpacked answer. A request with a longer answer fails, unless it saves the answer to
        /// a file.
        qint64 maxAnswerBytes = 256'000;
        /// In milliseconds, for a request with all its redirects. Without a value, there is no timeout.
        std::optional<qint64> timeout = 60'000;
        /// SHA-256 digests of public keys in Base64. If there are any, the client only talks to a server with one of
        /// these keys.
        QStringList pinnedKeys = {};
    };

    explicit HttpClient(Settings settings) : settings_(std::make_shared<const Settings>(std::move(settings))) {}

    /// Sends a request and returns the answer, whatever its status. Throws HttpException if there is no answer,
    /// HttpTimeout if it takes too long, and TaskCancelled as soon as the token requests a stop.
    Task<HttpResponse> Send(HttpRequest request, std::stop_token stop = {}) const;

    /// Technical settings for the requests of all clients.
    struct Transport {
        /// Asks the server whether it accepts a large body before sending it ("Expect: 100-continue").
        bool expectContinue = false;
        /// Collects small packets instead of sending each at once (Nagle's algorithm).
        bool nagle = false;
        /// In milliseconds. If the server hasn't confirmed any of the sent data for this long, the connection counts as
        /// lost.
        unsigned tcpUserTimeoutMs = 60'000;
    };

    static void SetTransport(Transport transport);

private:
    std::shared_ptr<const Settings> settings_;
};

} // namespace Velmora
