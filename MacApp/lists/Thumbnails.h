#pragma once

#include "base/Event.h"

#include <QPixmap>
#include <QUuid>

namespace Velmora {

/// The small pictures of assets, batches, releases, reviews, boards and briefs, by the ID of their owner. A picture
/// that is asked for is read from the disk on the pool, the latest first, and kept as long as there is room. Main
/// thread only.
class Thumbnails {
public:
    /// The picture, scaled to fit into so many pixels. Null until it was read, and while there is no file.
    static QPixmap Get(const QUuid& owner, QSize size);

    /// Whether Get has looked for the picture, and there is none that can be read.
    static bool IsMissing(const QUuid& owner);

    /// The owner's files changed: read them anew when they are asked for next.
    static void Invalidate(const QUuid& owner);

    /// Raised when pictures have arrived or were forgotten.
    static Event<> Changed;
};

} // namespace Velmora
