#include "submission/Releases.h"
#include "undo/UndoAssetTagTerms.h"
#include "upload/AssetMetadataWriter.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

using testing::IsEmpty;

/// Tests edits that the user makes while an upload runs.
class EditsDuringUploadTest : public UploadTest {
protected:
    /// Adds a new photo in a batch of its own, and queues it.
    std::shared_ptr<Asset> QueuePhoto(const QString& title = "Harbor") {
        const auto photo = AddAsset(*AddBatch("Photos " + QString::number(++batchCount_)), title, "photo");
        Queue({photo});
        return photo;
    }

    /// Uploads a photo without submitting it, and queues it for its submission.
    std::shared_ptr<Asset> QueueUploadedPhoto(const QString& title = "Harbor") {
        const auto photo = QueuePhoto(title);
        UploadWithoutSubmitting({photo});
        Queue({photo});
        return photo;
    }

    static void EditDescription(const std::shared_ptr<Asset>& asset, const QString& description) {
        Dbs::UndoHandler().PushAndDo(
            std::make_unique<UndoAssetField>(Assets{asset}, FieldDef::Description, description));
    }

    /// Simulates a user who is typing a title into the asset form. The first letter is already typed. Whenever the
    /// program asks whether the asset is being edited, the answer is yes, and the user types the next letter. After the
    /// last one, the user leaves the form as soon as `leavesForm` returns true. This stores the title.
    void TypeTitle(
        const std::shared_ptr<Asset>& asset, const QString& title,
        const std::function<bool()>& leavesForm = [] { return true; }) {
        typedTitle_ = title.left(1);
        const auto store = [=, this] {
            if (!typedTitle_.isEmpty())
                EditTitle(asset, std::exchange(typedTitle_, {}));
        };
        onFinalCommit_ = Dbs::UndoHandler().FinalCommitRequested.connect([=](const QUuid&) { store(); });
        onEditQueried_ = Dbs::UndoHandler().EditQueried.connect([=, this](const QUuid& asked, bool& isHeldBack) {
            if (asked != asset->ID())
                return;
            isHeldBack |= !typedTitle_.isEmpty();
            if (typedTitle_ != title && !typedTitle_.isEmpty())
                typedTitle_ = title.left(typedTitle_.size() + 1);
            else if (typedTitle_ == title && leavesForm())
                store();
        });
    }

    /// Submits an uploaded photo to a portal that is too busy, and holds back this refusal. After FinishUpload, the
    /// program gets the refusal and tries again.
    std::shared_ptr<Asset> SubmitToBusyPortalAndHoldRefusal() {
        const auto photo = QueueUploadedPhoto("Before");
        agency_.SetAnswer(GetContributionPath(*photo) + "/submit", AgencyAnswer::Unavailable(), 1);
        EXPECT_TRUE(StartUploadAndHoldSubmission(*photo));
        return photo;
    }

    /// Submits a photo with the title "Before". During the submission, the user changes the title and adds a release.
    /// Usually that is too late, but here the portal still accepts edits.
    std::shared_ptr<Asset> EditDuringSubmission(const QString& title) {
        const auto photo = QueueUploadedPhoto("Before");
        EXPECT_TRUE(StartUploadAndHoldSubmission(*photo));
        GetPortal()->Contribution(photo->KRTID()).state = PortalContribution::State::Open;
        EditTitle(photo, title);
        LinkRelease({photo}, *AddRelease("Quay", "signed"));
        FinishUpload();
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted);
        return photo;
    }

    /// Uploads a photo with these releases, and then removes the first one of them here. The portal still has its link.
    std::shared_ptr<Asset> UploadPhotoAndRemoveFirstRelease(const std::vector<std::shared_ptr<Release>>& releases) {
        const auto photo = QueuePhoto();
        for (const auto& release : releases)
            LinkRelease({photo}, *release);
        UploadWithoutSubmitting({photo});
        EXPECT_EQ(GetFromPortal(*photo).releaseIDs.size(), releases.size()) << GetHistoryText();
        UnlinkRelease({photo}, *releases[0]);
        return photo;
    }

    /// Lets a proxy answer 404 to the next request that removes the photo's first release on the portal. This doesn't
    /// mean that the release is gone there.
    void AnswerNextRemovalWith404OfProxy(const Asset& photo) {
        agency_.SetAnswer("portal/api/contributions/" + photo.KRTID() + "/releases/"
                              + GetFromPortal(photo).releaseIDs.value(0),
                          AgencyAnswer{404, "Not found"}, 1);
    }

    /// Returns the file names of the releases that the photo has on the portal.
    QStringList GetReleaseNamesOnPortal(const Asset& photo) {
        QStringList names;
        for (const QString& id : GetFromPortal(photo).releaseIDs)
            names << GetPortal()->Release(id).fields["file_name"].toString();
        return names;
    }

    int batchCount_ = 0;
    QString typedTitle_;
    Connection onFinalCommit_, onEditQueried_;
};

