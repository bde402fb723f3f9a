#include "submission/Releases.h"
#include "undo/UndoAssetTagTerms.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

using testing::IsEmpty;

/// Tests edits that the user makes while an upload runs.
class EditsDuringUploadTest : public UploadTest {
protected:
    /// Adds a new photo with the title "Before" in a batch of its own, and queues it.
    std::shared_ptr<Asset> QueuePhoto() {
        const auto photo = AddAsset(*AddBatch("Photos " + QString::number(++batchCount_)), "Before", "photo");
        Queue({photo});
        return photo;
    }

    /// Uploads a photo without submitting it, and queues it for its submission.
    std::shared_ptr<Asset> QueueUploadedPhoto() {
        const auto photo = QueuePhoto();
        UploadWithoutSubmitting({photo});
        Queue({photo});
        return photo;
    }

    /// Simulates a user who is typing a title into the asset form. The first letter is already typed. The others follow
    /// one by one, whenever the program asks whether the asset is being edited. Then the form stores the title.
    void TypeTitle(const std::shared_ptr<Asset>& asset, const QString& title) {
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
            if (typedTitle_ == title)
                store();
            else if (!typedTitle_.isEmpty())
                typedTitle_ = title.left(typedTitle_.size() + 1);
        });
    }

    int batchCount_ = 0;
    QString typedTitle_;
    Connection onFinalCommit_, onEditQueried_;
};

TEST_F(EditsDuringUploadTest, AnEditDuringAnyRequestOfAnUploadIsSentOrKeptForARevision) {
    const auto release = AddRelease("Quay", "signed");
    // Upload one photo after the other. Each time, the user edits it during the next request.
    int nth = 1;
    for (; !HasFailure(); ++nth) {
        const auto photo = AddAsset(*AddBatch(QString::number(nth)), "Before", "photo");
        Queue({photo});
        if (!StartUploadAndHoldNthAnswer(nth))
            break;
        SCOPED_TRACE("edited during " + GetHeldRequest().toStdString());
        const bool isTooLate = GetHeldRequest().endsWith("/submit");
        const bool isEditable = photo->AllowEdit();
        EditTitle(photo, "After");
        LinkRelease({photo}, *release);
        FinishUpload();
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
        // The last requests follow the submission, when the photo can't be edited any more.
        if (!isEditable)
            continue;
        // An edit that misses the submission stays in the catalogue for a revision.
        EXPECT_EQ(photo->Title(), "After");
        EXPECT_EQ(HasUnsentEdits(*photo), isTooLate);
        EXPECT_EQ(GetTitleOnPortal(*photo), isTooLate ? "Before" : "After");
        EXPECT_EQ(GetFromPortal(*photo).releaseIDs.size(), isTooLate ? 0 : 1);
        EXPECT_EQ(HistoryEndsWith(Phrase::EditCameAfterSubmission), isTooLate) << GetHistoryText();
        EXPECT_EQ(std::exchange(Platform().alerts, {}).size(), isTooLate ? 1 : 0);
    }
    EXPECT_GT(nth, 10) << "the upload has fewer requests than expected, so this test checks too little";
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
    const auto photo = QueuePhoto();
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("storage/"));
    // While the file is being sent, the user adds a release and deletes the title. A photo without a title has an
    // error.
    LinkRelease({photo}, *AddRelease("Quay", "signed"));
    EditTitle(photo, "");
    FinishUpload();
    EXPECT_EQ(photo->Status(), AssetStatus::New) << "the photo doesn't wait for a title";
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0);
    EXPECT_TRUE(photo->AllowMove());

    ReplaceFile(*photo, "new file");
    EditTitle(photo, "New title");
    Submit({photo});
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetFileOnPortal(*photo), "new file");
    EXPECT_EQ(GetFromPortal(*photo).releaseIDs.size(), 1);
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
    const auto photo = QueueUploadedPhoto();
    // Take the photo out of the queue, because the next line uploads and submits everything in it.
    photo->RemoveFromUploadQueue();
    const auto other = QueueUploadedPhoto();

    // The user is still typing a title when the upload starts. The other photo must not wait for that.
    TypeTitle(photo, "Typed");
    Submit({other, photo});
    EXPECT_EQ(GetFromPortal(*other).timesSubmitted, 1);
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 1);
    EXPECT_EQ(GetTitleOnPortal(*photo), "Typed") << "the photo is submitted before the user has finished the title";
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1) << "the title can't be undone in one step";
    EXPECT_THAT(Platform().alerts, IsEmpty());
}

