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

/// How a run orders its work, when it tries again, and how it ends.
class UploadQueueTest : public UploadTest {
protected:
    Assets AddPhotos(int count) {
        Assets photos;
        for (int i = 0; i < count; ++i)
            photos.push_back(AddAsset(*batch_, "Photo " + QString::number(i), "photo"));
        return photos;
    }

    /// What the user is told after a run with one failure.
    static QString MakeAlertText(const QString& name, const QString& reason, int queuedCount = 0) {
        QStringList lines{Env::rsc(Phrase::UploadPartlyFailed, 1), Env::rsc(Phrase::HistoryShowsWhy),
                          "• " + name + ": " + reason};
        if (queuedCount > 0)
            lines << Env::rsc(Phrase::StillQueued, queuedCount);
        return lines.join('\n');
    }

    /// The batch comes to the portal with a first photo.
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
    EXPECT_THAT(progress, ElementsAre(40, 80, 90, 100));
    EXPECT_EQ(endTexts, QStringList(Env::rsc(Phrase::UploadEnded)));
}

TEST_F(UploadQueueTest, TenPhotosAreUploadedAtOnceButAVideoAlone) {
    Dbs::Options().Set(Switch::ForceSequentialFileUpload, false);
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    Assets assets = AddPhotos(14);
    const auto video = AddAsset(*AddBatch("Films", BatchType::Video), "Waves", MakeRandomBytes(2 * AWS::ChunkSize));
    assets.insert(assets.begin() + 12, video);
    std::vector<int> inFlight, progress;
    const Connection onAction = Macros::UploadAssets().ActionChanged.connect([&](const QString& action) {
        if (action.startsWith("Uploading: "))
            inFlight.push_back(int(std::ranges::count_if(assets, &Asset::IsUploading)));
    });
    const Connection onProgress = Macros::UploadAssets().Progressed.connect([&](int p) { progress.push_back(p); });

    // The first one waits for the storage, and the others have long been started by the time that it answers.
    Queue(assets);
    ASSERT_TRUE(StartUploadAndHoldAnswer(1, "storage/"));
    EXPECT_EQ(Platform().sleepLocks, 1);
    FinishUpload();
    ASSERT_EQ(inFlight.size(), 15U) << GetHistoryText();
    EXPECT_EQ(std::ranges::max(inFlight), 10);
    EXPECT_THAT(std::vector(inFlight.end() - 2, inFlight.end()), ElementsAre(1, 1));
    EXPECT_THAT(progress, testing::Contains(50)) << "of the video's two parts";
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
    agency_.SetAnswer("storage/", AgencyAnswer{500, "Disk error"});
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Ready);
    EXPECT_TRUE(photo->IsLocal());
    EXPECT_THAT(GetPortal()->Contributions(), IsEmpty());
    EXPECT_THAT(clock_.longPauses, ElementsAre(3000, 10000));
    EXPECT_EQ(agency_.CountRequests("storage/"), 3 * 3 * 2);
    EXPECT_EQ(agency_.CountRequests("upload-proxy"), 0);
    EXPECT_THAT(Platform().alerts,
                ElementsAre(MakeAlertText("DSC0815.jpg", "500 " + Env::rsc(Phrase::FileNotSentToStorage))));
    ASSERT_EQ(GetHistory().size(), 4);
    EXPECT_TRUE(GetHistory()[3].startsWith("Uploading again: Photo 0 (DSC0815.jpg) = Error: ")) << GetHistoryText();
    EXPECT_TRUE(GetHistory()[3].contains(Env::rsc(Phrase::FileNotSentToStorage))) << GetHistoryText();

    QStringList buckets;
    for (const auto& request : agency_.Requests("portal/api/contributions"))
        if (request.method == "POST")
            buckets << QJsonDocument::fromJson(request.body)["upload_bucket"].toString();
    const QString backup = Dbs::Options().UploadRegionBucket(AssetType::Photo, true);
    EXPECT_THAT(buckets, ElementsAre("virginia", backup, backup));
}