TEST_F(EditsDuringUploadTest, AnEditDuringAnyRequestOfAnUploadIsSentOrKeptForARevision) {
    // The portal accepts edits only until the submission. Until then, the upload must send whatever the user edits. An
    // edit during the submission comes too late. The program must keep it, in case the reviewers send the photo back,
    // and tell the user. So upload a new photo for each request, and edit it while the upload waits for the answer.
    const auto release = AddRelease("Quay", "signed");
    const int requestCount = TestAtEachRequestOfUpload({
        .queueAsset = [&](int) { return QueuePhoto("Before"); },
        .whileUploadWaits =
            [&](const std::shared_ptr<Asset>& photo) {
                const bool isBeingSubmitted = GetHeldRequest().endsWith("/submit");
                const bool wasAlreadySubmitted = !photo->AllowEdit();
                EditTitle(photo, "After");
                LinkRelease({photo}, *release);
                FinishUpload();
                EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
                const QStringList alerts = std::exchange(Platform().alerts, {});
                if (wasAlreadySubmitted)
                    return;
                EXPECT_EQ(photo->Title(), "After");
                if (isBeingSubmitted) {
                    EXPECT_EQ(GetTitleOnPortal(*photo), "Before");
                    EXPECT_THAT(GetFromPortal(*photo).releaseIDs, IsEmpty());
                    EXPECT_TRUE(HasUnsentEdits(*photo)) << "a revision would not include the edit";
                    EXPECT_TRUE(HistoryEndsWith(Phrase::EditCameAfterSubmission)) << GetHistoryText();
                    EXPECT_EQ(alerts.size(), 1) << "the user isn't told that the edit came too late";
                } else {
                    EXPECT_EQ(GetTitleOnPortal(*photo), "After");
                    EXPECT_EQ(GetFromPortal(*photo).releaseIDs.size(), 1);
                    EXPECT_FALSE(HasUnsentEdits(*photo));
                    EXPECT_FALSE(HistoryEndsWith(Phrase::EditCameAfterSubmission)) << GetHistoryText();
                    EXPECT_THAT(alerts, IsEmpty());
                }
            },
    });
    EXPECT_GE(requestCount, 10) << "the upload has fewer requests than expected, so this test checks too little";
}

TEST_F(EditsDuringUploadTest, AFileThatIsReplacedDuringItsUploadArrivesOnThePortal) {
    const auto photo = QueuePhoto();
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    EXPECT_FALSE(photo->AllowMove()) << "the photo can be moved to another batch during its upload";
    // The user replaces the file while the old one is being sent.
    ReplaceFile(*photo, "new file");
    FinishUpload();
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted);
    EXPECT_EQ(GetFileOnPortal(*photo), "new file");
    EXPECT_FALSE(photo->ReImported()) << "a revision would send the file again";
}

TEST_F(EditsDuringUploadTest, APhotoThatLosesItsTitleDuringItsUploadIsSubmittedOnceItHasOneAgain) {
    // A photo without a title has an error, so it can't be submitted. It leaves the upload queue, and the user can edit
    // it like any other photo. Its next upload must send everything that the user has changed since.
    const auto photo = QueuePhoto();
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    // While the file is being sent, the user adds a release and deletes the title.
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    EditTitle(photo, "");
    FinishUpload();
    EXPECT_EQ(photo->Status(), AssetStatus::New) << "the photo doesn't wait for a title";
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0);
    EXPECT_TRUE(photo->AllowMove()) << "the user can't move the photo to another batch";

    // The user replaces the file, and enters a new title.
    ReplaceFile(*photo, "new file");
    EditTitle(photo, "New title");
    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFileOnPortal(*photo), "new file");
    EXPECT_EQ(GetFromPortal(*photo).releaseIDs.size(), 1) << "the photo is submitted without its release";
}

