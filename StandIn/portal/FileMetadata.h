#pragma once

#include <QJsonObject>
#include <QStringList>

namespace Velmora {

/// The metadata in the XMP packet of a picture or video file.
struct FileMetadata {
    /// Texts by the names of the contribution's fields, such as `headline`.
    QJsonObject fields = {};
    QStringList keywords = {};

    /// Returns empty metadata if the file has no XMP packet.
    static FileMetadata ReadFromFile(const QString& path);
};

} // namespace Velmora
