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
    /// Adds a photo whose original file still exists.
    std::shared_ptr<Asset> AddPhoto(const QString& title) {
        const auto asset = AddAsset(*batch_, title, MakeRandomBytes(1000));
        WriteFile(GetTempPath(title + ".jpg"), MakeRandomBytes(1000));
        asset->SetFileOrigPath(GetTempPath(title + ".jpg"));
        return asset;
    }

    /// Adds a release that a model has signed.
    static std::shared_ptr<Release> AddModelRelease(const QString& name, int birthYear) {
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

    /// Kills the program during an upload, and starts it again. The catalogue then has new objects, so this returns the
    /// new one of an asset.
    std::shared_ptr<Asset> KillAndRestart(const std::shared_ptr<Asset>& asset) {
        const QUuid id = asset->ID();
        KillAndRestart();
        return Dbs::Assets()[id];
    }

    /// This process can't kill itself, so it cancels the upload instead. But whatever the upload does after that
    /// neither reaches the portal nor changes the saved catalogue.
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
    std::shared_ptr<Asset> UploadAndHoldSubmission(const QString& title) {
        for (int nth = 10;; ++nth) {
            const auto photo = AddPhoto(title);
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
        const auto photo = AddPhoto(title);
        Upload({photo});
        Queue({photo});
        EXPECT_TRUE(StartUploadAndHoldSubmission(*photo));
        return photo;
    }

    /// Returns how often the history reports that an edit came too late for a submission.
    static qsizetype CountReportsOfLateEdits() {
        return GetHistory().filter(Env::rsc(Phrase::EditCameAfterSubmission)).size();
    }

    /// Replaces the file of an uploaded asset, and marks that as an edit that the portal doesn't have. The command
    /// Replace File does the same.
    static void ReplaceUploadedFile(Asset& asset, const QByteArray& file) {
        const Asset before(asset);
        ReplaceFile(asset, file);
        asset.TrackEditForPortal(before);
    }

    /// Begins to upload a photo. The upload asks the portal for a contribution, which is the portal's record of the
    /// photo. The portal creates an empty one, but the answer with its ID is lost. Returns this ID.
    QString LoseNewContribution(const std::shared_ptr<Asset>& photo) {
        const size_t countBefore = GetPortal()->Contributions().size();
        FailAllRequests(ServiceFault::CutOff, "portal/api/contributions");
        Upload({photo});
        agency_.ClearAnswersAndFaults();
        EXPECT_EQ(photo->Status(), Ready) << GetHistoryText();
        const auto contributions = GetPortal()->Contributions();
        // The upload makes several attempts. Each deletes the contribution that the previous one has lost.
        EXPECT_EQ(contributions.size(), countBefore + 1) << GetHistoryText();
        return std::ranges::max(contributions, {}, &PortalContribution::id).id;
    }

    /// Begins to upload a file with the same name as the photo's from another computer. The portal creates an empty
    /// contribution in this batch. Returns its ID.
    QString BeginSameUploadElsewhere(const Asset& photo, const Batch& batch) {
        const PortalContribution sameFile{.fields = {{"file_name", photo.FileOrigName()}}};
        return GetPortal()->Add(GetPortal()->Batch(batch.KRTID()), sameFile).id;
    }

    /// Makes the portal look as if another computer were just sending the photo's release: a new release has the same
    /// name, but no document yet. The photo is linked to this release, and its former release is gone. Returns the ID
    /// of the new one.
    QString ReplaceReleaseByOneBegunElsewhere(const Asset& photo) {
        const QString former = GetFromPortal(photo).releaseIDs[0];
        const PortalRelease sameName{.fields = {{"file_name", GetPortal()->Release(former).fields["file_name"]}}};
        const QString begunElsewhere =
            GetPortal()->Add(GetPortal()->GetBatchOfContributionOrRelease(former), sameName).id;
        GetPortal()->Remove(former);
        GetPortal()->Contribution(photo.KRTID()).releaseIDs = {begunElsewhere};
        return begunElsewhere;
    }

    /// Submits a photo. The portal gets the submission, but the connection is lost before its answer. So the
    /// program doesn't know whether the photo is submitted.
    void SubmitAndLoseAnswer(const std::shared_ptr<Asset>& photo) {
        Queue({photo});
        ASSERT_TRUE(StartUploadAndHoldSubmission(*photo));
        FailAllRequests(ServiceFault::Unavailable);
        clock_.RunTimeouts();
        FinishUpload();
        agency_.ClearAnswersAndFaults();
    }

    /// Adds a photo that was submitted and sent back by the reviewers, and revises its title.
    std::shared_ptr<Asset> AddRevisedPhoto(const QString& title) {
        const auto photo = AddPhoto(title);
        Upload({photo});
        GetPortal()->Review(photo->KRTID(), Verdict::Revise);
        Sync();
        EditTitle(photo, "Revised");
        return photo;
    }

    /// Uploads a photo to the batch, which creates the batch on the portal. Then fills the batch there with photos of
    /// other computers, except for one place.
    void FillBatchExceptForOnePlace() {
        Upload({AddAsset(*batch_, "First", MakeRandomBytes(100))});
        for (int count = 1; count < batch_->MaxAssetCount() - 1; ++count)
            GetPortal()->Add(GetPortal()->Batch(batch_->KRTID()), PortalContribution{.hasFile = true});
    }

    /// Checks that the photo is submitted, and that both the portal and the catalogue have its batch only once.
    void ExpectSubmittedInOnlyBatch(const Asset& photo, const std::shared_ptr<Batch>& batch) {
        EXPECT_EQ(photo.Status(), Submitted) << GetHistoryText();
        EXPECT_EQ(GetPortal()->Batches().size(), 1U) << "the batch was created twice";
        EXPECT_EQ(Dbs::Batches().GetForKRTID(batch->KRTID()), batch) << "the catalogue has another batch for this ID";
        EXPECT_EQ(std::ranges::count_if(Dbs::Batches(), &Batch::IsOnKRT), 1) << "the catalogue has the batch twice";
        EXPECT_EQ(Dbs::Admin().ActiveBatch(), batch) << "the user's active batch has changed";
    }

    /// Checks that the portal has exactly one contribution for each asset, and how often this asset was submitted.
    void ExpectNoDuplicates(const Asset& asset, int submissions = 1) {
        EXPECT_EQ(GetPortal()->Contributions().size(), size_t(Dbs::Assets().Count())) << GetHistoryText();
        EXPECT_EQ(GetFromPortal(asset).timesSubmitted, submissions) << GetHistoryText();
    }

    const std::shared_ptr<Batch> batch_ = AddBatch("Harbor");
};

TEST_F(InterruptedUploadTest, AfterAKillDuringAnyRequestThePhotoIsSubmittedOnce) {
    // After a kill, the program has only what it has saved. So it has to find out from the portal how far the upload
    // got. Upload a new photo for each request, and kill the program while the upload waits for the answer.
    const QUuid releaseID = AddRelease("Quay", "signed")->ID();
    // The program saves its data every second. That may have happened just before the kill or not.
    for (const bool isSaved : {false, true}) {
        SCOPED_TRACE(isSaved ? "saved just before the kill" : "saved only before the upload");
        const int requestCount = TestAtEachRequestOfUpload({
            .queueAsset =
                [&](int nth) {
                    const QString name = QString::number(nth) + (isSaved ? " saved" : "");
                    const auto photo = AddAsset(*AddBatch(name), "Boats " + name, MakeRandomBytes(1000));
                    LinkRelease({photo}, *Dbs::Releases()[releaseID]);
                    Queue({photo});
                    Save();
                    return photo;
                },
            .whileUploadWaits =
                [&](const std::shared_ptr<Asset>& photo) {
                    if (isSaved)
                        Save();
                    const auto reloaded = KillAndRestart(photo);
                    // The next upload and a sync find out what the portal has got.
                    if (reloaded->IsInQueue())
                        Upload({reloaded});
                    Sync();
                    EXPECT_EQ(reloaded->Status(), Submitted) << GetHistoryText();
                    ExpectNoDuplicates(*reloaded);
                    EXPECT_EQ(GetFromPortal(*reloaded).releaseIDs.size(), 1) << GetHistoryText();
                    EXPECT_FALSE(HasUnsentEdits(*reloaded));
                    EXPECT_THAT(Platform().alerts, testing::IsEmpty()) << GetHistoryText();
                },
        });
        EXPECT_GE(requestCount, 12) << "the upload has fewer requests than expected, so this test checks too little";
    }
}

TEST_F(InterruptedUploadTest, AfterAKillAFileThatThePortalCouldNotReadIsUploadedAgain) {
    // The file of an uploaded photo has arrived damaged, but the portal finds that out only a minute after the upload.
    // So the program notices it during the submission, when it asks the portal every five seconds whether the portal
    // has read the file. Then it has to send the file again, with the title that somebody has entered on the web site.
    // That must also work if the program is killed meanwhile. So submit a new photo for each request, and kill the
    // program while the submission waits for the answer.
    GetPortal()->options.readDelaySeconds = 60;
    TestAtEachRequestOfUpload({
        .queueAsset =
            [&](int nth) {
                GetPortal()->options.unreadableFileCount = 1;
                const auto photo = AddPhoto("Boats " + QString::number(nth));
                UploadWithoutSubmitting({photo});
                EXPECT_EQ(photo->Status(), ReadySubmit) << "the program has already noticed the damaged file\n"
                                                        << GetHistoryText();
                EditOnWebSite(*photo, {{"headline", "Title from the web site"}});
                Queue({photo});
                Save();
                return photo;
            },
        .whileUploadWaits =
            [&](const std::shared_ptr<Asset>& photo) {
                const auto reloaded = KillAndRestart(photo);
                // The first attempt may only find out that the portal can't read the file. The second one sends it
                // again.
                for (int attempt = 0; attempt < 2 && reloaded->Status() != Submitted; ++attempt)
                    Upload({reloaded});
                EXPECT_EQ(reloaded->Status(), Submitted) << GetHistoryText();
                EXPECT_EQ(GetTitleOnPortal(*reloaded), "Title from the web site") << GetHistoryText();
                ExpectNoDuplicates(*reloaded);
            },
    });
}

TEST_F(InterruptedUploadTest, AnEditAfterAKillDoesNotCountAsSubmitted) {
    for (const bool isSaved : {false, true}) {
        SCOPED_TRACE(isSaved ? "saved before the kill" : "not saved before the kill");
        // The portal gets the submission, but the program is killed before the answer. So after the restart, the user
        // can still edit the photo, although the portal accepts no more edits.
        auto photo = UploadAndHoldSubmission("Boats");
        if (isSaved)
            Save();
        photo = KillAndRestart(photo);
        EditTitle(photo, "Ships");
        Submit({photo});
        EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
        EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 1);
        EXPECT_EQ(GetTitleOnPortal(*photo), "Boats");
        EXPECT_TRUE(HasUnsentEdits(*photo)) << "the new title counts as submitted";
        EXPECT_TRUE(HistoryEndsWith(Phrase::EditCameAfterSubmission)) << GetHistoryText();
    }
}

