#include "catalogue/AssetMoves.h"
#include "submission/Releases.h"
#include "support/FullDisk.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

using enum AssetStatus;

/// Tests uploads that are interrupted by a kill of the program, a lost connection or a lost answer. The user continues
/// them later, and nothing may be submitted twice or left over.
class InterruptedUploadTest : public UploadTest {
protected:
    /// Adds an asset whose original file still exists.
    std::shared_ptr<Asset> AddWithOriginal(const QString& title) {
        const auto asset = AddAsset(*batch_, title, MakeRandomBytes(1000));
        WriteFile(GetTempPath(title + ".jpg"), MakeRandomBytes(1000));
        asset->SetFileOrigPath(GetTempPath(title + ".jpg"));
        return asset;
    }

    static std::shared_ptr<Release> AddModel(const QString& name, int birthYear) {
        const auto release = AddRelease(name, name.toUtf8());
        return Correct(*release, birthYear, ReleaseEnhanced::No);
    }

    /// Changes a release as its dialog does, and returns the stored one.
    static std::shared_ptr<Release> Correct(const Release& release, int birthYear, ReleaseEnhanced enhanced) {
        const auto copy = std::make_shared<Release>(release);
        copy->Change([&](ReleaseFields& f) {
            f.Type = ReleaseType::Model;
            f.Enhanced = enhanced;
            f.BirthDate = DateTime(birthYear, 3, 14);
        });
        return Dbs::Releases().AddOrUpdate(copy);
    }

    static void UnlinkRelease(const std::shared_ptr<Asset>& asset, const Release& release) {
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetReleases>(
            Assets{asset}, UndoAssetReleases::Edit{.releases = {release.ID()}, .add = false}));
    }

    /// Simulates a kill during an upload, and starts the program again. The clean-up of the cancelled upload neither
    /// reaches the portal nor changes the saved catalogue.
    void KillAndRestart() {
        const QString dbs = Env::DataPathAccountDbs(), saved = GetTempPath("saved");
        ASSERT_TRUE(QDir().rename(dbs, saved) && QDir().mkdir(dbs));
        FailAllRequests(ServiceFault::Unavailable);
        Macros::CancelAll();
        FinishUpload();
        StopFaults();
        QDir(dbs).removeRecursively();
        QDir().rename(saved, dbs);
        RestartWithoutSaving();
    }

    /// Uploads a photo, and holds back the answer to its submission. The number of that request isn't known, so this
    /// uploads photos until it has found it.
    std::shared_ptr<Asset> UploadAndHoldSubmission() {
        for (int nth = 10;; ++nth) {
            const auto photo = AddWithOriginal("Boats");
            Queue({photo});
            Save();
            if (!StartUploadAndHoldNthAnswer(nth) || GetHeldRequest().endsWith("/submit"))
                return photo;
            FinishUpload();
        }
    }

    /// Uploads a photo first, then submits it and holds back the answer to the submission.
    std::shared_ptr<Asset> SubmitUploadedAndHoldAnswer(const QString& title) {
        SetSubmitAfterUpload(false);
        const auto photo = AddWithOriginal(title);
        Upload({photo});
        Queue({photo});
        EXPECT_TRUE(StartUploadAndHoldAnswerTo(GetContributionPath(*photo) + "/submit"));
        return photo;
    }

    /// Returns how often the history reports that an edit came too late for a submission.
    static qsizetype CountLateEdits() { return GetHistory().filter(Env::rsc(Phrase::EditCameAfterSubmission)).size(); }

    /// Submits a photo and loses the connection before the answer. The program can't ask the portal whether the
    /// submission has arrived.
    void LoseSubmissionAnswer(const std::shared_ptr<Asset>& photo) {
        Queue({photo});
        ASSERT_TRUE(StartUploadAndHoldAnswerTo(GetContributionPath(*photo) + "/submit"));
        FailAllRequests(ServiceFault::Unavailable);
        clock_.RunTimeouts();
        FinishUpload();
        agency_.ClearAnswersAndFaults();
    }

    /// Checks that the portal has exactly one contribution for each asset, and how often this asset was submitted.
    void ExpectNoDuplicates(const Asset& asset, int submissions = 1) {
        EXPECT_EQ(GetPortal()->Contributions().size(), size_t(Dbs::Assets().Count())) << GetHistoryText();
        EXPECT_EQ(GetFromPortal(asset).timesSubmitted, submissions) << GetHistoryText();
    }

    const std::shared_ptr<Batch> batch_ = AddBatch("Harbor");
};

