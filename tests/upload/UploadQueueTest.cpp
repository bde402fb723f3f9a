#include "backend/APIExceptions.h"
#include "catalogue/AssetDeletion.h"
#include "catalogue/AssetMoves.h"
#include "catalogue/PendingUserDecision.h"
#include "catalogue/Terms.h"
#include "catalogue/UploadingAssets.h"
#include "export/ExportFile.h"
#include "grids/AssetGrid.h"
#include "grids/BatchGrid.h"
#include "operations/Macro_ReImportAsset.h"
#include "portal/AccountRefresh.h"
#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "undo/UndoAsset.h"
#include "upload/AWS.h"
#include "upload/BatchOnKRT.h"
#include "upload/UploadTest.h"

#include <QImage>
#include <QJsonDocument>

namespace Velmora {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// Tests in which order the upload queue is worked off, when a failed step is repeated, and how an upload ends.
class UploadQueueTest : public UploadTest {
protected:
    Assets AddPhotos(int count) {
        Assets photos;
        for (int i = 0; i < count; ++i)
            photos.push_back(AddAsset(*batch_, "Photo " + QString::number(i), "photo"));
        return photos;
    }

    /// Returns the text of the alert after an upload with one failure. `name` is that of the file or batch.
    static QString MakeAlertText(const QString& name, const QString& reason, int queuedCount = 0) {
        QStringList lines{Env::rsc(Phrase::UploadPartlyFailed, 1), Env::rsc(Phrase::HistoryShowsWhy),
                          "• " + name + ": " + reason};
        if (queuedCount > 0)
            lines << Env::rsc(Phrase::StillQueued, queuedCount);
        return lines.join('\n');
    }

    /// Uploads a first photo, which also creates the batch on the portal.
    void CreateBatchOnPortal() {
        Upload(AddPhotos(1));
        Dbs::History().Clear();
    }

    /// Uploads a photo while the storage fails whenever it gets a file.
    std::shared_ptr<Asset> UploadWithFailingStorage() {
        const auto photo = AddPhotos(1)[0];
        agency_.SetAnswer("storage/", AgencyAnswer{500, "Disk error"});
        Upload({photo});
        return photo;
    }

    /// Adds a photo and queues it for the step with this status: Queued is its upload, QueuedSubmit its submission, and
    /// QueuedResubmit its submission after the reviewers have sent it back.
    std::shared_ptr<Asset> AddPhotoQueuedFor(AssetStatus step) {
        const auto photo = AddPhotos(1)[0];
        if (step == AssetStatus::QueuedSubmit)
            UploadWithoutSubmitting({photo});
        if (step == AssetStatus::QueuedResubmit) {
            Upload({photo});
            SendBackToRevise(*photo);
            EditTitle(photo, "Quay");
        }
        Queue({photo});
        EXPECT_EQ(photo->Status(), step);
        return photo;
    }

    /// Changes the type of the batch as its dialog does. The photos in the batch get the new type, too.
    void ChangeBatchType(BatchType type) {
        const auto copy = std::make_shared<Batch>(*batch_);
        copy->Change([&](BatchFields& f) { f.Type = type; });
        Dbs::Batches().AddOrUpdate(copy);
        const auto ids = batch_->AssetIDs();
        for (const QUuid& id : ids)
            WaitFor(MoveAsset(id, batch_->ID()));
    }