TEST_F(UploadQueueTest, AnExpiredStorageAddressIsReplacedByANewOne) {
    const auto refusal = AgencyAnswer::Json("{}", 403);

    const struct {
        const char* path;
        int refusals;
        AssetStatus status;
        int addresses;
    } cases[] = {
        {"storage/", 1, AssetStatus::Submitted, 2},
        {"storage/", 2, AssetStatus::Submitted, 3},
        {"storage/", 3, AssetStatus::Ready, 3},
        // The portal's own no is final.
        {"portal/api/contributions/", 9, AssetStatus::Ready, 1},
    };

    CreateBatchOnPortal();
    for (const auto& [path, refusals, status, addresses] : cases) {
        SCOPED_TRACE(path + std::to_string(refusals));
        const auto photo = AddPhotos(1)[0];
        const auto countAddressRequests = [&] {
            return std::ranges::count_if(agency_.Requests("portal/api/contributions/"),
                                         [](const auto& request) { return request.path.endsWith("/authorize"); });
        };
        const auto before = countAddressRequests();
        agency_.ClearAnswersAndFaults();
        agency_.SetAnswer(path, refusal, refusals);
        Upload({photo});
        EXPECT_EQ(photo->Status(), status) << GetHistoryText();
        EXPECT_EQ(countAddressRequests() - before, addresses);
    }

    agency_.ClearAnswersAndFaults();
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    const auto photo = AddPhotos(1)[0];
    Upload({photo});
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    for (const char* path : {"storage/", "upload-proxy"})
        agency_.SetAnswer(path, refusal, 1);
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
}

TEST_F(UploadQueueTest, FilesGoThroughTheProxyIfTheStorageCannotBeReached) {
    const auto photo = AddPhotos(1)[0];
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    Dbs::Options().Set(Switch::AllowAWSAssetProxy, true);
    agency_.SetAnswer("storage/", AgencyAnswer::Unavailable());
    Upload({photo});
    ASSERT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetPortal()->File(photo->KRTID()), "photo");
    EXPECT_EQ(CountEvents(AppEvent::ChunkNotUploaded), 2);
    EXPECT_EQ(CountEvents(AppEvent::StorageProxyUsed), 2);
}

TEST_F(UploadQueueTest, AFailureThatNoRetryCanFixIsReportedAtOnce) {
    CreateBatchOnPortal();
    const auto expectRefusal = [&](const QString& reason) {
        const auto photo = AddPhotos(1)[0];
        Dbs::History().Clear();
        Upload({photo});
        EXPECT_EQ(photo->Status(), AssetStatus::Ready);
        EXPECT_TRUE(photo->IsLocal() && QFile::exists(photo->LocalCopyFilePath()));
        EXPECT_THAT(GetHistory(), ElementsAre("Upload – Photo: Photo 0 (DSC0815.jpg) = Error: " + reason))
            << GetHistoryText();
    };
    GetPortal()->options.unreadableFileCount = 1;
    expectRefusal(Env::rsc(Phrase::PortalCannotUseUploadedFile));
    GetPortal()->Batch(batch_->KRTID()).closed = true;
    expectRefusal(Env::rsc(Phrase::NoUploadToClosedBatch, "Photos"));
}