TEST_F(InterruptedUploadTest, AfterAKillDuringAnyRequestThePhotoIsSubmittedOnce) {
    const QUuid release = AddRelease("Quay", "signed")->ID();
    // The program saves its data every second. That may have happened just before the kill or not.
    for (const bool isSaved : {false, true}) {
        int nth = 1;
        for (; !HasFailure(); ++nth) {
            const QString name = QString::number(nth) + (isSaved ? " saved" : "");
            const auto photo = AddAsset(*AddBatch(name), "Boats " + name, MakeRandomBytes(1000));
            LinkRelease({photo}, *Dbs::Releases()[release]);
            Queue({photo});
            Save();
            if (!StartUploadAndHoldNthAnswer(nth))
                break;
            SCOPED_TRACE(("killed during " + GetHeldRequest() + (isSaved ? ", after a save" : "")).toStdString());
            if (isSaved)
                Save();
            const QUuid id = photo->ID();
            KillAndRestart();
            const auto reloaded = Dbs::Assets()[id];
            if (reloaded->IsInQueue())
                Upload({reloaded});
            Sync();
            EXPECT_EQ(reloaded->Status(), Submitted) << GetHistoryText();
            ExpectNoDuplicates(*reloaded);
            EXPECT_EQ(GetFromPortal(*reloaded).releaseIDs.size(), 1) << GetHistoryText();
            EXPECT_FALSE(HasUnsentEdits(*reloaded));
            EXPECT_THAT(Platform().alerts, testing::IsEmpty()) << GetHistoryText();
        }
        EXPECT_GT(nth, 12);
    }
}

TEST_F(InterruptedUploadTest, AfterAKillAFileThatThePortalCouldNotReadIsUploadedAgain) {
    GetPortal()->options.readDelaySeconds = 60;
    for (int nth = 1; !HasFailure(); ++nth) {
        SetSubmitAfterUpload(false);
        GetPortal()->options.unreadableFileCount = 1;
        const auto photo = AddWithOriginal("Boats " + QString::number(nth));
        Upload({photo});
        ASSERT_EQ(photo->Status(), ReadySubmit) << GetHistoryText();
        SetSubmitAfterUpload(true);
        Queue({photo});
        Save();
        if (!StartUploadAndHoldNthAnswer(nth))
            break;
        SCOPED_TRACE(GetHeldRequest().toStdString());
        const QUuid id = photo->ID();
        KillAndRestart();
        const auto reloaded = Dbs::Assets()[id];
        for (int round = 0; round < 2 && reloaded->Status() != Submitted; ++round)
            Upload({reloaded});
        EXPECT_EQ(reloaded->Status(), Submitted) << GetHistoryText();
        ExpectNoDuplicates(*reloaded);
    }
}

TEST_F(InterruptedUploadTest, AnEditAfterAKillDoesNotCountAsSubmitted) {
    for (const bool isSaved : {false, true}) {
        SCOPED_TRACE(isSaved ? "saved before the kill" : "not saved before the kill");
        const QUuid id = UploadAndHoldSubmission()->ID();
        if (isSaved)
            Save();
        KillAndRestart();
        const auto reloaded = Dbs::Assets()[id];
        EditTitle(reloaded, "Ships");
        Upload({reloaded});
        EXPECT_EQ(reloaded->Status(), Submitted) << GetHistoryText();
        EXPECT_EQ(GetFromPortal(*reloaded).timesSubmitted, 1);
        EXPECT_EQ(GetTitleOnPortal(*reloaded), "Boats");
        EXPECT_TRUE(HasUnsentEdits(*reloaded));
        EXPECT_TRUE(HistoryEndsWith(Phrase::EditCameAfterSubmission)) << GetHistoryText();
    }
}

