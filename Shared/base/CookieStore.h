#pragma once

#include <QByteArray>
#include <QtGlobal>
#include <curl/curl.h>

namespace Velmora {

/// The cookies of a CookieJar, as the HTTP thread keeps them. Used there only.
class CookieStore {
public:
    CookieStore() = default;
    Q_DISABLE_COPY_MOVE(CookieStore)
    ~CookieStore();

    /// What a transfer is given, so that it sends and keeps these cookies.
    CURLSH* GetShareHandle();

    /// Lines are in the Netscape file format.
    void Add(const QByteArray& line);
    void Clear(const QByteArray& host);

private:
    CURL* GetEditHandle();

    CURLSH* shareHandle_ = nullptr;
    CURL* editHandle_ = nullptr;
};

} // namespace Velmora
