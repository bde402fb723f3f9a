#pragma once

#include "base/Event.h"

#include <QSet>
#include <QUuid>

namespace Velmora {

/// Returns the IDs of the assets that are being uploaded now. It saves callers from searching the whole catalogue.
/// Asset::SetUploadPercentageAndNotify updates this set.
inline QSet<QUuid>& UploadingAssets() {
    static QSet<QUuid> ids;
    return ids;
}

/// Raised when more of an asset's file has been sent. This isn't a change event of the catalogue, because that would
/// save the catalogue each time.
inline Event<const QUuid&>& UploadProgressed() {
    static Event<const QUuid&> event;
    return event;
}

} // namespace Velmora