TEST_F(EditsDuringUploadTest, ATitleThatIsTypedDuringTheSubmissionIsKeptForARevision) {
    const auto photo = QueueUploadedPhoto();
    ASSERT_TRUE(StartUploadAndHoldSubmission(*photo));
    // The portal already has the submission with the old title.
    TypeTitle(photo, "T");
    FinishUpload();
    EXPECT_EQ(photo->Title(), "T");
    ASSERT_TRUE(HasUnsentEdits(*photo));

    SendBackToRevise(*photo);
    // The new title counts as the user's revision, so the photo can be resubmitted.
    photo->UpdateStatusAfterEdit(false);
    Submit({photo});
    EXPECT_EQ(GetTitleOnPortal(*photo), "T");
}

TEST_F(EditsDuringUploadTest, UndoingTheOnlyEditOfARevisionStopsItsResubmission) {
    const auto photo = QueuePhoto();
    Upload({photo});
    // The reviewers send the photo back, and the user revises its title.
    SendBackToRevise(*photo);
    EditTitle(photo, "Revised");
    Queue({photo});
    // During the second request of the resubmission, the user takes the edit back.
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

TEST_F(EditsDuringUploadTest, APhotoCanBeEditedOrCancelledUntilABusyPortalHasAcceptedItsSubmission) {
    // The portal refuses the first attempt to submit, because it is busy. Its answer to that attempt is held back.
    const auto refuseOnceAndHoldSubmission = [&] {
        const auto photo = QueueUploadedPhoto();
        agency_.SetAnswer(GetContributionPath(*photo) + "/submit", AgencyAnswer::Unavailable(), 1);
        EXPECT_TRUE(StartUploadAndHoldSubmission(*photo));
        return photo;
    };

    const auto edited = refuseOnceAndHoldSubmission();
    EditTitle(edited, "After");
    LinkRelease({edited}, *AddRelease("Quay", "signed"));
    FinishUpload();
    EXPECT_EQ(GetFromPortal(*edited).timesSubmitted, 1) << GetHistoryText();
    EXPECT_EQ(GetTitleOnPortal(*edited), "After") << "the second attempt doesn't send the edit first";
    EXPECT_EQ(GetFromPortal(*edited).releaseIDs.size(), 1);

    const auto cancelled = refuseOnceAndHoldSubmission();
    Macros::UploadAssets().Cancel();
    FinishUpload();
    EXPECT_EQ(GetFromPortal(*cancelled).timesSubmitted, 0) << "the photo is submitted although the user has cancelled";
    EXPECT_FALSE(cancelled->SubmissionInDoubt());
    EXPECT_TRUE(cancelled->AllowDelete());
}

TEST_F(EditsDuringUploadTest, AnEditDuringTheSubmissionIsSentAfterwardsIfThePortalStillAcceptsIt) {
    // A photo without a title has an error, so that edit can't be sent.
    for (const QString title : {"After", ""}) {
        SCOPED_TRACE("the new title is \"" + title.toStdString() + '"');
        const auto photo = QueueUploadedPhoto();
        ASSERT_TRUE(StartUploadAndHoldSubmission(*photo));
        // The portal still accepts edits, although it has got the submission.
        GetPortal()->Contribution(photo->KRTID()).state = PortalContribution::State::Open;
        EditTitle(photo, title);
        LinkRelease({photo}, *AddRelease("Quay", "signed"));
        FinishUpload();
        const bool isValid = !title.isEmpty();
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted);
        EXPECT_EQ(GetTitleOnPortal(*photo), isValid ? "After" : "Before");
        EXPECT_EQ(GetFromPortal(*photo).releaseIDs.size(), isValid ? 1 : 0);
        EXPECT_EQ(HasUnsentEdits(*photo), !isValid);
        EXPECT_EQ(Platform().alerts.isEmpty(), isValid) << "only an edit that can't be sent needs an alert\n"
                                                        << GetHistoryText();
    }
}

