#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Options.h"

#include <QFileInfo>

namespace Velmora {

static QString ChooseForPlatform(const char* onMacOS, const char* elsewhere) {
    return Env::Current().PlatformName == "macOS" ? onMacOS : elsewhere;
}

QString Env::SoftNameWithVersion() {
    return SoftName() + ' ' + Util::VersionAsVerboseString(Current().SoftVersion);
}

static bool IsBetaWanted() {
    return Dbs::Options().Data().UpdateCheckBeta;
}

QVersionNumber Env::LatestWantedBetaVersion() {
    return IsBetaWanted() ? Current().LatestVersions.BetaVersion : QVersionNumber();
}

std::optional<DateTime> Env::LatestWantedBetaDate() {
    return IsBetaWanted() ? Current().LatestVersions.BetaDate : std::nullopt;
}

QVersionNumber Env::LatestReleaseOrBetaVersion() {
    return std::max(LatestWantedBetaVersion(), Current().LatestVersions.ReleaseVersion);
}

DateTime Env::LatestReleaseOrBetaDate() {
    return std::max(LatestWantedBetaDate(), Current().LatestVersions.ReleaseDate).value_or(DateTime());
}

bool Env::SoftIsLatestVersion() {
    const QVersionNumber running = Current().SoftVersion.normalized();
    const QVersionNumber release = Current().LatestVersions.ReleaseVersion.normalized();
    if (Current().SoftVersion.isNull() || release.isNull())
        return true;
    return running >= release && running >= LatestWantedBetaVersion().normalized();
}

QString Env::SoftUpdateFilename() {
    return QStringLiteral("%1-%2-%3")
        .arg(SoftName().toLower(), ChooseForPlatform("mac", "linux"),
             Util::VersionAsVerboseString(LatestReleaseOrBetaVersion()));
}

QString Env::SoftUpdateZipFilename() {
    return SoftUpdateFilename() + ".zip";
}

QString Env::SoftUpdateZipPath() {
    return DataPathUpdates() + '/' + SoftUpdateZipFilename();
}

QString Env::SoftUpdateTempPath() {
    return DataPathUpdates() + '/' + SoftUpdateFilename() + ".part";
}

QString Env::SoftUpdateExePath() {
    return DataPathUpdates() + '/' + SoftUpdateFilename();
}

QString Env::SoftUpdateExeLaunchPath() {
    return SoftUpdateExePath() + '/' + SoftUpdateFilename() + ChooseForPlatform(".app", ".run");
}

bool Env::SoftUpdateIsInstallable() {
    return !LatestReleaseOrBetaVersion().isNull() && QFileInfo(SoftUpdateExeLaunchPath()).isExecutable();
}

void Env::LaunchSoftUpdateAndExit(bool ask) {
    if (Dbs::Options().Is(Switch::SkipManageSoftUpdates) || !SoftUpdateIsInstallable()) {
        Platform().ShowInBrowser(Deployment::Current().pages.Download);
    } else {
        const QString message =
            rsc(Phrase::AskInstallUpdate, Util::VersionAsVerboseString(LatestReleaseOrBetaVersion()));
        if (ask && !Platform().UserConfirmsDialog(message, Phrase::OK, Phrase::Cancel, Phrase::Attention))
            return;
        Platform().ShowInOS(SoftUpdateExeLaunchPath());
    }
    Platform().ExitApplication();
}

} // namespace Velmora