TEST_F(UploadQueueTest, AbandonedContributionsAreDeletedToMakeRoomInAFullBatch) {
    CreateBatchOnPortal();
    const auto add = [&](bool hasFile) {
        const auto portal = GetPortal();
        auto& batch = portal->Batch(batch_->KRTID());
        return portal->Add(batch, PortalContribution{.fields = batch.contributions[0].fields, .hasFile = hasFile}).id;
    };
    for (int i = 0; i < 97; ++i)
        add(true);
    add(false);
    const auto photos = AddPhotos(4);
    // Nobody has told this one that it was made.
    photos[3]->SetCorePartlyUploaded(true);
    // Another upload is filling this one.
    photos[2]->SetCoreKRTID(add(false));
    photos[2]->SetCoreUploadPercentage(1);

    Upload({photos[0], photos[1]});
    EXPECT_EQ(photos[0]->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(photos[1]->Status(), AssetStatus::Ready);
    EXPECT_TRUE(GetHistory()[1].endsWith(Env::rsc(Phrase::NoUploadToFullBatch, "Photos"))) << GetHistoryText();
    EXPECT_NO_THROW(GetContribution(*photos[2]));
}

TEST_F(UploadQueueTest, ContributionsThatAreStillNeededAreNotDeletedToMakeRoomInAFullBatch) {
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    const auto photos = AddPhotos(5);
    Upload(photos);
    // An upload was cut short there, and another one goes on elsewhere.
    photos[3]->SetCorePartlyUploaded(true);
    const QString elsewhere = photos[4]->KRTID();
    photos[4]->SetCoreKRTID({});
    for (int i = 0; i < 95; ++i) {
        const auto portal = GetPortal();
        portal->Add(portal->Batch(batch_->KRTID()), PortalContribution{.hasFile = true});
    }
    const QStringList answers{R"("file_uploaded": true, "errors": {"caption": ["no"]})",
                              R"("file_uploaded": false, "submitted_at": "2020-03-14T12:00:00Z")",
                              R"("file_uploaded": false)", // The portal is late to confirm it.
                              R"("file_uploaded": false)", R"("file_uploaded": false, "file_name": "DSC0815.jpg")"};
    QStringList list;
    for (size_t i = 0; i < photos.size(); ++i)
        list << QStringLiteral(R"({"id": "%1", "status": "open", %2})")
                    .arg(photos[i]->IsOnKRT() ? photos[i]->KRTID() : elsewhere, answers[qsizetype(i)]);
    agency_.SetAnswer("portal/api/batches/" + batch_->KRTID() + "/contributions",
                      AgencyAnswer::Json('[' + list.join(',').toUtf8() + ']'), 1);

    WaitFor(BatchOnKRT::UpdateFromKRTAndCleanupIfNeededAsync(batch_->ID(), {}, {}));
    for (const size_t i : {0, 1, 2})
        EXPECT_NO_THROW(GetContribution(*photos[i])) << i;
    EXPECT_ANY_THROW(GetContribution(*photos[3]));
    EXPECT_NO_THROW(GetPortal()->Contribution(elsewhere));
}

TEST_F(UploadQueueTest, ABatchThatThePortalRefusesHoldsUpNoOtherBatch) {
    CreateBatchOnPortal();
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
    EXPECT_THAT(clock_.longPauses, IsEmpty());
    EXPECT_EQ(GetPortal()->Contributions().size(), 2U);
}

TEST_F(UploadQueueTest, APhotoIsNotUploadedIntoABatchOfAnotherType) {
    const auto photos = AddPhotos(1);
    Queue(photos);
    ASSERT_TRUE(StartUploadAndHoldAnswer(1, "portal/api/batches"));
    EXPECT_EQ(batch_->CanMoveToBatchTypeStr(BatchType::EditorialPhoto), Env::rsc(Phrase::TypeFixedDuringUpload));
    // Out of the queue, there is no reason to refuse it.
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
    EXPECT_EQ(GetPortal()->GetBatchContaining(photos[0]->KRTID()).Type(),
              PortalProtocol::SubmissionType::LumbreEditorial);
    for (const BatchType type : {BatchType::Photo, BatchType::EditorialPhoto})
        EXPECT_THAT(GetHistoryText(), testing::HasSubstr((": " + Batch::TypeAsStr(type) + ", ").toStdString()));
}

TEST_F(UploadQueueTest, APhotoThatWaitsForADecisionOfTheUserHoldsUpNoOther) {
    CreateBatchOnPortal();
    for (const bool isSubmission : {false, true})
        for (const bool isCancelled : {false, true}) {
            SCOPED_TRACE(testing::Message() << isSubmission << isCancelled);
            const auto photos = AddPhotos(3);
            const auto& photo = photos[0];
            if (isSubmission) {
                Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
                Upload({photo});
                Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
            }
            Queue(photos);
            ASSERT_TRUE(StartUploadAndHoldAnswer(1, isSubmission ? "portal/api/batches/" : "storage/"));
            // The telephone rings while the user chooses a release.
            std::optional<PendingUserDecision> chooser(photo->ID());
            agency_.SendHeldAnswers();
            const auto isSubmitted = [](const auto& asset) { return asset->Status() == AssetStatus::Submitted; };
            EXPECT_TRUE(RunUntil([&] { return isSubmitted(photos[1]) && isSubmitted(photos[2]); }, 30))
                << GetHistoryText();
            const auto late = AddPhotos(1)[0];
            Queue({late});
            EXPECT_TRUE(RunUntil([&] { return isSubmitted(late); }, 30)) << GetHistoryText();
            EXPECT_TRUE(photo->IsUploading() && !upload_->isReady());
            if (isCancelled)
                Macros::UploadAssets().Cancel();
            else
                chooser.reset();
            FinishUpload();
            EXPECT_EQ(isSubmitted(photo), !isCancelled) << GetHistoryText();
            EXPECT_EQ(photo->IsInQueue() || photo->SubmissionInDoubt(), false);
        }
}

/// A dialog stays open until something has happened behind it.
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
    bool isConfirmed = false;
};