    const std::shared_ptr<Batch> batch_ = AddBatch("Photos");
};

TEST_F(UploadQueueTest, TheTotalProgressAdvancesWithEachFile) {
    std::vector<int> progress;
    const Connection onProgress = Macros::UploadAssets().Progressed.connect([&](int p) {
        if (p > 0 && (progress.empty() || progress.back() != p))
            progress.push_back(p);
    });
    QStringList announced;
    const Connection onAnnouncement =
        Macros::UploadAssets().Announced.connect([&](const QString& text) { announced << text; });
    Upload(AddPhotos(2));
    // Each of the two photos counts 40 % for its file and 10 % for its submission.
    EXPECT_THAT(progress, ElementsAre(40, 80, 90, 100));
    EXPECT_EQ(announced, QStringList({"Uploading", "Upload ended"}));
}

TEST_F(UploadQueueTest, AfterAnUploadWithoutSubmissionsTheResultSaysHowManyAssetsAreLeftToSubmit) {
    SetSubmitAfterUpload(false);
    QString endText;
    const Connection onAnnouncement =
        Macros::UploadAssets().Announced.connect([&](const QString& text) { endText = text; });
    const Assets photos = AddPhotos(2);
    Upload(photos);
    EXPECT_EQ(endText, Env::rsc(Phrase::UploadEnded) + '\n' + Env::rsc(Phrase::NotSubmittedYet, 2));
    Submit({photos[0]});
    EXPECT_EQ(endText, Env::rsc(Phrase::UploadEnded)) << "the other photo doesn't belong to this upload";
}

TEST_F(UploadQueueTest, TenPhotosAreUploadedAtOnceButAVideoAlone) {
    // A video uses the whole bandwidth. So once it has started, the program uploads only one asset at a time, also
    // after the video. This queue has twelve photos, the video, and two more photos.
    Dbs::Options().Set(Switch::ForceSequentialFileUpload, false);
    SetSubmitAfterUpload(false);
    Assets assets = AddPhotos(14);
    const auto video = AddAsset(*AddBatch("Films", BatchType::Video), "Waves", MakeRandomBytes(2 * AWS::ChunkSize));
    assets.insert(assets.begin() + 12, video);

    // Whenever an upload starts, count how many assets are being uploaded, including the new one.
    std::vector<int> runningCounts;
    const Connection onAction = Macros::UploadAssets().ActionChanged.connect([&](const QString& action) {
        if (action.startsWith("Uploading: "))
            runningCounts.push_back(int(std::ranges::count_if(assets, &Asset::IsUploading)));
    });
    // The first photo waits for the storage, so the next ones start before it has finished.
    Queue(assets);
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    FinishUpload();
    ASSERT_EQ(runningCounts.size(), assets.size()) << GetHistoryText();
    EXPECT_EQ(std::ranges::max(runningCounts), 10);
    const std::vector countsAfterVideo(runningCounts.end() - 2, runningCounts.end());
    EXPECT_THAT(countsAfterVideo, ElementsAre(1, 1)) << "another asset is uploaded beside the video";
    for (const auto& asset : assets)
        EXPECT_EQ(asset->Status(), AssetStatus::ReadySubmit);
}

TEST_F(UploadQueueTest, WhileAVideoIsSentTheProgressIsThatOfItsFile) {
    // The video has two parts, and two photos follow it.
    SetSubmitAfterUpload(false);
    Assets assets = AddPhotos(2);
    assets.insert(assets.begin(),
                  AddAsset(*AddBatch("Films", BatchType::Video), "Waves", MakeRandomBytes(2 * AWS::ChunkSize)));
    std::vector<int> progress;
    const Connection onProgress = Macros::UploadAssets().Progressed.connect([&](int p) { progress.push_back(p); });
    Upload(assets);
    EXPECT_THAT(progress, testing::Contains(50)) << "the first of the video's two parts isn't shown as half of it";
    // Afterwards, the progress is that of the whole queue. At the end, the progress bar is reset.
    constexpr int TwoOfThreeAssets = 67;
    EXPECT_THAT(std::vector(progress.end() - 3, progress.end()), ElementsAre(TwoOfThreeAssets, 100, 0));
}

TEST_F(UploadQueueTest, TheComputerStaysAwakeDuringAnUpload) {
    Queue(AddPhotos(1));
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    EXPECT_EQ(Platform().sleepLocks, 1) << "the computer may go to sleep during the upload";
    FinishUpload();
    EXPECT_EQ(Platform().sleepLocks, 0) << "the computer can't go to sleep after the upload";
}

TEST_F(UploadQueueTest, APhotoShowsHowMuchOfItsFileWasSent) {
    const auto photo = AddAsset(*batch_, "Large", MakeRandomBytes(4 * AWS::ChunkSize));
    std::vector<int> shown;
    const Connection onProgress =
        UploadProgressed().connect([&](const QUuid&) { shown.push_back(photo->UploadPercentage()); });
    Upload({photo});
    EXPECT_THAT(shown, testing::IsSupersetOf({25, 50, 75, 100}));
    EXPECT_TRUE(std::ranges::is_sorted(shown));
    EXPECT_FALSE(photo->IsUploading());
}

TEST_F(UploadQueueTest, AFailingUploadHasThreeAttemptsAndLeavesNothingOnThePortal) {
    const auto photo = UploadWithFailingStorage();
    EXPECT_EQ(photo->Status(), AssetStatus::Ready);
    EXPECT_TRUE(photo->IsLocal());
    EXPECT_THAT(GetPortal()->Contributions(), IsEmpty());

    // There is a pause before each further attempt.
    constexpr qint64 FirstPauseMs = 3'000, SecondPauseMs = 10'000;
    EXPECT_THAT(clock_.longPauses, ElementsAre(FirstPauseMs, SecondPauseMs));
    // Each of the three attempts asks the portal three times for an address of the storage, and sends the file twice to
    // each address.
    constexpr int Attempts = 3, AddressesPerAttempt = 3, RequestsPerAddress = 2;
    EXPECT_EQ(CountFileRequests(), Attempts * AddressesPerAttempt * RequestsPerAddress);
    // Our upload proxy could pass the file on to the storage, but by default it isn't used for photos.
    EXPECT_EQ(agency_.CountRequests("upload-proxy"), 0);
}

TEST_F(UploadQueueTest, AFailedUploadIsReportedInAnAlertAndEachAttemptInTheHistory) {
    // Screen readers announce this text, and read the alert, too.
    QStringList announced;
    const Connection onAnnouncement =
        Macros::UploadAssets().Announced.connect([&](const QString& text) { announced << text; });
    UploadWithFailingStorage();
    EXPECT_THAT(Platform().alerts,
                ElementsAre(MakeAlertText("DSC0815.jpg", "500 " + Env::rsc(Phrase::FileNotSentToStorage))));
    EXPECT_THAT(announced, ElementsAre("Uploading")) << "screen readers announce the end, and then read the alert";
    constexpr int NewBatch = 1, Attempts = 3;
    ASSERT_EQ(GetHistory().size(), NewBatch + Attempts) << GetHistoryText();
    const QString lastAttempt = GetHistory().last();
    EXPECT_TRUE(lastAttempt.startsWith("Uploading again: Photo 0 (DSC0815.jpg) = Error: ")) << GetHistoryText();
    EXPECT_TRUE(lastAttempt.contains(Env::rsc(Phrase::FileNotSentToStorage))) << GetHistoryText();
}

TEST_F(UploadQueueTest, AFailedUploadIsRepeatedInAnotherRegionOfTheStorage) {
    // The storage has several regions. A failing upload has three attempts. The first one uses the region in the user's
    // settings, and the others must use the backup region.
    UploadWithFailingStorage();
    // Each attempt creates the photo's record on the portal again. This request contains the region.
    QStringList regions;
    for (const auto& request : agency_.Requests("portal/api/contributions"))
        if (request.method == "POST")
            regions << QJsonDocument::fromJson(request.body)["upload_bucket"].toString();
    constexpr bool UseBackup = true;
    const QString backup = Dbs::Options().UploadRegionBucket(AssetType::Photo, UseBackup);
    EXPECT_THAT(regions, ElementsAre("virginia", backup, backup));
}

TEST_F(UploadQueueTest, AnExpiredStorageAddressIsReplacedByANewOne) {
    // The portal gives the program an address of the storage for each part of a file. The storage answers 403 if the
    // address has expired. The program then asks for a new one, and gives up after three.
    const auto refusal = AgencyAnswer::Json("{}", 403);

    const struct {
        const char* refusedPath;
        int refusals;
        AssetStatus finalStatus;
        /// How many addresses the program asks for.
        int addressCount;
    } cases[] = {
        {.refusedPath = "storage/", .refusals = 1, .finalStatus = AssetStatus::Submitted, .addressCount = 2},
        {.refusedPath = "storage/", .refusals = 2, .finalStatus = AssetStatus::Submitted, .addressCount = 3},
        {.refusedPath = "storage/", .refusals = 3, .finalStatus = AssetStatus::Ready, .addressCount = 3},
        // If the portal itself refuses to give an address, another attempt is useless.
        {.refusedPath = "portal/api/contributions/",
         .refusals = 9,
         .finalStatus = AssetStatus::Ready,
         .addressCount = 1},
    };

    CreateBatchOnPortal();
    for (const auto& [refusedPath, refusals, finalStatus, addressCount] : cases) {
        SCOPED_TRACE(std::to_string(refusals) + " refusals of " + refusedPath);
        const auto photo = AddPhotos(1)[0];
        const auto countAddressRequests = [&] {
            return std::ranges::count_if(agency_.Requests("portal/api/contributions/"),
                                         [](const auto& request) { return request.path.endsWith("/authorize"); });
        };
        const auto before = countAddressRequests();
        agency_.ClearAnswersAndFaults();
        agency_.SetAnswer(refusedPath, refusal, refusals);
        Upload({photo});
        EXPECT_EQ(photo->Status(), finalStatus) << GetHistoryText();
        EXPECT_EQ(countAddressRequests() - before, addressCount);
    }
}

TEST_F(UploadQueueTest, AnExpiredStorageAddressOfAReleaseIsReplacedByANewOne) {
    const auto photo = AddPhotos(1)[0];
    UploadWithoutSubmitting({photo});
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    // The storage answers 403 if an address has expired. Then the program sends the release's document through our
    // upload proxy, which gets the same answer. After that, it must ask the portal for a new address.
    for (const char* path : {"storage/", "upload-proxy"})
        agency_.SetAnswer(path, AgencyAnswer::Json("{}", 403), 1);
    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
}

TEST_F(UploadQueueTest, FilesGoThroughTheProxyIfTheStorageCannotBeReached) {
    const auto photo = AddPhotos(1)[0];
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    // Our upload proxy passes files on to the storage.
    Dbs::Options().Set(Switch::AllowAWSAssetProxy, true);
    agency_.SetAnswer("storage/", AgencyAnswer::Unavailable());
    Upload({photo});
    ASSERT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFileOnPortal(*photo), "photo");
    constexpr int PhotoAndRelease = 2;
    EXPECT_EQ(CountEvents(AppEvent::ChunkNotUploaded), PhotoAndRelease);
    EXPECT_EQ(CountEvents(AppEvent::StorageProxyUsed), PhotoAndRelease);
}