TEST_F(EditsDuringUploadTest, APhotoThatIsDeletedDuringItsUploadIsNotSubmitted) {
    const auto photo = QueuePhoto();
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    // The user deletes the photo while its file is being sent.
    photo->SetIsDeletedAndNotify(true);
    FinishUpload();
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0);
}

TEST_F(EditsDuringUploadTest, ASubmissionWaitsUntilTheUserHasTypedTheTitle) {
    // The portal accepts no edits after the submission. So the program must not submit a photo while the user is typing
    // its title, but it may submit others meanwhile.
    const auto photo = AddUploadedAsset("Harbor"), other = AddUploadedAsset("Quay");
    // The user stays in the form until the other photo is submitted. If that one waited, too, the upload would never
    // finish.
    TypeTitle(photo, "Typed", [&] { return other->Status() == AssetStatus::Submitted; });
    Submit({other, photo});
    EXPECT_EQ(GetFromPortal(*other).timesSubmitted, 1);
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 1);
    EXPECT_EQ(GetTitleOnPortal(*photo), "Typed") << "the photo is submitted before the user has finished the title";
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1) << "the title can't be undone in one step";
    EXPECT_THAT(Platform().alerts, IsEmpty());
}

TEST_F(EditsDuringUploadTest, ATitleThatIsTypedDuringTheSubmissionIsKeptForARevision) {
    // Once the answer to a submission arrives, the photo can't be edited any more. The program must store what the user
    // has typed until then. If the reviewers send the photo back, the next submission must include it.
    const auto photo = QueueUploadedPhoto();
    ASSERT_TRUE(StartUploadAndHoldSubmission(*photo));
    // The user has typed only the first letter of a new title when the answer arrives.
    TypeTitle(photo, "T");
    FinishUpload();
    EXPECT_EQ(photo->Title(), "T");
    ASSERT_TRUE(HasUnsentEdits(*photo));

    // The user revises only the description.
    SendBackToRevise(*photo);
    EditDescription(photo, "Revised");
    Submit({photo});
    EXPECT_EQ(GetTitleOnPortal(*photo), "T") << "the resubmission lacks the title that was typed before";
}

TEST_F(EditsDuringUploadTest, UndoingTheOnlyEditOfARevisionStopsItsResubmission) {
    const auto photo = QueuePhoto();
    Upload({photo});
    // The reviewers send the photo back, and the user revises its title. Without a change, a photo must not be
    // resubmitted.
    SendBackToRevise(*photo);
    EditTitle(photo, "Revised");
    Queue({photo});
    // The first request only checks whether the portal answers. During the second one, the user undoes the edit.
    ASSERT_TRUE(StartUploadAndHoldNthAnswer(2));
    Dbs::UndoHandler().Undo();
    FinishUpload();
    EXPECT_EQ(photo->Status(), AssetStatus::Revise) << GetHistoryText();
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 1) << "the photo is resubmitted without a change";
}

TEST_F(EditsDuringUploadTest, AnUndoPutsAPhotoBackIntoTheQueueUnlessTheUserHasCancelled) {
    for (const bool isCancelled : {false, true}) {
        SCOPED_TRACE(isCancelled ? "the user cancels the upload after the edit" : "the upload goes on after the edit");
        const auto photo = QueuePhoto();
        ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage"));
        // A photo without a title can't be submitted, so it leaves the queue.
        EditTitle(photo, "");
        ASSERT_EQ(photo->Status(), AssetStatus::New);
        if (isCancelled)
            Macros::UploadAssets().Cancel();
        FinishUpload();
        // The undo restores the title. After a cancellation, the user no longer wants the photo in the queue.
        Dbs::UndoHandler().Undo();
        EXPECT_EQ(photo->Status(), isCancelled ? AssetStatus::Ready : AssetStatus::QueuedSubmit) << GetHistoryText();
        photo->RemoveFromUploadQueue();
    }
}

