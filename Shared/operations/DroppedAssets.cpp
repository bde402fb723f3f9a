#include "operations/DroppedAssets.h"

#include "media/FileKind.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddStatements.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"

#include <QDir>
#include <QFileInfo>

namespace Velmora {

namespace {

struct Rule {
    std::vector<FileKind> kinds;
    /// What tells the user that there are others.
    Phrase refusal;
};

const Rule& RuleFor(MediaType type) {
    static const Rule photos{{FileKind::Photo, FileKind::MetadataCsv}, Phrase::BatchTakesPhotosOnly};
    static const Rule illustrations{{FileKind::Photo, FileKind::Vector, FileKind::MetadataCsv},
                                    Phrase::BatchTakesIllustrationsOnly};
    static const Rule videos{{FileKind::Video, FileKind::MetadataCsv}, Phrase::BatchTakesVideosOnly};
    switch (type) {
    case MediaType::Illustration:
        return illustrations;
    case MediaType::Video:
        return videos;
    case MediaType::Photo:
    case MediaType::None:
        break;
    }
    return photos;
}

Task<> Import(std::shared_ptr<Batch> batch, QStringList paths) {
    std::exception_ptr failure;
    try {
        co_await Macros::AddAssets().ImportAsync(batch, paths);
    } catch (...) {
        failure = std::current_exception();
    }
    if (failure)
        VL::ReportAppEvent(AppEvent::DroppedAssetsFailed, failure);
}

} // namespace

void HandleDroppedAssets(QStringList paths) {
    const auto refuse = [](Phrase phrase) { Env::Platform().ShowAlertDialog(Env::rsc(phrase), AlertStyle::Warning); };
    if (!Dbs::Loaded())
        return refuse(Phrase::CatalogStillLoading);
    Dbs::Admin().CountUse(UIEvent::DropFiles);
    for (const QString& path : std::as_const(paths))
        if (QFileInfo(path).isDir())
            return Env::Platform().ShowAlertDialog(Env::rsc(Phrase::FoldersNotTaken, QDir(path).dirName()),
                                                   AlertStyle::Warning);
    const auto isStatement = [](const QString& path) { return FileKindOf(path) == FileKind::Statement; };
    QStringList statements;
    std::ranges::copy_if(paths, std::back_inserter(statements), isStatement);
    if (!statements.isEmpty()) {
        Macros::AddStatements().Import(statements);
        paths.removeIf(isStatement);
    }
    if (paths.isEmpty())
        return;
    const auto isSheet = [](const QString& path) { return FileKindOf(path) == FileKind::MetadataCsv; };
    if (std::ranges::all_of(paths, isSheet))
        return Env::Platform().ShowAlertDialog(Env::rsc(Phrase::SheetWithoutFiles, QFileInfo(paths.first()).fileName()),
                                               AlertStyle::Warning);
    const auto batch = Dbs::Admin().ActiveBatch();
    if (!batch)
        return refuse(Phrase::NoActiveBatchForDrop);
    const Rule& rule = RuleFor(batch->BatchMediaType());
    const auto isTaken = [&](const QString& path) { return std::ranges::count(rule.kinds, FileKindOf(path)) > 0; };
    if (const auto other = std::ranges::find_if_not(paths, isTaken); other != paths.end())
        return Env::Platform().ShowAlertDialog(
            Env::rsc(rule.refusal) + "\n\n" + Env::rsc(Phrase::DropRefusedBecauseOf, QFileInfo(*other).fileName()),
            AlertStyle::Warning);
    Forget(Import(batch, paths));
}

} // namespace Velmora
