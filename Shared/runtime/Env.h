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

/// Thrown at the program's start if the files of the open account can't be read. The user may then open another
/// account.
class AccountUnreadable : public Exception {
public:
    using Exception::Exception;
};

/// The program's environment: its folders, version, desktop and texts. Also starts and ends the core, which is the
/// program without its windows.
class Env {
public:
    /// The state of the running program. The application sets the paths, the version and the platform before it uses
    /// any other part of the core.
    struct State {
        /// The folder that contains the program's data folder.
        QString RootPath;
        /// The folder for the passwords and sign-ins of all accounts. It must be outside the data folder, because users
        /// copy and share the data folder. If this path is empty, the account's record stores them.
        QString SecretsPath = {};
        /// The folder of the program's resource files.
        QString ResourcePath;
        QString PlatformName;
        QString OsVersion;
        QVersionNumber SoftVersion;
        std::shared_ptr<IPlatform> Platform;
        /// The name of the open account's folder.
        QString AccountDirName = "Account3";
        /// True if an account is open and its folders exist.
        bool Initialized = false;
        bool RestartRequested = false;
        /// The asset whose metadata the command "Paste" copies to other assets. It is the last one that the user has
        /// copied alone, not together with others.
        QUuid ClipboardAsset = {};
        /// How often HandleTimerTick was called: the number of seconds since the catalogue was loaded.
        qint64 TickCount = 0;
        Timer HousekeepingTimer = {};
        /// True if ReportDbsFolderContents was called before. It sends only one report per run.
        bool DbsFolderReported = false;
        VL_LatestVersions LatestVersions = {};
        /// Returns the path of the downloaded file with the program's texts in a language. The file may not exist.
        std::function<QString(const QString&)> FindDownloadedPhrases = {};
    };

    /// Returns the state of the running program. Each test assigns a new one.
    static State& Current();

    static IPlatform& Platform() { return *Current().Platform; }

    /// Returns the product's name, which is also the name of the data folder.
    static QString SoftName();

    static QString DataPath();
    static QString DataPathUpdates();
    static QString DataPathRuntime();
    static QString DataPathAccount();
    static QString DataPathAccountAssets();
    static QString DataPathAccountDbs();
    static QString DataPathAccountBackups();

    /// Opens the account with this folder. From now on, the functions above return its paths. Creates the folders that
    /// don't exist yet, and throws AccountUnreadable if that fails.
    static void Init(const QString& accountDirName);
    static void CreateDataFoldersIfNotExists();

    /// Returns the names of all account folders, except that of an older version of the program, which stored its data
    /// in another format.
    static QStringList ListAccountDirNames();
    static QString FindNextFreeAccountDirName();
    static void CreateAccountDir(const QString& name);

    /// Deletes the folder of the open account. With `olderLayout`, deletes the folder of an older version of the
    /// program instead. Returns the paths of files that couldn't be deleted. If there are many, only the first ones are
    /// returned.
    static Task<QStringList> DeleteDataPathRecursive(bool olderLayout);

    /// Starts the core: reads the settings, and opens the account that they name. Before you call this, set the paths,
    /// the version and the platform in Current(). Open windows only afterwards. If this function throws an exception,
    /// show its message to the user and end the program.
    static Task<> Start();

    /// Loads the account's records. If this function throws an exception, show its message to the user and end the
    /// program.
    static Task<> LoadCatalogue();

    /// Starts a timer that calls HandleTimerTick every second.
    static void StartPeriodicSavesAndStartupTasks();

    /// Shuts the computer down after an upload if the user has chosen that. Waits until imports, exports, syncs and
    /// other uploads have finished.
    static Task<> ShutDownComputerIfRequested();

    /// Stops all operations and saves everything before the program quits. Waits until all files are written, unless a
    /// drive doesn't respond. This needs a running event loop, so await it before the application quits.
    static Task<> HandleApplicationClosing();

    /// Called once a second after StartPeriodicSavesAndStartupTasks. Saves all changes, and starts those operations
    /// that can wait until the program has started.
    static void HandleTimerTick();

    /// Returns an ID for this run of the program. It is a different one after each start.
    static const QString& RunId();

    static bool IsMacOS() { return Current().PlatformName == "macOS"; }

    /// Returns how many files to import in parallel.
    static int OptimalParallelCount();

    /// Returns the number of free bytes on the drive with the account's databases.
    static qint64 AvailableDiskSpace();

    /// Returns the path of a resource file: `Env::GetResourcePath("icons/heart.svg")`.
    static QString GetResourcePath(const QString& name);

    /// Returns a text in the user's language. The arguments replace {0}, {1} … in the text:
    /// `Env::rsc(Phrase::ImportingFiles, count)`. Any thread may call this.
    template <typename... Args>
    static QString rsc(Phrase phrase, const Args&... args) {
        return Format(phrase, {FormatValue(args)...});
    }

    // The program's version, and the update to a newer one.

    static QString SoftNameWithVersion();

    /// Returns the newest beta version. Returns a null version if the user doesn't want beta versions.
    static QVersionNumber LatestWantedBetaVersion();
    static std::optional<DateTime> LatestWantedBetaDate();

    /// Returns the newest version that the user can install. As long as it is unknown, returns a null version. The
    /// functions below then return no usable names and paths.
    static QVersionNumber LatestReleaseOrBetaVersion();
    static DateTime LatestReleaseOrBetaDate();

    /// True if no newer version is known.
    static bool SoftIsLatestVersion();

    /// The program downloads an update as a ZIP archive and unpacks it into a temporary folder. It then renames this
    /// folder to SoftUpdateExePath.
    static QString SoftUpdateFilename();
    static QString SoftUpdateZipFilename();
    static QString SoftUpdateZipPath();
    static QString SoftUpdateTempPath();
    static QString SoftUpdateExePath();
    static QString SoftUpdateExeLaunchPath();

    /// True if the update is unpacked and can be started.
    static bool SoftUpdateIsInstallable();

    /// Starts the update and ends the program. With `ask`, asks the user before. If no update is ready, opens the
    /// download page in the browser instead of starting one.
    static void LaunchSoftUpdateAndExit(bool ask);

    // Texts about the program and its data.

    /// Returns a text that welcomes the user to this version of the program and contains the license terms.
    static QString LicenseText();
    /// Returns an explanation of where the user's data and their backups are.
    static QString BackupInfo();
    /// Returns the message that the stored data can't be read, and may come from a newer version of the program.
    static QString ErrorIncompatibleDbs();
    /// Returns the name of the program's maker.
    static QString Company();
    static QString Copyright();

private:
    static QString Format(Phrase phrase, const std::vector<FormatValue>& args);
};

} // namespace Velmora
