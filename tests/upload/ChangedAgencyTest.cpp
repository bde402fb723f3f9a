#include "catalogue/PendingUserDecision.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macro_MoveAssets.h"
#include "submission/Releases.h"
#include "support/HungDrive.h"
#include "upload/UploadTest.h"

#include <QDir>
#include <QImage>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace Velmora {
namespace {

using testing::HasSubstr;

/// Makes every thread wait that reads a certain file, until the test calls Unblock.
class BlockedFile {
public:
    /// Replaces the file by a named pipe. Reading it takes until something is written to it, or until it is closed.
    explicit BlockedFile(QString path) : path_(std::move(path)) {
        EXPECT_TRUE(QDir().mkpath(QFileInfo(path_).path()));
        QFile::remove(path_);
        EXPECT_EQ(::mkfifo(qPrintable(path_), 0600), 0);
    }

    /// Waits until a thread reads the file. Only then can the pipe be opened for writing.
    bool WaitForReader() {
        return RunUntil([&] { return (pipe_ = ::open(qPrintable(path_), O_WRONLY | O_NONBLOCK)) >= 0; });
    }

    /// Lets the reader continue, as if the file were empty.
    void Unblock() {
        QFile::remove(path_);
        ::close(pipe_);
    }

private:
    const QString path_;
    int pipe_ = -1;
};

/// Tests uploads and moves while something else changes: the agency's rules, data that somebody deletes on the portal,
/// or releases that the user is still adding.
class ChangedAgencyTest : public UploadTest {
protected:
    using UploadTest::UploadTest;

    /// Saves a picture that can be added as a release, and returns its path. A release is a signed document that
    /// permits the use of a photo. All of them are in the folder "scans".
    QString ScanRelease(const QString& name) {
        QImage page(1000, 1000, QImage::Format_RGB32);
        page.fill(QColor::fromHsv(name[0].unicode() * 60 % 360, 200, 200));
        EXPECT_TRUE(QDir().mkpath(GetTempPath("scans")) && page.save(GetTempPath("scans/" + name)));
        return GetTempPath("scans/" + name);
    }

    /// Starts to add these scans as releases of a photo.
    static Task<> AddReleasesTo(const std::shared_ptr<Asset>& photo, const QStringList& scans) {
        return Macros::AddReleases().ImportAsync(scans, ReleaseType::Property, {photo});
    }

    /// Opens the dialog in which the user chooses releases for this photo. Destroy the result to close it.
    static std::unique_ptr<PendingUserDecision> OpenReleaseDialog(const Asset& photo) {
        return std::make_unique<PendingUserDecision>(photo.ID());
    }

