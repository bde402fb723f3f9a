#pragma once

#include "base/Clock.h"
#include "base/Exception.h"
#include "base/Task.h"
#include "runtime/FormatValue.h"
#include "runtime/LatestVersions.h"

#include <QString>
#include <QStringList>
#include <QUuid>
#include <QVersionNumber>

#include <memory>
#include <vector>

namespace Velmora {

class IPlatform;
enum class Phrase;

/// The files of the open account can't be read, and the start ends there. Those of other accounts may be whole.
class AccountUnreadable : public Exception {
public:
    using Exception::Exception;
};

/// The program's surroundings: where its data lie, which version runs, the desktop behind it and its texts.
class Env {
public:
    /// What the start-up sets once, before anything else of the core is used.
    struct State {
        /// The folder that holds the product's data folder.
        QString RootPath;
        /// The folder for each account's passwords and sign-ins. It must not be in the data folder, which people copy
        /// and share. Empty: the accounts' records keep them.
        QString SecretsPath = {};
        /// The program's own resource files.
        QString ResourcePath;
        QString PlatformName;
        QString OsVersion;
        QVersionNumber SoftVersion;
        std::shared_ptr<IPlatform> Platform;
        /// The account folder that is open.
        QString AccountDirName = "Account3";
        /// Set once the account's folders exist.
        bool Initialized = false;
        bool RestartRequested = false;
        /// The ID of the asset that was last copied alone: what Paste takes its metadata from.
        QUuid ClipboardAsset = {};
        /// The seconds since the catalogue was loaded.
        qint64 TickCount = 0;
        Timer HousekeepingTimer = {};
        /// Whether ReportDbsFolderContents has done its work.
        bool DbsFolderReported = false;
        VL_LatestVersions LatestVersions = {};
        /// Where the downloaded phrase file of a language would be.
        std::function<QString(const QString&)> FindDownloadedPhrases = {};
    };

    /// The state of this run. Tests replace it whole.
    static State& Current();

    static IPlatform& Platform() { return *Current().Platform; }

    /// The product's name: in the window's title, and of its data folder.
    static QString SoftName();

    static QString DataPath();
    static QString DataPathUpdates();
    static QString DataPathRuntime();
    static QString DataPathAccount();
    static QString DataPathAccountAssets();
    static QString DataPathAccountDbs();
    static QString DataPathAccountBackups();

    /// Opens this account folder: from now on the paths above lead into it, and all of them exist. Throws Exception
    /// when one cannot be made.
    static void Init(const QString& accountDirName);
    static void CreateDataFoldersIfNotExists();

    /// The account folders there are, those of older layouts left out.
    static QStringList ListAccountDirNames();
    static QString FindNextFreeAccountDirName();
    static void CreateAccountDir(const QString& name);

    /// Deletes the open account's folder, or the one of the older layout. Returns some of the files that
    /// stay.
    static Task<QStringList> DeleteDataPathRecursive(bool olderLayout);

    /// The program's start, once Current() is filled and before there is a window: reads the settings, opens the
    /// account that they name, and reads who it is. Throws Exception with what to tell the user; the program must end
    /// then.
    static Task<> Start();

    /// Reads the account's records. Throws like Start, and the program must end then too.
    static Task<> LoadCatalogue();

    /// From now on, what has changed is saved every second.
    static void StartHousekeeping();

    /// After an upload: switches the machine off if the user has asked for that, once nothing else is at work.
    static Task<> ShutDownComputerIfRequested();

    /// The program's end: stops what runs and saves everything. It takes a minute at most and needs a running event
    /// loop, so it is awaited before the application quits.
    static Task<> HandleApplicationClosing();

    /// What happens once a second from StartHousekeeping on.
    static void HandleTimerTick();

    /// Identifies this run towards the services.
    static const QString& RunId();

    static bool IsMacOS() { return Current().PlatformName == "macOS"; }

    /// How many files to take in side by side.
    static int OptimalParallelCount();

    /// The bytes that are free where the account's databases lie.
    static qint64 AvailableDiskSpace();

    /// A file of the program's resources: `Env::Resource("icons/heart.svg")`.
    static QString GetResourcePath(const QString& name);

    /// A text in the user's language, with {0}, {1} … filled in from the arguments. Any thread may ask.
    template <typename... Args>
    static QString rsc(Phrase phrase, const Args&... args) {
        return Format(phrase, {FormatValue(args)...});
    }

    // The program's version, and the update to a newer one.

    static QString SoftNameWithVersion();

    /// None unless the user wants beta versions too.
    static QVersionNumber LatestWantedBetaVersion();
    static std::optional<DateTime> LatestWantedBetaDate();

    /// The newest version that the user can have. None while it is unknown; then the names below mean nothing.
    static QVersionNumber LatestReleaseOrBetaVersion();
    static DateTime LatestReleaseOrBetaDate();

    /// True as long as nobody told of a newer one.
    static bool SoftIsLatestVersion();

    /// The update is downloaded as an archive, unpacked into a temporary folder, and that is renamed to
    /// SoftUpdateExePath.
    static QString SoftUpdateFilename();
    static QString SoftUpdateZipFilename();
    static QString SoftUpdateZipPath();
    static QString SoftUpdateTempPath();
    static QString SoftUpdateExePath();
    static QString SoftUpdateExeLaunchPath();

    /// Whether it is there, ready to be started.
    static bool SoftUpdateIsInstallable();

    /// Starts the update, or shows where to download it, and ends the program.
    static void LaunchSoftUpdateAndExit(bool ask);

    // Longer texts, in the user's language of the moment.

    /// Greets the user of a new version with its license terms.
    static QString LicenseText();
    /// Tells where the data and their backups are.
    static QString BackupInfo();
    static QString ErrorIncompatibleDbs();
    /// The program's maker.
    static QString Company();
    static QString Copyright();

private:
    static QString Format(Phrase phrase, const std::vector<FormatValue>& args);
};

} // namespace Velmora
