#pragma once

#include "StandIn/portal/Portal.h"
#include "catalogue/Assets.h"
#include "operations/Macros.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "support/HurriedClock.h"
#include "support/MadeUploads.h"
#include "support/SignedIn.h"
#include "support/TestWorld.h"
#include "sync/Macro_Sync.h"
#include "undo/UndoAssetField.h"
#include "undo/UndoAssetReleases.h"
#include "undo/UndoHandler.h"
#include "upload/Attempts.h"
#include "upload/Macro_UploadAssets.h"

#include <gmock/gmock.h>

namespace Velmora {

using namespace MadeUploads;

/// An account that is signed in at the stand-in, and submits what it uploads.
class UploadTest : public TestWorld {
protected:
    using Assets = std::vector<std::shared_ptr<Asset>>;

    explicit UploadTest(AgencySite site = AgencySite::Lumbre) {
        agency_.Deploy();
        Await(Env::Start());
        Await(Dbs::UnpersistFromFileAsync());
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
        Dbs::Options().Set(Switch::SkipVisualSuggestionPrefetch, true);
        SignIn(agency_, site);
    }

    ~UploadTest() override {
        agency_.Release();
        Macros::Close();
    }

    auto ThePortal() { return agency_.The<Portal>(); }

    PortalContribution OnPortal(const Asset& asset) { return ThePortal()->Contribution(asset.KRTID()); }

    static void Queue(const Assets& assets) {
        for (const auto& asset : assets) {
            EXPECT_TRUE(asset->IsInQueue() || asset->AllowMoveToQueue())
                << asset->StatusStr().toStdString() << asset->ErrorStringHtml().toStdString();
            asset->MoveToUploadQueue(true);
        }
    }

    /// It ends without a failure of its own; what it throws is its result.
    static Task<Failure> Start() { return FailureOf(Macros::UploadAssets().UploadAsync()); }

    static void Upload(const Assets& assets) {
        Queue(assets);
        Await(Macros::UploadAssets().UploadAsync());
    }

    /// Starts the upload, and holds back the answer to its nth request to such a path. False when it has none.
    bool StartAndStallAt(int nth, const QString& path = {}) {
        agency_.Disturb(nth, Trouble::Stall, path);
        run_ = Start();
        EXPECT_TRUE(RunUntil([&] { return run_->isReady() || !agency_.Disturbed().isEmpty(); }));
        return !run_->isReady();
    }

    static void Save() { Await(Dbs::PersistIfDirtyAsync(true)); }

    /// As after a kill: only what is on the disk is left.
    static void Restart() {
        Macros::Close();
        EndWork();
        Dbs::Close();
        Await(Env::Start());
        Await(Dbs::UnpersistFromFileAsync());
    }

    static void Sync(bool sendsChanges = false) {
        Dbs::Admin().Change([&](AdminFields& f) { f.Flags.Set(AdminFlag::SyncToKRT, sendsChanges); });
        Await(Macros::Sync().StartAsync());
    }

    /// Lets that run come to its end.
    void Finish() {
        EXPECT_TRUE(RunUntil([&] { return agency_.Release(), run_->isReady(); }));
    }

    static void Retitle(const std::shared_ptr<Asset>& asset, const QString& title) {
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetField>(Assets{asset}, FieldDef::Title, title));
    }

    static void Cover(const Assets& assets, const Release& release) {
        Dbs::UndoHandler().PushAndDo(
            std::make_unique<UndoAssetReleases>(assets, UndoAssetReleases::Edit{.releases = {release.ID()}}));
    }

    /// As the review and the sync after it do.
    void SendBackToRevise(Asset& asset) {
        ThePortal()->Review(asset.KRTID(), Verdict::Revise);
        asset.SetCoreStatus(AssetStatus::Revise);
    }

    /// As Replace File does.
    static void GiveAnotherFile(Asset& asset, const QByteArray& file) {
        WriteFile(asset.LocalCopyFilePath(), file);
        asset.SetFileHash(DigestOf(file));
        asset.SetFileSize(file.size());
        asset.SetCoreReImported(true);
    }

    /// "Action = result" of each job.
    static QStringList Jobs() {
        QStringList jobs;
        for (const auto& job : Dbs::History().AsList())
            jobs << job->Action + " = " + job->Result;
        return jobs;
    }

    static std::string Told() { return Jobs().join('\n').toStdString(); }

    HurriedClock clock_;
    AgencyServer agency_;
    std::optional<Task<Failure>> run_;
};

} // namespace Velmora
