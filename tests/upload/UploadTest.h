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

/// An account that is signed in at the stand-in, and submits what it uploads.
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

    PortalContribution GetContribution(const Asset& asset) { return GetPortal()->Contribution(asset.KRTID()); }

    static void Queue(const Assets& assets) {
        for (const auto& asset : assets) {
            EXPECT_TRUE(asset->IsInQueue() || asset->AllowMoveToQueue())
                << asset->StatusStr().toStdString() << asset->ErrorStringHtml().toStdString();
            asset->MoveToUploadQueue(true);
        }
    }

    /// It ends without a failure of its own; what it throws is its result.
    static Task<Failure> StartUpload() { return CatchFailure(Macros::UploadAssets().UploadAsync()); }

    static void Upload(const Assets& assets) {
        Queue(assets);
        WaitFor(Macros::UploadAssets().UploadAsync());
    }

    /// Starts the upload, and holds back the answer to its nth request to such a path. False when it has none.
    bool StartUploadAndHoldAnswer(int nth, const QString& path = {}) {
        agency_.InjectFault(nth, ServiceFault::Stall, path);
        upload_ = StartUpload();
        EXPECT_TRUE(RunUntil([&] { return upload_->isReady() || !agency_.GetFaultyRequest().isEmpty(); }));
        return !upload_->isReady();
    }

    static void Save() { WaitFor(Dbs::PersistIfDirtyAsync(true)); }

    /// As after a kill: only what is on the disk is left.
    static void RestartWithoutSaving() {
        Macros::Close();
        WaitForPoolWork();
        Dbs::Close();
        WaitFor(Env::Start());
        WaitFor(Dbs::UnpersistFromFileAsync());
    }

    static void Sync(bool sendsChanges = false) {
        Dbs::Admin().Change([&](AdminFields& f) { f.Flags.Set(AdminFlag::SyncToKRT, sendsChanges); });
        WaitFor(Macros::Sync().StartAsync());
    }

    /// Lets that run come to its end.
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

    /// As the review and the sync after it do.
    void SendBackToRevise(Asset& asset) {
        GetPortal()->Review(asset.KRTID(), Verdict::Revise);
        asset.SetCoreStatus(AssetStatus::Revise);
    }

    /// As Replace File does.
    static void ReplaceFile(Asset& asset, const QByteArray& file) {
        WriteFile(asset.LocalCopyFilePath(), file);
        asset.SetFileHash(ComputeDigest(file));
        asset.SetFileSize(file.size());
        asset.SetCoreReImported(true);
    }

    /// "Action = result" of each job.
    static QStringList GetHistory() {
        QStringList jobs;
        for (const auto& job : Dbs::History().AsList())
            jobs << job->Action + " = " + job->Result;
        return jobs;
    }

    static std::string GetHistoryText() { return GetHistory().join('\n').toStdString(); }

    PauseSkippingClock clock_;
    AgencyServer agency_;
    std::optional<Task<Failure>> upload_;
};

} // namespace Velmora