TEST_F(UploadQueueTest, APhotoIsNotSubmittedWhileADialogAsksWhatToDoWithIt) {
    const auto platform = std::make_shared<PlatformWithOpenDialog>();
    Env::Current().Platform = platform;
    Dbs::Options().Set(Switch::ForceSequentialFileUpload, true);
    CreateBatchOnPortal();
    const auto source = AddPhotos(1)[0];
    EditTitle(source, "Pasted");
    Env::Current().ClipboardAsset = source->ID();
    for (const auto command : {AssetGridCommand::Delete, AssetGridCommand::Paste})
        for (const bool isConfirmed : {false, true}) {
            SCOPED_TRACE(testing::Message() << int(command) << isConfirmed);
            const auto photos = AddPhotos(3);
            const auto &begun = photos[0], &waiting = photos[1], &last = photos[2];
            Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
            Upload(photos);
            Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
            Queue(photos);
            ASSERT_TRUE(StartUploadAndHoldAnswer(1, "portal/api/batches/"));
            ASSERT_TRUE(begun->IsUploading() && !waiting->IsUploading());
            platform->isConfirmed = isConfirmed;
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
                EXPECT_EQ(GetContribution(*photo).timesSubmitted, isDeleted ? 0 : 1) << GetHistoryText();
                EXPECT_EQ(GetContribution(*photo).fields["headline"] == "Pasted", isPasted);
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
        SCOPED_TRACE(isBatch);
        const auto photo = AddAsset(*AddBatch(isBatch ? "Boats" : "Quays"), "Harbor", isBatch ? "boats" : "quays");
        Queue({photo});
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
        SCOPED_TRACE(isBatch);
        const auto others = AddPhotos(2);
        const auto batch = AddBatch(isBatch ? "Boats" : "Quays");
        WaitFor(BatchOnKRT::CreateOnKRTWithRetriesAsync(batch->ID(), {}));
        // More than are deleted at once.
        Assets photos;
        while (photos.size() < 3 * MaxAssetsWithoutYield)
            photos.push_back(Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*batch), true));
        Queue({others[0]});
        for (const auto& photo : photos)
            photo->MoveToUploadQueue(true);
        Queue({others[1]});
        ASSERT_TRUE(StartUploadAndHoldAnswer(1, "storage/"));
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
        EXPECT_THAT(platform->alerts, IsEmpty()) << GetHistoryText();
    }
}

TEST_F(UploadQueueTest, APhotoThatIsSubmittedElsewhereWhileTheUserTypesIsNotSubmittedAgain) {
    CreateBatchOnPortal();
    for (const bool isReviewed : {false, true}) {
        SCOPED_TRACE(isReviewed);
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
        const auto photo = AddPhotos(1)[0];
        Upload({photo});
        Queue({photo});
        int queryCount = 0;
        bool isTyping = true;
        const Connection onEditAskedFor = Dbs::UndoHandler().EditQueried.connect(
            [&](const QUuid&, bool& isHeldBack) { ++queryCount, isHeldBack |= isTyping; });
        upload_ = StartUpload();
        ASSERT_TRUE(RunUntil([&] { return queryCount > 3; }));
        GetPortal()->SubmitForReview(GetPortal()->Contribution(photo->KRTID()));
        if (isReviewed)
            GetPortal()->Review(photo->KRTID(), Verdict::Revise);
        isTyping = false;
        FinishUpload();
        EXPECT_EQ(GetContribution(*photo).timesSubmitted, 1) << GetHistoryText();
        EXPECT_EQ(photo->Status(), isReviewed ? AssetStatus::Revise : AssetStatus::Submitted);
    }
}