TEST_F(EditsDuringUploadTest, AReleaseThatIsCorrectedDuringAnUploadArrivesCorrected) {
    // Upload one photo after the other. Each time, the user corrects the model's year of birth during the next
    // request.
    for (int nth = 1; !HasFailure(); ++nth) {
        const auto photo = QueuePhoto();
        const auto release = AddRelease("Anna", "signed");
        const auto setBirthYear = [&](int year) {
            const auto copy = std::make_shared<Release>(*release);
            copy->Change([&](ReleaseFields& f) {
                f.Type = ReleaseType::Model;
                f.Enhanced = ReleaseEnhanced::No;
                f.BirthDate = DateTime(year, 3, 14);
            });
            Dbs::Releases().AddOrUpdate(copy);
        };
        setBirthYear(1909);
        LinkRelease({photo}, *release);
        ASSERT_TRUE(StartUploadAndHoldNthAnswer(nth));
        SCOPED_TRACE("corrected during " + GetHeldRequest().toStdString());
        const bool isTooLate = GetHeldRequest().endsWith("/submit");
        setBirthYear(1990);
        FinishUpload();
        EXPECT_EQ(Platform().alerts.isEmpty(), !isTooLate) << "only a correction that comes too late needs an alert\n"
                                                           << GetHistoryText();
        if (isTooLate)
            break;
        const auto latestRelease = GetPortal()->GetBatchOfContributionOrRelease(photo->KRTID()).releases.back();
        EXPECT_EQ(latestRelease.fields["model_date_of_birth"], "1990-03-14");
        EXPECT_THAT(GetFromPortal(*photo).releaseIDs, testing::ElementsAre(latestRelease.id))
            << "the photo isn't linked to the corrected release alone";
    }
}

TEST_F(EditsDuringUploadTest, AReleaseRemovedFromAnUploadedPhotoIsUnlinkedBeforeTheSubmission) {
    // A release is a signed document that permits the use of a photo. The user links one that doesn't belong to the
    // photo.
    const auto wrong = AddRelease("Quay", "signed");
    const auto right = AddRelease("Pier", "signed too");
    for (const bool isOnlyRelease : {false, true}) {
        SCOPED_TRACE(isOnlyRelease ? "the photo has no other release" : "the photo keeps another release");
        const auto photo = QueuePhoto();
        LinkRelease({photo}, *wrong);
        if (!isOnlyRelease)
            LinkRelease({photo}, *right);
        UploadWithoutSubmitting({photo});
        const QStringList linked = GetFromPortal(*photo).releaseIDs;
        ASSERT_EQ(linked.size(), photo->ReleaseCount()) << GetHistoryText();

        // The user removes the wrong release.
        const auto copy = std::make_shared<Asset>(*photo);
        copy->Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Remove(wrong->ID()); });
        Dbs::Assets().AddOrUpdate(copy, true)->UpdateStatusAfterEdit(true);
        // This status skips the step that updates the releases, so the submission itself must do it.
        if (isOnlyRelease)
            photo->SetStatusAndNotify(AssetStatus::ReadySubmit);
        // A proxy answers 404 to the request that removes the link. That doesn't mean that the link is gone.
        agency_.SetAnswer("portal/api/contributions/" + photo->KRTID() + "/releases/" + linked[0],
                          AgencyAnswer{404, "Not found"}, 1);
        Submit({photo});

        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
        QStringList linkedNames;
        for (const QString& id : GetFromPortal(*photo).releaseIDs)
            linkedNames << GetPortal()->Release(id).fields["file_name"].toString();
        EXPECT_EQ(linkedNames, isOnlyRelease ? QStringList() : QStringList{right->GetFilenameForKRT()})
            << "the photo is submitted with other releases than the user's";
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
    std::shared_ptr<Asset> AddPhotoToRevise() {
        const auto photo = QueuePhoto();
        Upload({photo});
        GetPortal()->Review(photo->KRTID(), Verdict::Revise);
        Sync();
        EXPECT_EQ(photo->Status(), AssetStatus::Revise);
        return photo;
    }

    /// Removes a keyword. The next sync then asks the portal about the remaining keywords before it writes
    /// anything.
    static void RemoveKeyword(const std::shared_ptr<Asset>& photo) {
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
    enum Moment { KeywordCheck, ReadOfPortalChanges, WriteOfTitle };

    for (const Moment moment : {KeywordCheck, ReadOfPortalChanges, WriteOfTitle}) {
        SCOPED_TRACE(
            (std::array{"undone while the sync checks the keywords", "undone while the sync gets the portal's changes",
                        "undone while the sync sends the title"}[moment]));
        const auto photo = AddPhotoToRevise();
        RemoveKeyword(photo);
        EditTitle(photo, "Once");
        EditTitle(photo, "Twice");
        if (moment == KeywordCheck)
            StartSyncAndHoldAnswer("portal/api/keywords");
        else
            StartSyncAndHoldAnswer(GetContributionPath(*photo), moment == ReadOfPortalChanges ? 1 : 2);
        // This takes back both titles, since edits of the same field in a row are one step.
        Dbs::UndoHandler().Undo();
        FinishSync();
        SyncBothWays();
        EXPECT_EQ(photo->Title(), "Before");
        EXPECT_EQ(GetTitleOnPortal(*photo), "Before");
    }
}

