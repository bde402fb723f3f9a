#pragma once

#include "StandIn/portal/Portal.h"
#include "catalogue/Assets.h"
#include "operations/Macros.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "support/PauseSkippingClock.h"
#include "support/SampleUploads.h"
#include "support/SignedIn.h"
#include "support/TestWorld.h"
#include "sync/Macro_Sync.h"
#include "undo/UndoAssetField.h"
#include "undo/UndoAssetReleases.h"
#include "undo/UndoHandler.h"
#include "upload/Macro_UploadAssets.h"
#include "upload/RetrySchedule.h"

#include <gmock/gmock.h>

namespace Velmora {

using namespace SampleUploads;

/// Tests uploads to the stand-in. The account is signed in, and submits assets automatically after their upload.
class UploadTest : public TestWorld {
protected:
    using Assets = std::vector<std::shared_ptr<Asset>>;

    explicit UploadTest(AgencySite site = AgencySite::Lumbre) {
        agency_.RedirectClients();
        WaitFor(Env::Start());
        WaitFor(Dbs::UnpersistFromFileAsync());
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
        Dbs::Options().Set(Switch::SkipVisualSuggestionPrefetch, true);
        SignIn(agency_, site);
    }

    ~UploadTest() override {
        agency_.SendHeldAnswers();
        Macros::Close();
    }

    auto GetPortal() { return agency_.GetService<Portal>(); }

    /// Returns what the portal has of an asset.
    PortalContribution GetContribution(const Asset& asset) { return GetPortal()->Contribution(asset.KRTID()); }

    /// Returns the path of the portal's API for the contribution of an asset.
    static QString GetContributionPath(const Asset& asset) {
        return QStringLiteral("portal/api/batches/%1/contributions/%2").arg(asset.Batch()->KRTID(), asset.KRTID());
    }

    /// True if the portal has a contribution with this ID.
    bool HasContribution(const QString& id) {
        return std::ranges::count(GetPortal()->Contributions(), id, &PortalContribution::id) > 0;
    }

    /// Puts assets into the upload queue, and checks that they may be queued.
    static void Queue(const Assets& assets) {
        for (const auto& asset : assets) {
            EXPECT_TRUE(asset->IsInQueue() || asset->AllowMoveToQueue())
                << asset->StatusStr().toStdString() << asset->ErrorStringHtml().toStdString();
            asset->MoveToUploadQueue(true);
        }
    }

    /// Starts to upload the queue. The task returns the failure of the upload instead of throwing it.
    static Task<Failure> StartUpload() { return CatchFailure(Macros::UploadAssets().UploadAsync()); }

    /// Queues assets, and waits until the whole queue was uploaded.
    static void Upload(const Assets& assets) {
        Queue(assets);
        WaitFor(Macros::UploadAssets().UploadAsync());
    }

    /// Holds back the answer to the nth request from now on whose path begins like this. The stand-in still carries out
    /// the request. SendHeldAnswers sends the answer.
    void HoldAnswer(int nth, const QString& path) { agency_.InjectFault(nth, ServiceFault::Stall, path); }

    /// Waits until the request has arrived whose answer is to be held back.
    bool WaitForHeldRequest() {
        return RunUntil([&] { return !agency_.GetFaultyRequest().isEmpty(); });
    }

    /// Gives a fault to all further requests whose path begins like this.
    void FailAllRequests(ServiceFault fault, const QString& path = {}) {
        constexpr int Always = 1'000'000;
        agency_.InjectFault(1, fault, path, Always);
    }

    /// Lets all requests succeed again.
    void StopFaults() { agency_.InjectFault(1, ServiceFault::Unavailable, {}, 0); }

    /// Starts the upload, and holds back the answer to its nth request whose path begins like this. The stand-in still
    /// carries out that request. Returns false if the upload has finished without an nth request.
    bool StartUploadAndHoldAnswer(int nth, const QString& path = {}) {
        HoldAnswer(nth, path);
        upload_ = StartUpload();
        EXPECT_TRUE(RunUntil([&] { return upload_->isReady() || !agency_.GetFaultyRequest().isEmpty(); }));
        return !upload_->isReady();
    }

    /// Lets the clock advance. It takes longer pauses than half a minute for time-outs, which never end by themselves.
    static void WaitMinutes(int minutes) {
        for (int pause = 0; pause < 2 * minutes; ++pause)
            WaitFor(Delay(30'000));
    }

    static void Save() { WaitFor(Dbs::PersistIfDirtyAsync(true)); }

    /// Closes the catalogue without saving it and loads it again, as after a kill.
    static void RestartWithoutSaving() {
        Macros::Close();
        WaitForPoolWork();
        Dbs::Close();
        WaitFor(Env::Start());
        WaitFor(Dbs::UnpersistFromFileAsync());
    }

    /// Runs a sync that gets the portal's changes, but sends none.
    static void Sync() { RunSync(false); }

    /// Runs a sync that also sends the user's edits.
    static void SyncBothWays() { RunSync(true); }

    /// Sends all answers that are held back until the upload has finished.
    void FinishUpload() {
        EXPECT_TRUE(RunUntil([&] { return agency_.SendHeldAnswers(), upload_->isReady(); }));
    }

    static void EditTitle(const std::shared_ptr<Asset>& asset, const QString& title) {
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetField>(Assets{asset}, FieldDef::Title, title));
    }

    static void LinkRelease(const Assets& assets, const Release& release) {
        Dbs::UndoHandler().PushAndDo(
            std::make_unique<UndoAssetReleases>(assets, UndoAssetReleases::Edit{.releases = {release.ID()}}));
    }

    /// Has the reviewers send back an asset, and marks it in the catalogue as the next sync would.
    void SendBackToRevise(Asset& asset) {
        GetPortal()->Review(asset.KRTID(), Verdict::Revise);
        asset.SetCoreStatus(AssetStatus::Revise);
    }

    /// Replaces the file of an asset without the time that the command Replace File takes.
    static void ReplaceFile(Asset& asset, const QByteArray& file) {
        WriteFile(asset.LocalCopyFilePath(), file);
        asset.SetFileHash(ComputeDigest(file));
        asset.SetFileSize(file.size());
        asset.SetCoreReImported(true);
    }

    /// Returns the entries of the history as "Action = result".
    static QStringList GetHistory() {
        QStringList jobs;
        for (const auto& job : Dbs::History().AsList())
            jobs << job->Action + " = " + job->Result;
        return jobs;
    }

    static std::string GetHistoryText() { return GetHistory().join('\n').toStdString(); }

private:
    static void RunSync(bool sendsEdits) {
        Dbs::Admin().Change([&](AdminFields& f) { f.Flags.Set(AdminFlag::SyncToKRT, sendsEdits); });
        WaitFor(Macros::Sync().StartAsync());
    }

protected:
    PauseSkippingClock clock_;
    AgencyServer agency_;
    /// The upload that StartUploadAndHoldAnswer has started.
    std::optional<Task<Failure>> upload_;
};

} // namespace Velmora
