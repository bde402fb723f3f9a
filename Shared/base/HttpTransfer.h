#pragma once

#include "base/CookieStore.h"
#include "base/HttpClient.h"

#include <QFile>
#include <curl/curl.h>

namespace Velmora {

/// One request and its answer. From its start until it calls onEnded, only the HTTP thread may access it.
struct HttpTransfer {
    HttpTransfer() = default;
    Q_DISABLE_COPY_MOVE(HttpTransfer)
    ~HttpTransfer();

    QByteArray url = {};
    QByteArray method = {};
    bool sendOnce = false;
    HttpHeaders headers = {};
    std::optional<QByteArray> body = {};
    QString saveTo = {};
    std::shared_ptr<CookieStore> cookies = {};
    qint64 maxAnswerBytes = 0;
    QStringList pinnedKeys = {};
    HttpClient::Transport transport = {};

    HttpResponse response = {};
    /// Why the transfer has failed. Empty if the whole answer has arrived, even if the server reports an error in it.
    QString failure = {};

    /// The HTTP thread calls these two functions.
    std::function<void(qint64)> onBytesSent = {};
    std::function<void()> onEnded = {};

    /// The HTTP thread calls these three functions: when the transfer starts, when it ends, and when it is cancelled.
    CURL* CreateHandle();
    void HandleResult(CURLcode result);
    void FreeResources();

    CURL* GetHandle() const { return handle_; }

private:
    void PrepareBody();
    void PrepareHeaders();
    void PrepareConnection();

    bool ParseHeader(QByteArrayView line);
    bool ReceiveBody(QByteArrayView bytes);
    bool WriteBodyToFile(QByteArrayView bytes);

    static size_t OnHeader(char* bytes, size_t size, size_t count, void* transfer);
    static size_t OnBody(char* bytes, size_t size, size_t count, void* transfer);
    static int SetSocketTimeout(void* transport, curl_socket_t socket, curlsocktype purpose);
    static int OnProgress(void* transfer, curl_off_t, curl_off_t, curl_off_t, curl_off_t sent);

    CURL* handle_ = nullptr;
    curl_slist* headerLines_ = nullptr;
    QFile file_;
    std::array<char, CURL_ERROR_SIZE> error_ = {};
};

} // namespace Velmora