TEST_F(InterruptedUploadTest, ASyncFindsASubmissionWhoseAnswerWasLostInAKill) {
    // The program is killed before it gets the answer to a submission. The user doesn't start another upload.
    auto photo = UploadAndHoldSubmission("Boats");
    photo = KillAndRestart(photo);
    photo->RemoveFromUploadQueue();
    Sync();
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
    EXPECT_FALSE(HasUnsentEdits(*photo));
}

TEST_F(InterruptedUploadTest, ATitleThatWasSentBeforeAKillDoesNotCountAsUnsent) {
    // The user edits the title of an uploaded photo and submits it. The portal gets the title and then the submission,
    // but the program is killed before the answer. A sync finds the submission.
    auto photo = AddPhoto("Ships");
    UploadWithoutSubmitting({photo});
    EditTitle(photo, "Large ships");
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldSubmission(*photo));
    photo = KillAndRestart(photo);
    photo->RemoveFromUploadQueue();
    Sync();
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
    EXPECT_FALSE(HasUnsentEdits(*photo)) << "the program doesn't know that the portal has the new title";
}

TEST_F(InterruptedUploadTest, APhotoWhoseSubmissionIsCancelledTooLateCountsAsSubmitted) {
    // The portal already has the submission when the user cancels.
    const auto photo = SubmitUploadedAndHoldAnswer("Boats");
    Macros::UploadAssets().Cancel();
    FinishUpload();
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
    EXPECT_FALSE(photo->AllowMove()) << "the photo could be submitted again from another batch";
}