TEST_F(UploadQueueTest, AFailureThatNoRetryCanFixIsReportedAtOnce) {
    CreateBatchOnPortal();
    const auto expectRefusal = [&](const QString& reason) {
        const auto photo = AddPhotos(1)[0];
        Dbs::History().Clear();
        Upload({photo});
        EXPECT_EQ(photo->Status(), AssetStatus::Ready);
        EXPECT_TRUE(photo->IsLocal() && QFile::exists(photo->LocalCopyFilePath()));
        // A second attempt would be a second entry.
        EXPECT_THAT(GetHistory(), ElementsAre("Upload – Photo: Photo 0 (DSC0815.jpg) = Error: " + reason))
            << GetHistoryText();
    };
    // The portal can't read the next file.
    GetPortal()->options.unreadableFileCount = 1;
    expectRefusal(Env::rsc(Phrase::PortalCannotUseUploadedFile));
    // The portal closes the batch.
    GetPortal()->Batch(batch_->KRTID()).closed = true;
    expectRefusal(Env::rsc(Phrase::NoUploadToClosedBatch, "Photos"));
}

TEST_F(UploadQueueTest, AbandonedContributionsAreDeletedToMakeRoomInAFullBatch) {
    // Before an upload sends a photo, it creates a contribution, which is the portal's record of the photo. If the
    // upload is interrupted, the contribution stays there without a file. When a batch is full, the program deletes
    // such leftovers, but no others.
    CreateBatchOnPortal();
    const auto addContribution = [&](bool hasFile) {
        const auto portal = GetPortal();
        auto& batch = portal->Batch(batch_->KRTID());
        // Copy the fields of the photo that CreateBatchOnPortal has uploaded.
        return portal->Add(batch, PortalContribution{.fields = batch.contributions[0].fields, .hasFile = hasFile}).id;
    };
    const auto photos = AddPhotos(4);
    const auto &first = photos[0], &second = photos[1], &running = photos[2], &interrupted = photos[3];
    // One upload was interrupted before the program learned the ID of the new contribution. The catalogue only has the
    // time of the request and the photo's file name, which is the same for all photos here.
    interrupted->MarkContributionCreationRequested(DateTime::UtcNow());
    const QString abandonedID = addContribution(false);
    // Another upload is running, and its file hasn't arrived yet.
    running->SetKRTIDAndNotify(addContribution(false));
    running->SetUploadPercentageAndNotify(1);
    // Fill the batch with contributions that have a file.
    while (int(GetPortal()->Contributions().size()) < batch_->MaxAssetCount())
        addContribution(true);

    // Only one contribution may be deleted. So there is room for the first photo, and not for the second one.
    Upload({first, second});
    EXPECT_EQ(first->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(second->Status(), AssetStatus::Ready);
    EXPECT_TRUE(GetHistory()[1].endsWith(Env::rsc(Phrase::NoUploadToFullBatch, "Photos"))) << GetHistoryText();
    EXPECT_FALSE(HasContribution(abandonedID));
    EXPECT_TRUE(HasContribution(running->KRTID())) << "the contribution of a running upload was deleted";
}

TEST_F(UploadQueueTest, OnlyTheRestOfAnInterruptedUploadIsDeletedToMakeRoomInAFullBatch) {
    // The portal's record of a photo is called a contribution. When a batch is full, the program deletes contributions
    // without a file, but only if they come from its own interrupted uploads.
    const auto photos = AddPhotos(5);
    UploadWithoutSubmitting(photos);
    // The catalogue marks a photo when its upload begins, and removes the mark at the end. So one upload was
    // interrupted.
    photos[3]->SetPartlyUploadedAndNotify(true);
    // Another contribution comes from another computer, so this program doesn't know its ID.
    const QString elsewhereID = photos[4]->KRTID();
    photos[4]->SetKRTIDAndNotify({});

    const struct {
        const char* name;
        QString id;
        /// What the portal reports about this contribution.
        const char* description;
        bool isDeleted = false;
    } contributions[] = {
        {.name = "has its file, although the portal refuses a text",
         .id = photos[0]->KRTID(),
         .description = R"("file_uploaded": true, "errors": {"caption": ["no"]})"},
        {.name = "was submitted before, and is getting another file",
         .id = photos[1]->KRTID(),
         .description = R"("file_uploaded": false, "submitted_at": "2020-03-14T12:00:00Z")"},
        {.name = "has its file, but the portal hasn't confirmed that yet",
         .id = photos[2]->KRTID(),
         .description = R"("file_uploaded": false)"},
        {.name = "comes from an interrupted upload",
         .id = photos[3]->KRTID(),
         .description = R"("file_uploaded": false)",
         .isDeleted = true},
        {.name = "is being uploaded from another computer",
         .id = elsewhereID,
         .description = R"("file_uploaded": false, "file_name": "DSC0815.jpg")"},
    };

    QStringList list;
    for (const auto& c : contributions)
        list << QStringLiteral(R"({"id": "%1", "status": "open", %2})").arg(c.id, c.description);
    agency_.SetAnswer("portal/api/batches/" + batch_->KRTID() + "/contributions",
                      AgencyAnswer::Json('[' + list.join(',').toUtf8() + ']'), 1);

    // Fill the batch, and let the program make room.
    while (int(GetPortal()->Contributions().size()) < batch_->MaxAssetCount())
        GetPortal()->Add(GetPortal()->Batch(batch_->KRTID()), PortalContribution{.hasFile = true});
    WaitFor(BatchOnKRT::UpdateFromKRTAndCleanupIfNeededAsync(batch_->ID(), {}, {}));
    for (const auto& c : contributions)
        EXPECT_EQ(HasContribution(c.id), !c.isDeleted) << "wrong for the contribution that " << c.name;
}

TEST_F(UploadQueueTest, ABatchThatThePortalRefusesHoldsUpNoOtherBatch) {
    CreateBatchOnPortal();
    // The portal refuses a second batch with the same name.
    const auto sameNamedBatch = AddBatch("Photos");
    const Assets refused{AddAsset(*sameNamedBatch, "One", "1"), AddAsset(*sameNamedBatch, "Two", "2")};
    const auto last = AddPhotos(1)[0];
    Upload({refused[0], refused[1], last});
    EXPECT_EQ(last->Status(), AssetStatus::Submitted);
    EXPECT_EQ(refused[1]->Status(), AssetStatus::Queued);
    EXPECT_TRUE(sameNamedBatch->IsLocal());
    EXPECT_THAT(Platform().alerts, ElementsAre(MakeAlertText("Photos", Env::rsc(Phrase::BatchNotAccepted), 2)));
}

TEST_F(UploadQueueTest, AMissingFileHoldsUpNoOtherPhoto) {
    CreateBatchOnPortal();
    const auto photos = AddPhotos(2);
    QFile::remove(photos[0]->LocalCopyFilePath());
    Upload(photos);
    EXPECT_EQ(photos[0]->Status(), AssetStatus::Ready);
    EXPECT_EQ(photos[1]->Status(), AssetStatus::Submitted);
    EXPECT_THAT(clock_.longPauses, IsEmpty()) << "the upload tries again although the file is missing";
    EXPECT_EQ(GetPortal()->Contributions().size(), 2U) << "the photo without a file has a contribution on the portal";
}

TEST_F(UploadQueueTest, IfTheTypeOfABatchChangesWhileThePortalCreatesItAnotherBatchIsCreated) {
    const auto photos = AddPhotos(1);
    Queue(photos);
    // The portal is creating a batch for photos. As long as a photo waits for that, the user can't change the batch's
    // type.
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("portal/api/batches"));
    EXPECT_EQ(batch_->CanMoveToBatchTypeStr(BatchType::EditorialPhoto), Env::rsc(Phrase::TypeFixedDuringUpload));

    // But the user can take the photo out of the queue, change the type to editorial photos, and queue the photo again.
    photos[0]->RemoveFromUploadQueue();
    EXPECT_EQ(batch_->CanMoveToBatchTypeStr(BatchType::EditorialPhoto), "");
    ChangeBatchType(BatchType::EditorialPhoto);
    Queue(photos);

    // The portal can't change the type of its new batch. So the program must create another one for the photo.
    FinishUpload();
    EXPECT_EQ(batch_->Type(), BatchType::EditorialPhoto);
    ASSERT_EQ(GetPortal()->Contributions().size(), 1U) << GetHistoryText();
    EXPECT_EQ(GetPortal()->GetBatchOfContributionOrRelease(photos[0]->KRTID()).Type(),
              PortalProtocol::SubmissionType::LumbreEditorial)
        << "the photo is in the batch of the wrong type";
    // The history shows that two batches were created.
    for (const BatchType type : {BatchType::Photo, BatchType::EditorialPhoto})
        EXPECT_THAT(GetHistoryText(), testing::HasSubstr((": " + Batch::TypeAsStr(type) + ", ").toStdString()));
}

