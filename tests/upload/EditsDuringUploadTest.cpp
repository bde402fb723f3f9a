#include "submission/Releases.h"
#include "undo/UndoAssetTagTerms.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

using testing::IsEmpty;

/// Tests edits that the user makes while an upload runs.
class EditsDuringUploadTest : public UploadTest {
protected:
    std::shared_ptr<Asset> QueuePhoto() {
        const auto photo = AddAsset(*AddBatch("Photos " + QString::number(++batchCount_)), "Before", "photo");
        Queue({photo});
        return photo;
    }

    /// Starts the upload and holds back the answer to the submission of this asset. The asset must be uploaded already.
    bool StartUploadAndHoldSubmission(const Asset& asset) {
        return StartUploadAndHoldAnswer(1, GetContributionPath(asset) + "/submit");
    }

    /// Uploads a photo without submitting it, and queues it for its submission.
    std::shared_ptr<Asset> QueueUploadedPhoto() {
        const auto photo = QueuePhoto();
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
        Upload({photo});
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
    int nth = 1;
    for (; !HasFailure(); ++nth) {
        const auto photo = AddAsset(*AddBatch(QString::number(nth)), "Before", "photo");
        Queue({photo});
        if (!StartUploadAndHoldAnswer(nth))
            break;
        SCOPED_TRACE(agency_.GetFaultyRequest().toStdString());
        const bool isTooLate = agency_.GetFaultyRequest().endsWith("/submit");
        const bool isEditable = photo->AllowEdit();
        EditTitle(photo, "After");
        LinkRelease({photo}, *release);
        FinishUpload();
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
        if (!isEditable)
            continue;
        // An edit that misses the submission stays in the catalogue for a revision.
        EXPECT_EQ(photo->Title(), "After");
        EXPECT_EQ(photo->StockDirty(), isTooLate);
        EXPECT_EQ(GetContribution(*photo).fields["headline"], isTooLate ? "Before" : "After");
        EXPECT_EQ(GetContribution(*photo).releaseIDs.size(), isTooLate ? 0 : 1);
        EXPECT_EQ(GetHistory().last().endsWith(Env::rsc(Phrase::EditCameAfterSubmission)), isTooLate)
            << GetHistoryText();
        EXPECT_EQ(std::exchange(Platform().alerts, {}).size(), isTooLate ? 1 : 0);
    }
    EXPECT_GT(nth, 10);
}

TEST_F(EditsDuringUploadTest, AnAssetCanBeReplacedEmptiedRestoredAndDeletedDuringItsUpload) {
    const auto batch = AddBatch("Photos");
    const auto actDuringUpload = [&](const QString& path, auto action) {
        const auto photo = AddAsset(*batch, "Harbor", "first");
        Queue({photo});
        EXPECT_TRUE(StartUploadAndHoldAnswer(1, path));
        EXPECT_FALSE(photo->AllowMove());
        action(photo);
        FinishUpload();
        return photo;
    };
    const auto replaced = actDuringUpload("storage/", [](auto photo) { ReplaceFile(*photo, "second"); });
    EXPECT_EQ(replaced->Status(), AssetStatus::Submitted);
    EXPECT_EQ(GetPortal()->File(replaced->KRTID()), "second");
    EXPECT_FALSE(replaced->ReImported()) << "a revision would send the file again";

    const auto emptied = actDuringUpload("storage/", [](auto photo) {
        LinkRelease({photo}, *AddRelease("Quay", "signed"));
        EditTitle(photo, "");
    });
    EXPECT_EQ(emptied->Status(), AssetStatus::New);
    EXPECT_EQ(GetContribution(*emptied).timesSubmitted, 0);
    EXPECT_TRUE(emptied->AllowMove());
    ReplaceFile(*emptied, "third");
    EditTitle(emptied, "Mended");
    Upload({emptied});
    EXPECT_EQ(emptied->Status(), AssetStatus::Submitted) << GetHistoryText();
    EXPECT_EQ(GetPortal()->File(emptied->KRTID()), "third");
    EXPECT_EQ(GetContribution(*emptied).releaseIDs.size(), 1);

    const auto restored = actDuringUpload("storage/", [](auto photo) { EditTitle(photo, ""); });
    Dbs::UndoHandler().Undo();
    EXPECT_EQ(restored->Status(), AssetStatus::QueuedSubmit) << "the undo doesn't queue the photo again";

    const auto deleted = actDuringUpload("storage/", [](auto photo) { photo->SetCoreIsDeleted(true); });
    EXPECT_EQ(GetContribution(*deleted).timesSubmitted, 0);
}

TEST_F(EditsDuringUploadTest, ATitleThatIsStillBeingTypedIsNotLost) {
    const auto early = QueueUploadedPhoto();
    early->RemoveFromUploadQueue();
    const auto other = QueueUploadedPhoto();
    TypeTitle(early, "Typed");
    // A title that is being typed must not delay the submission of another photo.
    Upload({other, early});
    EXPECT_EQ(GetContribution(*other).timesSubmitted, 1);
    EXPECT_EQ(GetContribution(*early).timesSubmitted, 1);
    EXPECT_EQ(GetContribution(*early).fields["headline"], "Typed");
    EXPECT_EQ(Dbs::UndoHandler().UndoCount(), 1);
    EXPECT_THAT(Platform().alerts, IsEmpty());

    const auto late = QueueUploadedPhoto();
    ASSERT_TRUE(StartUploadAndHoldSubmission(*late));
    TypeTitle(late, "T");
    FinishUpload();
    EXPECT_EQ(late->Title(), "T");
    ASSERT_TRUE(late->StockDirty());

    SendBackToRevise(*late);
    late->UpdateStatusAfterEdit(false);
    Upload({late});
    EXPECT_EQ(GetContribution(*late).fields["headline"], "T");
}

TEST_F(EditsDuringUploadTest, UndoingTheOnlyEditOfARevisionStopsItsResubmission) {
    const auto photo = QueuePhoto();
    Upload({photo});
    SendBackToRevise(*photo);
    EditTitle(photo, "Revised");
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswer(2));
    Dbs::UndoHandler().Undo();
    FinishUpload();
    EXPECT_EQ(photo->Status(), AssetStatus::Revise) << GetHistoryText();
    EXPECT_EQ(GetContribution(*photo).timesSubmitted, 1);
}

