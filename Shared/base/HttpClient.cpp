/*
 * Sends HTTP requests from coroutines and follows redirects. For each hop, SendWithRedirects
 * creates an Exchange and awaits it, which starts the transfer on the HTTP thread and suspends the
 * coroutine. The answer, the timer or the stop token then leads to Finish on the main thread. The
 * first of them sets the outcome and resumes the coroutine, where await_resume turns the outcome
 * into a response or an exception.
 */
#include "base/HttpClient.h"

#include "base/Clock.h"
#include "base/HttpThread.h"

#include <QRegularExpression>

#include <atomic>

namespace Velmora {

namespace {

// Copied into each transfer, so a change applies from the next hop on.
HttpClient::Transport transport;

/// An HTTP transfer and the coroutine that waits for it. The wait ends with the answer, a timeout or a stop request.
/// Exchanges belong to the main thread.
class Exchange : public std::enable_shared_from_this<Exchange> {
public:
    // None means that the coroutine still waits. The outcome changes only once.
    enum class Outcome { None, Answered, TimedOut, Stopped };

    void Start(std::coroutine_handle<> coroutine, std::function<void(qint64)> onSent) {
        coroutine_ = coroutine;
        onSent_ = std::move(onSent);
        // Both callbacks hold the exchange, so it outlives a coroutine that has gone on after a
        // timeout or a stop. They must be set before the start, because the HTTP thread may call
        // them from then on.
        transfer->onEnded = [self = shared_from_this()] {
            PostToMainThread([self] { self->Finish(Outcome::Answered); });
        };
        if (onSent_)
            transfer->onBytesSent = [self = shared_from_this()](qint64 sent) { self->ReportSentBytes(sent); };
        HttpThread::Start(transfer);
    }

    void Finish(Outcome result) {
        // A coroutine must be resumed only once per wait, so whatever comes later is ignored, such
        // as an answer that was posted just before the timeout.
        if (outcome != Outcome::None)
            return;
        outcome = result;
        // A report that is still queued finds no function and calls nothing after the wait has
        // ended.
        onSent_ = nullptr;
        if (result != Outcome::Answered)
            HttpThread::Cancel(transfer);
        // This must come last: the coroutine runs on within this call and may destroy the awaiter
        // with its timer.
        coroutine_.resume();
    }

    const std::shared_ptr<HttpTransfer> transfer = std::make_shared<HttpTransfer>();
    Outcome outcome = Outcome::None;

private:
    /// Runs on the HTTP thread. While a report is waiting for the main thread, no second one is queued: the first will
    /// report the latest number.
    void ReportSentBytes(qint64 sent) {
        // The number is stored before the flag is checked, so that the waiting report can pick it
        // up. If 100, 200 and 300 arrive before the main thread runs, it reports 300 once.
        if (sentBytes_.exchange(sent) == sent || isReportPending_.exchange(true))
            return;
        PostToMainThread([self = shared_from_this()] {
            // The flag is cleared before the number is read. A number that arrives in between then
            // queues another report and isn't lost.
            self->isReportPending_ = false;
            if (self->onSent_)
                self->onSent_(self->sentBytes_);
        });
    }

    std::coroutine_handle<> coroutine_;
    std::function<void(qint64)> onSent_;
    std::atomic<qint64> sentBytes_ = 0;
    std::atomic<bool> isReportPending_ = false;
};

struct ExchangeAwaiter {
    std::shared_ptr<Exchange> exchange;
    std::function<void(qint64)> onSent;
    std::optional<qint64> timeout;
    std::stop_token stop;
    Timer timer = {};
    std::optional<std::stop_callback<std::function<void()>>> onStop = {};

    bool await_ready() const noexcept { return false; }

    void await_suspend(std::coroutine_handle<> coroutine) {
        exchange->Start(coroutine, std::move(onSent));
        if (timeout) {
            // The awaiter lives in the suspended coroutine, so it and its timer exist until Finish
            // resumes the coroutine.
            timer.SetAction([this] { exchange->Finish(Exchange::Outcome::TimedOut); });
            timer.Start(*timeout);
        }
        if (stop.stop_possible())
            onStop.emplace(stop, [exchange = exchange] {
                // A stop callback runs on the thread that requests the stop, or directly in
                // emplace if the stop was requested before. Finish belongs to the main thread, so
                // the call is posted there.
                PostToMainThread([exchange] { exchange->Finish(Exchange::Outcome::Stopped); });
            });
    }