TEST_F(InterruptedUploadTest, ASyncFindsASubmissionWhoseAnswerWasLostInAKill) {
    const QUuid id = UploadAndHoldSubmission()->ID();
    KillAndRestart();
    const auto reloaded = Dbs::Assets()[id];
    reloaded->RemoveFromUploadQueue();
    Sync();
    EXPECT_EQ(reloaded->Status(), Submitted) << GetHistoryText();
    EXPECT_FALSE(HasUnsentEdits(*reloaded));

    // In the saved catalogue, an edit is still unsent. But the program had sent it just before the submission.
    SetSubmitAfterUpload(false);
    const auto edited = AddAsset(*reloaded->Batch(), "Ships", MakeRandomBytes(100));
    const QUuid editedID = edited->ID();
    Upload({edited});
    EditTitle(edited, "Large ships");
    Queue({edited});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo(GetContributionPath(*edited) + "/submit"));
    KillAndRestart();
    const auto reloadedEdited = Dbs::Assets()[editedID];
    reloadedEdited->RemoveFromUploadQueue();
    Sync();
    EXPECT_EQ(reloadedEdited->Status(), Submitted) << GetHistoryText();
    EXPECT_FALSE(HasUnsentEdits(*reloadedEdited));
}

TEST_F(InterruptedUploadTest, APhotoWhoseSubmissionIsCancelledTooLateCountsAsSubmitted) {
    SetSubmitAfterUpload(false);
    const auto photo = AddWithOriginal("Boats");
    Upload({photo});
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo(GetContributionPath(*photo) + "/submit"));
    Macros::UploadAssets().Cancel();
    FinishUpload();
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
    EXPECT_FALSE(photo->AllowMove());
}

TEST_F(InterruptedUploadTest, A404ThatIsNotFromThePortalCausesNoSecondContribution) {
    const QUuid id = UploadAndHoldSubmission()->ID();
    KillAndRestart();
    const auto reloaded = Dbs::Assets()[id];
    // A proxy answers in place of the portal.
    agency_.SetAnswer(GetContributionPath(*reloaded), AgencyAnswer{404, "Not found"}, 2);
    Upload({reloaded});
    agency_.ClearAnswersAndFaults();
    if (reloaded->AllowEdit())
        Upload({reloaded});
    ExpectNoDuplicates(*reloaded);
}

TEST_F(InterruptedUploadTest, AConnectionLostInTheMiddleOfAFileLeavesNoExtraContribution) {
    const auto photo = AddWithOriginal("Boats");
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage"));
    FailAllRequests(ServiceFault::Unavailable);
    FinishUpload();
    agency_.ClearAnswersAndFaults();
    EXPECT_EQ(photo->Status(), Queued);
    Sync();
    EXPECT_EQ(photo->Status(), Queued);
    EXPECT_EQ(photo->Title(), "Boats");
    Upload({photo});
    Sync();
    ExpectNoDuplicates(*photo);
}

TEST_F(InterruptedUploadTest, AnOrphanedContributionIsDeletedButNotThatOfAnotherComputer) {
    // The answer to the first request is lost, so the upload deletes that contribution and creates another.
    const auto photo = AddWithOriginal("Boats");
    agency_.InjectFault(1, ServiceFault::CutOff, "portal/api/contributions");
    Upload({photo});
    EXPECT_EQ(GetPortal()->Contributions().size(), 1U);
    // Another computer begins a contribution. The sync must neither delete it nor show it.
    auto& batch = GetPortal()->Batch(batch_->KRTID());
    GetPortal()->Add(batch, PortalContribution{.fields = {{"file_name", "Others.jpg"}}});
    Sync();
    EXPECT_EQ(GetPortal()->Contributions().size(), 2U);
    EXPECT_EQ(Dbs::Assets().Count(), 1);
}

