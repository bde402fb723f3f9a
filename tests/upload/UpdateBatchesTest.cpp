#include "runtime/AppEvent.h"
#include "support/FullDisk.h"
#include "upload/BatchOnKRT.h"
#include "upload/Macro_UpdateBatches.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

/// Tests how the user's edits of a batch are sent to the portal. The portal already has the batch "Harbor".
class UpdateBatchesTest : public UploadTest {
protected:
    UpdateBatchesTest() { WaitFor(BatchOnKRT::CreateOnKRTWithRetriesAsync(batch_->ID(), {})); }

    /// Renames a batch in the same way as its dialog.
    static void Rename(const Batch& batch, const QString& name) {
        const auto copy = std::make_shared<Batch>(batch);
        copy->Change([&](BatchFields& f) { f.Name = name; });
        if (batch.IsOnKRT())
            copy->TrackEditForPortal(batch);
        Dbs::Batches().AddOrUpdate(copy);
        Macros::UpdateBatches().RequestIfNeeded();
    }

    /// Waits until the program has tried to send all edits.
    static void WaitForUpdates() {
        ProcessDueEvents();
        EXPECT_TRUE(RunUntil([] { return !Macros::UpdateBatches().Running(); }));
    }

    /// If edits could not be sent, the program tries again ten seconds after its start, and then every five minutes.
    /// Waits until the ten seconds are over. From then on, a retry starts only when the test calls StartNextRetry.
    static void WaitUntilRetriesAreFiveMinutesApart() { WaitSeconds(10); }

    /// Lets the time pass until the next retry, if there is one.
    void StartNextRetry() { clock_.RunTimeouts(); }

    QString GetNameOnPortal(const Batch& batch) {
        return GetPortal()->Batch(batch.KRTID()).fields.value("submission_name").toString();
    }

    const std::shared_ptr<Batch> batch_ = AddBatch("Harbor");
};

TEST_F(UpdateBatchesTest, ANameThatIsGivenDuringAnUpdateIsSentToo) {
    // The user renames the batch, and renames it again during the first or the second request of that update.
    for (const int nth : {1, 2}) {
        HoldNthAnswer(nth, "portal/api/batches");
        Rename(*batch_, "Old harbor");
        ASSERT_TRUE(WaitForHeldRequest());
        const QString lastName = "Quay " + QString::number(nth);
        Rename(*batch_, lastName);
        ASSERT_TRUE(RunUntil([&] { return agency_.SendHeldAnswers(), !Macros::UpdateBatches().Running(); }));
        EXPECT_EQ(GetNameOnPortal(*batch_), lastName);
        EXPECT_EQ(batch_->Name(), lastName);
        EXPECT_FALSE(HasUnsentEdits(*batch_));
    }
}

TEST_F(UpdateBatchesTest, ANameThatIsGivenWhileTheBatchIsBeingCreatedIsSentAfterwards) {
    const auto batch = AddBatch("First");
    Queue({AddAsset(*batch, "Harbor", "photo")});
    ASSERT_TRUE(StartUploadAndHoldAnswerTo("portal/api/batches"));
    Rename(*batch, "Second");
    FinishUpload();
    WaitForUpdates();
    EXPECT_EQ(GetNameOnPortal(*batch), "Second");
}

