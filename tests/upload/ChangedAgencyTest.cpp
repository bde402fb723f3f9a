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

/// Tests uploads and moves while something else changes: the agency's rules, data that somebody deletes on the portal,
/// or releases that the user is still adding.
class ChangedAgencyTest : public UploadTest {
protected:
    using UploadTest::UploadTest;

    std::shared_ptr<Asset> UploadWithoutSubmitting(const QString& title) {
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
        const auto photo = AddAsset(*AddBatch("Batch of " + title), title, "file");
        Upload({photo});
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
        return photo;
    }

    /// Returns the path of a picture that can be added as a release. All of them are in the folder "scans".
    QString MakeReleaseDocument(const QString& name) {
        QImage page(1000, 1000, QImage::Format_RGB32);
        page.fill(QColor::fromHsv(name[0].unicode() * 60 % 360, 200, 200));
        EXPECT_TRUE(QDir().mkpath(GetTempPath("scans")) && page.save(GetTempPath("scans/" + name)));
        return GetTempPath("scans/" + name);
    }

    /// Returns the latest entry as "Action = result".
    static std::string GetLastHistoryEntry() { return GetHistory().last().toStdString(); }

    static std::string GetPhraseText(auto... arguments) { return Env::rsc(arguments...).toStdString(); }
};

class ChangedQuarrinTest : public ChangedAgencyTest {
protected:
    ChangedQuarrinTest() : ChangedAgencyTest(AgencySite::Quarrin) {}
};

TEST_F(ChangedQuarrinTest, AnAccountWithUnknownRolesStillSendsTheCity) {
    const auto photo = AddAsset(*AddBatch("One"), "Harbor", "file");
    photo->SetCity("Bergen");
    Upload({AddAsset(*photo->Batch(), "Quay", "file too")});
    GetPortal()->Account(AgencySite::Quarrin).roles = {"creator"};
    WaitFor(RefreshUserDataAsync({}));
    WaitFor(FetchFieldRestrictionsFromKRTAsync({}));
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(photo->City(), "Bergen");
    EXPECT_EQ(GetContribution(*photo).fields["city"].toString(), "Bergen");
}

TEST_F(ChangedQuarrinTest, NothingIsUploadedWithoutFieldRulesForTheTypeOfAsset) {
    const auto photo = UploadWithoutSubmitting("Harbor"), revised = UploadWithoutSubmitting("Quay");
    Upload({revised});
    SendBackToRevise(*revised);
    ReplaceFile(*revised, "other");
    EditTitle(revised, "Pier");
    const auto added = AddAsset(*photo->Batch(), "Boat", "boat");
    Queue({photo, revised, added});
    Dbs::Admin().Change([&](AdminFields& f) { f.FieldRestrictions.ByType.erase(photo->APIType()); });
    const int before = agency_.CountRequests("storage/");
    WaitFor(StartUpload());
    EXPECT_EQ(agency_.CountRequests("storage/"), before);
    EXPECT_EQ(GetPortal()->File(revised->KRTID()), "file");
    for (const auto& asset : {photo, revised, added}) {
        EXPECT_FALSE(asset->IsInQueue());
        EXPECT_FALSE(asset->SubmissionInDoubt());
    }
    EXPECT_EQ(GetPortal()->Contributions().size(), 2);
    EXPECT_THAT(GetLastHistoryEntry(), HasSubstr(GetPhraseText(Phrase::NoRulesForType, photo->TypeStr())));
}

TEST_F(ChangedAgencyTest, APhotoWhoseBatchWasDeletedOnThePortalCanBeMoved) {
    const auto photo = UploadWithoutSubmitting("Harbor");
    const auto added = AddAsset(*photo->Batch(), "Quay", "file too");
    // After a lost connection, its submission may have arrived.
    photo->SetCoreSubmissionInDoubt(true);
    EXPECT_FALSE(photo->AllowMove()) << "its copy might be submitted a second time";
    GetPortal()->Remove(photo->Batch()->KRTID());
    Upload({photo});
    EXPECT_THAT(GetLastHistoryEntry(), HasSubstr(GetPhraseText(Phrase::AssetGoneFromPortal)));
    EXPECT_TRUE(photo->AllowMove());
    Upload({added});
    EXPECT_THAT(GetLastHistoryEntry(), HasSubstr(GetPhraseText(Phrase::BatchGoneMoveAssets, photo->BatchName())));
    EXPECT_TRUE(added->IsLocal() && added->AllowMove());
}

