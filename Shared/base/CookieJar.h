#pragma once

#include <QString>

#include <memory>

namespace Velmora {

class CookieStore;

/// The cookies of one or more HTTP clients, kept for as long as it lives. A change holds for every request sent later.
class CookieJar {
public:
    struct Cookie {
        QString name = {};
        QString value = {};
        /// Its subdomains get the cookie too.
        QString domain = {};
        QString path = QStringLiteral("/");
        bool secure = false;
    };

    CookieJar();

    /// Replaces the one with the same name, domain and path.
    void Add(const Cookie& cookie);

    /// Forgets every cookie that this host would get.
    void Clear(const QString& host);

private:
    friend class HttpClient;

    std::shared_ptr<CookieStore> store_;
};

} // namespace Velmora
