#pragma once

#include "base/Event.h"

#include <QPixmap>
#include <QUuid>

namespace Velmora {

/// Supplies the small pictures in the lists. Assets, releases and briefs have such thumbnails. Other lists show the
/// thumbnail of one of their assets.
///
/// When a list first needs a thumbnail, the thread pool reads it from the disk. The latest request comes first.
/// Thumbnails then stay in memory, up to a limit. Call these functions only on the main thread.
class Thumbnails {
public:
    /// Returns the thumbnail, scaled to fit into this size in pixels. Returns a null pixmap until the thumbnail has
    /// been read, and also if its file is missing.
    static QPixmap Get(const QUuid& owner, QSize size);

    /// True if Get has tried to read the thumbnail, but its file is missing or unreadable.
    static bool IsMissing(const QUuid& owner);

    /// Call this when the file of a thumbnail has changed. The next Get then reads it again.
    static void Invalidate(const QUuid& owner);

    /// Raised after thumbnails were read or invalidated. Call Get again then.
    static Event<> Changed;
};

} // namespace Velmora