TEST_F(InterruptedUploadTest, APhotoWhoseUploadIsCancelledAfterItsFileWasSentIsDeletedOnThePortal) {
    Upload({AddPhoto("First")});
    const auto photo = AddPhoto("Boats");
    Queue({photo});
    // The portal has the file, and now gets the title and the other fields.
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("portal/api/batches/" + batch_->KRTID() + "/contributions/"));
    ASSERT_TRUE(GetFromPortal(*photo).hasFile);
    Macros::UploadAssets().Cancel();
    FinishUpload();
    EXPECT_TRUE(photo->IsLocal()) << GetHistoryText();
    EXPECT_EQ(GetPortal()->Contributions().size(), 1);
}

TEST_F(InterruptedUploadTest, A404OfAProxyDoesNotLeadToASecondUpload) {
    // The portal gets the submission, but the program is killed before the answer. So the next upload asks the portal
    // about the photo.
    auto photo = UploadAndHoldSubmission("Boats");
    photo = KillAndRestart(photo);
    // A proxy answers the first two questions with 404. The program must not conclude that the portal has lost the
    // photo, and upload it again.
    constexpr int AnswersOfProxy = 2;
    agency_.SetAnswer(GetContributionPath(*photo), AgencyAnswer{404, "Not found"}, AnswersOfProxy);
    Submit({photo});
    agency_.ClearAnswersAndFaults();
    // If the program doesn't know yet that the photo is submitted, the user tries again.
    if (photo->AllowEdit())
        Submit({photo});
    ExpectNoDuplicates(*photo);
}

TEST_F(InterruptedUploadTest, AFileWhoseUploadWasInterruptedIsOnThePortalOnlyOnceAfterTheNextUpload) {
    const auto photo = AddPhoto("Boats");
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage"));
    // The connection is lost while the file is being sent. So the program can't delete its contribution, which is the
    // portal's record of the photo.
    FailAllRequests(ServiceFault::Unavailable);
    FinishUpload();
    agency_.ClearAnswersAndFaults();
    EXPECT_EQ(photo->Status(), Queued);
    Sync();
    EXPECT_EQ(photo->Status(), Queued);
    EXPECT_EQ(photo->Title(), "Boats") << "the sync has replaced the title by that of the empty contribution";

    // The next upload deletes the old contribution.
    Upload({photo});
    Sync();
    ExpectNoDuplicates(*photo);
}

TEST_F(InterruptedUploadTest, TheProgramDeletesItsOwnLostContributionButNotThatOfAnotherComputer) {
    // Before the program sends a file, it asks the portal for a contribution, which is the portal's record of the
    // photo. The first answer is lost, so the upload must delete that contribution and ask for another one.
    const auto photo = AddPhoto("Boats");
    agency_.InjectFault(1, ServiceFault::CutOff, "portal/api/contributions");
    Upload({photo});
    EXPECT_EQ(GetPortal()->Contributions().size(), 1U);

    // Another computer begins to upload a photo. A sync must neither delete this contribution nor show it.
    auto& batch = GetPortal()->Batch(batch_->KRTID());
    GetPortal()->Add(batch, PortalContribution{.fields = {{"file_name", "Others.jpg"}}});
    Sync();
    EXPECT_EQ(GetPortal()->Contributions().size(), 2U);
    EXPECT_EQ(Dbs::Assets().Count(), 1);
}

TEST_F(InterruptedUploadTest, ASyncDeletesOurLostContributionButNotAnOlderOneOfAnotherComputer) {
    // Before an upload sends a file, it asks the portal for a contribution, which is the portal's record of the photo.
    // If the answer is lost, the next sync deletes this empty contribution. Another computer may have one for a file
    // with the same name. They differ only in the time of their creation. The program must compare it correctly even if
    // the portal uses another time zone.
    GetPortal()->options.utcOffsetMinutes = 120;
    // This photo creates the batch on the portal.
    Upload({AddAsset(*batch_, "First", MakeRandomBytes(100))});
    const auto photo = AddPhoto("Boats");
    // The other computer begins a minute earlier.
    const QString theirs = BeginSameUploadElsewhere(*photo, *batch_);
    WaitMinutes(1);
    const QString ours = LoseNewContribution(photo);
    Sync();
    EXPECT_FALSE(HasContribution(ours));
    EXPECT_TRUE(HasContribution(theirs)) << "the other computer can't continue its upload";
    EXPECT_EQ(GetPortal()->Contributions().size(), 2U) << "only \"First\" and `theirs` should be left";
}

