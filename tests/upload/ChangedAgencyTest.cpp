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
};

class ChangedQuarrinTest : public ChangedAgencyTest {
protected:
    ChangedQuarrinTest() : ChangedAgencyTest(AgencySite::Quarrin) {}
};

TEST_F(ChangedQuarrinTest, AfterTheAgencyHasRenamedItsRolesTheCityIsStillSent) {
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    photo->SetCity("Bergen");
    // Create the batch while the program still knows the roles of the account.
    Upload({AddAsset(*photo->Batch(), "Quay", "file too")});

    // The agency renames its roles. The program then doesn't know what this user may upload, so it must keep the old
    // rules. Without rules, it would leave out the city.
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

TEST_F(ChangedAgencyTest, APhotoWhoseBatchWasDeletedOnThePortalCanBeMoved) {
    const auto uploaded = AddUploadedAsset("Harbor");
    const auto added = AddAsset(*uploaded->Batch(), "Quay", "file too");
    // The program has lost the connection during the submission, so it doesn't know whether the photo is submitted.
    uploaded->SetSubmissionInDoubtAndNotify(true);
    EXPECT_FALSE(uploaded->AllowMove()) << "the photo could be submitted again from its new batch";

    DeleteOnWebSite(*uploaded->Batch());
    // The upload finds out that the photo is gone. The history then advises the user to move it.
    Submit({uploaded});
    EXPECT_TRUE(HistoryEndsWith(Phrase::AssetGoneFromPortal)) << GetHistoryText();
    EXPECT_TRUE(uploaded->AllowMove());
    Upload({added});
    EXPECT_TRUE(HistoryEndsWith(Phrase::BatchGoneMoveAssets, added->BatchName())) << GetHistoryText();
    EXPECT_TRUE(added->IsLocal() && added->AllowMove());
}

TEST_F(ChangedAgencyTest, APhotoWhoseBatchIsDeletedOnThePortalDuringItsUploadCanBeMoved) {
    // Without its batch, the photo can't be uploaded any more. So the history must advise the user to move it to
    // another batch, and the program must allow that. The batch may be deleted at any moment.
    const auto queuePhoto = [&](int nth) {
        const auto photo = AddAsset(*AddBatch("Batch " + QString::number(nth)), "Harbor", "file");
        Dbs::History().Clear();
        Queue({photo});
        return photo;
    };
    const auto deleteBatchDuringRequest = [&](const std::shared_ptr<Asset>& photo) {
        // One of the first requests creates the batch on the portal. Until then, there is nothing to delete.
        if (const auto batch = photo->Batch(); batch->IsOnKRT())
            DeleteOnWebSite(*batch);
        FinishUpload();
        // The photo was submitted before the deletion, or nothing was deleted.
        if (photo->Status() == AssetStatus::Submitted)
            return;
        EXPECT_FALSE(photo->IsInQueue());
        EXPECT_THAT(GetHistoryText(), testing::Not(HasSubstr("There is nothing with the ID")))
            << "the history shows the portal's answer instead of an advice";

        // The next upload gives the advice. It says that the photo is gone from the portal or, if the photo wasn't
        // completely uploaded, that its batch is gone.
        Upload({photo});
        EXPECT_TRUE(HistoryEndsWith(Phrase::AssetGoneFromPortal)
                    || HistoryEndsWith(Phrase::BatchGoneMoveAssets, photo->BatchName()))
            << "the next upload doesn't advise to move the photo\n"
            << GetHistoryText();
        EXPECT_TRUE(photo->AllowMove());
    };
    // Upload a new photo for each request to the portal, and delete its batch while the program waits for the answer.
    TestAtEachRequestOfUpload(queuePhoto, deleteBatchDuringRequest, "portal/api/");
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

TEST_F(ChangedAgencyTest, AMovedPhotoGetsTheReleasesThatWereStillBeingRead) {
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

TEST_F(ChangedAgencyTest, AMoveWaitsWhileTheUserChoosesAReleaseForThePhoto) {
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

TEST_F(ChangedAgencyTest, AMoveThatHasWaitedForTheUserChecksAgainWhetherThePhotoWasSubmitted) {
    // A submitted photo must stay in its batch, or its copy in the new batch could be submitted a second time. So a
    // move first asks the portal whether another computer has submitted the photo. If the move then waits for the user,
    // this may happen meanwhile, so the move has to ask again.
    for (const bool isFirstQuestionAnswered : {true, false}) {
        SCOPED_TRACE(isFirstQuestionAnswered ? "the portal's first answer is that the photo isn't submitted"
                                             : "the portal doesn't answer the first question");
        const auto photo = AddUploadedAsset("Harbor");
        const QString question = "portal/api/batches/" + photo->Batch()->KRTID();
        if (!isFirstQuestionAnswered)
            agency_.SetAnswer(question, AgencyAnswer::Unavailable());
        HoldAnswerTo(question);
        const auto move = Macros::MoveAssets().MoveAsync({photo}, AddBatch("Boats"));
        ASSERT_TRUE(WaitForHeldRequest());
        // The user opens a dialog about the photo, so the move waits.
        auto dialog = OpenReleaseDialog(*photo);
        agency_.SendHeldAnswers();
        EXPECT_TRUE(IsStillRunning(move)) << "the move doesn't wait for the user";

        agency_.ClearAnswersAndFaults();
        SubmitFromAnotherComputer(*photo);
        dialog.reset();
        ASSERT_TRUE(Finishes(move));
        EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit) << "the submitted photo is moved";
        EXPECT_TRUE(photo->SubmissionInDoubt())
            << "the move hasn't noticed the submission, so the photo could be moved";
    }
}

TEST_F(ChangedAgencyTest, AMoveThatIsAlreadyCopyingFilesWaitsForTheReleaseThatTheUserChooses) {
    // A move to another batch makes a copy of an uploaded photo and of its files. The user may open the dialog for
    // releases when the move is already copying files. The move must not finish before the user has chosen, or the copy
    // would lack the release.
    const auto photo = AddUploadedAsset("Harbor");
    const auto target = AddBatch("Boats");
    BlockedFile thumbnail(photo->GetImagePath(ImgSize::Small));
    const auto move = Macros::MoveAssets().MoveAsync({photo}, target);
    ASSERT_TRUE(thumbnail.WaitForReader()) << "the move doesn't copy the thumbnail";
    auto dialog = OpenReleaseDialog(*photo);
    thumbnail.Unblock();
    EXPECT_TRUE(IsStillRunning(move)) << "the move doesn't wait for the user";

    const auto releaseImport = AddReleasesTo(photo, {ScanRelease("1.png")});
    dialog.reset();
    ASSERT_TRUE(Finishes(move));
    ASSERT_EQ(target->LocalAssetCount(), 1);
    EXPECT_EQ(target->FirstAsset()->ReleaseCount(), 1) << "the moved photo lacks the release";
}

TEST_F(ChangedAgencyTest, APhotoIsNotSubmittedIfOneOfItsReleasesCouldNotBeAdded) {
    // A release is a signed document that permits the use of a photo. The user adds two, but one of the files is
    // missing.
    const auto photo = AddUploadedAsset("Harbor");
    const QString scan = ScanRelease("1.png"), missingScan = GetTempPath("gone.png");
    // The drive with the other file doesn't respond until Resume, so the program is still adding releases.
    HungDrive drive(GetTempPath("scans"));
    const auto releaseImport = AddReleasesTo(photo, {missingScan, scan});
    ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));
    // The program has found out by now that one file is missing, but has not told the user yet.
    Queue({photo});
    upload_ = StartUpload();
    EXPECT_TRUE(IsStillRunning(*upload_)) << "the upload doesn't wait for the releases";
    drive.Resume();
    FinishUpload();
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit) << GetHistoryText();
    EXPECT_EQ(photo->ReleaseCount(), 1);
    ASSERT_FALSE(Platform().alerts.isEmpty());
    EXPECT_TRUE(Platform().alerts[0].endsWith(Env::rsc(Phrase::UnqueuedForMissingRelease, 1)))
        << Platform().alerts[0].toStdString();
}

} // namespace
} // namespace Velmora
