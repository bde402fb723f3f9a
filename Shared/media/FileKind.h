#pragma once

#include <QString>
#include <QStringList>

namespace Velmora {

/// The types of files that the user can import. GetFileKind recognizes them by their extensions.
enum class FileKind {
    Other,
    Photo,
    Tiff,
    /// An EPS file, which is the main file of an illustration.
    Vector,
    Video,
    Pdf,
    /// A metadata sheet: a CSV file with titles, keywords and other values for the media files that are imported
    /// together with it.
    MetadataCsv,
    /// A royalty statement of the agency.
    Statement,
};

FileKind GetFileKind(const QString& path);

/// Returns the extensions of this type for file dialogs, in lower case and with a dot.
QStringList GetExtensions(FileKind kind);

} // namespace Velmora