TEST_F(InterruptedUploadTest, AfterAMoveAnUploadDeletesNoContributionOfAnotherComputer) {
    // An upload first asks the portal for a contribution, which is the portal's record of the photo. If the answer is
    // lost, the next upload looks for this contribution in the photo's batch, and deletes it. But here the user moves
    // the photo to another batch before that. There, the program has lost nothing. So it must not delete a similar
    // contribution, which another computer has begun for a file of the same name.

    // Contributions are told apart by their times, too. The portal's time zone must make no difference.
    GetPortal()->options.utcOffsetMinutes = 120;
    const auto newBatch = AddBatch("Other");
    // These photos create both batches on the portal.
    Upload({AddAsset(*batch_, "First", MakeRandomBytes(100)), AddAsset(*newBatch, "Second", MakeRandomBytes(100))});
    const auto photo = AddPhoto("Boats");
    const QString theirsInOldBatch = BeginSameUploadElsewhere(*photo, *batch_);
    WaitMinutes(1);
    LoseNewContribution(photo);
    const QString theirsInNewBatch = BeginSameUploadElsewhere(*photo, *newBatch);
    WaitMinutes(1);
    WaitFor(MoveAsset(photo->ID(), newBatch->ID()));
    Upload({photo});
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
    EXPECT_TRUE(HasContribution(theirsInNewBatch)) << "the upload has deleted the other computer's contribution";
    EXPECT_TRUE(HasContribution(theirsInOldBatch));
}

TEST_F(InterruptedUploadTest, AContributionThatAnotherComputerHasBegunAfterOurLostRequestIsNotDeleted) {
    // An upload first asks the portal for a contribution, which is the portal's record of the photo. If the answer is
    // lost, the portal may have created one. So the next upload deletes a contribution for a file of this name, but
    // only if the portal created it at the time of the lost request.

    // This photo creates the batch on the portal.
    Upload({AddAsset(*batch_, "First", MakeRandomBytes(100))});
    const auto photo = AddPhoto("Boats");
    // These requests never reach the portal, but the program can't know that.
    FailAllRequests(ServiceFault::Unavailable, "portal/api/contributions");
    Upload({photo});
    agency_.ClearAnswersAndFaults();
    ASSERT_TRUE(photo->PartlyUploaded()) << GetHistoryText();

    // Three minutes later, another computer begins to upload a file of the same name.
    WaitMinutes(3);
    const QString theirs = BeginSameUploadElsewhere(*photo, *batch_);
    Upload({photo});
    Sync();
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
    EXPECT_TRUE(HasContribution(theirs)) << "the other computer can't continue its upload";
}

TEST_F(InterruptedUploadTest, ASyncDeletesALostContributionThatFillsTheBatch) {
    // An upload first asks the portal for a contribution, which is the portal's record of the photo. Here the portal
    // creates it in the last free place of the batch, but the answer is lost. So the contribution must be deleted, or
    // the photo could never be uploaded.

    // The program recognises the contribution by the time of its creation. Without the milliseconds, it seems to be a
    // bit older than the request.
    GetPortal()->options.omitsMilliseconds = true;
    FillBatchExceptForOnePlace();
    LoseNewContribution(AddPhoto("Boats"));
    const int maxCount = batch_->MaxAssetCount();
    ASSERT_EQ(int(GetPortal()->Contributions().size()), maxCount) << "the lost contribution doesn't fill the batch";
    Sync();
    EXPECT_EQ(batch_->Data().AssetCount, maxCount - 1);
}

TEST_F(InterruptedUploadTest, AnUploadDeletesALostContributionThatFillsTheBatch) {
    // An upload first asks the portal for a contribution, which is the portal's record of the photo. Here the portal
    // creates it in the last free place of the batch, but the answer is lost. So the next upload has to delete this
    // contribution before it can create another one.

    // The program recognises the contribution by the time of its creation. Without the milliseconds, it seems to be a
    // bit older than the request.
    GetPortal()->options.omitsMilliseconds = true;
    FillBatchExceptForOnePlace();
    const auto photo = AddPhoto("Boats");
    LoseNewContribution(photo);
    ASSERT_EQ(int(GetPortal()->Contributions().size()), batch_->MaxAssetCount())
        << "the lost contribution doesn't fill the batch";
    Upload({photo});
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
}

TEST_F(InterruptedUploadTest, AnIllustrationIsNotSubmittedWhileThePortalHasOnlyOneOfItsTwoFiles) {
    // This illustration has two files: a vector file and a picture.
    const QString picture = GetTempPath("harbor.jpg");
    WriteFile(picture, "raster");
    auto drawing = AddAsset(*AddBatch("Drawings", BatchType::Illustration), "Harbor", "vector");
    drawing->Change([&](AssetFields& f) { f.Raster = AssetRaster{picture, {{ComputeDigest("raster"), 6}}}; });
    Queue({drawing});
    // The program is killed while it sends the second file. So the portal has only the first one.
    ASSERT_TRUE(StartUploadAndHoldNthAnswer(2, "storage/"));
    drawing = KillAndRestart(drawing);
    auto& contribution = GetPortal()->Contribution(drawing->KRTID());
    ASSERT_TRUE(contribution.hasFile);
    // Make the portal forget the name of the second file. Its answers then look as if the upload were complete, so the
    // program has to notice itself that a file is missing.
    contribution.fields.remove("raster_file_name");

    // The missing picture can't be sent, because the user has overwritten it.
    WriteFile(picture, "another picture");
    UploadQueue();
    for (const auto& uploaded : GetPortal()->Contributions())
        EXPECT_EQ(uploaded.timesSubmitted, 0) << "the illustration is submitted with one file";
    EXPECT_EQ(drawing->Status(), Ready) << "the illustration counts as uploaded\n" << GetHistoryText();
}