TEST_F(UploadQueueTest, APhotoThatWaitsForADecisionOfTheUserHoldsUpNoOther) {
    // While a dialog asks the user something about a photo, its upload or submission waits. That can take all night, so
    // the program must go on with the other photos. Afterwards, it must submit this one, too, unless the user has
    // cancelled the whole upload.
    CreateBatchOnPortal();
    for (const bool isSubmission : {false, true})
        for (const bool isCancelled : {false, true}) {
            SCOPED_TRACE(testing::Message()
                         << "the dialog opens during " << (isSubmission ? "the submission" : "the upload")
                         << (isCancelled ? ", and then the user cancels the upload"
                                         : ", and then the user closes the dialog"));
            const auto photos = AddPhotos(3);
            const auto& photo = photos[0];
            if (isSubmission)
                UploadWithoutSubmitting({photo});
            Queue(photos);
            ASSERT_TRUE(StartUploadAndHoldAnswerTo(isSubmission ? "portal/api/batches/" : "storage/"));
            // The user opens a dialog to choose a release for the first photo. It stays open until decision.reset().
            std::optional<PendingUserDecision> decision(photo->ID());
            agency_.SendHeldAnswers();
            const auto isSubmitted = [](const auto& asset) { return asset->Status() == AssetStatus::Submitted; };
            EXPECT_TRUE(RunUntil([&] { return isSubmitted(photos[1]) && isSubmitted(photos[2]); }, 30))
                << "the other photos wait, too\n"
                << GetHistoryText();
            const auto late = AddPhotos(1)[0];
            Queue({late});
            EXPECT_TRUE(RunUntil([&] { return isSubmitted(late); }, 30))
                << "a photo that is queued during the dialog waits, too\n"
                << GetHistoryText();
            EXPECT_TRUE(photo->IsUploading() && !upload_->isReady()) << "the upload doesn't wait for the user";

            if (isCancelled)
                Macros::UploadAssets().Cancel();
            else
                decision.reset();
            FinishUpload();
            EXPECT_EQ(isSubmitted(photo), !isCancelled) << GetHistoryText();
            EXPECT_FALSE(photo->IsInQueue());
            EXPECT_FALSE(photo->SubmissionInDoubt()) << "the program thinks that the portal may have a submission";
        }
}

/// A desktop whose dialogs stay open while a test does something else.
struct PlatformWithOpenDialog : TestPlatform {
    bool UserConfirmsDialog(const QString&, Phrase, Phrase, Phrase) override {
        whileDialogIsOpen();
        return isConfirmed;
    }

    void DoPaste(const std::shared_ptr<Asset>& source, const std::vector<std::shared_ptr<Asset>>& targets) override {
        whileDialogIsOpen();
        if (isConfirmed)
            Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAsset>(targets, *source, PasteFlag::Title));
    }

    std::function<void()> whileDialogIsOpen;
    /// True if the user closes the dialogs with OK.
    bool isConfirmed = false;
};

