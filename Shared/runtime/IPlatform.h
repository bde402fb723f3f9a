#pragma once

#include "base/Event.h"
#include "runtime/UISection.h"

#include <QStringList>
#include <QUuid>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace Velmora {

class Asset;
class Batch;
class Brief;
class ExportItems;
class Release;
template <typename T>
class IDataGridVM;
enum class ExportFormat;
enum class MediaType;
enum class Phrase;
enum class PreferencesTab;
enum class ReleaseType;

enum class AlertStyle { Information = 0, Warning = 1, Critical = 2 };

/// The functions of the desktop application that the core calls. The core is the code without windows, in the folder
/// Shared. The controls of windows have their own interfaces, see ControlInterfaces.h. Env::Platform() returns the
/// object that implements this class.
class IPlatform {
public:
    virtual ~IPlatform() = default;

    /// Writes a line to the program's standard output.
    virtual void Log(const QString& line) = 0;

    /// Runs an action on the main thread. If the caller is on the main thread already, the action runs at once. If the
    /// action throws an exception, it is reported and not passed on.
    virtual void InvokeOnMainThread(std::function<void()> action) = 0;

    /// Shows a message with one button. On the main thread, returns when the user has closed it, and the event loop
    /// continues meanwhile. On other threads, and while the user is logging out of the computer, returns at once and
    /// shows the message later.
    virtual void ShowAlertDialog(const QString& message, AlertStyle style, const QString& button = {}) = 0;

    /// Asks the user a question with two buttons. Returns true if the user clicks the button with `confirmPhrase`. The
    /// event loop continues meanwhile, so records may have changed afterwards: fetch them again.
    virtual bool UserConfirmsDialog(const QString& message, Phrase confirmPhrase, Phrase cancelPhrase,
                                    Phrase headingPhrase) = 0;

    /// Shows a text at the bottom of the main window for a few seconds. It says what the program has just done.
    virtual void ShowNoteInMainWindow(const QString& text) = 0;

    /// Opens a window where the user can edit these assets. If it is already open, it shows these assets instead. With
    /// `list`, the user can step through the assets of that list.
    virtual void DoAssets(const std::vector<std::shared_ptr<Asset>>& assets,
                          const std::weak_ptr<IDataGridVM<Asset>>& list = {}) = 0;

    /// Opens the form of a batch. Without `batch`, the form creates a new one. If `brief` is given, which is the
    /// agency's request for certain pictures or videos, the new batch belongs to it and is for files of this `type`.
    virtual void DoBatch(const std::shared_ptr<Batch>& batch = {}, const std::shared_ptr<Brief>& brief = {},
                         MediaType type = {}) = 0;

    /// Opens the form of a release. What the user enters is only stored when the user clicks OK.
    virtual void DoRelease(const std::shared_ptr<Release>& release) = 0;

    /// Opens a form where the user can copy metadata of one asset to others.
    virtual void DoPaste(const std::shared_ptr<Asset>& source, const std::vector<std::shared_ptr<Asset>>& targets) = 0;

    /// Opens a form where the user can move assets to another batch.
    virtual void DoMove(const std::vector<std::shared_ptr<Asset>>& assets) = 0;

    /// Opens a form where the user can export these records. Without records, the user can export all records of any
    /// kind.
    virtual void DoExport(const ExportItems& items) = 0;

    /// Asks the user for the path of an exported file. Returns an empty path if the user cancels. The caller must ask
    /// before it replaces an existing file.
    virtual QString ChooseExportFilePath(ExportFormat format, const QString& suggestedName) = 0;

    virtual void DoAbout() = 0;
    virtual void DoPreferences(PreferencesTab tab = {}) = 0;
    /// Returns false if the user closes the dialog without opening an account.
    virtual bool DoAccountSelect() = 0;

    /// Opens the preferences if the account isn't set up yet. Called before an upload or a sync.
    virtual void ShowConfigFormIfNeeded() = 0;

    // The next four functions let the user choose files, and start to import them.

    /// Adds assets to this batch or, if there is none, to the active batch.
    virtual void DoAddAssets(const std::shared_ptr<Batch>& batch = {}) = 0;
    /// Adds releases, and links them to these assets if there are any.
    virtual void DoAddReleases(ReleaseType type, const std::vector<std::shared_ptr<Asset>>& assets = {}) = 0;
    /// Replaces the file of an asset.
    virtual void DoReImport(const std::shared_ptr<Asset>& asset) = 0;
    /// Adds royalty statements.
    virtual void DoAddStatements() = 0;

    /// Opens a web address in the browser. An address that is neither http nor https isn't opened, but reported to our
    /// backend.
    virtual void ShowInBrowser(const QString& address) = 0;

    /// Opens a file or folder with the system's default program for it. If the path is that of a downloaded update,
    /// starts the update.
    virtual void ShowInOS(const QString& path) = 0;

    /// Removes the pictures of this record from memory, so that they are read from their files again. Called when these
    /// files have changed. Any thread may call this.
    virtual void InvalidateForAssetID(const QUuid& id) = 0;

    /// Shows a section of the main window, and selects this record if there is one.
    virtual void GoToUISection(UISection section, const QUuid& item = {}) = 0;

    virtual void StoreToClipboard(const QString& text) = 0;

    /// Raised whenever a text is copied within the program, for example with Ctrl+C in a text field.
    Event<> CopiedToClipboard;

    virtual void ExitApplication() = 0;
    virtual void RestartApplication() = 0;

    /// Keeps the computer awake until AllowOSSystemSleep is called as often as this function. Use the class KeepAwake,
    /// which calls both.
    virtual void PreventOSSystemSleep(const QString& reason) = 0;
    virtual void AllowOSSystemSleep() = 0;

    /// Returns facts about the computer, which the program reports to our backend when it starts.
    virtual QStringList SysPrint() const { return {}; }

    /// Warns the user for a minute that the computer will shut down. Returns false if the user cancels this.
    virtual bool CountDownToShutdown() = 0;

    /// Shuts the computer down.
    virtual void ShutdownSystem() = 0;
};

} // namespace Velmora
