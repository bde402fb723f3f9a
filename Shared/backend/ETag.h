#pragma once

#include <QString>

namespace Velmora {

/// The object storage's receipt for one part of a file.
struct ETag {
    /// From 1.
    qint32 part_number = 0;
    QString etag;

    template <class V>
    void Fields(V& v) {
        v("part_number", part_number)("etag", etag);
    }
};

} // namespace Velmora