    /// Checks that a photo was not moved to `target`, because it was submitted elsewhere.
    static void ExpectKeptInBatchAsSubmitted(const Asset& photo, const Batch& target) {
        EXPECT_EQ(target.LocalAssetCount(), 0) << "the new batch has a copy of the submitted photo";
        EXPECT_EQ(photo.Status(), AssetStatus::ReadySubmit) << "the photo is marked as deleted, as after a move";
        EXPECT_TRUE(photo.SubmissionInDoubt())
            << "the photo isn't marked as possibly submitted, so the next move would not keep it here";
    }
};

/// Tests moves to another batch while the program still adds releases, or while the user still chooses them.
using MoveWhileUserIsBusyTest = ChangedAgencyTest;

class ChangedQuarrinTest : public ChangedAgencyTest {
protected:
    ChangedQuarrinTest() : ChangedAgencyTest(AgencySite::Quarrin) {}
};

TEST_F(ChangedQuarrinTest, AfterTheAgencyHasRenamedItsRolesTheCityIsStillSent) {
    // The agency's rules say which fields an upload sends, here also the city. The program requests these rules only
    // for types of assets that the user's roles allow. If the agency renames its roles, the program knows none of them.
    // So it must keep the old rules, or it would leave out the city.
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    photo->SetCity("Bergen");
    // Another photo creates the batch on the portal first. After the change, the simulated portal would refuse that.
    Upload({AddAsset(*photo->Batch(), "Quay", "file too")});

    GetPortal()->Account(AgencySite::Quarrin).roles = {"creator"};
    WaitFor(RefreshUserDataAsync({}));
    WaitFor(FetchFieldRestrictionsFromKRTAsync({}));

    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(photo->City(), "Bergen");
    EXPECT_EQ(GetFromPortal(*photo).fields["city"].toString(), "Bergen");
}

TEST_F(ChangedQuarrinTest, NothingIsUploadedWithoutTheAgencysRulesForTheFields) {
    // One photo is new, one is uploaded, and one was sent back by the reviewers and has got another file since.
    const auto uploaded = AddUploadedAsset("Harbor"), revised = AddUploadedAsset("Quay");
    const auto added = AddAsset(*uploaded->Batch(), "Boat", "boat");
    Submit({revised});
    SendBackToRevise(*revised);
    ReplaceFile(*revised, "other file");
    EditTitle(revised, "Pier");
    Queue({uploaded, revised, added});

    // The rules say which fields the portal accepts. Without them, an upload would leave out most fields.
    Dbs::Admin().Change([&](AdminFields& f) { f.FieldRestrictions.ByType.erase(uploaded->APIType()); });
    const int before = CountFileRequests();
    UploadQueue();
    EXPECT_EQ(CountFileRequests(), before) << "a file is sent";
    EXPECT_EQ(GetFileOnPortal(*revised), "file") << "the portal loses the old file";
    for (const auto& asset : {uploaded, revised, added}) {
        EXPECT_FALSE(asset->IsInQueue());
        EXPECT_FALSE(asset->SubmissionInDoubt());
    }
    EXPECT_EQ(GetPortal()->Contributions().size(), 2) << "the new photo gets a contribution";
    EXPECT_TRUE(HistoryEndsWith(Phrase::NoRulesForType, uploaded->TypeStr())) << GetHistoryText();
}

TEST_F(ChangedAgencyTest, APhotoInDoubtCanBeMovedAfterItsBatchWasDeletedOnThePortal) {
    const auto photo = AddUploadedAsset("Harbor");
    // The program has lost the connection during the submission, so it doesn't know whether the photo is submitted.
    photo->SetSubmissionInDoubtAndNotify(true);
    EXPECT_FALSE(photo->AllowMove()) << "the photo could be submitted again from its new batch";

    DeleteOnWebSite(*photo->Batch());
    // The upload finds out that the photo is gone. The history then advises the user to move it.
    Submit({photo});
    EXPECT_TRUE(HistoryEndsWith(Phrase::AssetGoneFromPortal)) << GetHistoryText();
    EXPECT_TRUE(photo->AllowMove());
}

TEST_F(ChangedAgencyTest, ANewPhotoCanBeMovedAfterItsBatchWasDeletedOnThePortal) {
    // The batch is on the portal because another photo was uploaded to it.
    const auto batch = AddUploadedAsset("Harbor")->Batch();
    const auto photo = AddAsset(*batch, "Quay", "file too");
    DeleteOnWebSite(*batch);
    // The upload finds out that the batch is gone. The history then advises the user to move the photo.
    Upload({photo});
    EXPECT_TRUE(HistoryEndsWith(Phrase::BatchGoneMoveAssets, photo->BatchName())) << GetHistoryText();
    EXPECT_TRUE(photo->IsLocal()) << "the photo counts as uploaded";
    EXPECT_TRUE(photo->AllowMove());
}

TEST_F(ChangedAgencyTest, APhotoWhoseBatchIsDeletedOnThePortalDuringItsUploadCanBeMoved) {
    // Without its batch, the photo can't be uploaded any more. So the history must advise the user to move it to
    // another batch, and the program must allow that. The batch may be deleted at any moment. So upload a new photo for
    // each request to the portal, and delete its batch while the upload waits for the answer.
    TestAtEachRequestOfUpload({
        .queueAsset =
            [&](int nth) {
                const auto photo = AddAsset(*AddBatch("Batch " + QString::number(nth)), "Harbor", "file");
                Dbs::History().Clear();
                Queue({photo});
                return photo;
            },
        .whileUploadWaits =
            [&](const std::shared_ptr<Asset>& photo) {
                // One of the first requests creates the batch on the portal. Until then, there is nothing to delete.
                const bool isBatchOnPortal = photo->Batch()->IsOnKRT();
                if (isBatchOnPortal)
                    DeleteOnWebSite(*photo->Batch());
                FinishUpload();
                // Nothing was deleted, or the last requests came after the submission, so that it was too late.
                if (photo->Status() == AssetStatus::Submitted)
                    return;
                EXPECT_FALSE(photo->IsInQueue());
                EXPECT_THAT(GetHistoryText(), testing::Not(HasSubstr("There is nothing with the ID")))
                    << "the history shows the portal's answer instead of an advice";

                // At the latest, the next upload advises the user to move the photo. If the photo was already uploaded,
                // the text says that the photo is gone. Otherwise it says that the batch is gone.
                Upload({photo});
                EXPECT_TRUE(HistoryEndsWith(Phrase::AssetGoneFromPortal)
                            || HistoryEndsWith(Phrase::BatchGoneMoveAssets, photo->BatchName()))
                    << "the history doesn't advise to move the photo\n"
                    << GetHistoryText();
                EXPECT_TRUE(photo->AllowMove());
            },
        .path = "portal/api/",
    });
}

TEST_F(ChangedAgencyTest, AnUnknownCountryNameFromThePortalDoesNotReplaceTheCountry) {
    const auto photo = AddUploadedAsset("Harbor");
    const Country* country = photo->ShootCountry();
    ASSERT_TRUE(country);
    EditOnWebSite(*photo, {{"country_of_shoot", "Batavian Republic"}, {"caption", "Polished"}});
    Sync();
    EXPECT_EQ(photo->Description(), "Polished") << "the sync hasn't read the edit";
    EXPECT_EQ(photo->ShootCountry(), country);
}

TEST_F(ChangedAgencyTest, ASubmissionThatIsAnsweredWithErrorsAndStatus200CountsAsRefused) {
    const auto photo = AddUploadedAsset("Harbor");
    agency_.SetAnswer(GetContributionPath(*photo) + "/submit",
                      AgencyAnswer::Json(R"({"errors":{"headline":["is too plain"]}})"));
    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit);
    EXPECT_FALSE(photo->SubmissionInDoubt());
    EXPECT_THAT(GetHistory().last().toStdString(), HasSubstr("headline is too plain"));
}