TEST_F(EditsDuringUploadTest, AnUndoQueuesAPhotoAgainOnlyIfTheEditTookItOutOfTheQueue) {
    for (const bool isCancelled : {false, true}) {
        const auto photo = QueuePhoto();
        ASSERT_TRUE(StartUploadAndHoldAnswer(1, "storage"));
        EditTitle(photo, "");
        ASSERT_EQ(photo->Status(), AssetStatus::New);
        if (isCancelled)
            Macros::UploadAssets().Cancel();
        FinishUpload();
        Dbs::UndoHandler().Undo();
        EXPECT_EQ(photo->Status(), isCancelled ? AssetStatus::Ready : AssetStatus::QueuedSubmit) << GetHistoryText();
        photo->RemoveFromUploadQueue();
    }
}

TEST_F(EditsDuringUploadTest, ASubmissionThatThePortalIsTooBusyForCanStillBeEditedOrCancelled) {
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
    EXPECT_EQ(GetContribution(*edited).timesSubmitted, 1) << GetHistoryText();
    EXPECT_EQ(GetContribution(*edited).fields["headline"], "After");
    EXPECT_EQ(GetContribution(*edited).releaseIDs.size(), 1);

    const auto cancelled = refuseOnceAndHoldSubmission();
    Macros::UploadAssets().Cancel();
    FinishUpload();
    EXPECT_EQ(GetContribution(*cancelled).timesSubmitted, 0);
    EXPECT_FALSE(cancelled->SubmissionInDoubt());
    EXPECT_TRUE(cancelled->AllowDelete());
}