TEST_F(EditsDuringUploadTest, APhotoCanBeEditedUntilABusyPortalHasAcceptedItsSubmission) {
    // If the portal is too busy for a submission, the program tries again. Before that, it must send what the user has
    // edited meanwhile.
    const auto photo = SubmitToBusyPortalAndHoldRefusal();
    EditTitle(photo, "After");
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    FinishUpload();
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 1) << GetHistoryText();
    EXPECT_EQ(GetTitleOnPortal(*photo), "After") << "the photo is submitted with its old title";
    EXPECT_EQ(GetFromPortal(*photo).releaseIDs.size(), 1) << "the photo is submitted without its new release";
}

TEST_F(EditsDuringUploadTest, TheUserCanCancelUntilABusyPortalHasAcceptedTheSubmission) {
    // If the portal is too busy for a submission, the program tries again. But not if the user cancels meanwhile.
    const auto photo = SubmitToBusyPortalAndHoldRefusal();
    Macros::UploadAssets().Cancel();
    FinishUpload();
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0) << "the photo is submitted although the user has cancelled";
    EXPECT_FALSE(photo->SubmissionInDoubt()) << "the program thinks that the photo may be submitted";
    EXPECT_TRUE(photo->AllowDelete());
}

TEST_F(EditsDuringUploadTest, AnEditDuringTheSubmissionIsSentAfterwardsIfThePortalStillAcceptsIt) {
    const auto photo = EditDuringSubmission("After");
    EXPECT_EQ(GetTitleOnPortal(*photo), "After");
    EXPECT_EQ(GetFromPortal(*photo).releaseIDs.size(), 1);
    EXPECT_FALSE(HasUnsentEdits(*photo));
    EXPECT_THAT(Platform().alerts, IsEmpty()) << GetHistoryText();
}

TEST_F(EditsDuringUploadTest, AnInvalidEditDuringTheSubmissionIsNotSentAndTheUserIsTold) {
    // A photo without a title has an error. So the program sends none of the edits, although the portal still accepts
    // edits.
    const QString noTitle;
    const auto photo = EditDuringSubmission(noTitle);
    EXPECT_EQ(GetTitleOnPortal(*photo), "Before");
    EXPECT_THAT(GetFromPortal(*photo).releaseIDs, IsEmpty());
    EXPECT_TRUE(HasUnsentEdits(*photo));
    EXPECT_FALSE(Platform().alerts.isEmpty()) << GetHistoryText();
}

TEST_F(EditsDuringUploadTest, AReleaseThatIsCorrectedDuringAnUploadArrivesCorrected) {
    // A model has signed a release for the photo, but her year of birth is wrong. The user corrects it during the
    // upload. Until the submission, the program must replace the release on the portal. After that, it must tell the
    // user that the correction came too late. So upload a new photo for each request, and correct its release while the
    // upload waits for the answer.
    constexpr int WrongYear = 1909, RightYear = 1990;
    std::shared_ptr<Release> release;
    const auto setBirthYear = [&](int year) {
        const auto copy = std::make_shared<Release>(*release);
        copy->Change([&](ReleaseFields& f) {
            f.Type = ReleaseType::Model;
            f.Enhanced = ReleaseEnhanced::No;
            f.BirthDate = DateTime(year, 3, 14);
        });
        Dbs::Releases().AddOrUpdate(copy);
    };
    bool wasCorrectedDuringSubmission = false;
    TestAtEachRequestOfUpload({
        .queueAsset =
            [&](int) {
                const auto photo = QueuePhoto();
                release = AddRelease("Anna", "signed");
                setBirthYear(WrongYear);
                LinkRelease({photo}, *release);
                return photo;
            },
        .whileUploadWaits =
            [&](const std::shared_ptr<Asset>& photo) {
                // The last requests follow the submission, so they don't matter here.
                if (photo->Status() == AssetStatus::Submitted)
                    return FinishUpload();
                const bool isBeingSubmitted = GetHeldRequest().endsWith("/submit");
                setBirthYear(RightYear);
                FinishUpload();
                const QStringList alerts = std::exchange(Platform().alerts, {});
                if (isBeingSubmitted) {
                    wasCorrectedDuringSubmission = true;
                    EXPECT_EQ(alerts.size(), 1) << "the user isn't told that the correction came too late";
                    return;
                }
                EXPECT_THAT(alerts, IsEmpty()) << GetHistoryText();
                const auto latestRelease = GetPortal()->GetBatchOfContributionOrRelease(photo->KRTID()).releases.back();
                EXPECT_EQ(latestRelease.fields["model_date_of_birth"], "1990-03-14");
                EXPECT_THAT(GetFromPortal(*photo).releaseIDs, testing::ElementsAre(latestRelease.id))
                    << "the photo isn't linked to the corrected release alone";
            },
    });
    EXPECT_TRUE(wasCorrectedDuringSubmission) << "the upload ended before the submission, so this checks too little";
}