TEST_F(UploadQueueTest, APhotoIsNotSubmittedWhileADialogAsksWhatToDoWithIt) {
    // While a dialog asks the user something about photos, the upload must not submit them, because nobody can withdraw
    // a submission. What happens afterwards depends on the user's answer.
    const struct {
        const char* name;
        AssetGridCommand command;
        bool isConfirmed;
        bool isDeleted = false, isPasted = false;
        int timesSubmitted;
    } cases[] = {
        {.name = "the user doesn't delete the photos after all",
         .command = AssetGridCommand::Delete,
         .isConfirmed = false,
         .timesSubmitted = 1},
        {.name = "the user deletes the photos",
         .command = AssetGridCommand::Delete,
         .isConfirmed = true,
         .isDeleted = true,
         .timesSubmitted = 0},
        {.name = "the user doesn't paste another title after all",
         .command = AssetGridCommand::Paste,
         .isConfirmed = false,
         .timesSubmitted = 1},
        {.name = "the user pastes another title",
         .command = AssetGridCommand::Paste,
         .isConfirmed = true,
         .isPasted = true,
         .timesSubmitted = 1},
    };

    const auto platform = std::make_shared<PlatformWithOpenDialog>();
    Env::Current().Platform = platform;
    Dbs::Options().Set(Switch::ForceSequentialFileUpload, true);
    CreateBatchOnPortal();
    // The user has copied this photo, so its title can be pasted into others.
    const auto source = AddPhotos(1)[0];
    EditTitle(source, "Pasted");
    Env::Current().ClipboardAsset = source->ID();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto photos = AddPhotos(3);
        const auto &begun = photos[0], &waiting = photos[1], &other = photos[2];
        UploadWithoutSubmitting(photos);
        Queue(photos);
        // The submission of the first photo has begun when the user chooses the command for the first two. The program
        // has only asked the portal about this photo, so it can still stop.
        ASSERT_TRUE(StartUploadAndHoldAnswerTo("portal/api/batches/"));
        ASSERT_TRUE(begun->IsUploading() && !waiting->IsUploading());
        platform->isConfirmed = c.isConfirmed;
        platform->whileDialogIsOpen = [&] {
            agency_.SendHeldAnswers();
            EXPECT_TRUE(RunUntil([&] { return other->Status() == AssetStatus::Submitted; }, 30))
                << "the upload doesn't go on with the other photo\n"
                << GetHistoryText();
            EXPECT_TRUE(begun->IsInQueue() && waiting->IsInQueue()) << GetHistoryText();
        };
        AssetGrid::CommandExec(c.command, {begun, waiting});
        FinishUpload();

        for (const auto& photo : {begun, waiting}) {
            EXPECT_EQ(photo->IsDeleted(), c.isDeleted);
            EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, c.timesSubmitted) << GetHistoryText();
            EXPECT_EQ(GetTitleOnPortal(*photo) == "Pasted", c.isPasted);
        }
        EXPECT_THAT(platform->alerts, IsEmpty()) << GetHistoryText();
    }
}

TEST_F(UploadQueueTest, APhotoThatGetsANewFileIsNotSubmittedWhileADialogAsksWhetherToDeleteThePhoto) {
    // The user has just replaced the file of a queued photo. The program reads the new file while a dialog asks whether
    // to delete the photo. The photo must not be submitted before the user has answered.
    const auto platform = std::make_shared<PlatformWithOpenDialog>();
    Env::Current().Platform = platform;
    QImage picture(2000, 1500, QImage::Format_RGB32);
    picture.fill(Qt::blue);
    ASSERT_TRUE(picture.save(GetTempPath("new.jpg")));
    for (const bool isBatch : {false, true}) {
        SCOPED_TRACE(isBatch ? "the dialog is about the photo's batch" : "the dialog is about the photo");
        const auto photo = AddAsset(*AddBatch(isBatch ? "Boats" : "Quays"), "Harbor", isBatch ? "boats" : "quays");
        Queue({photo});
        Macros::ReImportAsset().Request(photo->ID(), GetTempPath("new.jpg"));
        upload_ = StartUpload();
        platform->whileDialogIsOpen = [&] {
            EXPECT_TRUE(RunUntil([] { return !Macros::ReImportAsset().Running(); })) << GetHistoryText();
            EXPECT_FALSE(RunUntil([&] { return photo->Status() == AssetStatus::Submitted; }, 1)) << GetHistoryText();
        };
        platform->isConfirmed = false;
        if (isBatch)
            BatchGrid::CommandExec(BatchGridCommand::Delete, {photo->Batch()});
        else
            AssetGrid::CommandExec(AssetGridCommand::Delete, {photo});
        // The user has cancelled the dialog, so the photo is submitted after all.
        FinishUpload();
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    }
}

TEST_F(UploadQueueTest, NoUploadStartsForPhotosThatAreBeingDeleted) {
    // The user deletes many queued photos during an upload. From the moment when the user chooses "Delete" until the
    // last photo is deleted, the upload must not start any of them. They have no files here. So if the upload started
    // one, that would fail, and an alert would report it.
    const auto platform = std::make_shared<PlatformWithOpenDialog>();
    platform->isConfirmed = true;
    Env::Current().Platform = platform;
    // The upload sends one photo after the other. So these are next in the queue when the user deletes them.
    Dbs::Options().Set(Switch::ForceSequentialFileUpload, true);
    for (const bool isBatch : {false, true}) {
        SCOPED_TRACE(isBatch ? "the batch is deleted" : "the photos are deleted");
        const auto batch = AddBatch(isBatch ? "Boats" : "Quays");
        WaitFor(BatchOnKRT::CreateOnKRTWithRetriesAsync(batch->ID(), {}));
        // The program deletes so many photos in several steps, and the upload goes on in between.
        Assets deletedPhotos;
        while (deletedPhotos.size() < 3 * MaxAssetsWithoutYield)
            deletedPhotos.push_back(Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*batch), true));
        // They are queued between two other photos, which stay.
        const auto others = AddPhotos(2);
        const auto &first = others[0], &last = others[1];
        Queue({first});
        for (const auto& photo : deletedPhotos)
            photo->MoveToUploadQueue(true);
        Queue({last});

        // The first photo is being sent when the user chooses "Delete". While the dialog asks for a confirmation, the
        // upload must go on with the last photo.
        ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
        platform->whileDialogIsOpen = [&] {
            agency_.SendHeldAnswers();
            EXPECT_TRUE(RunUntil([&] { return !last->IsInQueue() && !last->IsUploading(); }, 30))
                << "the upload doesn't skip the photos in question\n"
                << GetHistoryText();
        };
        if (isBatch)
            BatchGrid::CommandExec(BatchGridCommand::Delete, {batch});
        else
            AssetGrid::CommandExec(AssetGridCommand::Delete, deletedPhotos);
        FinishUpload();
        EXPECT_EQ(batch->IsStored(), !isBatch);
        EXPECT_THAT(batch->AssetIDs(), IsEmpty());
        EXPECT_THAT(platform->alerts, IsEmpty()) << "the upload of a deleted photo has started and failed\n"
                                                 << GetHistoryText();
    }
}