TEST_F(InterruptedUploadTest, AContributionBegunElsewhereBeforeALostRequestIsNotDeleted) {
    GetPortal()->options.utcOffsetMinutes = 120;
    const auto other = AddBatch("Other");
    Upload({AddAsset(*batch_, "First", MakeRandomBytes(100)), AddAsset(*other, "Second", MakeRandomBytes(100))});
    const auto photo = AddWithOriginal("Boats");
    const auto beginElsewhere = [&](const Batch& batch) {
        const PortalContribution sameFile{.fields = {{"file_name", "Boats.jpg"}}};
        return GetPortal()->Add(GetPortal()->Batch(batch.KRTID()), sameFile).id;
    };
    const auto loseAllAnswers = [&] {
        FailAllRequests(ServiceFault::CutOff, "portal/api/contributions");
        Upload({photo});
        agency_.ClearAnswersAndFaults();
        EXPECT_EQ(photo->Status(), Ready) << GetHistoryText();
    };
    const QString theirs = beginElsewhere(*batch_);
    WaitMinutes(1);
    loseAllAnswers();
    EXPECT_EQ(GetPortal()->Contributions().size(), 4U) << "the portal should have two photos, the other computer's "
                                                          "contribution and one that the last attempt has lost";
    Sync();
    EXPECT_EQ(GetPortal()->Contributions().size(), 3U);
    EXPECT_TRUE(HasContribution(theirs));

    // In the batch to which the photo is moved, the program has lost no contribution, so it must not delete any.
    loseAllAnswers();
    const QString theirsThere = beginElsewhere(*other);
    WaitMinutes(1);
    WaitFor(MoveAsset(photo->ID(), other->ID()));
    Upload({photo});
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
    EXPECT_TRUE(HasContribution(theirs));
    EXPECT_TRUE(HasContribution(theirsThere));
}

TEST_F(InterruptedUploadTest, AContributionBegunElsewhereAfterALostRequestIsNotDeleted) {
    Upload({AddAsset(*batch_, "First", MakeRandomBytes(100))});
    const auto photo = AddWithOriginal("Boats");
    // The requests for a contribution never reach the portal.
    FailAllRequests(ServiceFault::Unavailable, "portal/api/contributions");
    Upload({photo});
    agency_.ClearAnswersAndFaults();
    ASSERT_TRUE(photo->PartlyUploaded()) << GetHistoryText();
    WaitMinutes(3);
    const PortalContribution sameFile{.fields = {{"file_name", "Boats.jpg"}}};
    const QString theirs = GetPortal()->Add(GetPortal()->Batch(batch_->KRTID()), sameFile).id;
    Upload({photo});
    Sync();
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
    EXPECT_TRUE(HasContribution(theirs));
}

TEST_F(InterruptedUploadTest, AnOrphanedContributionIsDeletedToMakeRoomInABatch) {
    GetPortal()->options.omitsMilliseconds = true;
    Upload({AddAsset(*batch_, "First", MakeRandomBytes(100))});
    // Fill the batch, except for one place.
    for (int count = 1; count < batch_->MaxAssetCount() - 1; ++count) {
        GetPortal()->Add(GetPortal()->Batch(batch_->KRTID()), PortalContribution{.hasFile = true});
    }
    const auto photo = AddWithOriginal("Boats");
    const auto loseAnswer = [&] {
        FailAllRequests(ServiceFault::CutOff, "portal/api/contributions");
        Upload({photo});
        agency_.ClearAnswersAndFaults();
        ASSERT_EQ(int(GetPortal()->Contributions().size()), batch_->MaxAssetCount())
            << "the lost contribution doesn't fill the batch\n"
            << GetHistoryText();
    };
    loseAnswer();
    Sync();
    EXPECT_EQ(batch_->Data().AssetCount, batch_->MaxAssetCount() - 1);
    loseAnswer();
    Upload({photo});
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
}

TEST_F(InterruptedUploadTest, AnIllustrationWithOnlyOneOfItsFilesOnThePortalIsNotTakenForComplete) {
    const QString picture = GetTempPath("harbor.jpg");
    WriteFile(picture, "raster");
    const auto drawing = AddAsset(*AddBatch("Drawings", BatchType::Illustration), "Harbor", "vector");
    drawing->Change([&](AssetFields& f) { f.Raster = AssetRaster{picture, ComputeDigest("raster"), 6}; });
    const QUuid id = drawing->ID();
    Queue({drawing});
    ASSERT_TRUE(StartUploadAndHoldNthAnswer(2, "storage/"));
    KillAndRestart();
    // The portal has only the first file, and no longer says that there should be a second one.
    auto& contribution = GetPortal()->Contribution(Dbs::Assets()[id]->KRTID());
    ASSERT_TRUE(contribution.hasFile);
    contribution.fields.remove("raster_file_name");
    WriteFile(picture, "another picture");
    UploadQueue();
    EXPECT_EQ(Dbs::Assets()[id]->Status(), Ready) << GetHistoryText();
}