TEST_F(ChangedAgencyTest, AReleaseThatThePortalHasLostIsSentAgain) {
    // The owner of the quay has signed a release: a document that permits the use of the photos.
    const auto release = AddRelease("Quay", "signed");
    const auto batch = AddBatch("One");
    const auto addPhoto = [&](const QString& title) {
        const auto photo = AddAsset(*batch, title, title.toUtf8());
        LinkRelease({photo}, *release);
        return photo;
    };
    const auto expectSubmittedWithRelease = [&](const Asset& photo) {
        EXPECT_EQ(photo.Status(), AssetStatus::Submitted) << GetHistoryText();
        ASSERT_EQ(GetFromPortal(photo).releaseIDs.size(), 1);
        EXPECT_EQ(GetPortal()->GetUploadedFile(GetFromPortal(photo).releaseIDs[0]), "signed");
    };
    const auto first = addPhoto("Harbor");
    UploadWithoutSubmitting({first});
    ASSERT_EQ(GetFromPortal(*first).releaseIDs.size(), 1) << GetHistoryText();
    const QString id = GetFromPortal(*first).releaseIDs[0];

    // The portal still lists the release, but has lost the document. The next photo needs it.
    GetPortal()->Release(id).hasFile = false;
    const auto second = addPhoto("Pier");
    Upload({second});
    expectSubmittedWithRelease(*second);

    // Somebody deletes the release on the web site. The first photo was linked to it.
    GetPortal()->Remove(id);
    Submit({first});
    expectSubmittedWithRelease(*first);
}

