#pragma once

#include "StandIn/portal/SimulatedPortal.h"
#include "catalogue/AssetTexts.h"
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
        agency_.RedirectProgramHere();
        WaitFor(Env::Start());
        WaitFor(Dbs::UnpersistFromFileAsync());
        SetSubmitAfterUpload(true);
        Dbs::Options().Set(Switch::SkipVisualSuggestionPrefetch, true);
        SignIn(agency_, site);
    }

    ~UploadTest() override {
        agency_.SendHeldAnswers();
        Macros::Close();
    }

    auto GetPortal() { return agency_.GetService<SimulatedPortal>(); }

    /// Returns what the portal has of an uploaded asset. The portal calls this record a contribution.
    PortalContribution GetFromPortal(const Asset& asset) { return GetPortal()->Contribution(asset.KRTID()); }

    QString GetTitleOnPortal(const Asset& asset) { return GetFromPortal(asset).fields["headline"].toString(); }

    static QByteArray ReadFile(const QString& path) {
        QFile file(path);
        return file.open(QFile::ReadOnly) ? file.readAll() : "unreadable";
    }

    /// Returns the file that the portal has of an asset. An illustration can have a second one, its raster file.
    QByteArray GetFileOnPortal(const Asset& asset, bool isRaster = false) {
        return GetPortal()->GetUploadedFile(asset.KRTID(), isRaster);
    }

    /// Returns the path of the portal's API for the contribution of an asset.
    static QString GetContributionPath(const Asset& asset) {
        return QStringLiteral("portal/api/batches/%1/contributions/%2").arg(asset.Batch()->KRTID(), asset.KRTID());
    }

    /// True if the portal has a contribution with this ID.
    bool HasContribution(const QString& id) {
        return std::ranges::count(GetPortal()->Contributions(), id, &PortalContribution::id) > 0;
    }

    /// Edits an asset or a batch as somebody does on the portal's web site. `fields` has the names of the portal's API:
    /// "headline" is the title, and "caption" the description.
    void EditOnWebSite(const auto& record, const QJsonObject& fields, const PortalKeywordChange& keywords = {}) {
        GetPortal()->Edit(record.KRTID(), fields, keywords);
    }

    /// Deletes an asset or a batch as somebody does on the portal's web site.
    void DeleteOnWebSite(const auto& record) { GetPortal()->Remove(record.KRTID()); }

    /// Submits an uploaded asset from another computer. This program learns of it only when it asks the portal.
    void SubmitFromAnotherComputer(const Asset& asset) {
        GetPortal()->SubmitForReview(GetPortal()->Contribution(asset.KRTID()));
    }

    /// True if the catalogue marks an asset or a batch as edited since the portal last got it.
    static bool HasUnsentEdits(const auto& record) { return record.StockDirty(); }

    /// Chooses whether the program submits each asset after its upload.
    static void SetSubmitAfterUpload(bool isOn) { Dbs::Options().Set(MiscFlag::SubmitAfterUpload, isOn); }

    /// Puts assets into the upload queue, and checks that they may be queued.
    static void Queue(const Assets& assets) {
        for (const auto& asset : assets) {
            EXPECT_TRUE(asset->IsInQueue() || asset->AllowMoveToQueue())
                << asset->StatusStr().toStdString() << asset->ErrorStringHtml().toStdString();
            asset->MoveToUploadQueue(true);
        }
    }

    /// Starts to upload the queue. The task finishes with the upload. It returns a failure instead of throwing it.
    /// `acceptedChanges` are the changed files that the Upload page has named.
    static Task<Failure> StartUpload(const std::vector<ChangedFile>& acceptedChanges = {}) {
        return CatchFailure(Macros::UploadAssets().UploadAsync(acceptedChanges));
    }

    /// Uploads and submits all queued assets, and waits until that is done. Throws if the upload can't start. If some
    /// assets fail, it only reports them to the user.
    static void UploadQueue(const std::vector<ChangedFile>& acceptedChanges = {}) {
        WaitFor(Macros::UploadAssets().UploadAsync(acceptedChanges));
    }

    /// Queues assets, and uploads the queue.
    static void Upload(const Assets& assets) {
        Queue(assets);
        UploadQueue();
    }

    static std::vector<ChangedFile> FindChangedFiles(const Assets& assets) {
        std::vector<std::shared_ptr<const AssetFields>> fields;
        for (const auto& asset : assets)
            fields.push_back(asset->SharedData());
        return WaitFor(FindAndStoreChangesAsync(fields, {}));
    }

    /// Queues assets and starts the upload, although the Upload page warns that their files have changed. With this
    /// click, the user agrees to send the old versions.
    void AgreeToOldVersionsAndStartUpload(const Assets& assets) {
        Queue(assets);
        upload_ = StartUpload(FindChangedFiles(assets));
    }

    /// Does the same, and waits until the upload has finished.
    static void AgreeToOldVersionsAndUpload(const Assets& assets) {
        Queue(assets);
        UploadQueue(FindChangedFiles(assets));
    }

    /// True if the upload hasn't submitted this asset because its file has changed. An alert tells the user how to send
    /// the new version or the old one. `isRaster` is true if the JPEG file of an illustration has changed.
    testing::AssertionResult AsksUserWhichVersionToSend(const Asset& asset, bool isRaster = false) {
        const QString question = Env::rsc(Phrase::ChangedFileNotSubmitted, AssetTexts::GetLabel(asset, isRaster));
        const QStringList alerts = std::exchange(Platform().alerts, {});
        return testing::AssertionResult(asset.Status() == AssetStatus::Ready && alerts.size() == 1
                                        && alerts.first().contains(question))
               << "alerts: " << alerts.join('\n').toStdString() << "\nhistory: " << GetHistoryText() << '\n';
    }

    /// Uploads assets that the user wants to submit later.
    static void UploadWithoutSubmitting(const Assets& assets) {
        const bool wasOn = Dbs::Options().Is(MiscFlag::SubmitAfterUpload);
        SetSubmitAfterUpload(false);
        Upload(assets);
        SetSubmitAfterUpload(wasOn);
    }

    /// Adds an asset in a batch of its own, and uploads it without submitting it.
    std::shared_ptr<Asset> AddUploadedAsset(const QString& title, BatchType type = BatchType::Photo) {
        const auto batch = AddBatch("Batch of uploaded asset " + QString::number(++uploadedAssetCount_), type);
        const auto asset = AddAsset(*batch, title, "file");
        UploadWithoutSubmitting({asset});
        return asset;
    }

    /// Submits assets that are already uploaded, or that the user has revised.
    static void Submit(const Assets& assets) { Upload(assets); }

    /// Returns how often the program has sent a file to the portal's storage. A large file is sent in several parts,
    /// and each of them counts.
    int CountFileRequests() const { return agency_.CountRequests("storage/"); }

    /// Holds back the answer to the next request whose path begins like this. The stand-in still carries out the
    /// request. SendHeldAnswers sends the answer.
    void HoldAnswerTo(const QString& path) { HoldNthAnswer(1, path); }

    /// Holds back the answer to the nth of these requests from now on.
    void HoldNthAnswer(int nth, const QString& path) { agency_.InjectFault(nth, ServiceFault::Stall, path); }

    /// Returns the request whose answer is held back, such as "PUT portal/api/batches/7". Empty until it has arrived.
    QString GetHeldRequest() { return agency_.GetRequestHitByInjectedFault(); }

    /// Waits until the request has arrived whose answer is to be held back.
    bool WaitForHeldRequest() {
        return RunUntil([&] { return !GetHeldRequest().isEmpty(); });
    }

    /// Gives a fault to all further requests whose path begins like this.
    void FailAllRequests(ServiceFault fault, const QString& path = {}) {
        constexpr int Always = 1'000'000;
        agency_.InjectFault(1, fault, path, Always);
    }

    /// Lets all requests succeed again.
    void StopFaults() { agency_.InjectFault(1, ServiceFault::Unavailable, {}, 0); }

    /// Starts the upload, and holds back the answer to its first request whose path begins like this. The upload waits
    /// until FinishUpload. Returns false if the upload has finished without such a request.
    bool StartUploadAndHoldAnswerTo(const QString& path) { return StartUploadAndHoldNthAnswer(1, path); }

    /// Does the same at the nth of these requests. Without a path, all requests count.
    bool StartUploadAndHoldNthAnswer(int nth, const QString& path = {}) {
        HoldNthAnswer(nth, path);
        upload_ = StartUpload();
        EXPECT_TRUE(RunUntil([&] { return upload_->isReady() || !GetHeldRequest().isEmpty(); }));
        return !upload_->isReady();
    }

    /// Starts the upload, and holds back the answer to the submission of this asset. The asset must be uploaded
    /// already.
    bool StartUploadAndHoldSubmission(const Asset& asset) {
        return StartUploadAndHoldAnswerTo(GetContributionPath(asset) + "/submit");
    }

    /// A test for TestAtEachRequestOfUpload.
    struct RequestTest {
        /// Adds and queues a new asset, which will be uploaded.
        std::function<std::shared_ptr<Asset>(int nth)> queueAsset;
        /// Runs while the upload waits for the answer to its nth request. Must finish the upload.
        std::function<void(const std::shared_ptr<Asset>&)> whileUploadWaits;
        /// If this isn't empty, only requests whose path begins like this count.
        QString path = {};
    };

    /// Runs a test once for each request of an upload: first while the upload waits for the answer to its first
    /// request, then with another asset at the second request, and so on. Returns the number of requests.
    int TestAtEachRequestOfUpload(const RequestTest& test) {
        int nth = 1;
        for (; !HasFailure(); ++nth) {
            const auto asset = test.queueAsset(nth);
            if (!StartUploadAndHoldNthAnswer(nth, test.path))
                break;
            SCOPED_TRACE("while the upload waits for the answer to " + GetHeldRequest().toStdString());
            test.whileUploadWaits(asset);
        }
        return nth - 1;
    }

    /// True if the task has finished, or finishes now.
    static bool Finishes(const auto& task) {
        return RunUntil([&] { return task.isReady(); });
    }

    /// True if the task still hasn't finished after a second, because it waits for something.
    static bool IsStillRunning(const auto& task) {
        return !RunUntil([&] { return task.isReady(); }, 1);
    }

    /// Lets the clock advance. It takes longer pauses than half a minute for time-outs, which never end by themselves.
    static void WaitSeconds(int seconds) {
        for (constexpr int MaxPause = 30; seconds > 0; seconds -= MaxPause)
            WaitFor(Delay(std::min(seconds, MaxPause) * 1000));
    }

    static void WaitMinutes(int minutes) { WaitSeconds(60 * minutes); }

    static void Save() { WaitFor(Dbs::PersistIfDirtyAsync(true)); }

    /// Closes the catalogue without saving it and loads it again, as after a kill.
    static void RestartWithoutSaving() {
        Macros::Close();
        WaitForPoolWork();
        Dbs::Close();
        WaitFor(Env::Start());
        WaitFor(Dbs::UnpersistFromFileAsync());
    }

    /// Saves the catalogue and starts the program again. The catalogue then has new objects, so this returns the new
    /// one of an asset.
    static std::shared_ptr<Asset> SaveAndRestart(const std::shared_ptr<Asset>& asset) {
        const QUuid id = asset->ID();
        Save();
        RestartWithoutSaving();
        return Dbs::Assets()[id];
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

    static void UnlinkRelease(const Assets& assets, const Release& release) {
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetReleases>(
            assets, UndoAssetReleases::Edit{.releases = {release.ID()}, .add = false}));
    }

    /// Has the reviewers send back an asset, and marks it in the catalogue as the next sync would.
    void SendBackToRevise(Asset& asset) {
        GetPortal()->Review(asset.KRTID(), Verdict::Revise);
        asset.SetStatusAndNotify(AssetStatus::Revise);
    }

    /// Replaces the file of an asset without the time that the command Replace File takes.
    static void ReplaceFile(Asset& asset, const QByteArray& file) {
        WriteFile(asset.LocalCopyFilePath(), file);
        asset.SetFileHash(ComputeDigest(file));
        asset.SetFileSize(file.size());
        asset.SetReImportedAndNotify(true);
    }

    /// Returns the entries of the history as "Action = result".
    static QStringList GetHistory() {
        QStringList jobs;
        for (const auto& job : Dbs::History().AsList())
            jobs << job->Action + " = " + job->Result;
        return jobs;
    }

    /// True if the latest entry of the history ends with this text.
    static bool HistoryEndsWith(Phrase text, const auto&... values) {
        return GetHistory().last().endsWith(Env::rsc(text, values...));
    }

    static std::string GetHistoryText() { return GetHistory().join('\n').toStdString(); }

private:
    int uploadedAssetCount_ = 0;

    static void RunSync(bool sendsEdits) {
        Dbs::Admin().Change([&](AdminFields& f) { f.Flags.Set(AdminFlag::SyncToKRT, sendsEdits); });
        WaitFor(Macros::Sync().StartAsync());
    }

protected:
    PauseSkippingClock clock_;
    SimulatedAgency agency_;
    /// The upload that is running.
    std::optional<Task<Failure>> upload_;
};

} // namespace Velmora
