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

/// What the core asks of the desktop, but for the controls (see ControlInterfaces.h). Env keeps the object that
/// implements it.
class IPlatform {
public:
    virtual ~IPlatform() = default;

    /// One line for whoever watches the program's output.
    virtual void Log(const QString& line) = 0;

    /// Runs an action on the main thread: at once when already there, else as soon as that thread gets to it. A failure
    /// of the action is reported and goes no further.
    virtual void InvokeOnMainThread(std::function<void()> action) = 0;

    /// Shows a message with one button and returns when it was closed. The event loop runs meanwhile.
    virtual void ShowAlertDialog(const QString& message, AlertStyle style, const QString& button = {}) = 0;

    /// Asks a question with two buttons. The event loop runs meanwhile, so look records up again
    /// afterwards.
    virtual bool UserConfirmsDialog(const QString& message, Phrase confirmPhrase, Phrase cancelPhrase,
                                    Phrase headingPhrase) = 0;

    /// Says for a few seconds, at the foot of the main window, what has been done.
    virtual void ShowNote(const QString& text) = 0;

    /// Opens the window that edits these assets, or has the open one edit them. It can step through the list.
    virtual void DoAssets(const std::vector<std::shared_ptr<Asset>>& assets,
                          const std::weak_ptr<IDataGridVM<Asset>>& list = {}) = 0;

    /// Opens the form of a batch, or of a new one: for that brief and kind of media, if there is one.
    virtual void DoBatch(const std::shared_ptr<Batch>& batch = {}, const std::shared_ptr<Brief>& brief = {},
                         MediaType type = {}) = 0;

    /// Opens the form of a release. What the user enters is stored with OK, and not before.
    virtual void DoRelease(const std::shared_ptr<Release>& release) = 0;

    /// Lets the user copy metadata of one asset onto others.
    virtual void DoPaste(const std::shared_ptr<Asset>& source, const std::vector<std::shared_ptr<Asset>>& targets) = 0;

    /// Lets the user move assets into another batch.
    virtual void DoMove(const std::vector<std::shared_ptr<Asset>>& assets) = 0;

    /// Lets the user write these records to a file, or all of any kinds.
    virtual void DoExport(const ExportItems& items) = 0;

    /// Asks where an export is to go. Empty when the user cancels. Whether a file is there is left to the caller.
    virtual QString ChooseExportFilePath(ExportFormat format, const QString& suggestedName) = 0;

    virtual void DoAbout() = 0;
    virtual void DoPreferences(PreferencesTab tab = {}) = 0;
    /// False when the user closes it without opening an account.
    virtual bool DoAccountSelect() = 0;

    /// Before an upload or a sync: opens the preferences if the account isn't set up yet.
    virtual void ShowConfigFormIfNeeded() = 0;

    // Each lets the user choose files, and starts to take them in.

    /// For the active batch when none is given.
    virtual void DoAddAssets(const std::shared_ptr<Batch>& batch = {}) = 0;
    /// For these assets, if any.
    virtual void DoAddReleases(ReleaseType type, const std::vector<std::shared_ptr<Asset>>& assets = {}) = 0;
    /// A file in place of the asset's own.
    virtual void DoReImport(const std::shared_ptr<Asset>& asset) = 0;
    /// Royalty statements.
    virtual void DoAddStatements() = 0;

    /// Opens a web address in the browser. Anything but http and https is refused and reported.
    virtual void ShowInBrowser(const QString& address) = 0;

    /// Opens a file or folder with the program that the system has for it.
    virtual void ShowInOS(const QString& path) = 0;

    /// The record's pictures changed: forget what is cached of them. Any thread may say so.
    virtual void InvalidateForAssetID(const QUuid& id) = 0;

    /// Shows a section of the main window, with this record selected if there is one.
    virtual void GoToUISection(UISection section, const QUuid& item = {}) = 0;

    virtual void StoreToClipboard(const QString& text) = 0;

    /// Something was copied in the program, in whatever way.
    Event<> CopiedToClipboard;

    virtual void ExitApplication() = 0;
    virtual void RestartApplication() = 0;

    /// Keeps the machine awake until each who asked has allowed sleep again. KeepAwake pairs the two.
    virtual void PreventOSSystemSleep(const QString& reason) = 0;
    virtual void AllowOSSystemSleep() = 0;

    /// What the desktop can tell about the machine.
    virtual QStringList SysPrint() const { return {}; }

    /// Tells for a minute that the machine will be switched off. False when the user keeps it from that.
    virtual bool CountDownToShutdown() = 0;

    /// Switches the machine off.
    virtual void ShutdownSystem() = 0;
};

} // namespace Velmora