TEST_F(ChangedAgencyTest, APhotoIsSubmittedOnlyAfterItsReleasesWereReadFromASlowDrive) {
    const auto photo = AddUploadedAsset("Harbor"), other = AddUploadedAsset("Quay");
    const QStringList scans = {ScanRelease("1.png"), ScanRelease("2.png")};
    // The drive with the scans doesn't respond until Resume, so the program can't read them.
    HungDrive drive(GetTempPath("scans"));
    const auto releaseImport = AddReleasesTo(photo, scans);
    Queue({photo, other});
    upload_ = StartUpload();
    EXPECT_TRUE(RunUntil([&] { return other->Status() == AssetStatus::Submitted; }, 30))
        << "a photo that gets none of the releases waits for them, too";
    EXPECT_NE(photo->Status(), AssetStatus::Submitted) << "the photo is submitted without its releases";
    drive.Resume();
    FinishUpload();
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFromPortal(*photo).releaseIDs.size(), scans.size());
}

TEST_F(MoveWhileUserIsBusyTest, AMovedPhotoGetsTheReleasesThatWereStillBeingRead) {
    const auto photo = AddUploadedAsset("Harbor");
    const QStringList scans = {ScanRelease("1.png"), ScanRelease("2.png")};
    // The drive with the scans doesn't respond until Resume, so the program can't read them.
    HungDrive drive(GetTempPath("scans"));
    const auto releaseImport = AddReleasesTo(photo, scans);
    const auto target = AddBatch("Boats");
    const auto move = Macros::MoveAssets().MoveAsync({photo}, target);
    EXPECT_TRUE(IsStillRunning(move)) << "the move doesn't wait for the releases";
    drive.Resume();
    ASSERT_TRUE(Finishes(move));
    ASSERT_TRUE(target->FirstAsset());
    EXPECT_EQ(target->FirstAsset()->ReleaseCount(), scans.size());
}

TEST_F(MoveWhileUserIsBusyTest, AMoveWaitsWhileTheUserChoosesAReleaseForThePhoto) {
    // A move to another batch makes a copy of an uploaded photo, and marks the original as deleted. If the move didn't
    // wait, the copy would lack the release that the user is choosing.
    const auto photo = AddUploadedAsset("Harbor"), other = AddUploadedAsset("Quay");
    const auto target = AddBatch("Boats");
    // The move begins with a question to the portal. The user opens the dialog before the answer arrives.
    HoldAnswerTo("portal/api/batches/" + photo->Batch()->KRTID());
    const auto move = Macros::MoveAssets().MoveAsync({photo, other}, target);
    ASSERT_TRUE(WaitForHeldRequest());
    auto dialog = OpenReleaseDialog(*photo);
    agency_.SendHeldAnswers();
    EXPECT_TRUE(RunUntil([&] { return other->IsDeleted(); }, 30))
        << "a photo that gets no release isn't moved in the meantime";
    EXPECT_FALSE(RunUntil([&] { return photo->IsDeleted(); }, 1)) << "the move doesn't wait for the user";

    const auto releaseImport = AddReleasesTo(photo, {ScanRelease("1.png")});
    dialog.reset();
    ASSERT_TRUE(Finishes(move));
    QMap<QString, int> releaseCounts;
    for (const auto& moved : target->Assets())
        releaseCounts[moved->Title()] = moved->ReleaseCount();
    EXPECT_EQ(releaseCounts, (QMap<QString, int>{{"Harbor", 1}, {"Quay", 0}}))
        << "the new batch doesn't have both photos, or not the release that the user has chosen";
}

TEST_F(MoveWhileUserIsBusyTest, AMoveThatHasWaitedForTheUserChecksAgainWhetherThePhotoWasSubmitted) {
    // A submitted photo must stay in its batch, or its copy in the new batch could be submitted a second time. So a
    // move first asks the portal whether another computer has submitted the photo. Here the answer is no. But then the
    // move waits for the user, and the photo is submitted meanwhile. So the move has to ask again.
    const auto photo = AddUploadedAsset("Harbor");
    const auto target = AddBatch("Boats");
    HoldAnswerTo("portal/api/batches/" + photo->Batch()->KRTID());
    const auto move = Macros::MoveAssets().MoveAsync({photo}, target);
    ASSERT_TRUE(WaitForHeldRequest());
    auto dialog = OpenReleaseDialog(*photo);
    agency_.SendHeldAnswers();
    EXPECT_TRUE(IsStillRunning(move)) << "the move doesn't wait for the user";

    SubmitFromAnotherComputer(*photo);
    dialog.reset();
    ASSERT_TRUE(Finishes(move));
    ExpectKeptInBatchAsSubmitted(*photo, *target);
}

