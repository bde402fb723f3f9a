#pragma once

#include <QString>

#include <memory>

namespace Velmora {

class CookieStore;

/// The cookies of one or more HTTP clients. They are not saved to disk. Changes affect all requests that are sent
/// afterwards.
class CookieJar {
public:
    struct Cookie {
        QString name = {};
        QString value = {};
        /// The host that gets the cookie. Its subdomains get it, too.
        QString domain = {};
        QString path = QStringLiteral("/");
        bool secure = false;
    };

    CookieJar();

    /// Adds a cookie, or replaces the one with the same name, domain and path.
    void Add(const Cookie& cookie);

    /// Deletes all cookies that would be sent to this host.
    void Clear(const QString& host);

private:
    friend class HttpClient;

    std::shared_ptr<CookieStore> store_;
};

} // namespace Velmora