TEST_F(UploadQueueTest, PhotosThatHaveWaitedForTheUserAreSubmittedOneByOne) {
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    const auto photos = AddPhotos(13);
    Upload(photos);
    Queue(photos);
    // A title for all but the last one.
    bool isTyping = true;
    const Connection onEditAskedFor = Dbs::UndoHandler().EditQueried.connect(
        [&](const QUuid& id, bool& isHeldBack) { isHeldBack |= isTyping && id != photos.back()->ID(); });
    upload_ = StartUpload();
    const auto countSteps = [&] { return std::ranges::count_if(photos, &Asset::IsUploading); };
    EXPECT_TRUE(RunUntil([&] { return countSteps() == 10; }, 30));
    EXPECT_FALSE(RunUntil([&] { return countSteps() != 10; }, 1));

    agency_.InjectFault(1, ServiceFault::Stall, "portal/");
    isTyping = false;
    ASSERT_TRUE(RunUntil([&] { return !agency_.GetFaultyRequest().isEmpty(); }));
    const int requestCount = agency_.CountRequests("portal/");
    EXPECT_FALSE(RunUntil([&] { return agency_.CountRequests("portal/") > requestCount; }, 1))
        << "They are sent one by one";
    FinishUpload();
    for (const auto& photo : photos)
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
}

TEST_F(UploadQueueTest, TheComputerShutsDownOnceAfterAnUploadIfTheUserHasAskedForIt) {
    auto& admin = Dbs::Admin();
    CreateBatchOnPortal();
    admin.SetShutdownAfterUpload(true);
    Upload({});
    EXPECT_TRUE(admin.ShutdownAfterUpload()) << "nothing was uploaded";
    const auto photos = AddPhotos(2);
    Queue(photos);
    ASSERT_TRUE(StartUploadAndHoldAnswer(1, "storage/"));
    Macros::UploadAssets().Cancel();
    FinishUpload();
    EXPECT_EQ(photos[0]->Status(), AssetStatus::Ready);
    EXPECT_EQ(photos[1]->Status(), AssetStatus::Queued);
    EXPECT_FALSE(admin.ShutdownAfterUpload());

    for (const bool isConfirmed : {false, true}) {
        admin.SetShutdownAfterUpload(true);
        Platform().confirmsShutdown = isConfirmed;
        Upload(isConfirmed ? AddPhotos(1) : photos);
        EXPECT_TRUE(RunUntil([&] { return !admin.ShutdownAfterUpload() && !admin.DiskDirty() && !Dbs::IsSaving(); }));
        EXPECT_EQ(Platform().countdowns, 1 + isConfirmed);
        EXPECT_EQ(Platform().shutdowns, int(isConfirmed));
    }
    // Power may have failed in between.
    admin.SetShutdownAfterUpload(true);
    Save();
    RestartWithoutSaving();
    EXPECT_FALSE(Dbs::Admin().ShutdownAfterUpload());
}

