#include "operations/FileGroup.h"

#include "media/FileKind.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"

#include <QFileInfo>

namespace Velmora {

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
    QHash<QString, std::vector<size_t>> namesakes;
    for (const QString& path : paths) {
        const FileKind kind = FileKindOf(path);
        if (kind == FileKind::MetadataCsv)
            continue;
        if (type != BatchType::Illustration) {
            groups.push_back({type, path, {}});
            continue;
        }
        const auto role = kind == FileKind::Vector ? &FileGroup::MainPath : &FileGroup::RasterPath;
        const QFileInfo file(path);
        auto& same = namesakes[(file.path() + '/' + file.completeBaseName()).toLower()];
        auto partner = std::ranges::find_if(same, [&](size_t i) { return (groups[i].*role).isEmpty(); });
        if (partner == same.end()) {
            partner = same.insert(partner, groups.size());
            groups.push_back({type, {}, {}});
        }
        groups[*partner].*role = path;
    }
    return groups;
}

} // namespace Velmora
