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

/// A desktop without a screen. It notes what it is asked to show, and answers questions as it was told.
class TestPlatform : public IPlatform {
public:
    void Log(const QString& line) override { logged << line; }

    void InvokeOnMainThread(std::function<void()> action) override;
    void ShowAlertDialog(const QString& message, AlertStyle style, const QString& button) override;
    bool UserConfirmsDialog(const QString& message, Phrase confirm, Phrase cancel, Phrase heading) override;

    void ShowNote(const QString& text) override { notes << text; }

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
    /// The dialogs that it was to open.
    QStringList openedDialogs;
    /// The briefs that it was to make a batch for, and the kind of media.
    std::vector<std::pair<std::shared_ptr<Brief>, MediaType>> briefBatches;
    /// For whom releases were to be added last.
    std::vector<std::shared_ptr<Asset>> releaseAssets;
    /// What was to be pasted, moved or exported last.
    std::shared_ptr<Asset> pasteSource;
    std::vector<std::shared_ptr<Asset>> dialogAssets;
    ExportItems itemsToExport;
    /// Where the user wants exports to go.
    QString exportPath;
    PreferencesTab preferencesTab = {};
    /// What the user does there.
    std::function<void()> onPreferencesOpened;
    QStringList openedAddresses;
    QStringList openedPaths;
    std::vector<QUuid> invalidatedAssetIDs;
    std::vector<std::pair<UISection, QUuid>> openedSections;
    QString clipboard;
    /// Answers to the coming questions, then `false`.
    std::deque<bool> answers;
    int exits = 0;
    int restarts = 0;
    /// How many keep the machine awake just now.
    int sleepLocks = 0;
    int countdowns = 0;
    /// Whether nobody cancels a shutdown.
    bool confirmsShutdown = true;
    int shutdowns = 0;
};

/// A test with a data folder, a desktop and a record of the events reported, all of its own.
class TestWorld : public testing::Test {
protected:
    TestWorld();
    ~TestWorld() override;

    QString GetTempPath(const QString& name = {}) const { return folder_.filePath(name); }

    TestPlatform& Platform() { return *platform_; }

    /// The events reported so far, in their order.
    const std::vector<AppEvent>& Events() const { return events_; }

    /// Lets all that still runs on the pool come to its end, before what it works for is gone.
    static void WaitForPoolWork();

    int CountEvents(AppEvent event) const { return int(std::ranges::count(events_, event)); }

private:
    QTemporaryDir folder_;
    std::shared_ptr<TestPlatform> platform_ = std::make_shared<TestPlatform>();
    std::vector<AppEvent> events_;
    Connection onReported_;
};

} // namespace Velmora
