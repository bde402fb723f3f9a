#pragma once

#include <QSet>
#include <QUuid>

namespace Velmora {

/// The few assets whose upload is under way, so that nobody has to ask a hundred thousand. Asset keeps it up to date.
inline QSet<QUuid>& UploadingAssets() {
    static QSet<QUuid> ids;
    return ids;
}

} // namespace Velmora