    // Looks at the transfer only after an answer, because the HTTP thread may still use it after a
    // timeout or a stop.
    HttpResponse await_resume() const {
        if (exchange->outcome == Exchange::Outcome::Stopped)
            throw TaskCancelled();
        if (exchange->outcome == Exchange::Outcome::TimedOut)
            throw HttpTimeout();
        auto& transfer = *exchange->transfer;
        if (!transfer.failure.isEmpty())
            throw HttpException(transfer.failure);
        return std::move(transfer.response);
    }
};

// Fills in the default port, so that an https address with port 443 and one without a port have
// the same origin.
QString GetOrigin(const QUrl& address) {
    const int port = address.port(address.scheme() == u"https" ? 443 : 80);
    return QStringLiteral("%1://%2:%3").arg(address.scheme(), address.host()).arg(port);
}

bool IsHttpAddress(const QUrl& address) {
    return (address.scheme() == u"https" || address.scheme() == u"http") && !address.host().isEmpty();
}

/// Changes the request and its address as the redirect demands. Returns false if the answer is no redirect. Also
/// returns false if the redirect would turn a write request into a GET, unless `actsAsBrowser` is true: browsers follow
/// such redirects.
bool ApplyRedirect(const HttpResponse& answer, bool actsAsBrowser, HttpRequest& request, QUrl& address) {
    const auto location = answer.headers.Get("Location");
    // The location may be relative, so it is resolved against the address that has just answered.
    const auto target = address.resolved(QUrl::fromEncoded(location));
    const bool isRedirect = answer.status == 301 || answer.status == 302 || answer.status == 303 || answer.status == 307
                            || answer.status == 308;
    if (!isRedirect || location.isEmpty() || !IsHttpAddress(target))
        return false;
    const bool leavesOrigin = GetOrigin(target) != GetOrigin(address);
    const bool onlyReads = request.method == "GET" || request.method == "HEAD";
    // A 303 turns every write into a GET, a 301 or 302 only a POST, and a 307 or 308 none. So a
    // PUT with a 302 stays a PUT within the same origin. Leaving the origin also makes it a GET,
    // because the body isn't passed on.
    const bool becomesGet =
        !onlyReads && (leavesOrigin || answer.status == 303 || (answer.status < 303 && request.method == "POST"));
    // Nothing has been changed up to here, so the caller keeps its request as it was.
    if (becomesGet && !actsAsBrowser)
        return false;
    // Another origin gets only these three headers, so that an Authorization header, for example,
    // doesn't reach it.
    if (leavesOrigin) {
        HttpHeaders harmlessHeaders;
        for (const auto& [name, value] : request.headers)
            if (const auto key = name.toLower(); key == "accept" || key == "accept-language" || key == "user-agent")
                harmlessHeaders.Add(name, value);
        request.headers = harmlessHeaders;
        request.body = {};
    }
    if (becomesGet) {
        request.headers.Remove("Content-Type");
        request.method = "GET";
        request.body = {};
    }
    address = target;
    return true;
}

// The coroutine takes its parameters by value, because it goes on after its caller's variables are
// gone.
Task<HttpResponse> SendWithRedirects(std::shared_ptr<const HttpClient::Settings> settings,
                                     std::shared_ptr<CookieStore> cookies, HttpRequest request, std::stop_token stop) {
    auto address = QUrl(settings->baseAddress).resolved(QUrl(request.address));
    if (!IsHttpAddress(address))
        throw HttpException(QStringLiteral("Only web addresses can be asked, not \"%1:\"").arg(address.scheme()));
    // The settings only add headers that the request lacks. The check is for null, so a request
    // can keep a header out of the defaults by setting it to an empty value.
    for (const auto& [name, value] : settings->headers)
        if (request.headers.Get(name).isNull())
            request.headers.Add(name, value);
    if (request.body && !request.body->type.isEmpty())
        request.headers.Set("Content-Type", request.body->type);

    // The timeout covers all hops together: of 30000 ms, a first hop of 12000 ms leaves 18000 ms
    // for the second. If nothing is left, the wait gets 0 ms and not a negative time.
    const auto start = Clock::Current().MonotonicMs();
    for (int redirects = 0;; ++redirects) {
        ThrowIfStopped(stop);
        const auto exchange = std::make_shared<Exchange>();
        auto& transfer = *exchange->transfer;
        transfer.url = address.toEncoded(QUrl::RemoveFragment);
        transfer.method = request.method;
        transfer.sendOnce = request.sendOnce || request.method == "POST";
        transfer.headers = request.headers;
        if (request.body)
            transfer.body = request.body->bytes;
        transfer.saveTo = request.saveTo;
        transfer.cookies = cookies;
        transfer.maxAnswerBytes = settings->maxAnswerBytes;
        transfer.pinnedKeys = settings->pinnedKeys;
        transfer.transport = transport;
        std::optional<qint64> remainingMs;
        if (settings->timeout)
            remainingMs = std::max<qint64>(*settings->timeout - (Clock::Current().MonotonicMs() - start), 0);
        auto answer = co_await ExchangeAwaiter{exchange, request.onBytesSent, remainingMs, stop};
        answer.address = address;
        // At the limit, the redirect itself is returned as the answer. A client with a cookie
        // store counts as a browser here.
        if (redirects == settings->maxRedirects || !ApplyRedirect(answer, cookies != nullptr, request, address))
            co_return answer;
    }
}

} // namespace

// Returns the first header of this name in any case. A null result means that there is none, so a
// header with a null value gives an empty but non-null array.
QByteArray HttpHeaders::Get(QByteArrayView name) const {
    for (const auto& [key, value] : headers_)
        if (name.compare(key, Qt::CaseInsensitive) == 0)
            return value.isNull() ? QByteArray("") : value;
    return {};
}

// Replaces all headers of this name, while Add keeps them and allows duplicates.
void HttpHeaders::Set(const QByteArray& name, const QByteArray& value) {
    Remove(name);
    Add(name, value);
}

void HttpHeaders::Add(const QByteArray& name, const QByteArray& value) {
    headers_.emplace_back(name, value);
}

void HttpHeaders::Remove(QByteArrayView name) {
    headers_.removeIf([&](const Header& header) { return name.compare(header.first, Qt::CaseInsensitive) == 0; });
}

HttpBody HttpBody::Json(QByteArray text) {
    return {std::move(text), "application/json; charset=utf-8"};
}

HttpBody HttpBody::Form(const QList<std::pair<QString, QString>>& fields) {
    // Spaces are left out of the percent encoding and then become plus signs. A real plus is
    // already %2B by then: "a b+c" gives "a+b%2Bc".
    const auto encode = [](const QString& text) { return QUrl::toPercentEncoding(text, " ").replace(' ', '+'); };
    QByteArrayList pairs;
    for (const auto& [name, value] : fields)
        pairs << encode(name) + '=' + encode(value);
    return {pairs.join('&'), "application/x-www-form-urlencoded"};
}

void HttpResponse::RequireSuccess() const {
    if (!IsSuccess())
        throw HttpException(QStringLiteral("%1 answered %2 %3").arg(address.host()).arg(status).arg(reason), status);
}

HttpTimeout::HttpTimeout() : Exception(QStringLiteral("The server did not answer in time.")) {}

bool IsLoopback(const QUrl& address) {
    // The anchors demand that the whole host matches, so a longer name that starts with
    // "localhost" doesn't count.
    static const QRegularExpression loopback(QStringLiteral("^(localhost|::1|127\\.\\d+\\.\\d+\\.\\d+)$"));
    return loopback.match(address.host()).hasMatch();
}

bool IsSecureAddress(const QUrl& address) {
    return IsHttpAddress(address) && (address.scheme() == u"https" || IsLoopback(address));
}

// The coroutine shares the ownership of the settings and the cookie store and keeps no reference
// to the client, so the client may be destroyed during a request.
Task<HttpResponse> HttpClient::Send(HttpRequest request, std::stop_token stop) const {
    auto cookies = settings_->cookies ? settings_->cookies->store_ : nullptr;
    return SendWithRedirects(settings_, std::move(cookies), std::move(request), std::move(stop));
}

void HttpClient::SetTransport(Transport newTransport) {
    transport = newTransport;
}

} // namespace Velmora
