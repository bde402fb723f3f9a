/*
 * Turns requests from shared code into dialogs, file choosers, desktop services and power control.
 * The Do methods pass their arguments to a controller or to FileChoosers, and sleep and shutdown
 * go to power_. ShowAlertDialog switches to the main thread itself, but the other dialogs open
 * directly in the calling thread, so call them on the main thread.
 */
#pragma once

#include "runtime/IPlatform.h"
#include "shell/PowerManagement.h"

namespace Velmora {

class VLImage;
enum class Phrase;

/// Gives the code in Shared/ access to the Linux desktop, for example to dialogs and the clipboard. (The prefix Mac is
/// historical.) AppDelegate creates the only object of this class and stores it in Env.
class MacPlatform final : public IPlatform {
public:
    MacPlatform();

    static std::unique_ptr<VLImage> CreateVLImage();

    void Log(const QString& line) override;

    // Runs the action at once on the main thread. From another thread it is posted, so it may not
    // have run yet when this returns.
    void InvokeOnMainThread(std::function<void()> action) override;

    void ShowAlertDialog(const QString& message, AlertStyle style, const QString& button) override;
    bool UserConfirmsDialog(const QString& message, Phrase confirmPhrase, Phrase cancelPhrase,
                            Phrase headingPhrase) override;
    void ShowNoteInMainWindow(const QString& text) override;

    void DoAssets(const std::vector<std::shared_ptr<Asset>>& assets,
                  const std::weak_ptr<IDataGridVM<Asset>>& list) override;
    void DoBatch(const std::shared_ptr<Batch>& batch, const std::shared_ptr<Brief>& brief, MediaType type) override;
    void DoRelease(const std::shared_ptr<Release>& release) override;
    void DoPaste(const std::shared_ptr<Asset>& source, const std::vector<std::shared_ptr<Asset>>& targets) override;
    void DoMove(const std::vector<std::shared_ptr<Asset>>& assets) override;
    void DoExport(const ExportItems& items) override;
    // Also returns an empty path if the chooser throws. It then clears the remembered export path,
    // so that the next attempt doesn't start from it.
    QString ChooseExportFilePath(ExportFormat format, const QString& suggestedName) override;
    void DoAbout() override;
    void DoPreferences(PreferencesTab tab) override;
    bool DoAccountSelect() override;
    void ShowConfigFormIfNeeded() override;
    void DoAddAssets(const std::shared_ptr<Batch>& batch) override;
    void DoAddReleases(ReleaseType type, const std::vector<std::shared_ptr<Asset>>& assets) override;
    void DoReImport(const std::shared_ptr<Asset>& asset) override;
    void DoAddStatements() override;

    void ShowInBrowser(const QString& address) override;
    // An empty path is reported as an event, but shows no alert.
    void ShowInOS(const QString& path) override;

    void InvalidateForAssetID(const QUuid& id) override;

    void GoToUISection(UISection section, const QUuid& item) override;
    void StoreToClipboard(const QString& text) override;

    void ExitApplication() override;
    void RestartApplication() override;

    void PreventOSSystemSleep(const QString& reason) override { power_.PreventSleep(reason); }

    void AllowOSSystemSleep() override { power_.AllowSleep(); }

    // Blocks until the alert closes. Returns true if all 60 seconds have passed, and false if the
    // user cancels before.
    bool CountDownToShutdown() override;

    void ShutdownSystem() override { power_.ShutDownComputer(); }

private:
    PowerManagement power_;
    /// Disconnects the clipboard's signal when this object is destroyed.
    QObject context_;
};

} // namespace Velmora