TEST_F(InterruptedUploadTest, AnUploadWaitsForAReleaseThatAnotherComputerIsSendingAndDoesNotDeleteIt) {
    // A release is a signed document that permits the use of a photo. The portal first creates an empty release, and
    // then gets the document. Here, another computer has created the photo's release, but its document doesn't arrive.
    // The program must wait a minute for it, and then send the document itself, in a new release. It must not delete
    // the empty one, which the other computer may still need.
    auto photo = AddPhoto("Boats");
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    UploadWithoutSubmitting({photo});
    // The program may delete only empty releases that it has created itself. It must know them even after a restart.
    photo = SaveAndRestart(photo);
    const QString theirs = ReplaceReleaseByOneBegunElsewhere(*photo);
    clock_.longPauses.clear();
    Submit({photo});
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
    constexpr qint64 PauseMs = 5'000, MinuteMs = 60'000;
    EXPECT_EQ(std::ranges::count(clock_.longPauses, PauseMs), MinuteMs / PauseMs)
        << "the upload doesn't ask every five seconds, for a minute, whether the document has arrived";
    EXPECT_NO_THROW(GetPortal()->Release(theirs)) << "the release of the other computer was deleted";
    ASSERT_EQ(GetFromPortal(*photo).releaseIDs.size(), 1);
    EXPECT_EQ(GetPortal()->GetUploadedFile(GetFromPortal(*photo).releaseIDs[0]), "signed")
        << "the photo is submitted with a release that has no document";
}

TEST_F(InterruptedUploadTest, AnUploadDoesNotWaitForADocumentThatThisProgramHasSentItself) {
    // Both photos need the same release: a signed document that permits their use. If the portal has a release without
    // its document, an upload waits, because another computer may be sending the document. Here, this program has sent
    // it, so there is nothing to wait for.
    const auto release = AddRelease("Quay", "signed");
    const auto photo = AddPhoto("Boats"), next = AddPhoto("Ships");
    LinkRelease({photo, next}, *release);
    UploadWithoutSubmitting({photo});
    // The portal doesn't confirm for a long time that it has the document.
    GetPortal()->options.confirmDelaySeconds = 1000;
    clock_.longPauses.clear();
    UploadWithoutSubmitting({next});
    EXPECT_EQ(GetFromPortal(*next).releaseIDs, GetFromPortal(*photo).releaseIDs) << "the document was sent twice";
    EXPECT_THAT(clock_.longPauses, testing::IsEmpty());
}

TEST_F(InterruptedUploadTest, AReleaseThatThePortalCreatesDespiteAnswering503IsNotCreatedTwice) {
    const auto photo = AddPhoto("Boats");
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    // The portal creates the release each time, but answers twice that it is unavailable.
    agency_.InjectFault(1, ServiceFault::UnavailableAfterWork, "portal/api/releases", 2);
    Upload({photo});
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
    const auto releases = GetPortal()->Batch(batch_->KRTID()).releases;
    ASSERT_EQ(releases.size(), 1) << "the failed attempts have left releases on the portal";
    EXPECT_EQ(GetPortal()->GetUploadedFile(releases[0].id), "signed");
}

TEST_F(InterruptedUploadTest, APhotoIsSubmittedWithOnlyOneCopyOfAReleaseAfterARefusalThatIsNotTrue) {
    const auto photo = AddPhoto("Boats");
    UploadWithoutSubmitting({photo});
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    // The portal links the release, but the program gets a refusal: the answer was lost, and a proxy has refused the
    // second request. So the program believes that the portal has lost the document, and sends it again.
    const QString id = photo->KRTID();
    const auto linkAndRefuse = [&](const AgencyRequest& request) {
        GetPortal()->Contribution(id).releaseIDs << request.path.section('/', -1);
        return AgencyAnswer::Json("{}", 400);
    };
    agency_.SetAnswer("portal/api/contributions/" + id + "/releases", linkAndRefuse, 1);
    Submit({photo});
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
    EXPECT_EQ(GetFromPortal(*photo).releaseIDs.size(), 1) << "the photo has two copies of the release";
}

TEST_F(InterruptedUploadTest, ABatchIsNotCreatedTwiceIfTheAnswerIsLost) {
    // The upload of a photo first creates its batch on the portal. The first answer is lost, so the program tries
    // again.
    const auto photo = AddPhoto("Boats");
    Dbs::Admin().SetActiveBatch(batch_);
    Queue({photo});
    agency_.InjectFault(1, ServiceFault::CutOff, "portal/api/batches");
    UploadQueue();
    EXPECT_EQ(agency_.GetRequestHitByInjectedFault(), "POST portal/api/batches");
    ExpectSubmittedInOnlyBatch(*photo, batch_);
}

