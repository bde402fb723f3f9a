/*
 * Imports release documents through a queue of jobs. A call of ImportAsync appends a job, and the
 * call that finds no run in progress works through the queue, so calls made meanwhile only append.
 * Each document is read and scaled on the pool, stored, attached to the job's assets as an undo
 * step, and logged in the history. A job that ends with fewer documents added than it has paths
 * takes its assets out of the upload queue. Failures and counts collect in members until the queue
 * is empty.
 */
#include "operations/Macro_AddReleases.h"

#include "base/PathCheck.h"
#include "catalogue/Asset.h"
#include "media/EmbeddedMetaData.h"
#include "media/FilesOfUnsavedRecords.h"
#include "media/ImageFiles.h"
#include "media/InputFile.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "submission/History.h"
#include "submission/Releases.h"
#include "undo/UndoAssetReleases.h"
#include "undo/UndoHandler.h"

#include <QFileInfo>
#include <QScopeGuard>
#include <QStringBuilder>

namespace Velmora {

namespace {

// Compared with the count that CreateScaledReleaseFromOrig returns: 9,999 is refused, 10,000
// passes. PDF files are exempt.
constexpr qint64 MinPixels = 10'000;

// Carries the results from the pool back to ImportFileAsync, which writes them to the release. So
// the code on the pool needs only the release's ID, not the object.
struct DocumentDetails {
    QString name;
    QByteArray fileHash;
    QByteArray scaledFileHash;
};

// Creates the scaled image as a side effect, and must do so before it can calculate that image's
// hash. If it throws after this step, ImportFileAsync deletes the cached files.
DocumentDetails ReadDocument(const QString& path, const QUuid& releaseID, ReleaseType type) {
    ThrowIfSpecialFileOrInvalidName(path);
    QFile file(path);
    // Nothing is read through this handle. Opening the file first gives the user the system's
    // error text instead of the general InvalidFile message.
    if (!file.open(QFile::ReadOnly))
        throw Exception(file.errorString());
    const qint64 pixels = ImageFiles::CreateScaledReleaseFromOrig(path, releaseID, type == ReleaseType::Model);
    // Zero needs its own test: a PDF skips the minimum below, so an invalid one would pass.
    if (pixels == 0)
        throw Exception(Env::rsc(Phrase::InvalidFile));
    if (pixels < MinPixels && !Util::FilePathIsPDF(path))
        throw Exception(Env::rsc(Phrase::ImageTooSmall, Img::GetMPAsString(MinPixels)));
    const QString title = EmbeddedMetaData::Extract(path).Title;
    return {title.isEmpty() ? QFileInfo(path).fileName() : title, Util::CalcMD5FileHash(path),
            Util::CalcMD5FileHash(Img::GetFilePathForImage(ImgSize::Release, releaseID, ImgType::jpg))};
}

} // namespace

Task<> Macro_AddReleases::ImportAsync(QStringList paths, ReleaseType type, std::vector<std::shared_ptr<Asset>> assets) {
    if (!TestAndReportExecIsAllowed())
        co_return;
    // ImportFileAsync takes the mark back once a document is stored. So after a stop, the files
    // that were never reached are still marked.
    for (const QString& path : paths)
        failures_.MarkFileUnfinished(QFileInfo(path).fileName());
    QSet<QUuid> assetIDs;
    for (const auto& asset : assets)
        assetIDs.insert(asset->ID());
    jobs_.push_back(std::make_shared<Job>(Job{std::move(paths), type, std::move(assets), std::move(assetIDs)}));
    // Test this only after the job is in the queue. The running loop then finds the job, because
    // it doesn't suspend between its last look at jobs_ and the end of the run.
    if (Running())
        co_return;
    {
        const Run run(*this);
        // A stop doesn't end this loop. Waiting jobs still pass through ImportJobAsync, which then
        // adds nothing and takes their assets out of the upload queue.
        while (!jobs_.empty()) {
            // The job stays in jobs_ until its import has ended, even by an exception, because
            // IsAddingFor and AbandonPendingImports look there.
            const auto removeJob = qScopeGuard([this] { jobs_.pop_front(); });
            co_await ImportJobAsync(jobs_.front(), run.Token());
        }
        if (run.Token().stop_requested()) {
            // The program is quitting, or the user has deleted all data. The next message must not count the documents
            // of this import.
            addedCount_ = 0;
            co_return;
        }
    }
    ShowFailures();
    if (const int added = std::exchange(addedCount_, 0); added > 0)
        Env::Platform().ShowNoteInMainWindow(
            Env::rsc(Util::PlurifyRscIndex(added, Phrase::OneReleaseAdded, Phrase::ManyReleasesAdded), added));
}

bool Macro_AddReleases::IsAddingFor(const QUuid& assetID) const {
    return std::ranges::any_of(jobs_, [&](const auto& job) { return job->assetIDs.contains(assetID); });
}

// Leaves jobs_ as it is, so IsAddingFor still returns true for these assets.
void Macro_AddReleases::AbandonPendingImports() {
    for (const auto& job : jobs_)
        TakeOutOfUploadQueue(*job);
}

void Macro_AddReleases::TakeOutOfUploadQueue(const Job& job) {
    for (const auto& asset : job.assets) {
        if (!asset->IsStored() || !(asset->IsInQueue() || asset->UnqueuedByEdit()))
            continue;
        ++unqueuedCount_;
        asset->RemoveFromUploadQueueWithoutUndo();
    }
}

void Macro_AddReleases::ShowFailures() {
    const int unqueuedCount = std::exchange(unqueuedCount_, 0);
    failures_.ShowAlert(unqueuedCount > 0 ? QStringList(Env::rsc(Phrase::UnqueuedForMissingRelease, unqueuedCount))
                                          : QStringList());
}

Task<> Macro_AddReleases::ImportJobAsync(std::shared_ptr<const Job> job, std::stop_token stop) {
    ReportAction(Env::rsc(Phrase::ImportingReleases, job->paths.size()) % Literals::Ellipsis);
    qsizetype done = 0;
    qsizetype added = 0;
    for (const QString& path : job->paths) {
        if (stop.stop_requested())
            break;
        // Progress counts failed documents too. With five paths and two failures it reaches 5 of
        // 5, but `added` is 3, so the assets leave the queue.
        added += co_await ImportFileAsync(path, job);
        SetProgress(++done, job->paths.size());
    }
    // If a document wasn't added, the assets must not be submitted without it. So take them out of the upload queue,
    // even if the user has queued them during this import. The upload submits none of them before the import has ended
    // (see IsAddingFor).
    if (added < job->paths.size())
        TakeOutOfUploadQueue(*job);
}

Task<bool> Macro_AddReleases::ImportFileAsync(QString path, std::shared_ptr<const Job> job) {
    const QFileInfo file(path);
    HistoryItem item(HistoryItemType::ReleaseImport);
    item.Action = Env::rsc(Phrase::ImportingFile, file.fileName());
    ReportAction(item.Action);
    item.FileSize = (co_await CheckPath(path)).Size;
    const auto release = std::make_shared<Release>();
    const FilesOfUnsavedRecords unsavedFiles(release->ID());
    // C++ allows no co_await in a catch block, so the exception is kept for the cleanup below.
    std::exception_ptr failure;
    try {
        const DocumentDetails details =
            co_await OnPool([path, id = release->ID(), type = job->type] { return ReadDocument(path, id, type); });
        release->Change([&](ReleaseFields& f) {
            f.Type = job->type;
            f.FilePath = path;
            f.Name = details.name;
            f.FileHash = details.fileHash;
            f.ScaledFileHash = details.scaledFileHash;
        });
    } catch (...) {
        failure = std::current_exception();
    }
    if (failure) {
        co_await OnPool([copy = Release(*release)] { copy.DeleteCachedFiles(); });
        Dbs::History().Add(std::move(item), failures_.Add(file.fileName(), failure));
        co_return false;
    }
    item.Result = Env::rsc(Phrase::OK);
    auto& releases = Dbs::Releases();
    // Look for the duplicate before AddOrUpdate, or the search could find the new release itself.
    // A duplicate is only mentioned in the history, and is added all the same.
    if (const auto duplicate = releases.GetForHash(release->Data().FileHash))
        item.Result += ' '
                       + Env::rsc(Phrase::PossibleDuplicate, duplicate->Name(),
                                  Util::GetSmartDateString(duplicate->Data().AddedAt));
    releases.AddOrUpdate(release);
    // The edit refers to the release by its ID, so the release is stored first. Three documents
    // make three undo steps.
    if (!job->assets.empty())
        Dbs::UndoHandler().PushAndDo(
            std::make_unique<UndoAssetReleases>(job->assets, UndoAssetReleases::Edit{.releases = {release->ID()}}));
    failures_.MarkFileFinished(file.fileName());
    ++addedCount_;
    Dbs::History().Add(std::move(item));
    co_return true;
}

} // namespace Velmora
