#pragma once

#include "export/ExportItems.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/VL.h"
#include "support/WaitFor.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <deque>

namespace Velmora {

enum class AppEvent;

/// Replaces the desktop in tests. It records what the program wants to show, and answers the program's questions with
/// `answers`.
class TestPlatform : public IPlatform {
public:
    void Log(const QString& line) override { logged << line; }

    void InvokeOnMainThread(std::function<void()> action) override;
    void ShowAlertDialog(const QString& message, AlertStyle style, const QString& button) override;
    bool UserConfirmsDialog(const QString& message, Phrase confirm, Phrase cancel, Phrase heading) override;

    void ShowNoteInMainWindow(const QString& text) override { notes << text; }

    void DoAssets(const std::vector<std::shared_ptr<Asset>>&, const std::weak_ptr<IDataGridVM<Asset>>&) override {
        openedDialogs << QStringLiteral("Assets");
    }

    void DoBatch(const std::shared_ptr<Batch>&, const std::shared_ptr<Brief>& brief, MediaType type) override {
        openedDialogs << QStringLiteral("Batch");
        if (brief)
            briefBatches.emplace_back(brief, type);
    }

    void DoRelease(const std::shared_ptr<Release>&) override { openedDialogs << QStringLiteral("Release"); }

    void DoPaste(const std::shared_ptr<Asset>& source, const std::vector<std::shared_ptr<Asset>>& targets) override {
        openedDialogs << QStringLiteral("Paste");
        pasteSource = source;
        dialogAssets = targets;
    }

    void DoMove(const std::vector<std::shared_ptr<Asset>>& assets) override {
        openedDialogs << QStringLiteral("Move");
        dialogAssets = assets;
    }

    void DoExport(const ExportItems& items) override {
        openedDialogs << QStringLiteral("Export");
        itemsToExport = items;
    }

    QString ChooseExportFilePath(ExportFormat, const QString& name) override {
        openedDialogs << QStringLiteral("Save ") + name;
        return exportPath;
    }

    void DoAbout() override { openedDialogs << QStringLiteral("About"); }

    void DoPreferences(PreferencesTab tab) override {
        openedDialogs << QStringLiteral("Preferences");
        preferencesTab = tab;
        if (onPreferencesOpened)
            onPreferencesOpened();
    }

    bool DoAccountSelect() override {
        openedDialogs << QStringLiteral("AccountSelect");
        return false;
    }

    void ShowConfigFormIfNeeded() override;

    void DoAddAssets(const std::shared_ptr<Batch>&) override { openedDialogs << QStringLiteral("AddAssets"); }

    void DoAddReleases(ReleaseType, const std::vector<std::shared_ptr<Asset>>& assets) override {
        openedDialogs << QStringLiteral("AddReleases");
        releaseAssets = assets;
    }

    void DoReImport(const std::shared_ptr<Asset>&) override { openedDialogs << QStringLiteral("ReImport"); }

    void DoAddStatements() override { openedDialogs << QStringLiteral("AddStatements"); }

    void ShowInBrowser(const QString& address) override { openedAddresses << address; }

    void ShowInOS(const QString& path) override { openedPaths << path; }

    void InvalidateForAssetID(const QUuid& id) override {
        InvokeOnMainThread([this, id] { invalidatedAssetIDs.push_back(id); });
    }

    void GoToUISection(UISection section, const QUuid& item) override { openedSections.emplace_back(section, item); }

    void StoreToClipboard(const QString& text) override {
        clipboard = text;
        CopiedToClipboard();
    }

    void ExitApplication() override { ++exits; }

    void RestartApplication() override { ++restarts; }

    void PreventOSSystemSleep(const QString&) override { ++sleepLocks; }

    void AllowOSSystemSleep() override { --sleepLocks; }

    bool CountDownToShutdown() override {
        ++countdowns;
        return confirmsShutdown;
    }

    void ShutdownSystem() override { ++shutdowns; }

    QStringList logged;
    QStringList alerts;
    QStringList questions;
    QStringList notes;
    /// The names of the dialogs that the program has opened.
    QStringList openedDialogs;
    /// The briefs for which the program has opened the dialog of a new batch, with the batch's media type.
    std::vector<std::pair<std::shared_ptr<Brief>, MediaType>> briefBatches;
    /// The assets for which the program last asked the user to add releases.
    std::vector<std::shared_ptr<Asset>> releaseAssets;
    /// The contents of the last dialog for pasting, moving or exporting.
    std::shared_ptr<Asset> pasteSource;
    std::vector<std::shared_ptr<Asset>> dialogAssets;
    ExportItems itemsToExport;
    /// The path that the user chooses for an export.
    QString exportPath;
    PreferencesTab preferencesTab = {};
    /// Called when the preferences open. Does what the user would do in them.
    std::function<void()> onPreferencesOpened;
    QStringList openedAddresses;
    QStringList openedPaths;
    std::vector<QUuid> invalidatedAssetIDs;
    std::vector<std::pair<UISection, QUuid>> openedSections;
    QString clipboard;
    /// The user's answers to the next questions. Later questions are answered with no.
    std::deque<bool> answers;
    int exits = 0;
    int restarts = 0;
    /// How many parts of the program currently prevent the machine from sleeping.
    int sleepLocks = 0;
    int countdowns = 0;
    /// False if the user cancels the countdown to a shutdown.
    bool confirmsShutdown = true;
    int shutdowns = 0;
};

/// The base class of tests for code that uses the program's data, settings or desktop. Each test begins with an empty
/// data folder and a TestPlatform instead of the desktop. The program can't reach any service, unless the test starts
/// an SimulatedAgency and calls its function RedirectProgramHere.
class TestWorld : public testing::Test {
protected:
    TestWorld();
    ~TestWorld() override;

    QString GetTempPath(const QString& name = {}) const { return folder_.filePath(name); }

    TestPlatform& Platform() { return *platform_; }

    /// Returns the failures and other events that the program wanted to report to its backend since the test began.
    const std::vector<AppEvent>& Events() const { return events_; }

    /// Waits until all work on the thread pool has finished. Call this before destroying objects that such work may
    /// use.
    static void WaitForPoolWork();

    int CountEvents(AppEvent event) const { return int(std::ranges::count(events_, event)); }

private:
    QTemporaryDir folder_;
    std::shared_ptr<TestPlatform> platform_ = std::make_shared<TestPlatform>();
    std::vector<AppEvent> events_;
    Connection onReported_;
};

} // namespace Velmora