TEST_F(MoveWhileUserIsBusyTest, AMoveThatHasWaitedForTheUserAsksThePortalEvenIfItDidNotAnswerBefore) {
    // A submitted photo must stay in its batch, or its copy in the new batch could be submitted a second time. So a
    // move first asks the portal whether another computer has submitted the photo. If the portal doesn't answer, the
    // move goes on without this check. But if it then waits for the user, it has to ask again.
    const auto photo = AddUploadedAsset("Harbor");
    const auto target = AddBatch("Boats");
    FailAllRequests(ServiceFault::Unavailable, "portal/api/batches/");
    const auto move = Macros::MoveAssets().MoveAsync({photo}, target);
    auto dialog = OpenReleaseDialog(*photo);
    EXPECT_TRUE(IsStillRunning(move)) << "the move doesn't wait for the user";

    // Now the portal answers again.
    StopFaults();
    SubmitFromAnotherComputer(*photo);
    dialog.reset();
    ASSERT_TRUE(Finishes(move));
    ExpectKeptInBatchAsSubmitted(*photo, *target);
}

TEST_F(MoveWhileUserIsBusyTest, AMoveThatIsAlreadyCopyingFilesWaitsForTheReleaseThatTheUserChooses) {
    // A move to another batch makes a copy of an uploaded photo and of its files. If the user opens the dialog for
    // releases meanwhile, the move must not finish before the dialog is closed. Otherwise the copy would lack the
    // release.
    const auto photo = AddUploadedAsset("Harbor");
    const auto target = AddBatch("Boats");
    // The move can't read this file before Unblock. So it is still copying when the dialog opens.
    BlockedFile thumbnail(photo->GetImagePath(ImgSize::Small));
    const auto move = Macros::MoveAssets().MoveAsync({photo}, target);
    ASSERT_TRUE(thumbnail.WaitForReader()) << "the move doesn't copy the thumbnail";
    auto dialog = OpenReleaseDialog(*photo);
    thumbnail.Unblock();
    EXPECT_TRUE(IsStillRunning(move)) << "the move doesn't wait for the user";

    // The user chooses a release and closes the dialog.
    const auto releaseImport = AddReleasesTo(photo, {ScanRelease("1.png")});
    dialog.reset();
    ASSERT_TRUE(Finishes(move));
    ASSERT_EQ(target->LocalAssetCount(), 1);
    EXPECT_EQ(target->FirstAsset()->ReleaseCount(), 1) << "the moved photo lacks the release";
}

TEST_F(ChangedAgencyTest, APhotoIsNotSubmittedIfOneOfItsReleasesCouldNotBeAdded) {
    // A release is a signed document that permits the use of a photo. The user adds two, but one of the files is
    // missing. The photo must not be submitted without it, even if the upload starts before the user learns of that.
    const auto photo = AddUploadedAsset("Harbor");
    const QString scan = ScanRelease("1.png"), missingScan = GetTempPath("gone.png");
    // The program reports the missing file only when it has added the other one. Delay that: the drive with the other
    // file doesn't respond until Resume.
    HungDrive drive(GetTempPath("scans"));
    const auto releaseImport = AddReleasesTo(photo, {missingScan, scan});
    ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));
    Queue({photo});
    upload_ = StartUpload();
    EXPECT_TRUE(IsStillRunning(*upload_)) << "the upload doesn't wait for the releases";
    drive.Resume();
    FinishUpload();
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0) << "the photo is submitted without one of its releases";
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit) << GetHistoryText();
    EXPECT_EQ(photo->ReleaseCount(), 1);
    ASSERT_FALSE(Platform().alerts.isEmpty());
    EXPECT_TRUE(Platform().alerts[0].endsWith(Env::rsc(Phrase::UnqueuedForMissingRelease, 1)))
        << Platform().alerts[0].toStdString();
}

} // namespace
} // namespace Velmora
