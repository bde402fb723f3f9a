#pragma once

#include <QString>

namespace Velmora {

/// Confirms that the portal's storage has received one part of a file. The portal needs the entity tags of all parts to
/// put the file together.
struct ETag {
    /// The first part has number 1.
    qint32 part_number = 0;
    QString etag;

    template <class V>
    void Fields(V& v) {
        v("part_number", part_number)("etag", etag);
    }
};

} // namespace Velmora