TEST_F(EditsDuringUploadTest, AReleaseRemovedFromAnUploadedPhotoIsUnlinkedBeforeTheSubmission) {
    // A release is a signed document that permits the use of a photo. The user has linked one that doesn't belong to
    // the photo, and removes it after the upload. The reviewers must not get it.
    const auto wrong = AddRelease("Quay", "signed"), right = AddRelease("Pier", "signed too");
    for (const bool hasOtherRelease : {true, false}) {
        SCOPED_TRACE(hasOtherRelease ? "the photo keeps another release" : "the photo has no other release");
        const auto photo = hasOtherRelease ? UploadPhotoAndRemoveFirstRelease({wrong, right})
                                           : UploadPhotoAndRemoveFirstRelease({wrong});
        // The first request to remove it on the portal gets a 404 from a proxy. That doesn't mean that it is gone.
        AnswerNextRemovalWith404OfProxy(*photo);
        Submit({photo});
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(GetReleaseNamesOnPortal(*photo),
                  hasOtherRelease ? QStringList{right->GetFilenameForKRT()} : QStringList());
    }
}

TEST_F(EditsDuringUploadTest, TheSubmissionItselfUnlinksARemovedReleaseIfTheStepForReleasesWasSkipped) {
    // Before a submission, a separate step usually updates the photo's releases on the portal. A photo with the status
    // ReadySubmit skips this step. So the submission must check the releases, too.
    const auto wrong = AddRelease("Quay", "signed"), right = AddRelease("Pier", "signed too");
    for (const bool hasOtherRelease : {true, false}) {
        SCOPED_TRACE(hasOtherRelease ? "the photo keeps another release" : "the photo has no other release");
        const auto photo = hasOtherRelease ? UploadPhotoAndRemoveFirstRelease({wrong, right})
                                           : UploadPhotoAndRemoveFirstRelease({wrong});
        photo->SetStatusAndNotify(AssetStatus::ReadySubmit);
        // The first request to remove it on the portal gets a 404 from a proxy. That doesn't mean that it is gone.
        AnswerNextRemovalWith404OfProxy(*photo);
        Submit({photo});
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
        EXPECT_EQ(GetReleaseNamesOnPortal(*photo),
                  hasOtherRelease ? QStringList{right->GetFilenameForKRT()} : QStringList());
    }
}

TEST_F(EditsDuringUploadTest, ARevisionThatAnEditTakesOutOfTheQueueIsNotResubmitted) {
    const auto photo = QueuePhoto();
    Upload({photo});
    // The reviewers send the photo back, and the user revises its title.
    SendBackToRevise(*photo);
    EditTitle(photo, "Revised");
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("portal/api/batches"));
    // Without a title, the photo leaves the queue. A new title doesn't bring it back: the user has to queue it
    // again.
    EditTitle(photo, "");
    EditTitle(photo, "Revised again");
    FinishUpload();
    EXPECT_FALSE(photo->IsInQueue());
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 1);
    EXPECT_TRUE(HistoryEndsWith(Phrase::AssetLeftQueueMeanwhile)) << GetHistoryText();
}

/// Tests edits and uploads during a sync that waits for a slow answer.
class EditsDuringSyncTest : public EditsDuringUploadTest {
protected:
    /// Adds a photo that was submitted and sent back by the reviewers.
    std::shared_ptr<Asset> AddPhotoToRevise(const QString& title = "Harbor") {
        const auto photo = QueuePhoto(title);
        Upload({photo});
        GetPortal()->Review(photo->KRTID(), Verdict::Revise);
        Sync();
        EXPECT_EQ(photo->Status(), AssetStatus::Revise);
        return photo;
    }

    /// Adds an uploaded photo, which waits in the upload queue because it has got a new release.
    std::shared_ptr<Asset> QueueUploadedPhotoWithNewRelease() {
        const auto photo = AddUploadedAsset("Harbor");
        LinkRelease({photo}, *AddRelease("Quay", "signed"));
        Queue({photo});
        EXPECT_EQ(photo->Status(), AssetStatus::QueuedReleases);
        return photo;
    }