TEST_F(UploadQueueTest, TheComputerShutsDownOnlyWhenNoExportSyncOrUploadIsRunning) {
    CreateBatchOnPortal();
    Dbs::Admin().SetShutdownAfterUpload(true);
    std::optional<PendingExport> pending("export.csv");
    const auto waitsWithoutShutdown = [&] {
        WaitFor(Delay(30'000));
        return Platform().countdowns == 0 && Platform().sleepLocks > 0;
    };
    Upload(AddPhotos(1));
    EXPECT_TRUE(waitsWithoutShutdown());
    agency_.InjectFault(1, ServiceFault::Stall, "portal/");
    const auto sync = Macros::Sync().StartAsync();
    ASSERT_TRUE(RunUntil([&] { return !agency_.GetFaultyRequest().isEmpty(); }));
    pending.reset();
    EXPECT_TRUE(waitsWithoutShutdown());
    Queue(AddPhotos(1));
    ASSERT_TRUE(StartUploadAndHoldAnswer(1, "storage/"));
    EXPECT_TRUE(RunUntil([&] { return agency_.SendHeldAnswers(), sync.isReady(); }));
    FinishUpload();
    EXPECT_TRUE(RunUntil([&] { return Platform().shutdowns > 0; }));
    EXPECT_EQ(Platform().countdowns, 1);
}

TEST_F(UploadQueueTest, PhotosQueuedByAnUploadAreNotSubmittedAfterTheOptionIsSwitchedOff) {
    using enum AssetStatus;
    const auto photos = AddPhotos(4);
    Queue(photos);
    const QString submitting = Env::rsc(Phrase::Submitting);
    const auto atFirstSubmission = [&](auto action) {
        return Macros::UploadAssets().ActionChanged.connect(
            [=](const QString& text) { return text.startsWith(submitting) ? action() : void(); });
    };
    {
        const Connection onAction = atFirstSubmission([] { Macros::UploadAssets().Cancel(); });
        WaitFor(StartUpload());
    }
    ASSERT_EQ(photos[0]->Status(), ReadySubmit);
    ASSERT_EQ(photos[1]->Status(), QueuedSubmit);
    Queue({photos[0]});
    Save();
    std::vector<QUuid> ids;
    for (const auto& photo : photos)
        ids.push_back(photo->ID());
    RestartWithoutSaving();
    const auto getPhoto = [&](size_t i) { return Dbs::Assets()[ids[i]]; };
    {
        // The next one is on its way already.
        const Connection onAction = atFirstSubmission([] { Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false); });
        Upload({});
    }
    EXPECT_EQ(getPhoto(0)->Status(), Submitted) << "The user has queued it. " << GetHistoryText();
    for (const size_t i : {1, 2, 3}) {
        EXPECT_EQ(getPhoto(i)->Status(), ReadySubmit) << GetHistoryText();
        EXPECT_EQ(GetContribution(*getPhoto(i)).timesSubmitted, 0);
    }
    EXPECT_THAT(Platform().alerts, IsEmpty());
    Upload({getPhoto(2)});
    EXPECT_EQ(getPhoto(2)->Status(), Submitted) << GetHistoryText();
}

TEST_F(UploadQueueTest, APhotoThatIsDeletedWhileItsContributionIsCreatedIsNotSubmitted) {
    const auto photo = AddPhotos(1)[0];
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswer(1, "portal/api/contributions"));
    ASSERT_TRUE(photo->IsLocal());
    Platform().answers = {true};
    AssetGrid::CommandExec(AssetGridCommand::Delete, {photo});
    FinishUpload();
    EXPECT_EQ(photo->Status(), AssetStatus::Deleted);
    EXPECT_THAT(Platform().alerts, IsEmpty()) << GetHistoryText();
    for (const auto& contribution : GetPortal()->Contributions())
        EXPECT_EQ(contribution.timesSubmitted, 0);
}

TEST_F(UploadQueueTest, ACancelledPhotoLeavesTheQueueButTheEndOfTheProgramKeepsItQueued) {
    using enum AssetStatus;
    CreateBatchOnPortal();
    const std::pair<AssetStatus, AssetStatus> steps[] = {
        {Queued, Ready}, {QueuedSubmit, ReadySubmit}, {QueuedResubmit, ReadyResubmit}};
    for (const auto& [queued, cancelled] : steps)
        for (const bool isEnd : {false, true}) {
            const auto photo = AddPhotos(1)[0];
            if (queued != Queued) {
                Dbs::Options().Set(MiscFlag::SubmitAfterUpload, queued == QueuedResubmit);
                Upload({photo});
            }
            if (queued == QueuedResubmit) {
                SendBackToRevise(*photo);
                EditTitle(photo, "Quay");
            }
            Queue({photo});
            EXPECT_EQ(photo->Status(), queued);
            ASSERT_TRUE(StartUploadAndHoldAnswer(1, queued == Queued ? "storage/"
                                                                     : "portal/api/batches/" + batch_->KRTID()
                                                                           + "/contributions/" + photo->KRTID()));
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
    while (terms.Count() < 45)
        terms.Add(Dbs::Terms().FindOrAddTerm("word" + QString::number(terms.Count()))->ID());
    photo->SetTermRefs(terms);
    GetPortal()->options.pollsUntilExtracted = 1000;
    Upload({photo});
    ASSERT_EQ(clock_.longPauses.size(), 1U + 180);
    EXPECT_NEAR(double(clock_.longPauses[0]), 30'000, 1000);
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit);
    EXPECT_TRUE(GetHistory().last().contains(Env::rsc(Phrase::PortalDoesNotAcceptYet))) << GetHistoryText();
}

TEST_F(UploadQueueTest, AFileThatThePortalNeverConfirmsIsKeptAndSentAgain) {
    const auto photo = AddPhotos(1)[0];
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswer(1, "storage/"));
    agency_.SetAnswer("portal/api/contributions/" + photo->KRTID() + "/complete", AgencyAnswer::Json("{}"));
    FinishUpload();
    EXPECT_EQ(CountEvents(AppEvent::FileNotMarkedUploaded), 1);
    EXPECT_THAT(Platform().alerts, ElementsAre(MakeAlertText("DSC0815.jpg", Env::rsc(Phrase::PortalDoesNotAcceptYet))));
    Upload({photo});
    ASSERT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetPortal()->File(photo->KRTID()), "photo");
}