TEST_F(InterruptedUploadTest, AnEmptyReleaseOfAnotherComputerIsWaitedForAndNotDeleted) {
    constexpr qint64 ReleasePollMs = 5'000;
    SetSubmitAfterUpload(false);
    const auto release = AddRelease("Quay", "signed");
    const QString name = release->GetFilenameForKRT();
    const QUuid id = AddWithOriginal("Boats")->ID();
    LinkRelease({Dbs::Assets()[id]}, *release);
    Upload({Dbs::Assets()[id]});
    Save();
    RestartWithoutSaving();
    const auto photo = Dbs::Assets()[id];
    // Link the photo to an empty release that another computer has begun. Older versions of the program did that.
    const QString ours = GetFromPortal(*photo).releaseIDs[0];
    const QString theirs =
        GetPortal()->Add(GetPortal()->GetBatchContaining(ours), PortalRelease{.fields = {{"file_name", name}}}).id;
    GetPortal()->Remove(ours);
    GetPortal()->Contribution(photo->KRTID()).releaseIDs = {theirs};
    clock_.longPauses.clear();
    Upload({photo});
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
    EXPECT_EQ(std::ranges::count(clock_.longPauses, ReleasePollMs), 12)
        << "the upload doesn't wait a minute for the other computer to send the document";
    EXPECT_NO_THROW(GetPortal()->Release(theirs)) << "the release of the other computer was deleted";
    ASSERT_EQ(GetFromPortal(*photo).releaseIDs.size(), 1);
    EXPECT_EQ(GetPortal()->File(GetFromPortal(*photo).releaseIDs[0]), "signed");

    // This program has sent the document itself, so it doesn't wait although the portal has not confirmed it yet.
    GetPortal()->options.confirmDelaySeconds = 1000;
    const auto next = AddWithOriginal("Ships");
    LinkRelease({next}, *Dbs::Releases()[release->ID()]);
    clock_.longPauses.clear();
    Upload({next});
    EXPECT_EQ(GetFromPortal(*next).releaseIDs, GetFromPortal(*photo).releaseIDs);
    EXPECT_EQ(std::ranges::count(clock_.longPauses, ReleasePollMs), 0);
}

TEST_F(InterruptedUploadTest, AReleaseThatThePortalCreatesDespiteAnswering503IsNotCreatedTwice) {
    const auto photo = AddWithOriginal("Boats");
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    agency_.InjectFault(1, ServiceFault::UnavailableAfterWork, "portal/api/releases", 2);
    Upload({photo});
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
    const auto releases = GetPortal()->Batch(batch_->KRTID()).releases;
    ASSERT_EQ(releases.size(), 1);
    EXPECT_EQ(GetPortal()->File(releases[0].id), "signed");
}

TEST_F(InterruptedUploadTest, ABatchWhoseCreationWasNotAnsweredIsFoundAgain) {
    for (const bool syncsFirst : {false, true}) {
        const auto batch = AddBatch(syncsFirst ? "Found by a sync" : "Found");
        const auto photo = AddAsset(*batch, "Boats", MakeRandomBytes(100));
        Dbs::Admin().SetActiveBatch(batch);
        Queue({photo});
        if (syncsFirst) {
            ASSERT_TRUE(StartUploadAndHoldAnswerTo("portal/api/batches"));
            Sync();
            EXPECT_NE(Dbs::Batches().GetForKRTID(GetPortal()->Batches().rbegin()->first), nullptr);
            FinishUpload();
        } else {
            agency_.InjectFault(1, ServiceFault::CutOff, "portal/api/batches");
            UploadQueue();
            EXPECT_EQ(agency_.GetFaultyRequest(), "POST portal/api/batches");
        }
        EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
        EXPECT_EQ(Dbs::Batches().GetForKRTID(batch->KRTID()), batch);
        EXPECT_EQ(Dbs::Admin().ActiveBatch(), batch);
    }
    EXPECT_EQ(GetPortal()->Batches().size(), 2U);
    EXPECT_EQ(std::ranges::count_if(Dbs::Batches(), &Batch::IsOnKRT), 2);
}