    static void RemoveOneKeyword(const std::shared_ptr<Asset>& photo) {
        const UndoAssetTagTerms::Edit edit{.termsToRemove = {photo->TermRefs().IDs.back()}};
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetTagTerms>(Assets{photo}, edit));
    }

    /// Starts a sync that sends the user's edits, and holds back its answer to the nth request whose path begins like
    /// this.
    void StartSyncAndHoldAnswer(const QString& path, int nth = 1) {
        for (const AdminFlag flag : {AdminFlag::SyncToKRT, AdminFlag::FullSyncRequested})
            Dbs::Admin().Change([flag](AdminFields& f) { f.Flags.Set(flag, true); });
        HoldNthAnswer(nth, path);
        Forget(Macros::Sync().StartAsync());
        ASSERT_TRUE(WaitForHeldRequest());
    }

    /// The requests with which a sync sends the edits of an asset, in this order. It checks the keywords only if the
    /// user has edited them.
    enum class SyncRequest { CheckKeywords, GetPortalChanges, SendEdits };

    /// Starts a sync that sends the user's edits, and holds back the answer to this request.
    void StartSyncAndHold(SyncRequest request, const Asset& asset) {
        if (request == SyncRequest::CheckKeywords)
            StartSyncAndHoldAnswer("portal/api/keywords");
        else
            StartSyncAndHoldAnswer(GetContributionPath(asset), request == SyncRequest::GetPortalChanges ? 1 : 2);
    }

    /// Sends the held answer, and checks that the sync finishes without a failure.
    void FinishSync() {
        agency_.SendHeldAnswers();
        ASSERT_TRUE(RunUntil([] { return !Macros::Sync().Running(); }));
        EXPECT_EQ(Macros::Sync().FirstFailure(), QString());
    }

    /// Returns the path of the request for all assets that the portal has in the asset's batch.
    QString GetContributionListPath(const Asset& asset) {
        return QStringLiteral("portal/api/batches/%1/contributions").arg(asset.Batch()->KRTID());
    }
};

TEST_F(EditsDuringSyncTest, AnUndoDuringASyncReachesThePortal) {
    // The user edits a title, and undoes this while a sync is sending the edit. Then the portal must get the old
    // title again, whatever the sync was doing at that moment.
    const std::pair<SyncRequest, const char*> moments[] = {
        {SyncRequest::CheckKeywords, "undone while the sync checks the keywords"},
        {SyncRequest::GetPortalChanges, "undone while the sync gets the portal's changes"},
        {SyncRequest::SendEdits, "undone while the sync sends the title"},
    };
    for (const auto& [request, label] : moments) {
        SCOPED_TRACE(label);
        const auto photo = AddPhotoToRevise("Before");
        // The sync checks the keywords only if they were edited, too.
        RemoveOneKeyword(photo);
        EditTitle(photo, "Once");
        EditTitle(photo, "Twice");
        StartSyncAndHold(request, *photo);
        // This reverts both titles, because successive edits of the same field are a single entry of the undo history.
        Dbs::UndoHandler().Undo();
        FinishSync();
        // If the first sync has sent the new title, the next one sends the old title.
        SyncBothWays();
        EXPECT_EQ(photo->Title(), "Before");
        EXPECT_EQ(GetTitleOnPortal(*photo), "Before");
    }
}

TEST_F(EditsDuringSyncTest, ASyncDoesNotOverwriteTheTitleOfAResubmissionWithAnOlderOne) {
    // While a sync is sending the edits of a photo, the user changes the title again and resubmits the photo. The
    // reviewers must get the later title.
    const auto photo = AddPhotoToRevise();
    // Hold the sync before it sends the title, while it checks the keywords. It does that only if they were edited,
    // too.
    RemoveOneKeyword(photo);
    EditTitle(photo, "Older");
    StartSyncAndHold(SyncRequest::CheckKeywords, *photo);
    EditTitle(photo, "Later");
    Queue({photo});
    upload_ = StartUpload();
    // The upload may have to wait for the sync. So give it a second to get as far as it can, and then let the sync go
    // on.
    RunUntil([&] { return upload_->isReady(); }, 1);
    FinishSync();
    FinishUpload();
    EXPECT_EQ(photo->Status(), AssetStatus::Resubmitted) << GetHistoryText();
    EXPECT_EQ(GetTitleOnPortal(*photo), "Later") << "the sync has overwritten the title of the resubmission";
}

