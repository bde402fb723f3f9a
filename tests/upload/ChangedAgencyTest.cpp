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

/// The agency has changed its rules, or somebody has deleted there what was sent.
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

    /// A document in a folder of its own.
    QString MakeReleaseDocument(const QString& name) {
        QImage page(1000, 1000, QImage::Format_RGB32);
        page.fill(QColor::fromHsv(name[0].unicode() * 60 % 360, 200, 200));
        EXPECT_TRUE(QDir().mkpath(GetTempPath("scans")) && page.save(GetTempPath("scans/" + name)));
        return GetTempPath("scans/" + name);
    }

    /// The last job's result.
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
    // Its submission may have arrived before the line broke.
    photo->SetCoreSubmissionInDoubt(true);
    EXPECT_FALSE(photo->AllowMove());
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
    agency_.SetAnswer(
        QStringLiteral("portal/api/batches/%1/contributions/%2/submit").arg(photo->Batch()->KRTID(), photo->KRTID()),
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

    // Its document, as the portal itself has lost it.
    GetPortal()->Release(id).hasFile = false;
    const auto second = addPhoto("Pier");
    Upload({second});
    expectSubmitted(*second);

    // The whole of it, by somebody on the web site.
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
    EXPECT_TRUE(RunUntil([&] { return other->Status() == AssetStatus::Submitted; }, 30)) << "It gets none of them";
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
    agency_.InjectFault(1, ServiceFault::Stall, "portal/api/batches/" + photo->Batch()->KRTID());
    const auto move = Macros::MoveAssets().MoveAsync({photo, submittedElsewhere, other}, target);
    ASSERT_TRUE(RunUntil([&] { return !agency_.GetFaultyRequest().isEmpty(); }));
    std::optional<PendingUserDecision> decision(photo->ID()), otherDecision(submittedElsewhere->ID());
    agency_.SendHeldAnswers();
    EXPECT_TRUE(RunUntil([&] { return other->IsDeleted(); }, 30)) << "It gets none";
    EXPECT_FALSE(RunUntil([&] { return photo->IsDeleted(); }, 1));
    // It takes the user until the next morning.
    GetPortal()->SubmitForReview(GetPortal()->Contribution(submittedElsewhere->KRTID()));
    const auto releaseImport =
        Macros::AddReleases().ImportAsync({MakeReleaseDocument("1.png")}, ReleaseType::Property, {photo});
    decision.reset();
    otherDecision.reset();
    ASSERT_TRUE(RunUntil([&] { return move.isReady(); }));
    EXPECT_EQ(submittedElsewhere->Status(), AssetStatus::ReadySubmit);
    EXPECT_TRUE(submittedElsewhere->SubmissionInDoubt()) << "or its copy would be submitted, too";
    int releases = 0;
    for (const auto& moved : target->Assets())
        releases += moved->ReleaseCount();
    EXPECT_EQ(releases, 1);
    EXPECT_EQ(target->LocalAssetCount(), 2);
}

TEST_F(ChangedAgencyTest, AMoveThatHasWaitedForTheUserChecksAgainWhetherThePhotoWasSubmitted) {
    const auto photo = UploadWithoutSubmitting("Harbor");
    agency_.InjectFault(1, ServiceFault::Unavailable, "portal/api/batches/", 100);
    const auto move = Macros::MoveAssets().MoveAsync({photo}, AddBatch("Boats"));
    std::optional<PendingUserDecision> decision(photo->ID());
    EXPECT_FALSE(RunUntil([&] { return move.isReady(); }, 1));
    agency_.InjectFault(0, ServiceFault::Unavailable);
    GetPortal()->SubmitForReview(GetPortal()->Contribution(photo->KRTID()));
    decision.reset();
    ASSERT_TRUE(RunUntil([&] { return move.isReady(); }));
    EXPECT_TRUE(photo->SubmissionInDoubt());
}

TEST_F(ChangedAgencyTest, AMoveWaitsForTheUserAlsoWhileItCopiesTheFiles) {
    const auto photo = UploadWithoutSubmitting("Harbor");
    const auto target = AddBatch("Boats");
    // Whoever reads from it waits for what is written.
    const QString path = photo->GetImagePath(ImgSize::Small);
    ASSERT_TRUE(QDir().mkpath(QFileInfo(path).path()));
    QFile::remove(path);
    ASSERT_EQ(::mkfifo(qPrintable(path), 0600), 0);
    const auto move = Macros::MoveAssets().MoveAsync({photo}, target);
    // Opens when the copy has begun.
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
    // The first has been refused by now, but nobody has been told yet.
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
