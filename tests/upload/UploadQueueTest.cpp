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

    const std::shared_ptr<Batch> batch_ = AddBatch("Photos");
};

TEST_F(UploadQueueTest, TheTotalProgressAdvancesWithEachFile) {
    std::vector<int> progress;
    const Connection onProgress = Macros::UploadAssets().Progressed.connect([&](int p) {
        if (p > 0 && (progress.empty() || progress.back() != p))
            progress.push_back(p);
    });
    QStringList endTexts;
    const Connection onEnd = Macros::UploadAssets().Ended.connect([&](const QString& text) { endTexts << text; });
    Upload(AddPhotos(2));
    // Each of the two photos counts 40 % for its file and 10 % for its submission.
    EXPECT_THAT(progress, ElementsAre(40, 80, 90, 100));
    EXPECT_EQ(endTexts, QStringList(Env::rsc(Phrase::UploadEnded)));
}

TEST_F(UploadQueueTest, TenPhotosAreUploadedAtOnceButAVideoAlone) {
    Dbs::Options().Set(Switch::ForceSequentialFileUpload, false);
    SetSubmitAfterUpload(false);
    Assets assets = AddPhotos(14);
    // The video has two parts. Only the last two photos follow it in the queue.
    const auto video = AddAsset(*AddBatch("Films", BatchType::Video), "Waves", MakeRandomBytes(2 * AWS::ChunkSize));
    assets.insert(assets.begin() + 12, video);

    // How many assets are being uploaded whenever another upload starts.
    std::vector<int> runningCounts;
    std::vector<int> progress;
    const Connection onAction = Macros::UploadAssets().ActionChanged.connect([&](const QString& action) {
        if (action.startsWith("Uploading: "))
            runningCounts.push_back(int(std::ranges::count_if(assets, &Asset::IsUploading)));
    });
    const Connection onProgress = Macros::UploadAssets().Progressed.connect([&](int p) { progress.push_back(p); });

    // The first photo waits for the storage, so the next ones start before it has finished.
    Queue(assets);
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    EXPECT_EQ(Platform().sleepLocks, 1) << "the computer may go to sleep during the upload";
    FinishUpload();
    ASSERT_EQ(runningCounts.size(), assets.size()) << GetHistoryText();
    EXPECT_EQ(std::ranges::max(runningCounts), 10);
    EXPECT_THAT(std::vector(runningCounts.end() - 2, runningCounts.end()), ElementsAre(1, 1))
        << "another asset is uploaded beside the video";
    EXPECT_THAT(progress, testing::Contains(50)) << "the first of the video's two parts isn't shown as half of it";
    EXPECT_THAT(std::vector(progress.end() - 3, progress.end()), ElementsAre(94, 100, 0));
    for (const auto& asset : assets)
        EXPECT_EQ(asset->Status(), AssetStatus::ReadySubmit);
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
    const auto photo = AddPhotos(1)[0];
    // The storage fails whenever it gets the file.
    agency_.SetAnswer("storage/", AgencyAnswer{500, "Disk error"});
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Ready);
    EXPECT_TRUE(photo->IsLocal());
    EXPECT_THAT(GetPortal()->Contributions(), IsEmpty());

    constexpr qint64 FirstPauseMs = 3'000, SecondPauseMs = 10'000;
    EXPECT_THAT(clock_.longPauses, ElementsAre(FirstPauseMs, SecondPauseMs));
    constexpr int Uploads = 3, AttemptsPerChunk = 3, RequestsPerAttempt = 2;
    EXPECT_EQ(CountFileRequests(), Uploads * AttemptsPerChunk * RequestsPerAttempt);
    EXPECT_EQ(agency_.CountRequests("upload-proxy"), 0);
    EXPECT_THAT(Platform().alerts,
                ElementsAre(MakeAlertText("DSC0815.jpg", "500 " + Env::rsc(Phrase::FileNotSentToStorage))));
    ASSERT_EQ(GetHistory().size(), 1 + Uploads) << "the history lacks the new batch or an attempt\n"
                                                << GetHistoryText();
    EXPECT_TRUE(GetHistory()[3].startsWith("Uploading again: Photo 0 (DSC0815.jpg) = Error: ")) << GetHistoryText();
    EXPECT_TRUE(GetHistory()[3].contains(Env::rsc(Phrase::FileNotSentToStorage))) << GetHistoryText();

    // The storage has several regions. After a failure, the program tries another one.
    QStringList regions;
    for (const auto& request : agency_.Requests("portal/api/contributions"))
        if (request.method == "POST")
            regions << QJsonDocument::fromJson(request.body)["upload_bucket"].toString();
    const QString backup = Dbs::Options().UploadRegionBucket(AssetType::Photo, true);
    EXPECT_THAT(regions, ElementsAre("virginia", backup, backup));
}