TEST_F(EditsDuringSyncTest, AnOldAnswerToASyncDoesNotUndoAResubmission) {
    const auto photo = AddPhotoToRevise();
    // The portal tells the sync that the photo must be revised. This answer arrives only after the resubmission.
    StartSyncAndHoldAnswer(GetContributionListPath(*photo));
    EditTitle(photo, "Revised");
    Submit({photo});
    ASSERT_EQ(photo->Status(), AssetStatus::Resubmitted) << GetHistoryText();
    FinishSync();
    EXPECT_EQ(photo->Status(), AssetStatus::Resubmitted);
    EXPECT_EQ(photo->Title(), "Revised");
}

TEST_F(EditsDuringSyncTest, AnUploadThatIsCancelledDuringASyncLeavesNoExtraAsset) {
    const auto first = QueuePhoto();
    Upload({first});
    // The second photo is being uploaded, so the portal lists it, but it will be gone after the cancellation.
    const auto second = AddAsset(*first->Batch(), "Second", "photo");
    Queue({second});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage"));
    const QString id = second->KRTID();
    // A sync gets the list with both photos. Before this answer arrives, the user cancels the upload.
    HoldAnswerTo(GetContributionListPath(*first));
    Forget(Macros::Sync().StartAsync());
    ASSERT_TRUE(WaitForHeldRequest());
    Macros::UploadAssets().Cancel();
    ASSERT_TRUE(Finishes(*upload_));
    FinishSync();
    EXPECT_EQ(Dbs::Assets().Count(), 2) << "the sync has added the cancelled upload as a new asset";
    EXPECT_FALSE(HasContribution(id)) << "the portal keeps the cancelled upload";
}

TEST_F(EditsDuringSyncTest, AReplacedPhotoKeepsItsTitleIfASyncIsJustSendingIt) {
    const auto photo = AddUploadedAsset("Harbor");
    EditTitle(photo, "Quay");
    Queue({photo});
    StartSyncAndHold(SyncRequest::SendEdits, *photo);
    // The Upload page says that the file has changed. The user replaces it, so the upload has to begin again.
    photo->AllowReplacingFileBeforeSubmission();
    photo->SetStatusAndNotify(AssetStatus::Queued);
    ReplaceFile(*photo, "new file");
    upload_ = StartUpload();
    EXPECT_TRUE(IsStillRunning(*upload_)) << "the upload doesn't wait for the sync";
    FinishSync();
    ASSERT_TRUE(Finishes(*upload_));
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetTitleOnPortal(*photo), "Quay");
}

TEST_F(EditsDuringSyncTest, ALateAnswerToASyncDoesNotBringBackAnOldDescription) {
    // Before a sync sends an edit, it gets the photo's current values from the portal. If this answer is slow, the
    // program may have got newer values meanwhile. The old ones must not replace them, not even for a moment.
    const auto photo = AddUploadedAsset("Harbor");
    SyncBothWays();
    // This site of the agency accepts no cities. So the photo always differs from the portal's answers. This difference
    // doesn't mean that an answer is old.
    photo->SetCity("Bergen");
    // Only because of this edit does the sync ask for the photo's values. Hold the answer, with the old description.
    EditTitle(photo, "Edited");
    StartSyncAndHold(SyncRequest::GetPortalChanges, *photo);

    // Another computer changes the description and submits the photo. The reviewers send it back. The program gets all
    // these changes when the user submits the photo here.
    EditOnWebSite(*photo, {{"caption", "From another computer"}});
    SubmitFromAnotherComputer(*photo);
    GetPortal()->Review(photo->KRTID(), Verdict::Revise);
    Submit({photo});
    ASSERT_EQ(photo->Description(), "From another computer") << GetHistoryText();

    // The old answer arrives now. Record each description that the list of assets shows from now on.
    QStringList shown;
    const Connection onChange =
        Dbs::Assets().CollectionChangedUnthrottled.connect([&](const auto&) { shown << photo->Description(); });
    FinishSync();
    EXPECT_THAT(shown, testing::Each(QString("From another computer")));
}