TEST_F(EditsDuringUploadTest, AnEditDuringTheSubmissionIsSentAfterwardsIfThePortalStillAcceptsIt) {
    for (const QString title : {"After", ""}) {
        const auto photo = QueueUploadedPhoto();
        ASSERT_TRUE(StartUploadAndHoldSubmission(*photo));
        // The portal still accepts edits, although it has got the submission.
        GetPortal()->Contribution(photo->KRTID()).state = PortalContribution::State::Open;
        EditTitle(photo, title);
        LinkRelease({photo}, *AddRelease("Quay", "signed"));
        FinishUpload();
        const bool isValid = !title.isEmpty();
        EXPECT_EQ(photo->Status(), AssetStatus::Submitted);
        EXPECT_EQ(GetContribution(*photo).fields["headline"], isValid ? "After" : "Before");
        EXPECT_EQ(GetContribution(*photo).releaseIDs.size(), isValid ? 1 : 0);
        EXPECT_EQ(photo->StockDirty(), !isValid);
        EXPECT_EQ(Platform().alerts.isEmpty(), isValid) << GetHistoryText();
    }
}

TEST_F(EditsDuringUploadTest, AReleaseThatIsCorrectedDuringAnUploadArrivesCorrected) {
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
        ASSERT_TRUE(StartUploadAndHoldAnswer(nth));
        SCOPED_TRACE(agency_.GetFaultyRequest().toStdString());
        const bool isTooLate = agency_.GetFaultyRequest().endsWith("/submit");
        setBirthYear(1990);
        FinishUpload();
        EXPECT_EQ(Platform().alerts.isEmpty(), !isTooLate) << GetHistoryText();
        if (isTooLate)
            break;
        const auto last = GetPortal()->GetBatchContaining(photo->KRTID()).releases.back();
        EXPECT_EQ(last.fields["model_date_of_birth"], "1990-03-14");
        EXPECT_THAT(GetContribution(*photo).releaseIDs, testing::ElementsAre(last.id));
    }
}

TEST_F(EditsDuringUploadTest, AReleaseRemovedFromAnUploadedPhotoIsUnlinkedBeforeTheSubmission) {
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);
    const auto wrong = AddRelease("Quay", "signed");
    const auto right = AddRelease("Pier", "signed too");
    for (const bool isOnlyRelease : {false, true}) {
        const auto photo = QueuePhoto();
        LinkRelease({photo}, *wrong);
        if (!isOnlyRelease)
            LinkRelease({photo}, *right);
        Upload({photo});
        const QStringList linked = GetContribution(*photo).releaseIDs;
        ASSERT_EQ(linked.size(), photo->ReleaseCount()) << GetHistoryText();
        const auto copy = std::make_shared<Asset>(*photo);
        copy->Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Remove(wrong->ID()); });
        Dbs::Assets().AddOrUpdate(copy, true)->UpdateStatusAfterEdit(true);
        // This status skips the step that updates the releases, so the submission itself must do it.
        if (isOnlyRelease)
            photo->SetCoreStatus(AssetStatus::ReadySubmit);
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
        // A proxy answers 404 to the request that removes the link. That doesn't mean that the link is gone.
        agency_.SetAnswer("portal/api/contributions/" + photo->KRTID() + "/releases/" + linked[0],
                          AgencyAnswer{404, "Not found"}, 1);
        Upload({photo});
        Dbs::Options().Set(MiscFlag::SubmitAfterUpload, false);

        EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
        QStringList linkedNames;
        for (const QString& id : GetContribution(*photo).releaseIDs)
            linkedNames << GetPortal()->Release(id).fields["file_name"].toString();
        EXPECT_EQ(linkedNames, isOnlyRelease ? QStringList() : QStringList{right->GetFilenameForKRT()});
    }
}

