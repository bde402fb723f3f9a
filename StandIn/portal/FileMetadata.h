#pragma once

#include <QJsonObject>
#include <QStringList>

namespace Velmora {

/// What a file says about itself in its XMP packet, which may lie anywhere in it.
struct FileMetadata {
    /// Under the names of a contribution's fields.
    QJsonObject fields = {};
    QStringList keywords = {};

    /// Nothing for a file without one.
    static FileMetadata ReadFromFile(const QString& path);
};

} // namespace Velmora