TEST_F(InterruptedUploadTest, ABatchIsNotAddedTwiceIfASyncFindsItBeforeTheUploadGetsItsID) {
    // The upload of a photo first creates its batch on the portal. Before the answer with the batch's ID arrives, a
    // sync finds a batch that it doesn't know, and adds it to the catalogue.
    const auto photo = AddPhoto("Boats");
    Dbs::Admin().SetActiveBatch(batch_);
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("portal/api/batches"));
    Sync();
    const QString newID = GetPortal()->Batches().begin()->first;
    EXPECT_NE(Dbs::Batches().GetForKRTID(newID), nullptr) << "the sync hasn't added the new batch";
    FinishUpload();
    ExpectSubmittedInOnlyBatch(*photo, batch_);
}

TEST_F(InterruptedUploadTest, ANoteIsSentThoughTheAnswerToTheCreationOfItsBatchWasLost) {
    const auto photo = AddPhoto("Boats");
    Queue({photo});
    // The portal creates the batch, but the answer never arrives. Meanwhile, the user writes a note.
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
    const auto first = AddPhoto("First"), second = AddPhoto("Second");
    Upload({first});
    Queue({second});
    // The disk is full from the beginning, so the upload doesn't start.
    {
        const FullDisk full;
        EXPECT_TRUE(WaitFor(StartUpload())) << "the upload reports no failure";
        EXPECT_EQ(second->Status(), Queued);
        EXPECT_EQ(Platform().alerts.size(), 1);
        EXPECT_TRUE(Platform().alerts[0].contains(Dbs::GetErrorOfLastSave())) << Platform().alerts[0].toStdString();
    }
    // The disk gets full during the upload, just before the file is sent.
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
    // A release is a document in which a model permits the use of a photo. It also says whether her appearance was
    // enhanced digitally. The photo is submitted with a release. The reviewers send it back, and then the user changes
    // the release.
    constexpr int WrongYear = 1909, RightYear = 1990;

    struct Case {
        const char* change;
        std::function<void(const std::shared_ptr<Asset>&, const Release&)> apply;
        /// The fields of the release on the portal. Empty if the photo must have no release.
        QJsonObject expected;
    };

    const Case cases[] = {
        {.change = "correct the date of birth",
         .apply = [](auto, auto& release) { Correct(release, RightYear, ReleaseEnhanced::No); },
         .expected = {{"model_date_of_birth", "1990-03-14"}, {"enhanced", false}}},
        {.change = "correct only whether the model was enhanced",
         .apply = [](auto, auto& release) { Correct(release, WrongYear, ReleaseEnhanced::Yes); },
         .expected = {{"model_date_of_birth", "1909-03-14"}, {"enhanced", true}}},
        {.change = "remove the release",
         .apply = [](auto photo, auto& release) { UnlinkRelease({photo}, release); },
         .expected = {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.change);
        const auto release = AddModelRelease("Anna", WrongYear);
        auto photo = AddAsset(*AddBatch(c.change), c.change, MakeRandomBytes(100));
        LinkRelease({photo}, *release);
        Upload({photo});
        GetPortal()->Review(photo->KRTID(), Verdict::Revise);
        Sync();
        // After a restart, the program must still know which releases it has linked.
        photo = SaveAndRestart(photo);
        ASSERT_EQ(photo->Status(), Revise);
        c.apply(photo, *Dbs::Releases()[release->ID()]);
        EditTitle(photo, "Revised");
        Submit({photo});
        ASSERT_EQ(photo->Status(), Resubmitted) << GetHistoryText();
        const QStringList linked = GetFromPortal(*photo).releaseIDs;
        ASSERT_EQ(linked.size(), c.expected.isEmpty() ? 0 : 1) << GetHistoryText();
        for (auto member = c.expected.begin(); member != c.expected.end(); ++member)
            EXPECT_EQ(GetPortal()->Release(linked[0]).fields[member.key()], *member);
    }
}

TEST_F(InterruptedUploadTest, APhotoThatWasSentBackAfterALostAnswerIsNotSubmittedAgain) {
    // The portal gets a submission, but its answer is lost. Then the reviewers send the photo back. The program must
    // not submit it again before the user has revised it.
    for (const bool syncsFirst : {false, true}) {
        SCOPED_TRACE(syncsFirst ? "a sync finds out what has happened" : "the next upload finds out what has happened");
        const auto photo = AddPhoto(syncsFirst ? "Boats" : "Ships");
        UploadWithoutSubmitting({photo});
        SubmitAndLoseAnswer(photo);
        GetPortal()->Review(photo->KRTID(), Verdict::Revise);
        if (syncsFirst)
            Sync();
        else
            Submit({photo});
        EXPECT_EQ(photo->Status(), Revise) << GetHistoryText();
        EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 1) << GetHistoryText();
    }
}

TEST_F(InterruptedUploadTest, ARevisionThatWasSentBackAfterALostAnswerIsNotSubmittedAgain) {
    // The reviewers send a photo back twice: after its first submission, and after the user has revised it. The answer
    // to the second submission is lost. The program must notice that the photo was sent back since, and not submit the
    // same revision again.
    for (const bool syncsFirst : {false, true}) {
        SCOPED_TRACE(syncsFirst ? "a sync finds out what has happened" : "the next upload finds out what has happened");
        const auto photo = AddRevisedPhoto(syncsFirst ? "Boats" : "Ships");
        SubmitAndLoseAnswer(photo);
        GetPortal()->Review(photo->KRTID(), Verdict::Revise);
        if (syncsFirst)
            Sync();
        else
            Submit({photo});
        EXPECT_EQ(photo->Status(), Revise) << GetHistoryText();
        EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 2) << GetHistoryText();
    }
}