TEST_F(EditsDuringSyncTest, ASyncDoesNotOverwriteTheTitleOfAResubmissionWithAnOlderOne) {
    const auto photo = AddPhotoToRevise();
    RemoveKeyword(photo);
    EditTitle(photo, "Older");
    StartSyncAndHoldAnswer("portal/api/keywords");
    // The sync is about to send the older title. The user edits it again, and resubmits the photo.
    EditTitle(photo, "Later");
    Queue({photo});
    upload_ = StartUpload();
    // Let the upload run for a second. It may have to wait until the sync has written.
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

TEST_F(EditsDuringSyncTest, ASyncsSlowAnswerDoesNotBringBackAnOldDescription) {
    const auto photo = QueueUploadedPhoto();
    photo->RemoveFromUploadQueue();
    SyncBothWays();
    // This site of the agency accepts no cities. So from now on, the photo always differs from the portal's answers.
    photo->SetCity("Bergen");
    EditTitle(photo, "Edited");
    // The portal answers the sync with the old description. Hold that answer.
    StartSyncAndHoldAnswer(GetContributionPath(*photo));

    // Another computer changes the description, and submits the photo. The reviewers send it back.
    EditOnWebSite(*photo, {{"caption", "From another computer"}});
    SubmitFromAnotherComputer(*photo);
    GetPortal()->Review(photo->KRTID(), Verdict::Revise);
    // The next submission here finds out about all that.
    Submit({photo});
    ASSERT_EQ(photo->Description(), "From another computer") << GetHistoryText();

    // The old answer arrives now. The list of assets must not show its description, not even for a moment.
    QStringList shown;
    const Connection onChange =
        Dbs::Assets().CollectionChangedUnthrottled.connect([&](const auto&) { shown << photo->Description(); });
    FinishSync();
    EXPECT_THAT(shown, testing::Each(QString("From another computer")));
}

TEST_F(EditsDuringSyncTest, ASubmissionFromElsewhereIsShownOnceThePhotoHasLeftTheQueue) {
    for (const bool isFoundBySync : {true, false}) {
        SCOPED_TRACE(isFoundBySync ? "found by a sync" : "found by an upload");
        const auto photo = QueueUploadedPhoto();
        photo->RemoveFromUploadQueue();
        // The user adds a release, so the photo waits in the queue for the upload of that release.
        LinkRelease({photo}, *AddRelease(isFoundBySync ? "Quay" : "Pier", "signed"));
        Queue({photo});
        ASSERT_EQ(photo->Status(), AssetStatus::QueuedReleases);

        SubmitFromAnotherComputer(*photo);
        // This sync doesn't change the status, because the photo is queued.
        Sync();
        if (isFoundBySync) {
            photo->RemoveFromUploadQueue();
            Sync();
        } else {
            Upload({photo});
        }
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
    }
}

TEST_F(EditsDuringSyncTest, ASyncKeepsTheUploadOfAPhotoThatTheUserDeletesAndRestores) {
    // The portal confirms only after a minute that it has the file. Until then, the contribution looks abandoned.
    GetPortal()->options.confirmDelaySeconds = 60;
    const auto photo = QueuePhoto();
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
    const auto inClosedBatch = AddPhotoToRevise(), deleted = AddPhotoToRevise(), published = AddPhotoToRevise();
    for (const auto& photo : {inClosedBatch, deleted, published})
        EditTitle(photo, "Unsent");
    // Meanwhile, the portal closes the batch of one photo, deletes the second one, and publishes the third one.
    GetPortal()->Batch(inClosedBatch->Batch()->KRTID()).closed = true;
    deleted->SetIsDeletedAndNotify(true);
    DeleteOnWebSite(*deleted);
    GetPortal()->Contribution(published->KRTID()).state = PortalContribution::State::Published;
    // The first sync finds out that the portal refuses these edits.
    SyncBothWays();
    SyncBothWays();
    EXPECT_EQ(Macros::Sync().FirstFailure(), QString()) << GetHistoryText();
    // A published photo gets the published title back.
    EXPECT_EQ(published->Title(), "Before");
    EXPECT_FALSE(HasUnsentEdits(*published));
    EXPECT_EQ(inClosedBatch->Title(), "Unsent");
}

} // namespace
} // namespace Velmora
