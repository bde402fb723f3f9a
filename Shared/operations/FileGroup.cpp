#include "operations/FileGroup.h"

#include "media/FileKind.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"

#include <QFileInfo>

namespace Velmora {

namespace {

/// Puts each vector file into one group with a picture whose normalized name is the same.
template <typename NormalizeName>
void PairFiles(std::vector<FileGroup>& groups, NormalizeName normalizeName) {
    QHash<QString, std::vector<FileGroup*>> unpairedGroups;
    for (FileGroup& group : groups) {
        if (!group.MainPath.isEmpty() && !group.RasterPath.isEmpty())
            continue;
        const auto pathMember = group.RasterPath.isEmpty() ? &FileGroup::MainPath : &FileGroup::RasterPath;
        // File names from a Mac store an accent and its letter as two characters. Combine them, so that equal names
        // match.
        const QFileInfo file((group.*pathMember).normalized(QString::NormalizationForm_C));
        auto& sameNameGroups = unpairedGroups[normalizeName(file.path() + '/' + file.completeBaseName())];
        const auto partner =
            std::ranges::find_if(sameNameGroups, [&](FileGroup* other) { return (other->*pathMember).isEmpty(); });
        if (partner == sameNameGroups.end()) {
            sameNameGroups.push_back(&group);
            continue;
        }
        (*partner)->*pathMember = std::exchange(group.*pathMember, {});
        sameNameGroups.erase(partner);
    }
    std::erase_if(groups,
                  [](const FileGroup& group) { return group.MainPath.isEmpty() && group.RasterPath.isEmpty(); });
}

} // namespace

QString FileGroup::FileName() const {
    return QFileInfo(RasterOrMainPath()).fileName();
}

QString FileGroup::HistoryAction() const {
    QStringList names;
    for (const QString& path : {MainPath, RasterPath})
        if (!path.isEmpty())
            names << QFileInfo(path).fileName();
    return Env::rsc(Phrase::ImportingFileWithDetail, Batch::TypeAsStr(Type), names.join(QStringLiteral(", ")));
}

QString FileGroup::HistoryResult() const {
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
        // First pair files whose names match exactly: "Sun.eps" and "sun.eps" may be two drawings, each with a picture.
        PairFiles(groups, [](const QString& name) { return name; });
        PairFiles(groups, [](const QString& name) { return name.toLower(); });
    }
    return groups;
}

} // namespace Velmora
