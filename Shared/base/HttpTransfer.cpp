#include "base/HttpTransfer.h"

#include "base/Exception.h"

#include <netinet/in.h>
#include <netinet/tcp.h>

namespace Velmora {

namespace {

/// A connection that was idle for more than this number of seconds isn't used again. Servers close idle connections,
/// and a request on a closed connection gets no answer.
constexpr long MaxIdleSeconds = 2;
constexpr long UploadBufferSize = 512 * 1024;

template <typename Value>
void SetOption(CURL* handle, CURLoption option, Value value) {
    curl_easy_setopt(handle, option, value);
}

} // namespace

HttpTransfer::~HttpTransfer() {
    FreeResources();
}

void HttpTransfer::FreeResources() {
    curl_easy_cleanup(std::exchange(handle_, nullptr));
    curl_slist_free_all(std::exchange(headerLines_, nullptr));
    cookies.reset();
    onBytesSent = nullptr;
    onEnded = nullptr;
    // The file is still open only if the download is incomplete.
    if (file_.isOpen())
        file_.remove();
}

CURL* HttpTransfer::CreateHandle() {
    handle_ = curl_easy_init();
    SetOption(handle_, CURLOPT_URL, url.constData());
    SetOption(handle_, CURLOPT_ERRORBUFFER, error_.data());
    SetOption(handle_, CURLOPT_HEADERFUNCTION, &OnHeader);
    SetOption(handle_, CURLOPT_HEADERDATA, this);
    SetOption(handle_, CURLOPT_WRITEFUNCTION, &OnBody);
    SetOption(handle_, CURLOPT_WRITEDATA, this);
    SetOption(handle_, CURLOPT_ACCEPT_ENCODING, "gzip, deflate");
    if (cookies) {
        SetOption(handle_, CURLOPT_SHARE, cookies->GetShareHandle());
        // An empty name loads no file. But if this option isn't set, libcurl ignores all cookies.
        SetOption(handle_, CURLOPT_COOKIEFILE, "");
    }
    if (onBytesSent) {
        SetOption(handle_, CURLOPT_NOPROGRESS, 0L);
        SetOption(handle_, CURLOPT_XFERINFOFUNCTION, &OnProgress);
        SetOption(handle_, CURLOPT_XFERINFODATA, this);
    }
    PrepareBody();
    PrepareHeaders();
    PrepareConnection();
    return handle_;
}

void HttpTransfer::PrepareBody() {
    if (method == "HEAD") {
        SetOption(handle_, CURLOPT_NOBODY, 1L);
        return;
    }
    if (body || method == "POST" || method == "PUT") {
        SetOption(handle_, CURLOPT_POST, 1L);
        SetOption(handle_, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(body ? body->size() : 0));
        SetOption(handle_, CURLOPT_POSTFIELDS, body ? body->constData() : "");
        if (body && body->size() > UploadBufferSize)
            SetOption(handle_, CURLOPT_UPLOAD_BUFFERSIZE, UploadBufferSize);
    }
    SetOption(handle_, CURLOPT_CUSTOMREQUEST, method.constData());
}

void HttpTransfer::PrepareHeaders() {
    const auto add = [&](const QByteArray& line) { headerLines_ = curl_slist_append(headerLines_, line.constData()); };
    for (const auto& [name, value] : headers)
        // Skip headers with a line break. The text after it would be sent as another header.
        if (!(name + value).contains('\n') && !(name + value).contains('\r')) {
            // Let libcurl combine the request's own cookies with those of the cookie jar in one header.
            if (name == "Cookie")
                SetOption(handle_, CURLOPT_COOKIE, value.constData());
            else
                add(value.isEmpty() ? name + ';' : name + ": " + value);
        }
    // libcurl adds these headers by itself. A name without a value prevents that.
    if (headers.Get("Content-Type").isNull())
        add("Content-Type:");
    if (headers.Get("Accept").isNull())
        add("Accept:");
    if (!transport.expectContinue)
        add("Expect:");
    SetOption(handle_, CURLOPT_HTTPHEADER, headerLines_);
}

void HttpTransfer::PrepareConnection() {
    SetOption(handle_, CURLOPT_PROTOCOLS_STR, "http,https");
    // With HTTP 1.1, parallel uploads to one host each have a connection. With HTTP 2, they would all share one.
    SetOption(handle_, CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_1_1));
    SetOption(handle_, CURLOPT_SSLVERSION, long(CURL_SSLVERSION_TLSv1_2));
    SetOption(handle_, CURLOPT_MAXAGE_CONN, MaxIdleSeconds);
    SetOption(handle_, CURLOPT_FRESH_CONNECT, sendOnce ? 1L : 0L);
    SetOption(handle_, CURLOPT_TCP_NODELAY, transport.nagle ? 0L : 1L);
    SetOption(handle_, CURLOPT_TCP_KEEPALIVE, 1L);
    SetOption(handle_, CURLOPT_SOCKOPTFUNCTION, &SetSocketTimeout);
    SetOption(handle_, CURLOPT_SOCKOPTDATA, &transport);
    SetOption(handle_, CURLOPT_NOSIGNAL, 1L);
    if (!saveTo.isEmpty()) {
        // A download may take long, but it fails if no data arrive for a minute.
        SetOption(handle_, CURLOPT_LOW_SPEED_LIMIT, 1L);
        SetOption(handle_, CURLOPT_LOW_SPEED_TIME, 60L);
    }
    // When a transfer is cancelled, don't wait for its DNS lookup.
    SetOption(handle_, CURLOPT_QUICK_EXIT, 1L);
    if (IsLoopback(QUrl::fromEncoded(url)))
        SetOption(handle_, CURLOPT_PROXY, "");
    // Users can set this environment variable to the path of a file with the certificate authorities that they trust.
    // libcurl doesn't read it itself.
    if (const QByteArray authorities = qgetenv("SSL_CERT_FILE"); !authorities.isEmpty())
        SetOption(handle_, CURLOPT_CAINFO, authorities.constData());
    if (!pinnedKeys.isEmpty())
        SetOption(handle_, CURLOPT_PINNEDPUBLICKEY,
                  ("sha256//" + pinnedKeys.join(u";sha256//").toLatin1()).constData());
}