TEST_F(InterruptedUploadTest, ABatchThatIsFoundAgainGetsTheUsersLatestNote) {
    const auto photo = AddWithOriginal("Boats");
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("portal/api/batches"));
    const auto copy = std::make_shared<Batch>(*batch_);
    copy->Change([](BatchFields& f) { f.Note = "Second thought"; });
    Dbs::Batches().AddOrUpdate(copy);
    clock_.RunTimeouts();
    FinishUpload();
    Sync();
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
    EXPECT_EQ(batch_->Note(), "Second thought");
    EXPECT_EQ(GetPortal()->Batch(batch_->KRTID()).fields["note"], "Second thought");
}

TEST_F(InterruptedUploadTest, NothingIsSentWhileTheCatalogueCannotBeSaved) {
    const auto first = AddWithOriginal("First"), second = AddWithOriginal("Second");
    Upload({first});
    Queue({second});
    {
        const FullDisk full;
        EXPECT_TRUE(WaitFor(StartUpload()));
        EXPECT_EQ(second->Status(), Queued);
        EXPECT_EQ(Platform().alerts.size(), 1);
        EXPECT_TRUE(Platform().alerts[0].contains(Dbs::SaveError())) << Platform().alerts[0].toStdString();
    }
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("portal/api/contributions"));
    {
        const FullDisk full;
        FinishUpload();
    }
    EXPECT_EQ(Platform().alerts.size(), 2);
    EXPECT_EQ(CountFileRequests(), 1) << "the second photo is sent although the catalogue can't be saved";
    Upload({second});
    ExpectNoDuplicates(*second);
}

TEST_F(InterruptedUploadTest, ARevisionIsSubmittedWithTheReleasesThatTheAssetHasNow) {
    struct Case {
        const char* change;
        std::function<void(const std::shared_ptr<Asset>&, const Release&)> apply;
        /// The fields of the release on the portal. Empty if the photo must have no release.
        QJsonObject expected;
    };

    const Case cases[] = {
        {.change = "correct the date of birth",
         .apply = [](auto, auto& release) { Correct(release, 1990, ReleaseEnhanced::No); },
         .expected = {{"model_date_of_birth", "1990-03-14"}, {"enhanced", false}}},
        {.change = "correct \"enhanced\"",
         .apply = [](auto, auto& release) { Correct(release, 1909, ReleaseEnhanced::Yes); },
         .expected = {{"model_date_of_birth", "1909-03-14"}, {"enhanced", true}}},
        {.change = "remove the release",
         .apply = [](auto photo, auto& release) { UnlinkRelease(photo, release); },
         .expected = {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.change);
        const auto release = AddModel("Anna", 1909);
        const QUuid id = AddAsset(*AddBatch(c.change), c.change, MakeRandomBytes(100))->ID();
        LinkRelease({Dbs::Assets()[id]}, *release);
        Upload({Dbs::Assets()[id]});
        GetPortal()->Review(Dbs::Assets()[id]->KRTID(), Verdict::Revise);
        Sync();
        Save();
        RestartWithoutSaving();
        const auto photo = Dbs::Assets()[id];
        ASSERT_EQ(photo->Status(), Revise);
        c.apply(photo, *Dbs::Releases()[release->ID()]);
        EditTitle(photo, "Revised");
        Upload({photo});
        ASSERT_EQ(photo->Status(), Resubmitted) << GetHistoryText();
        const QStringList linked = GetFromPortal(*photo).releaseIDs;
        ASSERT_EQ(linked.size(), c.expected.isEmpty() ? 0 : 1) << GetHistoryText();
        for (auto member = c.expected.begin(); member != c.expected.end(); ++member)
            EXPECT_EQ(GetPortal()->Release(linked[0]).fields[member.key()], *member);
    }
}

TEST_F(InterruptedUploadTest, APhotoThatWasSentBackAfterALostAnswerIsNotSubmittedAgain) {
    for (const bool isRevision : {false, true})
        for (const bool syncsFirst : {false, true}) {
            SCOPED_TRACE(testing::Message() << (isRevision ? "second" : "first") << " submission, found by "
                                            << (syncsFirst ? "a sync" : "an upload"));
            const auto photo = AddWithOriginal(QStringLiteral("Boats %1%2").arg(isRevision).arg(syncsFirst));
            SetSubmitAfterUpload(isRevision);
            Upload({photo});
            if (isRevision) {
                GetPortal()->Review(photo->KRTID(), Verdict::Revise);
                Sync();
                EditTitle(photo, "Revised");
            }
            LoseSubmissionAnswer(photo);
            GetPortal()->Review(photo->KRTID(), Verdict::Revise);
            if (syncsFirst)
                Sync();
            else
                Upload({photo});
            EXPECT_EQ(photo->Status(), Revise) << GetHistoryText();
            EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, isRevision ? 2 : 1) << GetHistoryText();
        }
}