TEST_F(UpdateBatchesTest, ABriefIsSentAndStaysUntilTheUserRemovesIt) {
    // A brief is the agency's request for certain pictures. The user enters its ID.
    const auto setBrief = [this](const QString& brief) {
        const auto copy = std::make_shared<Batch>(*batch_);
        copy->SetBriefOrEventID(brief);
        EXPECT_FALSE(copy->HasSameSyncedFields(*batch_));
        copy->TrackEditForPortal(*batch_);
        Dbs::Batches().AddOrUpdate(copy);
    };
    setBrief("1234567");
    // The program gets the batch from the portal, which doesn't have the brief yet.
    WaitFor(BatchOnKRT::UpdateFromKRT(batch_->ID(), {}));
    EXPECT_EQ(batch_->BriefOrEventID(), "1234567");

    Macros::UpdateBatches().RequestIfNeeded();
    WaitForUpdates();
    EXPECT_EQ(GetPortal()->Batch(batch_->KRTID()).fields["brief_id"], "1234567");
    EXPECT_FALSE(HasUnsentEdits(*batch_));
    WaitFor(BatchOnKRT::UpdateFromKRT(batch_->ID(), {}));
    EXPECT_EQ(batch_->BriefOrEventID(), "1234567");

    setBrief("");
    Macros::UpdateBatches().RequestIfNeeded();
    WaitForUpdates();
    WaitFor(BatchOnKRT::UpdateFromKRT(batch_->ID(), {}));
    EXPECT_EQ(batch_->BriefOrEventID(), "");
}

TEST_F(UpdateBatchesTest, ANameThatThePortalAlreadyHasIsNotSent) {
    EditOnWebSite(*batch_, {{"submission_name", "Quay"}});
    // The user gives the batch the same name here.
    Rename(*batch_, "Quay");
    WaitForUpdates();
    EXPECT_FALSE(HasUnsentEdits(*batch_));
    for (const AgencyRequest& request : agency_.Requests("portal/api/batches/" + batch_->KRTID()))
        EXPECT_EQ(request.method, "GET") << "the program has changed the batch on the portal";
}

TEST_F(UpdateBatchesTest, AnUnsentNameFromAnOlderCatalogueKeepsTheNoteOnThePortal) {
    EditOnWebSite(*batch_, {{"note", "All from one morning"}});
    // The user has renamed the batch in an older version of the program. That one only marked the batch as edited.
    // Newer versions also store what the batch was like before, and so know which fields to send. Without that, the
    // program must not replace the note on the portal with its own empty one.
    batch_->Change([](BatchFields& f) { f.Name = "Quay"; });
    batch_->SetStockDirtyAndFailCount(true);
    ASSERT_TRUE(HasUnsentEdits(*batch_));
    Macros::UpdateBatches().RequestIfNeeded();
    WaitForUpdates();
    EXPECT_EQ(GetNameOnPortal(*batch_), "Quay");
    EXPECT_EQ(GetPortal()->Batch(batch_->KRTID()).fields["note"], "All from one morning");
    EXPECT_EQ(batch_->Note(), "All from one morning");
}

TEST_F(UpdateBatchesTest, AnUpdateIsGivenUpAfterThreeRefusals) {
    // The portal refuses the new name each time. After the third refusal, the batch gets its old name back.
    WaitUntilRetriesAreFiveMinutesApart();
    agency_.SetAnswer("portal/api/batches", AgencyAnswer::Json(R"({"message":"No"})", 422));
    Rename(*batch_, "Quay");
    for (int refusal = 1; refusal < 3; ++refusal) {
        WaitForUpdates();
        EXPECT_TRUE(HasUnsentEdits(*batch_)) << "given up after refusal " << refusal;
        EXPECT_EQ(batch_->Name(), "Quay");
        // Any further edit of a batch makes the program try again.
        Macros::UpdateBatches().RequestIfNeeded();
    }
    WaitForUpdates();
    EXPECT_FALSE(HasUnsentEdits(*batch_)) << "the program would try again forever";
    EXPECT_EQ(batch_->Name(), "Harbor");
    Macros::UpdateBatches().RequestIfNeeded();
    EXPECT_EQ(CountEvents(AppEvent::BatchNotUpdated), 3);
}