TEST_F(UploadQueueTest, AnExpiredStorageAddressIsReplacedByANewOne) {
    // The portal gives the program an address for each part of a file. The storage answers 403 if it has expired.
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

    // The document of a release gets a new address, too.
    agency_.ClearAnswersAndFaults();
    const auto photo = AddPhotos(1)[0];
    UploadWithoutSubmitting({photo});
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    for (const char* path : {"storage/", "upload-proxy"})
        agency_.SetAnswer(path, refusal, 1);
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
    // A contribution is the portal's record of a photo. An upload creates it first, and then sends the file.
    CreateBatchOnPortal();
    const auto addContribution = [&](bool hasFile) {
        const auto portal = GetPortal();
        auto& batch = portal->Batch(batch_->KRTID());
        return portal->Add(batch, PortalContribution{.fields = batch.contributions[0].fields, .hasFile = hasFile}).id;
    };
    // With the first photo and the two empty contributions below, the batch has 100 contributions, so it is full.
    for (int i = 0; i < 97; ++i)
        addContribution(true);
    addContribution(false);
    const auto photos = AddPhotos(4);
    // This photo has asked for a contribution, but the answer was lost. So the empty contribution is abandoned.
    photos[3]->SetPartlyUploadedAndNotify(true);
    // The other empty contribution belongs to a photo that is being uploaded.
    photos[2]->SetKRTIDAndNotify(addContribution(false));
    photos[2]->SetUploadPercentageAndNotify(1);

    // Only one place can be made, so the batch has room for the first photo, and not for the second one.
    Upload({photos[0], photos[1]});
    EXPECT_EQ(photos[0]->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(photos[1]->Status(), AssetStatus::Ready);
    EXPECT_TRUE(GetHistory()[1].endsWith(Env::rsc(Phrase::NoUploadToFullBatch, "Photos"))) << GetHistoryText();
    EXPECT_TRUE(HasContribution(photos[2]->KRTID())) << "the contribution of a running upload was deleted";
}

TEST_F(UploadQueueTest, OnlyTheRestOfAnInterruptedUploadIsDeletedToMakeRoomInAFullBatch) {
    // Five photos are uploaded. The portal's record of each one is called a contribution.
    const auto photos = AddPhotos(5);
    UploadWithoutSubmitting(photos);
    const auto &refused = photos[0], &revised = photos[1], &unconfirmed = photos[2], &interrupted = photos[3];
    interrupted->SetPartlyUploadedAndNotify(true);
    // The fifth contribution belongs to another computer, so this one doesn't know its ID.
    const QString elsewhereID = photos[4]->KRTID();
    photos[4]->SetKRTIDAndNotify({});
    // Fill the batch.
    while (int(GetPortal()->Contributions().size()) < batch_->MaxAssetCount())
        GetPortal()->Add(GetPortal()->Batch(batch_->KRTID()), PortalContribution{.hasFile = true});

    // The portal describes the five contributions in this way. All but the first one look as if they had no file.
    const std::pair<QString, const char*> descriptions[] = {
        // It has its file, although a text was refused.
        {refused->KRTID(), R"("file_uploaded": true, "errors": {"caption": ["no"]})"},
        // It was submitted, and is getting another file.
        {revised->KRTID(), R"("file_uploaded": false, "submitted_at": "2020-03-14T12:00:00Z")"},
        // Its file has arrived, but the portal has not confirmed that yet.
        {unconfirmed->KRTID(), R"("file_uploaded": false)"},
        // Its upload was interrupted. Only this one may be deleted.
        {interrupted->KRTID(), R"("file_uploaded": false)"},
        // Another computer is uploading it.
        {elsewhereID, R"("file_uploaded": false, "file_name": "DSC0815.jpg")"},
    };
    QStringList list;
    for (const auto& [id, description] : descriptions)
        list << QStringLiteral(R"({"id": "%1", "status": "open", %2})").arg(id, description);
    agency_.SetAnswer("portal/api/batches/" + batch_->KRTID() + "/contributions",
                      AgencyAnswer::Json('[' + list.join(',').toUtf8() + ']'), 1);

    WaitFor(BatchOnKRT::UpdateFromKRTAndCleanupIfNeededAsync(batch_->ID(), {}, {}));
    EXPECT_TRUE(HasContribution(refused->KRTID()));
    EXPECT_TRUE(HasContribution(revised->KRTID()));
    EXPECT_TRUE(HasContribution(unconfirmed->KRTID()));
    EXPECT_FALSE(HasContribution(interrupted->KRTID())) << "nothing was deleted, so the batch is still full";
    EXPECT_TRUE(HasContribution(elsewhereID)) << "the upload of another computer was deleted";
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

    // Once the photo has left the queue, the user changes the type: the batch is now for editorial photos. The portal
    // can't change the type of its batch, so the program must create another one there.
    photos[0]->RemoveFromUploadQueue();
    EXPECT_EQ(batch_->CanMoveToBatchTypeStr(BatchType::EditorialPhoto), "");
    const auto copy = std::make_shared<Batch>(*batch_);
    copy->Change([](BatchFields& f) { f.Type = BatchType::EditorialPhoto; });
    Dbs::Batches().AddOrUpdate(copy);
    WaitFor(MoveAsset(photos[0]->ID(), batch_->ID()));
    Queue(photos);
    FinishUpload();
    EXPECT_EQ(batch_->Type(), BatchType::EditorialPhoto);
    ASSERT_EQ(GetPortal()->Contributions().size(), 1U) << GetHistoryText();
    EXPECT_EQ(GetPortal()->GetBatchOfContributionOrRelease(photos[0]->KRTID()).Type(),
              PortalProtocol::SubmissionType::LumbreEditorial);
    // The history shows that two batches were created.
    for (const BatchType type : {BatchType::Photo, BatchType::EditorialPhoto})
        EXPECT_THAT(GetHistoryText(), testing::HasSubstr((": " + Batch::TypeAsStr(type) + ", ").toStdString()));
}

TEST_F(UploadQueueTest, APhotoThatWaitsForADecisionOfTheUserHoldsUpNoOther) {
    CreateBatchOnPortal();
    for (const bool isSubmission : {false, true})
        for (const bool isCancelled : {false, true}) {
            SCOPED_TRACE(testing::Message()
                         << "the user decides during " << (isSubmission ? "the submission" : "the upload")
                         << (isCancelled ? ", and then cancels it" : ""));
            const auto photos = AddPhotos(3);
            const auto& photo = photos[0];
            if (isSubmission)
                UploadWithoutSubmitting({photo});
            Queue(photos);
            ASSERT_TRUE(StartUploadAndHoldAnswerTo(isSubmission ? "portal/api/batches/" : "storage/"));
            // The user opens a dialog to choose a release, and takes a long time.
            std::optional<PendingUserDecision> decision(photo->ID());
            agency_.SendHeldAnswers();
            const auto isSubmitted = [](const auto& asset) { return asset->Status() == AssetStatus::Submitted; };
            EXPECT_TRUE(RunUntil([&] { return isSubmitted(photos[1]) && isSubmitted(photos[2]); }, 30))
                << GetHistoryText();
            // The upload also goes on with a photo that is queued later.
            const auto late = AddPhotos(1)[0];
            Queue({late});
            EXPECT_TRUE(RunUntil([&] { return isSubmitted(late); }, 30)) << GetHistoryText();
            EXPECT_TRUE(photo->IsUploading() && !upload_->isReady()) << "the upload doesn't wait for the user";

            if (isCancelled)
                Macros::UploadAssets().Cancel();
            else
                decision.reset();
            FinishUpload();
            EXPECT_EQ(isSubmitted(photo), !isCancelled) << GetHistoryText();
            EXPECT_EQ(photo->IsInQueue() || photo->SubmissionInDoubt(), false);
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
    const auto platform = std::make_shared<PlatformWithOpenDialog>();
    Env::Current().Platform = platform;
    Dbs::Options().Set(Switch::ForceSequentialFileUpload, true);
    CreateBatchOnPortal();
    // The user can paste the title of this photo into others.
    const auto source = AddPhotos(1)[0];
    EditTitle(source, "Pasted");
    Env::Current().ClipboardAsset = source->ID();
    for (const auto command : {AssetGridCommand::Delete, AssetGridCommand::Paste})
        for (const bool isConfirmed : {false, true}) {
            SCOPED_TRACE(testing::Message() << (command == AssetGridCommand::Delete ? "delete" : "paste")
                                            << (isConfirmed ? ", confirmed" : ", cancelled"));
            const auto photos = AddPhotos(3);
            const auto &begun = photos[0], &waiting = photos[1], &last = photos[2];
            UploadWithoutSubmitting(photos);
            Queue(photos);
            // The submission of the first photo has begun when the user chooses the command for the first two.
            ASSERT_TRUE(StartUploadAndHoldAnswerTo("portal/api/batches/"));
            ASSERT_TRUE(begun->IsUploading() && !waiting->IsUploading());
            platform->isConfirmed = isConfirmed;
            // While the dialog is open, the upload must submit only the last photo.
            platform->whileDialogIsOpen = [&] {
                agency_.SendHeldAnswers();
                EXPECT_TRUE(RunUntil([&] { return last->Status() == AssetStatus::Submitted; }, 30)) << GetHistoryText();
                EXPECT_TRUE(begun->IsInQueue() && waiting->IsInQueue()) << GetHistoryText();
            };
            AssetGrid::CommandExec(command, {begun, waiting});
            FinishUpload();

            const bool isDeleted = isConfirmed && command == AssetGridCommand::Delete;
            const bool isPasted = isConfirmed && command == AssetGridCommand::Paste;
            for (const auto& photo : {begun, waiting}) {
                EXPECT_EQ(photo->IsDeleted(), isDeleted);
                EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, isDeleted ? 0 : 1) << GetHistoryText();
                EXPECT_EQ(GetTitleOnPortal(*photo) == "Pasted", isPasted);
            }
            EXPECT_THAT(platform->alerts, IsEmpty()) << GetHistoryText();
        }
}

TEST_F(UploadQueueTest, APhotoThatGetsANewFileIsNotSubmittedWhileADialogAsksWhetherToDeleteIt) {
    const auto platform = std::make_shared<PlatformWithOpenDialog>();
    Env::Current().Platform = platform;
    QImage picture(2000, 1500, QImage::Format_RGB32);
    picture.fill(Qt::blue);
    ASSERT_TRUE(picture.save(GetTempPath("new.jpg")));
    for (const bool isBatch : {false, true}) {
        SCOPED_TRACE(isBatch ? "the batch is deleted" : "the photos are deleted");
        const auto photo = AddAsset(*AddBatch(isBatch ? "Boats" : "Quays"), "Harbor", isBatch ? "boats" : "quays");
        Queue({photo});
        // The user replaces the file, and then chooses "Delete". The dialog is open while the program reads the new
        // file.
        Macros::ReImportAsset().Request(photo->ID(), GetTempPath("new.jpg"));
        upload_ = StartUpload();
        platform->whileDialogIsOpen = [&] {
            EXPECT_TRUE(RunUntil([&] { return photo->IsInQueue(); })) << GetHistoryText();
            EXPECT_FALSE(RunUntil([&] { return photo->Status() == AssetStatus::Submitted; }, 1)) << GetHistoryText();
        };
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
    const auto platform = std::make_shared<PlatformWithOpenDialog>();
    platform->isConfirmed = true;
    Env::Current().Platform = platform;
    Dbs::Options().Set(Switch::ForceSequentialFileUpload, true);
    for (const bool isBatch : {false, true}) {
        SCOPED_TRACE(isBatch ? "the batch is deleted" : "the photos are deleted");
        const auto others = AddPhotos(2);
        const auto batch = AddBatch(isBatch ? "Boats" : "Quays");
        WaitFor(BatchOnKRT::CreateOnKRTWithRetriesAsync(batch->ID(), {}));
        // The program deletes so many photos in several steps, and the upload goes on in between.
        Assets photos;
        while (photos.size() < 3 * MaxAssetsWithoutYield)
            photos.push_back(Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*batch), true));
        // Queue them between two other photos.
        Queue({others[0]});
        for (const auto& photo : photos)
            photo->MoveToUploadQueue(true);
        Queue({others[1]});
        ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
        // While a dialog asks for a confirmation, the upload goes on with the last photo.
        platform->whileDialogIsOpen = [&] {
            agency_.SendHeldAnswers();
            const auto isDone = [&] { return !others[1]->IsInQueue() && !others[1]->IsUploading(); };
            EXPECT_TRUE(RunUntil(isDone, 30)) << GetHistoryText();
        };
        if (isBatch)
            BatchGrid::CommandExec(BatchGridCommand::Delete, {batch});
        else
            AssetGrid::CommandExec(AssetGridCommand::Delete, photos);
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

        // While the user types, the program asks again and again whether it may submit the photo.
        int queryCount = 0;
        bool isTyping = true;
        const Connection onEditAskedFor = Dbs::UndoHandler().EditQueried.connect(
            [&](const QUuid&, bool& isHeldBack) { ++queryCount, isHeldBack |= isTyping; });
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
    const auto photos = AddPhotos(13);
    UploadWithoutSubmitting(photos);
    Queue(photos);
    // The user types a title for all photos but the last one.
    bool isTyping = true;
    const Connection onEditAskedFor = Dbs::UndoHandler().EditQueried.connect(
        [&](const QUuid& id, bool& isHeldBack) { isHeldBack |= isTyping && id != photos.back()->ID(); });
    upload_ = StartUpload();
    // At most ten submissions can wait for the user. No other one starts until then.
    constexpr int MaxWaiting = 10;
    const auto countStarted = [&] { return std::ranges::count_if(photos, &Asset::IsUploading); };
    EXPECT_TRUE(RunUntil([&] { return countStarted() == MaxWaiting; }, 30));
    EXPECT_FALSE(RunUntil([&] { return countStarted() != MaxWaiting; }, 1));

    // When the user has finished, the first photo is submitted. Hold the answer to its next request.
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

TEST_F(UploadQueueTest, TheComputerShutsDownOnceAfterAnUploadIfTheUserHasAskedForIt) {
    auto& admin = Dbs::Admin();
    CreateBatchOnPortal();
    admin.SetShutdownAfterUpload(true);
    UploadQueue();
    EXPECT_TRUE(admin.ShutdownAfterUpload()) << "the option is switched off although nothing was uploaded";

    for (const bool isConfirmed : {false, true}) {
        SCOPED_TRACE(isConfirmed ? "the countdown runs out" : "the user cancels the countdown");
        admin.SetShutdownAfterUpload(true);
        Platform().confirmsShutdown = isConfirmed;
        Upload(AddPhotos(1));
        EXPECT_TRUE(RunUntil([&] { return !admin.ShutdownAfterUpload() && !admin.DiskDirty() && !Dbs::IsSaving(); }))
            << "the next upload would shut down the computer, too";
        EXPECT_EQ(Platform().countdowns, 1 + isConfirmed);
        EXPECT_EQ(Platform().shutdowns, int(isConfirmed));
    }
    // After a power failure, the next start must not shut down the computer later.
    admin.SetShutdownAfterUpload(true);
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
    CreateBatchOnPortal();
    Dbs::Admin().SetShutdownAfterUpload(true);
    std::optional<PendingExport> runningExport("export.csv");
    const auto waitsForOtherWork = [&] {
        WaitSeconds(30);
        return Platform().countdowns == 0 && Platform().sleepLocks > 0;
    };
    Upload(AddPhotos(1));
    EXPECT_TRUE(waitsForOtherWork()) << "the shutdown doesn't wait for the export";

    // The export finishes while a sync is running.
    HoldAnswerTo("portal/");
    const auto sync = Macros::Sync().StartAsync();
    ASSERT_TRUE(WaitForHeldRequest());
    runningExport.reset();
    EXPECT_TRUE(waitsForOtherWork()) << "the shutdown doesn't wait for the sync";

    // The sync finishes while another upload is running.
    Queue(AddPhotos(1));
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    EXPECT_TRUE(RunUntil([&] { return agency_.SendHeldAnswers(), sync.isReady(); }));
    FinishUpload();
    EXPECT_TRUE(RunUntil([&] { return Platform().shutdowns > 0; }));
    EXPECT_EQ(Platform().countdowns, 1);
}

TEST_F(UploadQueueTest, SwitchingOffAutomaticSubmissionsAffectsOnlyPhotosThatTheUserHasNotQueued) {
    using enum AssetStatus;
    const auto atFirstSubmission = [](auto action) {
        return Macros::UploadAssets().ActionChanged.connect([=](const QString& text) {
            if (text.startsWith(Env::rsc(Phrase::Submitting)))
                action();
        });
    };
    // The upload sends all photos, and queues them for their submission. The user cancels when the first one is about
    // to be submitted.
    Assets photos = AddPhotos(4);
    Queue(photos);
    {
        const Connection onAction = atFirstSubmission([] { Macros::UploadAssets().Cancel(); });
        UploadQueue();
    }
    ASSERT_EQ(photos[0]->Status(), ReadySubmit);
    ASSERT_EQ(photos[1]->Status(), QueuedSubmit);

    // The user queues the first photo again. After a restart, the program must still know that it has queued the others
    // itself.
    Queue({photos[0]});
    Save();
    RestartWithoutSaving();
    for (auto& photo : photos)
        photo = Dbs::Assets()[photo->ID()];

    // The next upload begins to submit the first photo. Then the user switches off automatic submissions.
    {
        const Connection onAction = atFirstSubmission([] { SetSubmitAfterUpload(false); });
        UploadQueue();
    }
    EXPECT_EQ(photos[0]->Status(), Submitted) << "a photo that the user has queued isn't submitted\n"
                                              << GetHistoryText();
    for (const size_t i : {1, 2, 3}) {
        EXPECT_EQ(photos[i]->Status(), ReadySubmit) << GetHistoryText();
        EXPECT_EQ(GetFromPortal(*photos[i]).timesSubmitted, 0);
    }
    EXPECT_THAT(Platform().alerts, IsEmpty());
    Submit({photos[2]});
    EXPECT_EQ(photos[2]->Status(), Submitted) << GetHistoryText();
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

    // The status of a photo during each step of an upload, and after its cancellation.
    const struct {
        AssetStatus queued, cancelled;
    } steps[] = {{.queued = Queued, .cancelled = Ready},
                 {.queued = QueuedSubmit, .cancelled = ReadySubmit},
                 {.queued = QueuedResubmit, .cancelled = ReadyResubmit}};

    for (const auto& [queued, cancelled] : steps)
        for (const bool isEnd : {false, true}) {
            SCOPED_TRACE(testing::Message()
                         << "status " << int(queued) << (isEnd ? ", the program quits" : ", the user cancels"));
            const auto photo = AddPhotos(1)[0];
            // Bring the photo to this status.
            if (queued != Queued) {
                SetSubmitAfterUpload(queued == QueuedResubmit);
                Upload({photo});
            }
            if (queued == QueuedResubmit) {
                SendBackToRevise(*photo);
                EditTitle(photo, "Quay");
            }
            Queue({photo});
            EXPECT_EQ(photo->Status(), queued);

            // The upload works on the photo when the user cancels it or quits.
            ASSERT_TRUE(
                StartUploadAndHoldAnswerTo(queued == Queued ? QString("storage/") : GetContributionPath(*photo)));
            if (isEnd)
                Macros::UploadAssets().CancelButKeepQueue();
            Macros::CancelAll();
            FinishUpload();
            EXPECT_EQ(photo->Status(), isEnd ? queued : cancelled) << GetHistoryText();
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
    const auto photo = AddPhotos(1)[0];
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    // When the program reports that the file is complete, the portal's answer is empty, and nothing happens there.
    agency_.SetAnswer("portal/api/contributions/" + photo->KRTID() + "/complete", AgencyAnswer::Json("{}"));
    FinishUpload();
    EXPECT_EQ(CountEvents(AppEvent::FileNotMarkedUploaded), 1);
    EXPECT_THAT(Platform().alerts, ElementsAre(MakeAlertText("DSC0815.jpg", Env::rsc(Phrase::PortalDoesNotAcceptYet))));

    Upload({photo});
    ASSERT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFileOnPortal(*photo), "photo");
}

TEST_F(UploadQueueTest, AnAssetThatWasDeletedOnThePortalIsReportedAndCanBeMoved) {
    using enum AssetStatus;
    for (const AssetStatus status : {ReadySubmit, ReadyReleases, ReadyResubmit}) {
        const auto photo = AddAsset(*AddBatch("Photos " + QString::number(int(status))), "Gone", "photo");
        UploadWithoutSubmitting({photo});
        if (status == ReadyReleases)
            LinkRelease({photo}, *AddRelease("Quay", "signed"));
        photo->SetStatusAndNotify(status);
        SCOPED_TRACE(photo->StatusStr().toStdString());
        const QString id = photo->KRTID();
        DeleteOnWebSite(*photo);
        Submit({photo});
        EXPECT_EQ(photo->KRTID(), id) << "the photo counts as new, and would be uploaded to the same batch again";
        EXPECT_EQ(photo->Status(), status);
        EXPECT_TRUE(HistoryEndsWith(Phrase::AssetGoneFromPortal)) << GetHistoryText();
        EXPECT_TRUE(photo->AllowMove());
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
    QStringList announced;
    const Connection onEnd = Macros::UploadAssets().Ended.connect([&](const QString& text) { announced << text; });
    EXPECT_TRUE(WaitFor(StartUpload())) << "the upload reports no failure";
    EXPECT_THAT(announced, IsEmpty()) << "screen readers announce the failure twice, since they also read the alert";
    EXPECT_EQ(photo->Status(), AssetStatus::Queued);
    EXPECT_FALSE(Macros::UploadAssets().Running());
    EXPECT_THAT(Platform().alerts, ElementsAre("The upload could not be started.\n" + APIKRTAuthException().Message()));
}

TEST_F(UploadQueueTest, ASignOutEndsTheUploadAndLeavesAllPhotosQueued) {
    CreateBatchOnPortal();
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
    Upload(photos);
    for (const auto& photo : photos)
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetPortal()->Contributions().size(), 1U + photos.size());
}

} // namespace
} // namespace Velmora