TEST_F(UploadQueueTest, APhotoThatIsSubmittedElsewhereWhileTheUserTypesIsNotSubmittedAgain) {
    CreateBatchOnPortal();
    for (const bool isReviewed : {false, true}) {
        SCOPED_TRACE(isReviewed ? "submitted and sent back meanwhile" : "submitted meanwhile");
        const auto photo = AddPhotos(1)[0];
        UploadWithoutSubmitting({photo});
        Queue({photo});

        // The upload submits no photo while the user edits it. So it asks again and again whether that is the case.
        int queryCount = 0;
        bool isTyping = true;
        const Connection onEditQueried = Dbs::UndoHandler().EditQueried.connect(
            [&](const QUuid&, bool& isBeingEdited) { ++queryCount, isBeingEdited |= isTyping; });
        upload_ = StartUpload();
        ASSERT_TRUE(RunUntil([&] { return queryCount > 3; }));
        // Meanwhile, another computer submits the photo.
        SubmitFromAnotherComputer(*photo);
        if (isReviewed)
            GetPortal()->Review(photo->KRTID(), Verdict::Revise);
        isTyping = false;
        FinishUpload();
        EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 1) << GetHistoryText();
        EXPECT_EQ(photo->Status(), isReviewed ? AssetStatus::Revise : AssetStatus::Submitted);
    }
}

TEST_F(UploadQueueTest, PhotosThatHaveWaitedForTheUserAreSubmittedOneByOne) {
    // The upload submits no photo while the user edits it. Here, the user types a title for three photos, so all three
    // submissions wait. Afterwards, they must go on one by one.
    constexpr int PhotoCount = 3;
    const auto photos = AddPhotos(PhotoCount);
    UploadWithoutSubmitting(photos);
    Queue(photos);
    bool isTyping = true;
    // The upload asks again and again whether a photo is being edited.
    QSet<QUuid> waitingIDs;
    const Connection onEditQueried = Dbs::UndoHandler().EditQueried.connect([&](const QUuid& id, bool& isBeingEdited) {
        waitingIDs << id;
        isBeingEdited |= isTyping;
    });
    upload_ = StartUpload();
    ASSERT_TRUE(RunUntil([&] { return waitingIDs.size() == PhotoCount; }));

    // When the user has finished, one photo is submitted. Hold the answer to its next request. The others must wait.
    HoldAnswerTo("portal/");
    isTyping = false;
    ASSERT_TRUE(WaitForHeldRequest());
    const int requestCount = agency_.CountRequests("portal/");
    EXPECT_FALSE(RunUntil([&] { return agency_.CountRequests("portal/") > requestCount; }, 1))
        << "several photos are submitted at the same time";
    FinishUpload();
    for (const auto& photo : photos)
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
}

TEST_F(UploadQueueTest, AtMostTenSubmissionsWaitForTheUser) {
    // The upload submits no photo while the user edits it. Here, the user types a title for twelve photos. The upload
    // begins the submission of ten of them, and lets these wait. Until the user has finished, it begins no other one,
    // not even that of the last photo, which the user doesn't edit.
    constexpr int EditedCount = 12, MaxWaiting = 10;
    const auto photos = AddPhotos(EditedCount + 1);
    UploadWithoutSubmitting(photos);
    Queue(photos);
    bool isTyping = true;
    const Connection onEditQueried = Dbs::UndoHandler().EditQueried.connect(
        [&](const QUuid& id, bool& isBeingEdited) { isBeingEdited |= isTyping && id != photos.back()->ID(); });
    upload_ = StartUpload();
    const auto countBegun = [&] { return std::ranges::count_if(photos, &Asset::IsUploading); };
    EXPECT_TRUE(RunUntil([&] { return countBegun() == MaxWaiting; }, 30));
    EXPECT_FALSE(RunUntil([&] { return countBegun() != MaxWaiting; }, 1)) << "the upload begins more submissions";

    isTyping = false;
    FinishUpload();
    for (const auto& photo : photos)
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
}

TEST_F(UploadQueueTest, TheComputerShutsDownOnceAfterAnUploadIfTheUserHasAskedForIt) {
    // Before the shutdown, a countdown gives the user the chance to cancel. In both cases, the program must then forget
    // that the user has asked for it.
    auto& admin = Dbs::Admin();
    CreateBatchOnPortal();
    for (const bool isCancelled : {true, false}) {
        SCOPED_TRACE(isCancelled ? "the user cancels the countdown" : "the countdown runs out");
        admin.SetShutdownAfterUpload(true);
        Platform().confirmsShutdown = !isCancelled;
        Platform().countdowns = Platform().shutdowns = 0;
        Upload(AddPhotos(1));
        EXPECT_TRUE(RunUntil([&] { return !admin.ShutdownAfterUpload() && !admin.DiskDirty() && !Dbs::IsSaving(); }))
            << "the next upload would shut down the computer, too";
        EXPECT_EQ(Platform().countdowns, 1);
        EXPECT_EQ(Platform().shutdowns, isCancelled ? 0 : 1);
    }
}

TEST_F(UploadQueueTest, TheComputerDoesNotShutDownIfThereWasNothingToUpload) {
    CreateBatchOnPortal();
    Dbs::Admin().SetShutdownAfterUpload(true);
    // The queue is empty.
    UploadQueue();
    EXPECT_TRUE(Dbs::Admin().ShutdownAfterUpload()) << "the next upload won't shut down the computer";
    EXPECT_EQ(Platform().countdowns, 0);
}

TEST_F(UploadQueueTest, AfterAPowerFailureTheProgramForgetsThatItShouldShutDownTheComputer) {
    // Otherwise the computer would shut down after some later upload, when the user doesn't expect it.
    Dbs::Admin().SetShutdownAfterUpload(true);
    Save();
    RestartWithoutSaving();
    EXPECT_FALSE(Dbs::Admin().ShutdownAfterUpload());
}

TEST_F(UploadQueueTest, TheComputerDoesNotShutDownAfterACancelledUpload) {
    CreateBatchOnPortal();
    Dbs::Admin().SetShutdownAfterUpload(true);
    const auto photos = AddPhotos(2);
    Queue(photos);
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    Macros::UploadAssets().Cancel();
    FinishUpload();
    EXPECT_EQ(photos[0]->Status(), AssetStatus::Ready);
    EXPECT_EQ(photos[1]->Status(), AssetStatus::Queued);
    EXPECT_FALSE(Dbs::Admin().ShutdownAfterUpload());
    EXPECT_EQ(Platform().countdowns, 0);
}