TEST_F(UpdateBatchesTest, ANameThatAnOutageHoldsBackIsSentAtTheNextSignIn) {
    WaitUntilRetriesAreFiveMinutesApart();
    // The portal can't be reached. The program tries again every five minutes, but only three times.
    constexpr int Retries = 3;
    agency_.SetAnswer("portal/api/batches", AgencyAnswer::CutOff());
    Rename(*batch_, "Old harbor");
    WaitForUpdates();
    // Leave time for two more retries, which must not come.
    for (int retry = 1; retry <= Retries + 2; ++retry) {
        StartNextRetry();
        WaitForUpdates();
    }
    EXPECT_EQ(CountEvents(AppEvent::BatchUpdateLoopFailed), 1 + Retries)
        << "the program doesn't make one attempt and three retries";
    EXPECT_TRUE(HasUnsentEdits(*batch_)) << "the new name is lost";
    EXPECT_TRUE(Dbs::History().AsList().back()->Failed);

    // The portal can be reached again when the user signs in the next time.
    agency_.ClearAnswersAndFaults();
    SignIn(agency_);
    WaitForUpdates();
    EXPECT_EQ(GetNameOnPortal(*batch_), "Old harbor");
}

TEST_F(UpdateBatchesTest, ANameThatAFullDiskHoldsBackIsSentOnceThereIsSpace) {
    WaitUntilRetriesAreFiveMinutesApart();
    {
        // The program sends nothing that it can't save first.
        const FullDisk full;
        Rename(*batch_, "Quay");
        WaitForUpdates();
    }
    EXPECT_EQ(GetNameOnPortal(*batch_), "Harbor");

    StartNextRetry();
    WaitForUpdates();
    EXPECT_EQ(GetNameOnPortal(*batch_), "Quay");
}

TEST_F(UpdateBatchesTest, ANameThatAnotherBatchHasCountsAsARefusal) {
    // The portal already has a batch with this name.
    Upload({AddAsset(*AddBatch("Quay"), "Boats", "photo")});
    Rename(*batch_, "Quay");
    WaitForUpdates();
    EXPECT_EQ(batch_->Data().UpdateFailCount, 1) << "the refusal doesn't count, so the program would try again forever";
    EXPECT_TRUE(GetHistory().last().contains(Env::rsc(Phrase::BatchNotAccepted))) << GetHistoryText();
}

TEST_F(UpdateBatchesTest, ANoteIsSentThoughTheNewNameIsRefused) {
    // The portal already has a batch with this name.
    Upload({AddAsset(*AddBatch("Quay"), "Boats", "photo")});

    // The user gives the other batch the same name, and a note.
    const auto copy = std::make_shared<Batch>(*batch_);
    copy->Change([](BatchFields& f) {
        f.Name = "Quay";
        f.Note = "All from one morning";
    });
    copy->TrackEditForPortal(*batch_);
    Dbs::Batches().AddOrUpdate(copy);

    // After the third refusal, the batch gets its old name back, and the program sends only the note.
    for (int refusal = 0; refusal < 3; ++refusal) {
        EXPECT_EQ(batch_->Name(), "Quay");
        Macros::UpdateBatches().RequestIfNeeded();
        WaitForUpdates();
    }
    EXPECT_EQ(batch_->Name(), "Harbor");
    EXPECT_EQ(batch_->Note(), "All from one morning");
    EXPECT_FALSE(HasUnsentEdits(*batch_));
    EXPECT_EQ(GetPortal()->Batch(batch_->KRTID()).fields["note"], "All from one morning");
}

TEST_F(UpdateBatchesTest, ABatchThatThePortalHasClosedGetsItsOldNameBack) {
    GetPortal()->Batch(batch_->KRTID()).closed = true;
    Rename(*batch_, "Old harbor");
    WaitForUpdates();
    EXPECT_EQ(batch_->Name(), "Harbor");
    EXPECT_EQ(batch_->Status(), BatchStatus::Closed);
    EXPECT_FALSE(HasUnsentEdits(*batch_));
    EXPECT_EQ(Dbs::History().AsList().back()->Result, Env::rsc(Phrase::NotUpdated));
}

} // namespace
} // namespace Velmora