TEST_F(EditsDuringUploadTest, ARevisionThatAnEditTakesOutOfTheQueueIsNotResubmitted) {
    const auto photo = QueuePhoto();
    Upload({photo});
    SendBackToRevise(*photo);
    EditTitle(photo, "Revised");
    Queue({photo});
    ASSERT_TRUE(StartUploadAndHoldAnswer(1, "portal/api/batches"));
    EditTitle(photo, "");
    EditTitle(photo, "Revised again");
    FinishUpload();
    EXPECT_FALSE(photo->IsInQueue());
    EXPECT_EQ(GetContribution(*photo).timesSubmitted, 1);
    EXPECT_TRUE(GetHistory().last().endsWith(Env::rsc(Phrase::AssetLeftQueueMeanwhile))) << GetHistoryText();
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

    /// Removes a keyword. The next sync then asks the portal about the remaining keywords before it writes anything.
    static void RemoveKeyword(const std::shared_ptr<Asset>& photo) {
        const UndoAssetTagTerms::Edit edit{.termsToRemove = {photo->TermRefs().IDs.back()}};
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetTagTerms>(Assets{photo}, edit));
    }

    void StartSyncAndHoldAnswer(const QString& path) {
        for (const AdminFlag flag : {AdminFlag::SyncToKRT, AdminFlag::FullSyncRequested})
            Dbs::Admin().Change([flag](AdminFields& f) { f.Flags.Set(flag, true); });
        HoldAnswer(1, path);
        Forget(Macros::Sync().StartAsync());
        ASSERT_TRUE(WaitForHeldRequest());
    }

    /// Sends the held answer, and checks that the sync finishes without a failure.
    void FinishSync() {
        agency_.SendHeldAnswers();
        ASSERT_TRUE(RunUntil([] { return !Macros::Sync().Running(); }));
        EXPECT_EQ(Macros::Sync().FirstFailure(), QString());
    }

    QString GetContributionListPath(const Asset& asset) {
        return QStringLiteral("portal/api/batches/%1/contributions").arg(asset.Batch()->KRTID());
    }
};

TEST_F(EditsDuringSyncTest, AnUndoWhileASyncSendsTheEditIsSentToo) {
    for (const bool isWriting : {false, true}) {
        const auto photo = AddPhotoToRevise();
        RemoveKeyword(photo);
        EditTitle(photo, "Once");
        EditTitle(photo, "Twice");
        StartSyncAndHoldAnswer(isWriting ? GetContributionPath(*photo) : QString("portal/api/keywords"));
        Dbs::UndoHandler().Undo();
        FinishSync();
        SyncBothWays();
        EXPECT_EQ(photo->Title(), "Before");
        EXPECT_EQ(GetContribution(*photo).fields["headline"], "Before");
    }
}

TEST_F(EditsDuringSyncTest, ATitleOfAResubmissionIsNotReplacedByAnOlderOneFromASync) {
    const auto photo = AddPhotoToRevise();
    RemoveKeyword(photo);
    EditTitle(photo, "Older");
    StartSyncAndHoldAnswer("portal/api/keywords");
    EditTitle(photo, "Later");
    Queue({photo});
    upload_ = StartUpload();
    // Let the upload run for a second. It may have to wait until the sync has written.
    RunUntil([&] { return upload_->isReady(); }, 1);
    FinishSync();
    FinishUpload();
    EXPECT_EQ(photo->Status(), AssetStatus::Resubmitted) << GetHistoryText();
    EXPECT_EQ(GetContribution(*photo).fields["headline"], "Later");
}

TEST_F(EditsDuringSyncTest, ASyncsAnswerFromBeforeAResubmissionDoesNotResetThePhoto) {
    const auto photo = AddPhotoToRevise();
    StartSyncAndHoldAnswer(GetContributionListPath(*photo));
    EditTitle(photo, "Revised");
    Upload({photo});
    ASSERT_EQ(photo->Status(), AssetStatus::Resubmitted) << GetHistoryText();
    FinishSync();
    EXPECT_EQ(photo->Status(), AssetStatus::Resubmitted);
    EXPECT_EQ(photo->Title(), "Revised");
}

