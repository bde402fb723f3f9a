/*
 * Looks up one table both ways, from a path to its kind and from a kind to its extensions.
 */
#include "media/FileKind.h"

#include <QFileInfo>

namespace Velmora {

namespace {

// Entries must be in lower case, because GetFileKind lowers only the path's suffix.
constexpr std::pair<FileKind, QStringView> Extensions[] = {
    {FileKind::Photo, u".jpg"},  {FileKind::Photo, u".jpeg"},      {FileKind::Tiff, u".tif"},
    {FileKind::Vector, u".eps"}, {FileKind::Video, u".mov"},       {FileKind::Video, u".mp4"},
    {FileKind::Pdf, u".pdf"},    {FileKind::MetadataCsv, u".csv"}, {FileKind::Statement, u".txt"},
};

} // namespace

FileKind GetFileKind(const QString& path) {
    // "a.b.JPG" gives ".jpg", and a name without a suffix gives ".", which matches no entry.
    const QString own = '.' + QFileInfo(path).suffix().toLower();
    for (const auto& [kind, extension] : Extensions)
        if (own == extension)
            return kind;
    return FileKind::Other;
}

// Returns an empty list for Other, which has no entry.
QStringList GetExtensions(FileKind wanted) {
    QStringList all;
    for (const auto& [kind, extension] : Extensions)
        if (kind == wanted)
            all << extension.toString();
    return all;
}

} // namespace Velmora
