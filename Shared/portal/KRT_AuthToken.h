#pragma once

#include "base/DateTime.h"

#include <QString>

#include <algorithm>

namespace Velmora {

/// What lets requests into the portal, for a while.
struct KRT_AuthToken {
    QString access_token = {};
    /// In seconds from its making.
    qint32 expires_in = 0;
    DateTime CreatedAt = DateTime::UtcNow();

    /// A minute early, so that it doesn't run out on its way; but every token gets a minute.
    DateTime ExpiryDate() const { return CreatedAt.AddSeconds(std::max(60.0, expires_in - 60.0)); }

    /// Empty once it has run out.
    QString Token() const { return DateTime::UtcNow() > ExpiryDate() ? QString() : access_token; }
};

} // namespace Velmora