TEST_F(InterruptedUploadTest, ARevisionThatWasRejectedMeanwhileDoesNotCountAsResubmitted) {
    const auto photo = AddWithOriginal("Boats");
    Upload({photo});
    GetPortal()->Review(photo->KRTID(), Verdict::Revise);
    Sync();
    EditTitle(photo, "Revised");
    GetPortal()->Contribution(photo->KRTID()).state = PortalContribution::State::Rejected;
    Upload({photo});
    EXPECT_EQ(photo->Status(), Rejected) << GetHistoryText();
}

TEST_F(InterruptedUploadTest, AFailedSubmissionRepeatsNoneOfTheEarlierSteps) {
    SetSubmitAfterUpload(false);
    const auto photo = AddWithOriginal("Boats");
    const QUuid id = photo->ID();
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    Upload({photo});
    Save();
    RestartWithoutSaving();
    const auto reloaded = Dbs::Assets()[id];
    FailAllRequests(ServiceFault::Unavailable, "portal/api/batches");
    Upload({reloaded});
    agency_.ClearAnswersAndFaults();
    EXPECT_EQ(reloaded->Status(), ReadySubmit) << GetHistoryText();
    Upload({reloaded});
    EXPECT_EQ(reloaded->Status(), Submitted) << GetHistoryText();
}

TEST_F(InterruptedUploadTest, AnAssetThatGetsErrorsWhileItWaitsIsNotSubmitted) {
    const auto first = AddWithOriginal("First"), second = AddWithOriginal("Second");
    Queue({first, second});
    ASSERT_TRUE(StartUploadAndHoldNthAnswer(2, "storage"));
    ASSERT_EQ(first->Status(), QueuedSubmit);
    const auto release = AddRelease("Anna", "signed");
    release->Change([](ReleaseFields& f) { f.Type = ReleaseType::Model; });
    LinkRelease({first}, *release);
    EXPECT_EQ(first->Status(), New);
    FinishUpload();
    EXPECT_EQ(GetFromPortal(*first).timesSubmitted, 0);
    EXPECT_EQ(GetFromPortal(*second).timesSubmitted, 1) << GetHistoryText();
}

TEST_F(InterruptedUploadTest, APhotoThatMayHaveBeenSubmittedCannotBeMoved) {
    for (const bool isFoundBySync : {true, false}) {
        const auto photo = AddWithOriginal(isFoundBySync ? "Boats" : "House");
        SetSubmitAfterUpload(false);
        Upload({photo});
        EXPECT_TRUE(photo->AllowMove());
        LoseSubmissionAnswer(photo);
        EXPECT_EQ(photo->Status(), QueuedSubmit) << GetHistoryText();
        EXPECT_FALSE(photo->AllowMove());
        if (isFoundBySync)
            Sync();
        else
            Upload({photo});
        EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
        EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 1);
        EXPECT_FALSE(photo->SubmissionInDoubt());
    }
    // If the portal no longer has the photo, the history advises to move it, so that must be possible.
    const auto gone = AddWithOriginal("Gone");
    Upload({gone});
    LoseSubmissionAnswer(gone);
    DeleteOnWebSite(*gone);
    Upload({gone});
    EXPECT_TRUE(HistoryEndsWith(Phrase::AssetGoneFromPortal)) << GetHistoryText();
    EXPECT_TRUE(gone->AllowMove());
}

