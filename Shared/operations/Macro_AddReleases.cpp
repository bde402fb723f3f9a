#include "operations/Macro_AddReleases.h"

#include "base/LookAt.h"
#include "media/EmbeddedMetaData.h"
#include "media/ImageFiles.h"
#include "media/InputFile.h"
#include "media/UnownedFiles.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "submission/History.h"
#include "submission/Releases.h"

#include <QFileInfo>
#include <QStringBuilder>

namespace Velmora {

namespace {

constexpr qint64 MinPixels = 10'000;

struct Facts {
    QString name;
    QByteArray fileHash;
    QByteArray scaledFileHash;
};

Facts ReadDocument(const QString& path, const QUuid& releaseID, ReleaseType type) {
    CheckInputFile(path);
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        throw Exception(file.errorString());
    const qint64 pixels = ImageFiles::CreateScaledReleaseFromOrig(path, releaseID, type == ReleaseType::Model);
    if (pixels == 0)
        throw Exception(Env::rsc(Phrase::InvalidFile));
    if (pixels < MinPixels && !Util::FilePathIsPDF(path))
        throw Exception(Env::rsc(Phrase::ImageTooSmall, Img::GetMPAsString(MinPixels)));
    const QString title = EmbeddedMetaData::Extract(path).Title;
    return {title.isEmpty() ? QFileInfo(path).fileName() : title, Util::CalcMD5FileHash(path),
            Util::CalcMD5FileHash(Img::GetFilePathForImage(ImgSize::Release, releaseID, ImgType::jpg))};
}

} // namespace

Task<> Macro_AddReleases::ImportAsync(QStringList paths, ReleaseType type, std::optional<QUuid> assetID) {
    if (!TestAndReportExecIsAllowed())
        co_return;
    for (const QString& path : paths)
        failures_.Expect(QFileInfo(path).fileName());
    jobs_.push_back({std::move(paths), type, assetID});
    if (Running())
        co_return;
    {
        const Run run(*this);
        while (!jobs_.empty()) {
            const Job job = std::move(jobs_.front());
            jobs_.pop_front();
            co_await ImportJobAsync(job, run.Token());
        }
        if (run.Token().stop_requested())
            co_return;
    }
    ShowFailures();
}

Task<> Macro_AddReleases::ImportJobAsync(Job job, std::stop_token stop) {
    ReportAction(Env::rsc(Phrase::ImportingReleases, job.paths.size()) % Literals::Ellipsis);
    qsizetype done = 0;
    for (const QString& path : job.paths) {
        if (stop.stop_requested())
            co_return;
        co_await ImportFileAsync(path, job);
        SetProgress(++done, job.paths.size());
    }
}

Task<> Macro_AddReleases::ImportFileAsync(QString path, Job job) {
    const QFileInfo file(path);
    HistoryItem item(HistoryItemType::ReleaseImport);
    item.Action = Env::rsc(Phrase::ImportingFile, file.fileName());
    ReportAction(item.Action);
    item.FileSize = (co_await LookAt(path)).Size;
    const auto release = std::make_shared<Release>();
    const UnownedFiles unowned(release->ID());
    std::exception_ptr failure;
    try {
        const Facts facts =
            co_await OnPool([path, id = release->ID(), type = job.type] { return ReadDocument(path, id, type); });
        release->Change([&](ReleaseFields& f) {
            f.Type = job.type;
            f.FilePath = path;
            f.Name = facts.name;
            f.FileHash = facts.fileHash;
            f.ScaledFileHash = facts.scaledFileHash;
        });
    } catch (...) {
        failure = std::current_exception();
    }
    if (failure) {
        co_await OnPool([copy = Release(*release)] { copy.DeletePictures(); });
        Dbs::History().Add(std::move(item), failures_.Add(file.fileName(), failure));
        co_return;
    }
    item.Result = Env::rsc(Phrase::OK);
    auto& releases = Dbs::Releases();
    if (const auto duplicate = releases.GetForHash(release->Data().FileHash))
        item.Result += ' '
                       + Env::rsc(Phrase::PossibleDuplicate, duplicate->Name(),
                                  Util::GetSmartDateString(duplicate->Data().AddedAt));
    releases.AddOrUpdate(release, job.assetID);
    failures_.Settle(file.fileName());
    Dbs::History().Add(std::move(item));
}

} // namespace Velmora