TEST_F(InterruptedUploadTest, ARevisionThatWasRejectedMeanwhileDoesNotCountAsResubmitted) {
    const auto photo = AddRevisedPhoto("Boats");
    // The agency rejects the photo before the user resubmits it.
    GetPortal()->Contribution(photo->KRTID()).state = PortalContribution::State::Rejected;
    Submit({photo});
    EXPECT_EQ(photo->Status(), Rejected) << GetHistoryText();
}

TEST_F(InterruptedUploadTest, AfterAFailedSubmissionThePhotoStillCountsAsUploaded) {
    auto photo = AddPhoto("Boats");
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    UploadWithoutSubmitting({photo});
    // After a restart, the program knows only from the catalogue what it has uploaded.
    photo = SaveAndRestart(photo);
    FailAllRequests(ServiceFault::Unavailable, "portal/api/batches");
    Submit({photo});
    agency_.ClearAnswersAndFaults();
    EXPECT_EQ(photo->Status(), ReadySubmit) << "the photo or its release would be uploaded again\n" << GetHistoryText();
    Submit({photo});
    EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
}

TEST_F(InterruptedUploadTest, AnAssetThatGetsErrorsWhileItWaitsIsNotSubmitted) {
    const auto first = AddPhoto("First"), second = AddPhoto("Second");
    Queue({first, second});
    // The first photo is uploaded and waits for its submission, while the file of the second one is being sent.
    ASSERT_TRUE(StartUploadAndHoldNthAnswer(2, "storage"));
    ASSERT_EQ(first->Status(), QueuedSubmit);
    // The user adds a model's release without a date of birth. That is an error.
    const auto release = AddRelease("Anna", "signed");
    release->Change([](ReleaseFields& f) { f.Type = ReleaseType::Model; });
    LinkRelease({first}, *release);
    EXPECT_EQ(first->Status(), New);
    FinishUpload();
    EXPECT_EQ(GetFromPortal(*first).timesSubmitted, 0);
    EXPECT_EQ(GetFromPortal(*second).timesSubmitted, 1) << GetHistoryText();
}

TEST_F(InterruptedUploadTest, APhotoThatMayHaveBeenSubmittedCannotBeMoved) {
    // The answer to a submission is lost. Until the program knows whether the photo is submitted, the user must not
    // move it to another batch. From there, it could be submitted a second time.
    for (const bool isFoundBySync : {true, false}) {
        SCOPED_TRACE(isFoundBySync ? "a sync finds the submission" : "an upload finds the submission");
        const auto photo = AddPhoto(isFoundBySync ? "Boats" : "House");
        UploadWithoutSubmitting({photo});
        EXPECT_TRUE(photo->AllowMove());
        SubmitAndLoseAnswer(photo);
        EXPECT_EQ(photo->Status(), QueuedSubmit) << "the photo doesn't wait for another attempt\n" << GetHistoryText();
        EXPECT_FALSE(photo->AllowMove());
        if (isFoundBySync)
            Sync();
        else
            Submit({photo});
        EXPECT_EQ(photo->Status(), Submitted) << GetHistoryText();
        EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 1);
        EXPECT_FALSE(photo->SubmissionInDoubt()) << "the program still doesn't know that the photo is submitted";
    }
}

TEST_F(InterruptedUploadTest, APhotoWhoseSubmissionWasInDoubtCanBeMovedIfThePortalHasLostIt) {
    // After a lost answer, a photo usually can't be moved. But if the portal no longer has the photo, the history
    // advises the user to move it. So that must be possible.
    const auto photo = AddPhoto("Boats");
    UploadWithoutSubmitting({photo});
    SubmitAndLoseAnswer(photo);
    DeleteOnWebSite(*photo);
    Submit({photo});
    EXPECT_TRUE(HistoryEndsWith(Phrase::AssetGoneFromPortal)) << GetHistoryText();
    EXPECT_TRUE(photo->AllowMove());
}

TEST_F(InterruptedUploadTest, AnEditThatMissesTheSubmissionIsReportedOnceEvenAfterAKill) {
    // The user edits a photo when the portal already has its submission. So the program tries to send the edit
    // afterwards, but it is killed before the edit arrives. Then the history must say once that the edit came too late.
    for (const bool isRelease : {true, false}) {
        SCOPED_TRACE(isRelease ? "the user adds a release" : "the user edits the title");
        auto photo = SubmitUploadedAndHoldAnswer(isRelease ? "Photo with release" : "Photo with new title");
        if (isRelease)
            LinkRelease({photo}, *AddRelease("Quay", "signed"));
        else
            EditTitle(photo, "Changed");

        // The program gets the answer to the submission, and begins to send the edit. Hold the answer to this next
        // request. A release begins with its document, which goes to the portal's file storage.
        const QString nextRequest = isRelease ? "storage" : GetContributionPath(*photo);
        HoldAnswerTo(nextRequest);
        agency_.SendHeldAnswers();
        ASSERT_TRUE(RunUntil([&] { return GetHeldRequest().contains(nextRequest) && photo->Status() == Submitted; }));
        Sync();
        EXPECT_EQ(CountReportsOfLateEdits(), 0) << "the edit is reported as too late although it is still being sent";

        // The program is killed, and the photo is published without the edit.
        Save();
        photo = KillAndRestart(photo);
        GetPortal()->Review(photo->KRTID(), Verdict::Accept);
        Sync();
        EXPECT_EQ(CountReportsOfLateEdits(), 1) << "the first sync after the kill doesn't report the edit\n"
                                                << GetHistoryText();
        Sync();
        EXPECT_EQ(CountReportsOfLateEdits(), 1) << "the second sync reports the edit again\n" << GetHistoryText();
        Dbs::History().Clear();
    }
}

