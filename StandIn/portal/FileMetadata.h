#pragma once

#include <QJsonObject>
#include <QStringList>

namespace Velmora {

/// The metadata in the XMP packet of a picture or video file.
struct FileMetadata {
    /// The texts in the file. The keys are the names of these fields in the portal's API, such as "headline".
    QJsonObject fields = {};
    QStringList keywords = {};

    /// Returns empty metadata if the file has no XMP packet.
    static FileMetadata ReadFromFile(const QString& path);
};

} // namespace Velmora