TEST_F(UploadQueueTest, AnAssetThatWasDeletedOnThePortalIsReportedAndCanBeMoved) {
    using enum AssetStatus;
    for (const AssetStatus status : {ReadySubmit, ReadyReleases, ReadyResubmit}) {
        SCOPED_TRACE(int(status));
        const auto photo = AddAsset(*AddBatch("Photos " + QString::number(int(status))), "Gone", "photo");
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
        Upload({photo});
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
        if (status == ReadyReleases)
            LinkRelease({photo}, *AddRelease("Quay", "signed"));
        photo->SetCoreStatus(status);
        const QString id = photo->KRTID();
        GetPortal()->Remove(id);
        Upload({photo});
        EXPECT_EQ(photo->KRTID(), id);
        EXPECT_EQ(photo->Status(), status);
        EXPECT_TRUE(GetHistory().last().endsWith(Env::rsc(Phrase::AssetGoneFromPortal))) << GetHistoryText();
        EXPECT_TRUE(photo->AllowMove());
    }
}

TEST_F(UploadQueueTest, A404ForAContributionThatIsStillListedIsNotReportedAsADeletion) {
    const auto photo = AddPhotos(1)[0];
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    Upload({photo});
    const QString id = photo->KRTID();
    agency_.SetAnswer(QStringLiteral("portal/api/batches/%1/contributions/%2").arg(photo->Batch()->KRTID(), id),
                      AgencyAnswer::Json("{}", 404));
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit);
    EXPECT_TRUE(GetHistory().last().contains("Error: 404")) << GetHistoryText();
}

TEST_F(UploadQueueTest, WithoutASignInTheUserIsAlertedAndTheQueueStays) {
    const auto photo = AddPhotos(1)[0];
    Queue({photo});
    agency_.GetService<SignInRelay>()->RevokeAllTokens();
    QStringList announced;
    const Connection onEnd = Macros::UploadAssets().Ended.connect([&](const QString& text) { announced << text; });
    EXPECT_TRUE(WaitFor(StartUpload()));
    EXPECT_THAT(announced, IsEmpty()) << "screen readers read the alert";
    EXPECT_EQ(photo->Status(), AssetStatus::Queued);
    EXPECT_FALSE(Macros::UploadAssets().Running());
    EXPECT_THAT(Platform().alerts, ElementsAre("The upload could not be started.\n" + APIKRTAuthException().Message()));
}

TEST_F(UploadQueueTest, ASignOutEndsTheUploadAndLeavesAllPhotosQueued) {
    CreateBatchOnPortal();
    const auto photos = AddPhotos(3);
    for (const bool isRefused : {false, true}) {
        Queue(photos);
        ASSERT_TRUE(StartUploadAndHoldAnswer(1, "storage/"));
        if (isRefused)
            agency_.GetService<SignInRelay>()->RevokeAllTokens();
        else
            SignOut();
        FinishUpload();
        for (const auto& photo : photos)
            EXPECT_EQ(photo->Status(), AssetStatus::Queued) << GetHistoryText();
        EXPECT_THAT(clock_.longPauses, testing::Not(testing::Contains(3000))) << "another attempt";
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
