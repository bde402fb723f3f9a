#pragma once

#include "base/DateTime.h"

#include <QString>

#include <algorithm>

namespace Velmora {

/// The access token that each request to the portal must contain. It expires.
struct KRT_AuthToken {
    QString access_token = {};
    /// The token's lifetime in seconds, starting at CreatedAt.
    qint32 expires_in = 0;
    DateTime CreatedAt = DateTime::UtcNow();

    /// Returns the time at which the token must be renewed: a minute before it expires, since a request takes time to
    /// arrive. Every token is used for at least a minute, however short its lifetime is.
    DateTime ExpiryDate() const { return CreatedAt.AddSeconds(std::max(60.0, expires_in - 60.0)); }

    /// Returns the token, or an empty text if it must be renewed.
    QString Token() const { return DateTime::UtcNow() > ExpiryDate() ? QString() : access_token; }
};

} // namespace Velmora