void HttpTransfer::HandleResult(CURLcode result) {
    if (result != CURLE_OK && failure.isEmpty())
        failure = QString::fromUtf8(error_[0] ? error_.data() : curl_easy_strerror(result));
    if (failure.isEmpty() && !saveTo.isEmpty() && response.IsSuccess() && WriteBodyToFile({})) {
        if (file_.flush())
            file_.close();
        else
            failure = file_.errorString();
    }
    const auto reportEnd = std::exchange(onEnded, nullptr);
    FreeResources();
    reportEnd();
}

bool HttpTransfer::ParseHeader(QByteArrayView line) {
    line = line.trimmed();
    if (line.startsWith("HTTP/")) {
        // A new answer begins. If there are headers already, they belong to an interim answer, such as "100 Continue",
        // and don't count.
        response.headers = {};
        const auto parts = line.toByteArray().split(' ');
        response.status = parts.value(1).toInt();
        response.reason = QString::fromUtf8(parts.mid(2).join(' '));
    } else if (const auto colon = line.indexOf(':'); colon > 0) {
        response.headers.Add(line.first(colon).toByteArray(), line.sliced(colon + 1).trimmed().toByteArray());
    }
    return true;
}

bool HttpTransfer::ReceiveBody(QByteArrayView bytes) {
    if (!saveTo.isEmpty() && response.IsSuccess())
        return WriteBodyToFile(bytes);
    if (response.body.size() + bytes.size() > maxAnswerBytes) {
        failure = QStringLiteral("The answer is longer than %1 bytes").arg(maxAnswerBytes);
        return false;
    }
    response.body.append(bytes);
    return true;
}

bool HttpTransfer::WriteBodyToFile(QByteArrayView bytes) {
    if (!file_.isOpen()) {
        file_.setFileName(saveTo);
        if (!file_.open(QIODevice::WriteOnly | QIODevice::Truncate)) {
            failure = file_.errorString();
            return false;
        }
    }
    if (file_.write(bytes.data(), bytes.size()) == bytes.size())
        return true;
    failure = GetWriteError(file_);
    return false;
}

size_t HttpTransfer::OnHeader(char* bytes, size_t size, size_t count, void* transfer) {
    const auto length = size * count;
    return static_cast<HttpTransfer*>(transfer)->ParseHeader({bytes, qsizetype(length)}) ? length : 0;
}

size_t HttpTransfer::OnBody(char* bytes, size_t size, size_t count, void* transfer) {
    const auto length = size * count;
    // If this function returns 0, libcurl stops the transfer.
    return static_cast<HttpTransfer*>(transfer)->ReceiveBody({bytes, qsizetype(length)}) ? length : 0;
}

int HttpTransfer::SetSocketTimeout(void* transport, curl_socket_t socket, curlsocktype) {
    // Let the system detect a lost connection. libcurl can't do so, because the system accepts megabytes from it that
    // may never reach the server.
    const auto& timeoutMs = static_cast<const HttpClient::Transport*>(transport)->tcpUserTimeoutMs;
    setsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &timeoutMs, sizeof(timeoutMs));
    return CURL_SOCKOPT_OK;
}

int HttpTransfer::OnProgress(void* transfer, curl_off_t, curl_off_t, curl_off_t, curl_off_t sent) {
    static_cast<HttpTransfer*>(transfer)->onBytesSent(sent);
    return 0;
}

} // namespace Velmora
