#include "operations/DroppedAssets.h"

#include "base/PathCheck.h"
#include "media/FileKind.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddStatements.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/RunAndReportAs.h"
#include "settings/Admin.h"
#include "submission/Batches.h"

#include <QDir>
#include <QFileInfo>

namespace Velmora {

namespace {

struct Rule {
    std::vector<FileKind> kinds;
    /// The alert's text if the user has dropped a file of another kind.
    Phrase refusal;
};

const Rule& RuleFor(MediaType type) {
    static const Rule photos{{FileKind::Photo, FileKind::MetadataCsv}, Phrase::BatchAcceptsPhotosOnly};
    static const Rule illustrations{{FileKind::Photo, FileKind::Vector, FileKind::MetadataCsv},
                                    Phrase::BatchAcceptsIllustrationsOnly};
    static const Rule videos{{FileKind::Video, FileKind::MetadataCsv}, Phrase::BatchAcceptsVideosOnly};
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

void Warn(const QString& message) {
    Env::Platform().ShowAlertDialog(message, AlertStyle::Warning);
}

void ImportFiles(QStringList paths, const std::shared_ptr<Batch>& batch) {
    const auto isStatement = [](const QString& path) { return GetFileKind(path) == FileKind::Statement; };
    QStringList statements;
    std::ranges::copy_if(paths, std::back_inserter(statements), isStatement);
    if (!statements.isEmpty()) {
        Macros::AddStatements().Import(statements);
        paths.removeIf(isStatement);
    }
    if (paths.isEmpty())
        return;
    const auto isSheet = [](const QString& path) { return GetFileKind(path) == FileKind::MetadataCsv; };
    if (std::ranges::all_of(paths, isSheet))
        return Warn(Env::rsc(Phrase::SheetWithoutFiles, QFileInfo(paths.first()).fileName()));
    if (!batch)
        return Warn(Env::rsc(Phrase::NoActiveBatchForDrop));
    if (TestAndReportFileKinds(*batch, paths))
        Forget(RunAndReportAs(AppEvent::DroppedAssetsFailed, Macros::AddAssets().ImportAsync(batch, paths)));
}

/// Checks the paths and imports the files. `batchID` is the batch that was active when the user dropped the files.
/// Another batch may be active by the time a slow drive has answered.
Task<> CheckAndImportAsync(QStringList paths, QUuid batchID) {
    for (const QString& path : paths)
        // A folder that is named like a photo needs no check here: its import fails like that of a damaged photo.
        if (GetFileKind(path) == FileKind::Other && (co_await CheckPath(path)).IsFolder)
            co_return Warn(Env::rsc(Phrase::FoldersNotAccepted, QDir(path).dirName()));
    ImportFiles(paths, Dbs::Batches()[batchID]);
}

} // namespace

bool TestAndReportFileKinds(const Batch& activeBatch, const QStringList& paths) {
    const Rule& rule = RuleFor(activeBatch.BatchMediaType());
    const auto isAccepted = [&](const QString& path) { return std::ranges::count(rule.kinds, GetFileKind(path)) > 0; };
    const auto refusedFile = std::ranges::find_if_not(paths, isAccepted);
    if (refusedFile == paths.end())
        return true;
    Warn(Env::rsc(rule.refusal) + "\n\n" + Env::rsc(Phrase::DropRefusedBecauseOf, QFileInfo(*refusedFile).fileName()));
    return false;
}

void HandleDroppedAssets(QStringList paths) {
    if (!Dbs::Loaded())
        return Warn(Env::rsc(Phrase::CatalogStillLoading));
    Dbs::Admin().CountUse(UIEvent::DropFiles);
    const auto batch = Dbs::Admin().ActiveBatch();
    Forget(RunAndReportAs(AppEvent::DropFailed, CheckAndImportAsync(std::move(paths), batch ? batch->ID() : QUuid())));
}

} // namespace Velmora