TEST_F(EditsDuringSyncTest, ASubmissionFromElsewhereIsShownOnceThePhotoHasLeftTheQueue) {
    // Another computer submits a photo that waits in the upload queue here. A sync doesn't change queued photos,
    // because their upload finds out what has happened. But if the user takes the photo out of the queue, the next sync
    // must show the submission.
    const auto photo = QueueUploadedPhotoWithNewRelease();
    SubmitFromAnotherComputer(*photo);
    Sync();
    photo->RemoveFromUploadQueue();
    Sync();
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
}

TEST_F(EditsDuringSyncTest, AnUploadNoticesThatAQueuedPhotoWasSubmittedElsewhere) {
    // Another computer submits a photo that waits in the upload queue here. The upload must not submit it again.
    const auto photo = QueueUploadedPhotoWithNewRelease();
    SubmitFromAnotherComputer(*photo);
    Sync();
    UploadQueue();
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 1);
}

TEST_F(EditsDuringSyncTest, ASyncKeepsTheUploadOfAPhotoThatTheUserDeletesAndRestores) {
    // On the portal, a sync deletes what an interrupted upload has left of a deleted photo: a contribution without a
    // file. This photo's contribution looks like that, because the portal confirms only after a minute that it has the
    // file. But the upload is still running.
    GetPortal()->options.confirmDelaySeconds = 60;
    const auto photo = QueuePhoto();
    // After sending the file, the upload looks up the keywords. Let it wait there.
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("portal/api/keywords/lookup"));
    const QString id = photo->KRTID();
    // The user deletes the photo and restores it. A sync runs in between.
    photo->SetIsDeletedAndNotify(true);
    Sync();
    photo->SetIsDeletedAndNotify(false);
    FinishUpload();
    EXPECT_EQ(photo->KRTID(), id) << "the sync has deleted the contribution, so the file was sent again";
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
}

TEST_F(EditsDuringSyncTest, AnEditThatThePortalNoLongerAcceptsDoesNotFailTheSync) {
    const auto inClosedBatch = AddPhotoToRevise(), deleted = AddPhotoToRevise(), published = AddPhotoToRevise("Before");
    for (const auto& photo : {inClosedBatch, deleted, published})
        EditTitle(photo, "Unsent");
    // Meanwhile, the portal closes the batch of one photo, and publishes another one. The user deletes the third one,
    // both here and on the web site.
    GetPortal()->Batch(inClosedBatch->Batch()->KRTID()).closed = true;
    deleted->SetIsDeletedAndNotify(true);
    DeleteOnWebSite(*deleted);
    GetPortal()->Contribution(published->KRTID()).state = PortalContribution::State::Published;
    // The first sync may fail, because it finds out only now what has happened. The second one must not try to send
    // these edits again.
    SyncBothWays();
    SyncBothWays();
    EXPECT_EQ(Macros::Sync().FirstFailure(), QString()) << GetHistoryText();
    // A published photo gets the published title back.
    EXPECT_EQ(published->Title(), "Before");
    EXPECT_FALSE(HasUnsentEdits(*published));
    EXPECT_EQ(inClosedBatch->Title(), "Unsent");
}

TEST_F(EditsDuringUploadTest, AnEditIsKeptThatASyncSendsWhileTheUploadGetsOlderValuesFromThePortal) {
    const auto photo = AddAsset(*AddBatch("Photos"), "Harbor", "old");
    Upload({photo});
    SendBackToRevise(*photo);
    ReplaceFile(*photo, "new");
    EditTitle(photo, "Quay");
    Queue({photo});
    // Before the upload sends the new file, it asks for changes on the portal. The answer has the old title, and
    // arrives late. Meanwhile, a sync that began earlier sends the new title.
    ASSERT_TRUE(StartUploadAndHoldAnswerTo(GetContributionPath(*photo)));
    const auto push = CatchFailure(AssetMetadataWriter::PushToPortalAsync(photo, {}));
    EXPECT_TRUE(IsStillRunning(push)) << "the sync doesn't wait for the answer with the old title";
    FinishUpload();
    EXPECT_TRUE(Finishes(push));
    EXPECT_EQ(photo->Status(), AssetStatus::Resubmitted) << GetHistoryText();
    EXPECT_EQ(photo->Title(), "Quay");
    EXPECT_EQ(GetTitleOnPortal(*photo), "Quay");
}

} // namespace
} // namespace Velmora
