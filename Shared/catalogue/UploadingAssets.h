#pragma once

#include "base/Event.h"

#include <QSet>
#include <QUuid>

namespace Velmora {

/// The few assets whose upload is under way, so that nobody has to ask a hundred thousand. Asset keeps it up to date.
inline QSet<QUuid>& UploadingAssets() {
    static QSet<QUuid> ids;
    return ids;
}

/// More of this asset's file has left. That is no change of the catalogue, which would be saved all the while.
inline Event<const QUuid&>& UploadProgressed() {
    static Event<const QUuid&> event;
    return event;
}

} // namespace Velmora
