#include "operations/Macro_DownloadSoftUpdate.h"

#include "backend/API.h"
#include "backend/Signature.h"
#include "base/Unzip.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "settings/Options.h"

#include <QDir>
#include <QFileInfo>

namespace Velmora {

namespace {

struct Versions {
    QString ReleaseVersion, BetaVersion;
    std::optional<DateTime> ReleaseDate, BetaDate;

    template <class V>
    void Fields(V& v) {
        v("ReleaseVersion", ReleaseVersion)("ReleaseDate", ReleaseDate)("BetaVersion", BetaVersion);
        v("BetaDate", BetaDate);
    }
};

struct Update {
    QString address = Dbs::Options().BlobDomain() + "updates/" + Env::SoftUpdateZipFilename();
    QString archive = Env::SoftUpdateZipPath();
    QString temporaryFolder = Env::SoftUpdateTempPath();
    QString folder = Env::SoftUpdateExePath();
    QString program = Env::SoftUpdateExeLaunchPath();

    QString Description() const { return QStringLiteral("%1 into %2 from %3").arg(archive, folder, address); }
};

/// Unpacks the update into a temporary folder and renames that at the end. So a folder with the final name always
/// contains the whole program.
void Unpack(const Update& update) {
    const auto deleteArchive = qScopeGuard([&] { QFile::remove(update.archive); });
    Unzip(update.archive, update.temporaryFolder);
    if (!QDir().rename(update.temporaryFolder, update.folder))
        throw Exception("The folder could not be made: " + update.folder);
    if (!QFileInfo::exists(update.program))
        throw Exception("The update lacks its program: " + update.program);
    // Some archives don't store which files are executable.
    Util::MakeExecutable(update.program);
}

Task<> Download(Update update, std::stop_token stop) {
    co_await OnPool([folder = Env::DataPathUpdates()] { Util::DeleteDirectoryRecursive(folder, false); });
    co_await DownloadSignedFile(update.address, update.archive, stop);
    co_await OnPool([update] { Unpack(update); });
}

} // namespace

Task<> Macro_DownloadSoftUpdate::CheckForProgramUpdateAsync() {
    try {
        const HttpResponse answer =
            co_await VL::ClientRequestWithFallbackAsync({.address = QStringLiteral("versions")});
        answer.RequireSuccess();
        const auto versions = Json::Read<Versions>(answer.body);
        Env::Current().LatestVersions = {QVersionNumber::fromString(versions.ReleaseVersion), versions.ReleaseDate,
                                         QVersionNumber::fromString(versions.BetaVersion), versions.BetaDate};
    } catch (const std::exception& e) {
        // Report nothing if no answer came: a report would go to the same backend, and wouldn't reach it either.
        if (const auto* http = dynamic_cast<const HttpException*>(&e); !http || http->Status())
            VL::ReportAppEvent(AppEvent::SoftUpdateFailed, std::current_exception());
    }
}

void Macro_DownloadSoftUpdate::Request() {
    if (!Env::SoftIsLatestVersion() && !std::exchange(requested_, true))
        Forget(RequestAsync());
}

Task<> Macro_DownloadSoftUpdate::RequestAsync() {
    const Run run(*this);
    const Update update;
    try {
        if (!Env::SoftUpdateIsInstallable()) {
            co_await Download(update, run.Token());
            VL::ReportAppEvent(AppEvent::SoftUpdateDownloaded, nullptr,
                               update.Description()
                                   + QStringLiteral(", %1 bytes").arg(QFileInfo(update.program).size()));
        }
    } catch (const TaskCancelled&) {
        throw;
    } catch (const std::exception& e) {
        VL::ReportAppEvent(AppEvent::SoftUpdateFailed, std::current_exception(), update.Description());
        // Forget a version without a valid signature. Otherwise, the program would send the user to the web site to
        // download it.
        if (dynamic_cast<const NotSigned*>(&e))
            Env::Current().LatestVersions = {};
    }
    VL::NotifyLatestSoftVersionChanged();
}

} // namespace Velmora