TEST_F(ChangedAgencyTest, APhotoWhoseBatchIsDeletedOnThePortalDuringItsUploadCanBeMoved) {
    for (int nth = 1; !HasFailure(); ++nth) {
        const auto photo = AddAsset(*AddBatch("Batch " + QString::number(nth)), "Harbor", "file");
        Dbs::History().Clear();
        Queue({photo});
        if (!StartUploadAndHoldAnswer(nth, "portal/api/"))
            break;
        SCOPED_TRACE(agency_.GetFaultyRequest().toStdString());
        if (const auto batch = photo->Batch(); batch->IsOnKRT())
            GetPortal()->Remove(batch->KRTID());
        FinishUpload();
        if (photo->Status() == AssetStatus::Submitted)
            continue;
        EXPECT_FALSE(photo->IsInQueue());
        EXPECT_THAT(GetHistoryText(), testing::Not(HasSubstr("There is nothing with the ID")));
        Upload({photo});
        EXPECT_THAT(GetLastHistoryEntry(),
                    testing::AnyOf(HasSubstr(GetPhraseText(Phrase::AssetGoneFromPortal)),
                                   HasSubstr(GetPhraseText(Phrase::BatchGoneMoveAssets, photo->BatchName()))))
            << GetHistoryText();
        EXPECT_TRUE(photo->AllowMove());
    }
}

TEST_F(ChangedAgencyTest, AnUnknownCountryNameFromThePortalDoesNotReplaceTheCountry) {
    const auto photo = UploadWithoutSubmitting("Harbor");
    const Country* country = photo->ShootCountry();
    ASSERT_TRUE(country);
    GetPortal()->Edit(photo->KRTID(), {{"country_of_shoot", "Batavian Republic"}, {"caption", "Polished"}});
    Sync();
    EXPECT_EQ(photo->Description(), "Polished");
    EXPECT_EQ(photo->ShootCountry(), country);
}

TEST_F(ChangedAgencyTest, ASubmissionThatIsAnsweredWithErrorsAndStatus200CountsAsRefused) {
    const auto photo = UploadWithoutSubmitting("Harbor");
    agency_.SetAnswer(GetContributionPath(*photo) + "/submit",
                      AgencyAnswer::Json(R"({"errors":{"headline":["is too plain"]}})"));
    Upload({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::ReadySubmit);
    EXPECT_FALSE(photo->SubmissionInDoubt());
    EXPECT_THAT(GetLastHistoryEntry(), HasSubstr("headline is too plain"));
}

TEST_F(ChangedAgencyTest, AReleaseThatThePortalHasLostIsSentAgain) {
    const auto release = AddRelease("Quay", "signed");
    const auto batch = AddBatch("One");
    const auto addPhoto = [&](const QString& title) {
        const auto photo = AddAsset(*batch, title, title.toUtf8());
        LinkRelease({photo}, *release);
        return photo;
    };
    const auto expectSubmitted = [&](const Asset& photo) {
        EXPECT_EQ(photo.Status(), AssetStatus::Submitted) << GetHistoryText();
        ASSERT_EQ(GetContribution(photo).releaseIDs.size(), 1);
        EXPECT_EQ(GetPortal()->File(GetContribution(photo).releaseIDs[0]), "signed");
    };
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    const auto first = addPhoto("Harbor");
    Upload({first});
    ASSERT_EQ(GetContribution(*first).releaseIDs.size(), 1) << GetHistoryText();
    const QString id = GetContribution(*first).releaseIDs[0];
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);

    // The portal loses only the document.
    GetPortal()->Release(id).hasFile = false;
    const auto second = addPhoto("Pier");
    Upload({second});
    expectSubmitted(*second);

    // Somebody deletes the whole release on the web site.
    GetPortal()->Remove(id);
    Upload({first});
    expectSubmitted(*first);
}

TEST_F(ChangedAgencyTest, APhotoIsSubmittedOnlyAfterItsReleasesWereRead) {
    const auto photo = UploadWithoutSubmitting("Harbor"), other = UploadWithoutSubmitting("Quay");
    const QStringList scans = {MakeReleaseDocument("1.png"), MakeReleaseDocument("2.png")};
    HungDrive drive(GetTempPath("scans"));
    const auto releaseImport = Macros::AddReleases().ImportAsync(scans, ReleaseType::Property, {photo});
    Queue({photo, other});
    upload_ = StartUpload();
    EXPECT_TRUE(RunUntil([&] { return other->Status() == AssetStatus::Submitted; }, 30))
        << "a photo that gets none of the releases waits for them, too";
    drive.Resume();
    FinishUpload();
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetContribution(*photo).releaseIDs.size(), scans.size());
}

TEST_F(ChangedAgencyTest, AMovedPhotoGetsTheReleasesThatWereStillBeingRead) {
    const auto photo = UploadWithoutSubmitting("Harbor");
    const QStringList scans = {MakeReleaseDocument("1.png"), MakeReleaseDocument("2.png")};
    HungDrive drive(GetTempPath("scans"));
    const auto releaseImport = Macros::AddReleases().ImportAsync(scans, ReleaseType::Property, {photo});
    const auto target = AddBatch("Boats");
    const auto move = Macros::MoveAssets().MoveAsync({photo}, target);
    EXPECT_FALSE(RunUntil([&] { return move.isReady(); }, 1));
    drive.Resume();
    ASSERT_TRUE(RunUntil([&] { return move.isReady(); }));
    ASSERT_TRUE(target->FirstAsset());
    EXPECT_EQ(target->FirstAsset()->ReleaseCount(), scans.size());
}