TEST_F(InterruptedUploadTest, AnEditDuringASubmissionIsReportedOnceEvenIfSyncsRunDuringAndAfterIt) {
    // The user edits a photo when the portal already has its submission. When the upload gets the answer, it reports in
    // the history that the edit came too late. A sync can also report that, but here it must leave it to the upload.
    const auto photo = SubmitUploadedAndHoldAnswer("Boats");
    // Usually the upload would first try to send the edit. But it can't send an empty title, because that is an error.
    EditTitle(photo, "");
    Sync();
    FinishUpload();
    Sync();
    EXPECT_EQ(CountReportsOfLateEdits(), 1) << GetHistoryText();
}

TEST_F(InterruptedUploadTest, UndoDoesNotQueueAPhotoAgainWhoseSubmissionASyncHasFound) {
    // The portal gets the submission, but its answer is lost, so the photo stays in the upload queue. It leaves the
    // queue when the user deletes the title. An undo would put it back there.
    const auto photo = AddRevisedPhoto("Boats");
    SubmitAndLoseAnswer(photo);
    EditTitle(photo, "");
    Sync();
    ASSERT_EQ(photo->Status(), Resubmitted) << GetHistoryText();
    GetPortal()->Review(photo->KRTID(), Verdict::Revise);
    Sync();
    ASSERT_EQ(photo->Status(), Revise) << GetHistoryText();
    Dbs::UndoHandler().Undo();
    EXPECT_FALSE(photo->IsInQueue()) << "the photo would be submitted again without any revision";
}

TEST_F(InterruptedUploadTest, APublishedPhotoLosesAnEditThatMissedTheSubmissionAndTheHistorySaysSo) {
    // The user edits the title when the portal already has the submission. So the photo is published with its old
    // title. The portal accepts no edits of published photos, so the program has to go back to that title, too.
    auto photo = SubmitUploadedAndHoldAnswer("House");
    EditTitle(photo, "Changed");
    Save();
    // The program is killed before it gets the answer, and the user doesn't continue the upload. So it learns of the
    // submission only from the first sync after the publication.
    photo = KillAndRestart(photo);
    photo->RemoveFromUploadQueue();
    GetPortal()->Review(photo->KRTID(), Verdict::Accept);
    Sync();
    EXPECT_EQ(photo->Title(), "House");
    EXPECT_EQ(CountReportsOfLateEdits(), 1) << GetHistoryText();
}

TEST_F(InterruptedUploadTest, AnEditThatArrivedAfterItsSubmissionIsNotReportedAsTooLate) {
    // The user edits the title when the portal already has the submission. Usually that is too late, and the history
    // says so. But here the portal still accepts edits, and gets the new title. The program is killed before it learns
    // that, so it still counts the title as unsent. The next sync must compare the titles before it reports anything.
    auto photo = SubmitUploadedAndHoldAnswer("Boats");
    EditTitle(photo, "Changed");
    GetPortal()->Contribution(photo->KRTID()).state = PortalContribution::State::Open;

    // Now the answer to the submission arrives. The program then sends two requests about the photo: the first gets the
    // portal's changes, and the second contains the title. Hold the answer to the second one.
    constexpr int RequestWithTitle = 2;
    HoldNthAnswer(RequestWithTitle, GetContributionPath(*photo));
    agency_.SendHeldAnswers();
    ASSERT_TRUE(RunUntil([&] { return GetHeldRequest().startsWith("PUT"); }));

    Save();
    photo = KillAndRestart(photo);
    Sync();
    EXPECT_EQ(GetTitleOnPortal(*photo), "Changed");
    EXPECT_EQ(CountReportsOfLateEdits(), 0) << GetHistoryText();
}

TEST_F(InterruptedUploadTest, AChangeAfterASubmissionWithoutAnAnswerDoesNotCountAsSubmitted) {
    // The portal gets the submission of a revised photo, but its answer is lost. So the user can still change the
    // photo. When the program finds the submission, it must keep this change as unsent, and say once in the history
    // that it came too late.
    const std::pair<const char*, std::function<void(const std::shared_ptr<Asset>&)>> changes[] = {
        {"title", [](auto photo) { EditTitle(photo, "Changed"); }},
        {"release", [](auto photo) { LinkRelease({photo}, *AddRelease("Quay", "signed")); }},
        {"file", [](auto photo) { ReplaceUploadedFile(*photo, "another"); }},
    };
    for (const auto& [name, change] : changes)
        for (const bool isFoundBySync : {true, false}) {
            SCOPED_TRACE(testing::Message()
                         << "changed " << name << ", submission found by " << (isFoundBySync ? "a sync" : "an upload"));
            const auto photo = AddRevisedPhoto(QStringLiteral("%1 %2").arg(name).arg(isFoundBySync));
            SubmitAndLoseAnswer(photo);
            change(photo);
            Dbs::History().Clear();
            // Both a sync and the next attempt to submit the photo ask the portal about it, and so find the submission.
            if (isFoundBySync)
                SyncBothWays();
            else
                Submit({photo});
            EXPECT_EQ(photo->Status(), Resubmitted) << GetHistoryText();
            EXPECT_TRUE(HasUnsentEdits(*photo)) << "the change counts as submitted";
            EXPECT_EQ(CountReportsOfLateEdits(), 1) << GetHistoryText();
            EXPECT_EQ(Macros::Sync().FirstFailure(), QString())
                << "the sync has tried to send the change, which the portal no longer accepts";
        }
}

} // namespace
} // namespace Velmora