TEST_F(InterruptedUploadTest, AnEditThatMissedTheSubmissionIsReportedAlsoAfterAKill) {
    for (const bool isRelease : {true, false}) {
        const auto photo = SubmitUploadedAndHoldAnswer(isRelease ? "Boats" : "House");
        const QUuid id = photo->ID();
        if (isRelease)
            LinkRelease({photo}, *AddRelease("Quay", "signed"));
        else
            EditTitle(photo, "Changed");
        const QString next = isRelease ? "storage" : GetContributionPath(*photo);
        HoldAnswerTo(next);
        agency_.SendHeldAnswers();
        ASSERT_TRUE(RunUntil([&] { return GetHeldRequest().contains(next) && photo->Status() == Submitted; }));
        Sync();
        EXPECT_EQ(CountLateEdits(), 0) << "the edit is reported as too late although it is still being sent";
        Save();
        KillAndRestart();
        GetPortal()->Review(Dbs::Assets()[id]->KRTID(), Verdict::Accept);
        for (int i = 0; i < 2; ++i) {
            Sync();
            EXPECT_EQ(CountLateEdits(), 1) << GetHistoryText();
        }
        Dbs::History().Clear();
    }
}

TEST_F(InterruptedUploadTest, AnEditThatMissedTheSubmissionIsReportedOnce) {
    // The edit takes the photo out of the queue, so a sync finds the submission before the upload does.
    EditTitle(SubmitUploadedAndHoldAnswer("Boats"), "");
    Sync();
    FinishUpload();
    Sync();
    EXPECT_EQ(CountLateEdits(), 1) << GetHistoryText();

    // The program finds the submission only after the photo was published.
    const QUuid id = SubmitUploadedAndHoldAnswer("House")->ID();
    EditTitle(Dbs::Assets()[id], "Changed");
    Save();
    KillAndRestart();
    const auto photo = Dbs::Assets()[id];
    photo->RemoveFromUploadQueue();
    GetPortal()->Review(photo->KRTID(), Verdict::Accept);
    Sync();
    EXPECT_EQ(photo->Title(), "House");
    EXPECT_EQ(CountLateEdits(), 1) << GetHistoryText();
}

TEST_F(InterruptedUploadTest, AnEditThatArrivedAfterItsSubmissionIsNotReportedAsTooLate) {
    const auto photo = SubmitUploadedAndHoldAnswer("Boats");
    // The portal still accepts edits, although it has got the submission.
    GetPortal()->Contribution(photo->KRTID()).state = PortalContribution::State::Open;
    EditTitle(photo, "Changed");
    // Hold the answer to the write. The first request only asks for the portal's changes.
    HoldNthAnswer(2, GetContributionPath(*photo));
    agency_.SendHeldAnswers();
    ASSERT_TRUE(RunUntil([&] { return GetHeldRequest().startsWith("PUT"); }));
    Save();
    const QUuid id = photo->ID();
    KillAndRestart();
    Sync();
    EXPECT_EQ(GetTitleOnPortal(*Dbs::Assets()[id]), "Changed");
    EXPECT_EQ(CountLateEdits(), 0) << GetHistoryText();
}

TEST_F(InterruptedUploadTest, AChangeMadeBeforeTheSubmissionIsKnownDoesNotCountAsSubmitted) {
    const std::pair<const char*, std::function<void(const std::shared_ptr<Asset>&)>> changes[] = {
        {"title", [](auto photo) { EditTitle(photo, "Changed"); }},
        {"release", [](auto photo) { LinkRelease({photo}, *AddRelease("Quay", "signed")); }},
        {"file",
         [](auto photo) {
             const Asset before(*photo);
             ReplaceFile(*photo, "another");
             photo->TrackEdit(before);
         }},
    };
    for (const auto& [name, change] : changes)
        for (const bool isFoundBySync : {true, false}) {
            SCOPED_TRACE(testing::Message()
                         << "changed " << name << ", submission found by " << (isFoundBySync ? "a sync" : "an upload"));
            const auto photo = AddWithOriginal(QStringLiteral("%1 %2").arg(name).arg(isFoundBySync));
            Upload({photo});
            GetPortal()->Review(photo->KRTID(), Verdict::Revise);
            Sync();
            EditTitle(photo, "Revised");
            LoseSubmissionAnswer(photo);
            change(photo);
            Dbs::History().Clear();
            if (isFoundBySync)
                SyncBothWays();
            else
                Upload({photo});
            EXPECT_EQ(photo->Status(), Resubmitted) << GetHistoryText();
            EXPECT_TRUE(HasUnsentEdits(*photo));
            EXPECT_EQ(CountLateEdits(), 1) << GetHistoryText();
            EXPECT_EQ(Macros::Sync().FirstFailure(), QString());
        }
}

} // namespace
} // namespace Velmora