TEST_F(EditsDuringSyncTest, AnUploadThatIsCancelledDuringASyncLeavesNoExtraAsset) {
    const auto first = QueuePhoto();
    Upload({first});
    const auto second = AddAsset(*first->Batch(), "Second", "photo");
    Queue({second});
    ASSERT_TRUE(StartUploadAndHoldAnswer(1, "storage"));
    const QString id = second->KRTID();
    HoldAnswer(1, GetContributionListPath(*first));
    Forget(Macros::Sync().StartAsync());
    ASSERT_TRUE(WaitForHeldRequest());
    Macros::UploadAssets().Cancel();
    ASSERT_TRUE(RunUntil([&] { return upload_->isReady(); }));
    FinishSync();
    EXPECT_EQ(Dbs::Assets().Count(), 2) << "the sync has added the cancelled upload as a new asset";
    EXPECT_FALSE(HasContribution(id));
}

TEST_F(EditsDuringSyncTest, ASyncsSlowAnswerDoesNotBringBackAnOldDescription) {
    const auto photo = QueueUploadedPhoto();
    photo->RemoveFromUploadQueue();
    SyncBothWays();
    photo->SetCity("Bergen");
    EditTitle(photo, "Edited");
    StartSyncAndHoldAnswer(GetContributionPath(*photo));
    GetPortal()->Edit(photo->KRTID(), {{"caption", "From another computer"}});
    GetPortal()->SubmitForReview(GetPortal()->Contribution(photo->KRTID()));
    GetPortal()->Review(photo->KRTID(), Verdict::Revise);
    Upload({photo});
    ASSERT_EQ(photo->Description(), "From another computer") << GetHistoryText();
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
        LinkRelease({photo}, *AddRelease(isFoundBySync ? "Quay" : "Pier", "signed"));
        Queue({photo});
        ASSERT_EQ(photo->Status(), AssetStatus::QueuedReleases);
        GetPortal()->SubmitForReview(GetPortal()->Contribution(photo->KRTID()));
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

TEST_F(EditsDuringSyncTest, ASyncKeepsTheContributionOfAPhotoThatIsDeletedDuringItsUpload) {
    GetPortal()->options.confirmDelaySeconds = 60;
    const auto photo = QueuePhoto();
    ASSERT_TRUE(StartUploadAndHoldAnswer(1, "portal/api/keywords/lookup"));
    const QString id = photo->KRTID();
    photo->SetCoreIsDeleted(true);
    Sync();
    photo->SetCoreIsDeleted(false);
    FinishUpload();
    EXPECT_EQ(photo->KRTID(), id);
    EXPECT_EQ(photo->Status(), AssetStatus::Submitted) << GetHistoryText();
}

TEST_F(EditsDuringSyncTest, AnEditThatThePortalNoLongerAcceptsDoesNotFailTheSync) {
    const auto inClosedBatch = AddPhotoToRevise(), deleted = AddPhotoToRevise(), published = AddPhotoToRevise();
    for (const auto& photo : {inClosedBatch, deleted, published})
        EditTitle(photo, "Unsent");
    GetPortal()->Batch(inClosedBatch->Batch()->KRTID()).closed = true;
    deleted->SetCoreIsDeleted(true);
    GetPortal()->Remove(deleted->KRTID());
    GetPortal()->Contribution(published->KRTID()).state = PortalContribution::State::Published;
    // The first sync finds out that the portal refuses these edits.
    SyncBothWays();
    SyncBothWays();
    EXPECT_EQ(Macros::Sync().FirstFailure(), QString()) << GetHistoryText();
    // A published photo gets the published title back.
    EXPECT_EQ(published->Title(), "Before");
    EXPECT_FALSE(published->StockDirty());
    EXPECT_EQ(inClosedBatch->Title(), "Unsent");
}

} // namespace
} // namespace Velmora