TEST_F(UploadQueueTest, TheComputerShutsDownOnlyWhenNoExportSyncOrUploadIsRunning) {
    // The user has asked for a shutdown after the upload. But when the upload ends, other work is running. Before each
    // piece of work ends, the next one begins. The shutdown must wait for all of them.
    CreateBatchOnPortal();
    Dbs::Admin().SetShutdownAfterUpload(true);
    const auto isShutdownWaiting = [&] {
        WaitSeconds(30);
        // If the shutdown didn't wait, it would save the catalogue and then begin its countdown.
        Save();
        return Platform().countdowns == 0 && Platform().sleepLocks > 0;
    };
    std::optional<PendingExport> runningExport("export.csv");
    Upload(AddPhotos(1));
    EXPECT_TRUE(isShutdownWaiting()) << "the shutdown doesn't wait for the export";

    // A sync begins, and then the export ends.
    HoldAnswerTo("portal/");
    const auto sync = Macros::Sync().StartAsync();
    ASSERT_TRUE(WaitForHeldRequest());
    runningExport.reset();
    EXPECT_TRUE(isShutdownWaiting()) << "the shutdown doesn't wait for the sync";

    // Start another export, so that the sync can finish before the other upload begins.
    runningExport.emplace("export.csv");
    EXPECT_TRUE(RunUntil([&] { return agency_.SendHeldAnswers(), sync.isReady(); }));
    Queue(AddPhotos(1));
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    runningExport.reset();
    EXPECT_TRUE(isShutdownWaiting()) << "the shutdown doesn't wait for the other upload";

    FinishUpload();
    EXPECT_TRUE(RunUntil([&] { return Platform().shutdowns > 0; }));
    EXPECT_EQ(Platform().countdowns, 1);
}

TEST_F(UploadQueueTest, SwitchingOffAutomaticSubmissionsAffectsOnlyPhotosThatTheUserHasNotQueued) {
    // When the program has uploaded a photo, it queues the photo itself for the submission. If the user switches off
    // such automatic submissions, these photos must leave the queue. But a photo that the user has queued for its
    // submission must still be submitted.
    using enum AssetStatus;
    const auto atFirstSubmission = [](auto action) {
        return Macros::UploadAssets().ActionChanged.connect([=](const QString& text) {
            if (text.startsWith(Env::rsc(Phrase::Submitting)))
                action();
        });
    };
    // Upload four photos, and cancel when the first one is about to be submitted. By then, the program has queued all
    // four for their submission. The first one leaves the queue because of the cancellation, and the others stay there.
    Assets photos = AddPhotos(4);
    Queue(photos);
    {
        const Connection onAction = atFirstSubmission([] { Macros::UploadAssets().Cancel(); });
        UploadQueue();
    }
    ASSERT_EQ(photos[0]->Status(), ReadySubmit);
    ASSERT_EQ(photos[1]->Status(), QueuedSubmit);

    // Now the user queues the first photo for its submission. After a restart, the program must still know that it has
    // queued the other three itself.
    Queue({photos[0]});
    Save();
    RestartWithoutSaving();
    for (auto& photo : photos)
        photo = Dbs::Assets()[photo->ID()];
    const auto& queuedByUser = photos[0];
    const Assets queuedByProgram(photos.begin() + 1, photos.end());

    // The user switches off automatic submissions when the next upload begins to submit a photo.
    {
        const Connection onAction = atFirstSubmission([] { SetSubmitAfterUpload(false); });
        UploadQueue();
    }
    EXPECT_EQ(queuedByUser->Status(), Submitted) << "a photo that the user has queued isn't submitted\n"
                                                 << GetHistoryText();
    for (const auto& photo : queuedByProgram) {
        EXPECT_EQ(photo->Status(), ReadySubmit) << "the photo is still queued, or was submitted\n" << GetHistoryText();
        EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0);
    }
    EXPECT_THAT(Platform().alerts, IsEmpty());

    // The user can still submit such a photo by queueing it.
    Submit({queuedByProgram[1]});
    EXPECT_EQ(queuedByProgram[1]->Status(), Submitted) << GetHistoryText();
}

TEST_F(UploadQueueTest, APhotoThatIsDeletedWhileItsContributionIsCreatedIsNotSubmitted) {
    const auto photo = AddPhotos(1)[0];
    Queue({photo});
    // The upload has asked the portal for a contribution, which is the portal's record of the photo. Before the answer
    // arrives, the user deletes the photo and confirms that.
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("portal/api/contributions"));
    ASSERT_TRUE(photo->IsLocal());
    Platform().answers = {true};
    AssetGrid::CommandExec(AssetGridCommand::Delete, {photo});
    FinishUpload();
    EXPECT_EQ(photo->Status(), AssetStatus::Deleted);
    EXPECT_THAT(Platform().alerts, IsEmpty()) << GetHistoryText();
    for (const auto& contribution : GetPortal()->Contributions())
        EXPECT_EQ(contribution.timesSubmitted, 0);
}

TEST_F(UploadQueueTest, ACancelledPhotoLeavesTheQueueButOneThatIsInterruptedByQuittingStaysQueued) {
    using enum AssetStatus;
    CreateBatchOnPortal();

    // The upload can be interrupted in each of these steps. The photo has another status in each, while it is queued
    // and after it has left the queue.
    const struct {
        const char* step;
        AssetStatus queued, notQueued;
    } cases[] = {{.step = "upload", .queued = Queued, .notQueued = Ready},
                 {.step = "submission", .queued = QueuedSubmit, .notQueued = ReadySubmit},
                 {.step = "resubmission", .queued = QueuedResubmit, .notQueued = ReadyResubmit}};

    for (const auto& [step, queued, notQueued] : cases)
        for (const bool isQuitting : {false, true}) {
            SCOPED_TRACE(testing::Message()
                         << (isQuitting ? "the program quits" : "the user cancels") << " during the " << step);
            const auto photo = AddPhotoQueuedFor(queued);
            ASSERT_TRUE(
                StartUploadAndHoldAnswerTo(queued == Queued ? QString("storage/") : GetContributionPath(*photo)));
            // A program that quits also cancels everything. But before that, it tells the upload to keep its queue.
            if (isQuitting)
                Macros::UploadAssets().CancelButKeepQueue();
            Macros::CancelAll();
            FinishUpload();
            EXPECT_EQ(photo->Status(), isQuitting ? queued : notQueued) << GetHistoryText();
            photo->RemoveFromUploadQueue();
        }
}

