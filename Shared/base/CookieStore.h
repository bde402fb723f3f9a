#pragma once

#include <QByteArray>
#include <QtGlobal>
#include <curl/curl.h>

namespace Velmora {

/// Stores the cookies of a CookieJar. Only the HTTP thread uses this class.
class CookieStore {
public:
    CookieStore() = default;
    Q_DISABLE_COPY_MOVE(CookieStore)
    ~CookieStore();

    /// Returns a handle for libcurl. Transfers that use it send the stored cookies, and store the cookies that they
    /// receive.
    CURLSH* GetShareHandle();

    /// Adds a cookie. The line has the format of Netscape's cookie files.
    void Add(const QByteArray& line);
    void Clear(const QByteArray& host);

private:
    /// Returns the handle of a transfer that never starts. libcurl needs one to read and change the stored cookies.
    CURL* GetEditHandle();

    CURLSH* shareHandle_ = nullptr;
    CURL* editHandle_ = nullptr;
};

} // namespace Velmora
