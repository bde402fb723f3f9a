#pragma once

#include <QString>
#include <QStringList>

namespace Velmora {

/// The files that the program takes in. Their extensions tell them apart.
enum class FileKind {
    Other,
    Photo,
    Tiff,
    /// The main file of an illustration.
    Vector,
    Video,
    Pdf,
    /// What a user wrote about media files, to be added together with them.
    MetadataCsv,
    /// A royalty statement of the agency.
    Statement,
};

FileKind GetFileKind(const QString& path);

/// Each with its full stop, in lower case: for file choosers.
QStringList GetExtensions(FileKind kind);

} // namespace Velmora