TEST_F(UploadQueueTest, ASubmissionWaitsAQuarterOfAnHourForThePortalToReadTheFile) {
    const auto photo = AddPhotos(1)[0];
    TermRefs terms = photo->TermRefs();
    constexpr int ManyKeywords = 45;
    while (terms.Count() < ManyKeywords)
        terms.Add(Dbs::Terms().FindOrAddTerm("word" + QString::number(terms.Count()))->ID());
    photo->SetTermRefs(terms);
    // The portal never gets ready to accept the submission.
    GetPortal()->options.pollsUntilExtracted = 1000;
    Upload({photo});
    // The portal needs half a minute for many keywords. Then the program asks every five seconds, for 15 minutes.
    constexpr size_t MaxPolls = 15 * 60 / 5;
    ASSERT_EQ(clock_.longPauses.size(), 1 + MaxPolls);
    EXPECT_NEAR(double(clock_.longPauses[0]), 30'000, 1000);
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit);
    EXPECT_TRUE(GetHistory().last().contains(Env::rsc(Phrase::PortalDoesNotAcceptYet))) << GetHistoryText();
}

TEST_F(UploadQueueTest, AFileThatThePortalNeverConfirmsIsKeptAndSentAgain) {
    // The program keeps its own copy of a file until the portal has confirmed that it has received the file.
    const auto photo = AddPhotos(1)[0];
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    // After the last part of the file, the program asks the portal to put the parts together. But the portal does
    // nothing, and its answer is empty. (The path of this request contains the photo's ID on the portal. So it is known
    // only now, during the upload.)
    agency_.SetAnswer("portal/api/contributions/" + photo->KRTID() + "/complete", AgencyAnswer::Json("{}"));
    FinishUpload();
    EXPECT_EQ(CountEvents(AppEvent::FileNotMarkedUploaded), 1);
    EXPECT_THAT(Platform().alerts, ElementsAre(MakeAlertText("DSC0815.jpg", Env::rsc(Phrase::PortalDoesNotAcceptYet))));
    EXPECT_TRUE(QFile::exists(photo->LocalCopyFilePath())) << "the copy is deleted, so the file can't be sent again";

    Upload({photo});
    ASSERT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFileOnPortal(*photo), "photo");
}

TEST_F(UploadQueueTest, AnAssetThatWasDeletedOnThePortalIsReportedAndCanBeMoved) {
    // Somebody has deleted an uploaded photo on the web site. When the user then submits it, the program must say so.
    // It advises the user to move the photo to another batch. There, the photo counts as new and is uploaded again.
    using enum AssetStatus;

    const struct {
        const char* name;
        AssetStatus status;
        bool hasRelease = false;
    } cases[] = {{.name = "waiting for its submission", .status = ReadySubmit},
                 {.name = "waiting for the upload of its release", .status = ReadyReleases, .hasRelease = true},
                 {.name = "waiting for its resubmission after a revision", .status = ReadyResubmit}};

    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto photo = AddAsset(*AddBatch(c.name), "Gone", "photo");
        UploadWithoutSubmitting({photo});
        if (c.hasRelease)
            LinkRelease({photo}, *AddRelease("Quay", "signed"));
        photo->SetStatusAndNotify(c.status);
        const QString id = photo->KRTID();
        DeleteOnWebSite(*photo);
        Submit({photo});
        EXPECT_EQ(photo->KRTID(), id) << "the photo counts as new, and would be uploaded to the same batch again";
        EXPECT_EQ(photo->Status(), c.status);
        EXPECT_TRUE(HistoryEndsWith(Phrase::AssetGoneFromPortal)) << GetHistoryText();
        EXPECT_TRUE(photo->AllowMove()) << "the user can't follow the advice";
    }
}

TEST_F(UploadQueueTest, A404ForAPhotoThatThePortalStillListsIsNotReportedAsADeletion) {
    const auto photo = AddPhotos(1)[0];
    UploadWithoutSubmitting({photo});
    // The portal still lists the photo, but a request for it is answered with 404: "not found".
    agency_.SetAnswer(GetContributionPath(*photo), AgencyAnswer::Json("{}", 404));
    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit);
    EXPECT_TRUE(GetHistory().last().contains("Error: 404")) << GetHistoryText();
}

TEST_F(UploadQueueTest, WithoutAValidSignInTheUserIsAlertedAndThePhotosStayQueued) {
    const auto photo = AddPhotos(1)[0];
    Queue({photo});
    // The portal no longer accepts the sign-in.
    agency_.GetService<SimulatedSignInRelay>()->RevokeAllTokens();
    // Screen readers announce this text, and read the alert, too.
    QStringList announced;
    const Connection onAnnouncement =
        Macros::UploadAssets().Announced.connect([&](const QString& text) { announced << text; });
    const Failure failure = WaitFor(StartUpload());
    EXPECT_TRUE(failure) << "the upload reports no failure";
    EXPECT_EQ(photo->Status(), AssetStatus::Queued);
    EXPECT_FALSE(Macros::UploadAssets().Running());
    EXPECT_THAT(Platform().alerts, ElementsAre("The upload could not be started.\n" + APIKRTAuthException().Message()));
    EXPECT_THAT(announced, IsEmpty()) << "screen readers announce the failure twice";
}

TEST_F(UploadQueueTest, ASignOutEndsTheUploadAndLeavesAllPhotosQueued) {
    CreateBatchOnPortal();
    const size_t contributionsBefore = GetPortal()->Contributions().size();
    const auto photos = AddPhotos(3);
    for (const bool isRefused : {false, true}) {
        SCOPED_TRACE(isRefused ? "the portal no longer accepts the sign-in" : "the user signs out");
        Queue(photos);
        ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
        if (isRefused)
            agency_.GetService<SimulatedSignInRelay>()->RevokeAllTokens();
        else
            SignOut();
        FinishUpload();
        for (const auto& photo : photos)
            EXPECT_EQ(photo->Status(), AssetStatus::Queued) << GetHistoryText();
        // Before a failed step is repeated, there is a pause of three seconds.
        constexpr qint64 RetryPauseMs = 3'000;
        EXPECT_THAT(clock_.longPauses, testing::Not(testing::Contains(RetryPauseMs)))
            << "the upload is repeated although nobody is signed in";
        EXPECT_THAT(std::exchange(Platform().alerts, {}),
                    ElementsAre(MakeAlertText("DSC0815.jpg", APIKRTAuthException().Message(), 3)));
        SignIn(agency_);
    }

    // After the next sign-in, an upload submits all of them.
    Upload(photos);
    for (const auto& photo : photos)
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetPortal()->Contributions().size(), contributionsBefore + photos.size())
        << "the interrupted uploads have left something on the portal";
}

} // namespace
} // namespace Velmora