TEST_F(ChangedAgencyTest, AMoveWaitsWhileTheUserChoosesAReleaseForThePhoto) {
    const auto photo = UploadWithoutSubmitting("Harbor"), submittedElsewhere = UploadWithoutSubmitting("Pier"),
               other = UploadWithoutSubmitting("Quay");
    const auto target = AddBatch("Boats");
    HoldAnswer(1, "portal/api/batches/" + photo->Batch()->KRTID());
    const auto move = Macros::MoveAssets().MoveAsync({photo, submittedElsewhere, other}, target);
    ASSERT_TRUE(WaitForHeldRequest());
    // The user opens a dialog to choose releases for two of the photos.
    std::optional<PendingUserDecision> decision(photo->ID()), otherDecision(submittedElsewhere->ID());
    agency_.SendHeldAnswers();
    EXPECT_TRUE(RunUntil([&] { return other->IsDeleted(); }, 30))
        << "a photo that gets no release isn't moved in the meantime";
    EXPECT_FALSE(RunUntil([&] { return photo->IsDeleted(); }, 1));
    // While the user decides, another computer submits one of the photos.
    GetPortal()->SubmitForReview(GetPortal()->Contribution(submittedElsewhere->KRTID()));
    const auto releaseImport =
        Macros::AddReleases().ImportAsync({MakeReleaseDocument("1.png")}, ReleaseType::Property, {photo});
    decision.reset();
    otherDecision.reset();
    ASSERT_TRUE(RunUntil([&] { return move.isReady(); }));
    EXPECT_EQ(submittedElsewhere->Status(), AssetStatus::ReadySubmit);
    EXPECT_TRUE(submittedElsewhere->SubmissionInDoubt())
        << "it could still be moved, and its copy submitted a second time";
    int releases = 0;
    for (const auto& moved : target->Assets())
        releases += moved->ReleaseCount();
    EXPECT_EQ(releases, 1);
    EXPECT_EQ(target->LocalAssetCount(), 2);
}

TEST_F(ChangedAgencyTest, AMoveThatHasWaitedForTheUserChecksAgainWhetherThePhotoWasSubmitted) {
    const auto photo = UploadWithoutSubmitting("Harbor");
    FailAllRequests(ServiceFault::Unavailable, "portal/api/batches/");
    const auto move = Macros::MoveAssets().MoveAsync({photo}, AddBatch("Boats"));
    std::optional<PendingUserDecision> decision(photo->ID());
    EXPECT_FALSE(RunUntil([&] { return move.isReady(); }, 1));
    StopFaults();
    GetPortal()->SubmitForReview(GetPortal()->Contribution(photo->KRTID()));
    decision.reset();
    ASSERT_TRUE(RunUntil([&] { return move.isReady(); }));
    EXPECT_TRUE(photo->SubmissionInDoubt());
}

TEST_F(ChangedAgencyTest, AMoveWaitsForTheUserAlsoWhileItCopiesTheFiles) {
    const auto photo = UploadWithoutSubmitting("Harbor");
    const auto target = AddBatch("Boats");
    // Replace its thumbnail by a named pipe. The move waits there when it copies the files.
    const QString path = photo->GetImagePath(ImgSize::Small);
    ASSERT_TRUE(QDir().mkpath(QFileInfo(path).path()));
    QFile::remove(path);
    ASSERT_EQ(::mkfifo(qPrintable(path), 0600), 0);
    const auto move = Macros::MoveAssets().MoveAsync({photo}, target);
    // The pipe can be opened for writing once the move reads from it.
    int pipe = -1;
    ASSERT_TRUE(RunUntil([&] { return (pipe = ::open(qPrintable(path), O_WRONLY | O_NONBLOCK)) >= 0; }));
    std::optional<PendingUserDecision> decision(photo->ID());
    QFile::remove(path);
    ::close(pipe);
    EXPECT_FALSE(RunUntil([&] { return move.isReady(); }, 1));
    const auto releaseImport =
        Macros::AddReleases().ImportAsync({MakeReleaseDocument("1.png")}, ReleaseType::Property, {photo});
    decision.reset();
    ASSERT_TRUE(RunUntil([&] { return move.isReady(); }));
    ASSERT_EQ(target->LocalAssetCount(), 1);
    EXPECT_EQ(target->FirstAsset()->ReleaseCount(), 1);
}

TEST_F(ChangedAgencyTest, APhotoIsNotSubmittedIfOneOfItsReleasesCouldNotBeAdded) {
    const auto photo = UploadWithoutSubmitting("Harbor");
    const QString scan = MakeReleaseDocument("1.png");
    HungDrive drive(GetTempPath("scans"));
    const auto releaseImport =
        Macros::AddReleases().ImportAsync({GetTempPath("gone.png"), scan}, ReleaseType::Property, {photo});
    ASSERT_TRUE(RunUntil([] { return HungDrive::GetWaitingCount() > 0; }));
    // The import has refused the missing file by now, but has not shown an alert yet.
    Queue({photo});
    upload_ = StartUpload();
    EXPECT_FALSE(RunUntil([&] { return upload_->isReady(); }, 1));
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
