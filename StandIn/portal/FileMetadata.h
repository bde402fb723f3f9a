#pragma once

#include <QJsonObject>
#include <QStringList>

namespace Velmora {

/// The metadata in the XMP packet of a picture or video file.
struct FileMetadata {
    /// The title, the description and other metadata, by their names in the portal's API, such as "headline".
    QJsonObject fields = {};
    QStringList keywords = {};

    /// Returns empty metadata if the file has no XMP packet.
    static FileMetadata ReadFromFile(const QString& path);
};

} // namespace Velmora
