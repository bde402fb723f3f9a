#include "operations/FileGroup.h"

#include "media/FileKind.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"

#include <QFileInfo>

#include <ranges>

namespace Velmora {

namespace {

/// Pairs each vector file with the JPEG file that has the same normalized name.
template <typename NormalizeName>
void PairFiles(std::vector<FileGroup>& groups, NormalizeName normalizeName) {
    struct UnpairedGroups {
        std::vector<FileGroup*> vectorFiles, jpegFiles;
    };

    QHash<QString, UnpairedGroups> groupsByName;
    for (FileGroup& group : groups) {
        if (!group.MainPath.isEmpty() && !group.RasterPath.isEmpty())
            continue;
        // File names from a Mac store an accent and its letter as two characters. Combine them, so that equal names
        // match.
        const QFileInfo file(group.RasterOrMainPath().normalized(QString::NormalizationForm_C));
        auto& sameName = groupsByName[normalizeName(file.path() + '/' + file.completeBaseName())];
        (group.RasterPath.isEmpty() ? sameName.vectorFiles : sameName.jpegFiles).push_back(&group);
    }
    for (const auto& [vectorFiles, jpegFiles] : std::as_const(groupsByName)) {
        if (vectorFiles.empty() || jpegFiles.empty())
            continue;
        // Keep the group that comes first, so that the groups stay in the order of the paths.
        FileGroup& pair = *std::min(vectorFiles.front(), jpegFiles.front());
        pair.MainPath = std::exchange(vectorFiles.front()->MainPath, {});
        pair.RasterPath = std::exchange(jpegFiles.front()->RasterPath, {});
        for (FileGroup* other : jpegFiles | std::views::drop(1))
            pair.OtherRasterPaths << std::exchange(other->RasterPath, {});
    }
    std::erase_if(groups,
                  [](const FileGroup& group) { return group.MainPath.isEmpty() && group.RasterPath.isEmpty(); });
}

} // namespace

QString FileGroup::FileName() const {
    return QFileInfo(OtherRasterPaths.isEmpty() ? RasterOrMainPath() : MainPath).fileName();
}

QString FileGroup::HistoryAction() const {
    QStringList names;
    for (const QString& path : QStringList{MainPath, RasterPath} + OtherRasterPaths)
        if (!path.isEmpty())
            names << QFileInfo(path).fileName();
    return Env::rsc(Phrase::ImportingFileWithDetail, Batch::TypeAsStr(Type), names.join(QStringLiteral(", ")));
}

QString FileGroup::HistoryResult() const {
    if (!OtherRasterPaths.isEmpty())
        return Env::rsc(Phrase::TwoPicturesForVectorFile, QFileInfo(RasterPath).fileName(),
                        QFileInfo(OtherRasterPaths.first()).fileName());
    return IsValid() ? Env::rsc(Phrase::ImportedAs, Batch::TypeAsStr(Type)) : Env::rsc(Phrase::EpsWithoutJpeg);
}

std::vector<FileGroup> FileGroup::CreateListFromPaths(const QStringList& paths, BatchType type) {
    std::vector<FileGroup> groups;
    for (const QString& path : paths) {
        const FileKind kind = GetFileKind(path);
        if (kind == FileKind::MetadataCsv)
            continue;
        const bool isRaster = type == BatchType::Illustration && kind != FileKind::Vector;
        groups.push_back(isRaster ? FileGroup{type, {}, path} : FileGroup{type, path, {}});
    }
    if (type == BatchType::Illustration) {
        // First pair files whose names match exactly: "Sun.eps" and "sun.eps" may be two drawings, each with a JPEG
        // file.
        PairFiles(groups, [](const QString& name) { return name; });
        PairFiles(groups, [](const QString& name) { return name.toLower(); });
    }
    return groups;
}

} // namespace Velmora
