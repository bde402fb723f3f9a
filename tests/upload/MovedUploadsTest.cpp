#include "catalogue/AssetDeletion.h"
#include "catalogue/AssetMoves.h"
#include "grids/AssetGrid.h"
#include "operations/Macro_MoveAssets.h"
#include "submission/BatchDeletion.h"
#include "upload/UploadTest.h"

namespace Velmora {
namespace {

using enum AssetStatus;
using testing::ElementsAre;
using testing::IsEmpty;

/// Tests moves of uploaded assets. The portal can't move a contribution, so the moved asset is a new one in the other
/// batch, and the original stays in its batch, marked as deleted. Only one of them may be submitted.
class MovedUploadsTest : public UploadTest {
protected:
    MovedUploadsTest() { SetSubmitAfterUpload(false); }

    static std::shared_ptr<Asset> AddPhoto(const Batch& batch) {
        static quint32 seed = 0;
        ++seed;
        return AddAsset(batch, "Photo " + QString::number(seed), MakeRandomBytes(100, seed));
    }

    /// Returns the path of the request for all photos that the portal has in a batch.
    static QString GetContributionListPath(const Batch& batch) {
        return QStringLiteral("portal/api/batches/%1/contributions").arg(batch.KRTID());
    }

    /// Starts to move assets to the batch `to_`.
    Task<> StartMove(const Assets& assets) const { return Macros::MoveAssets().MoveAsync(assets, to_); }

    /// Starts to move an uploaded photo. The move first asks the portal whether the photo was submitted elsewhere.
    /// Holds the answer, so that the move can't go on until FinishMove.
    Task<> StartMoveAndHoldAnswer(const std::shared_ptr<Asset>& photo) {
        HoldAnswerTo(GetContributionListPath(*from_));
        Task<> move = StartMove({photo});
        EXPECT_TRUE(WaitForHeldRequest());
        return move;
    }

    /// Starts an upload, and waits until it has sent another photo. It goes on until FinishMove.
    void StartUploadWithAnotherPhoto() {
        const auto other = AddPhoto(*from_);
        Queue({other});
        upload_ = StartUpload();
        EXPECT_TRUE(RunUntil([&] { return other->Status() == ReadySubmit; }));
    }

    /// Lets the portal answer, and waits until the move and the upload have finished.
    void FinishMove(const Task<>& move) {
        agency_.SendHeldAnswers();
        EXPECT_TRUE(Finishes(move));
        FinishUpload();
    }

    const std::shared_ptr<Batch> from_ = AddBatch("Harbour"), to_ = AddBatch("Boats");
};

TEST_F(MovedUploadsTest, PhotosSubmittedElsewhereSinceTheLastSyncAreNotMoved) {
    // Another computer has submitted two photos since the last sync, so this program still shows them as not submitted.
    // If it moved them to another batch, the user could submit them there a second time.
    const Assets submittedElsewhere = {AddPhoto(*from_), AddPhoto(*from_)};
    // Three photos may move: one is only uploaded, one was rejected by the reviewers, and one exists only here.
    const auto uploaded = AddPhoto(*from_), rejected = AddPhoto(*from_), local = AddPhoto(*from_);
    constexpr int MovableCount = 3;
    Upload({submittedElsewhere[0], submittedElsewhere[1], uploaded, rejected});
    ASSERT_EQ(uploaded->Status(), ReadySubmit) << GetHistoryText();
    for (const auto& photo : submittedElsewhere)
        SubmitFromAnotherComputer(*photo);
    SubmitFromAnotherComputer(*rejected);
    rejected->SetStatusAndNotify(Rejected);

    const int requestsBefore = agency_.CountRequests(GetContributionListPath(*from_));
    WaitFor(StartMove({submittedElsewhere[0], uploaded, rejected, submittedElsewhere[1], local}));
    EXPECT_EQ(agency_.CountRequests(GetContributionListPath(*from_)) - requestsBefore, 1)
        << "the move doesn't ask exactly once for the whole batch";
    EXPECT_EQ(to_->LocalAssetCount(), MovableCount);
    EXPECT_EQ(local->Batch(), to_);
    // The portal can't move an uploaded photo. So the new batch gets a copy, and the original is marked as deleted.
    EXPECT_TRUE(uploaded->IsDeleted() && rejected->IsDeleted()) << "the moved photos are still in their old batch";
    EXPECT_THAT(Platform().alerts, ElementsAre(Env::rsc(Phrase::NotMovedSubmittedElsewhere, 2)));
    for (const auto& photo : submittedElsewhere) {
        EXPECT_EQ(photo->Batch(), from_);
        EXPECT_EQ(photo->Status(), ReadySubmit);
        EXPECT_FALSE(photo->AllowMove()) << "the user can try again, and the photo would be submitted twice";
    }
    Sync();
    for (const auto& photo : submittedElsewhere)
        EXPECT_EQ(photo->Status(), Submitted) << "the sync hasn't noticed the submission";
}

TEST_F(MovedUploadsTest, AMoveGoesOnIfThePortalDoesNotAnswer) {
    const auto other = AddBatch("Hills");
    const Assets photos = {AddPhoto(*from_), AddPhoto(*other)};
    Upload(photos);
    // Before the move, the program asks the portal for each batch whether photos were submitted elsewhere. But it gets
    // no answer.
    FailAllRequests(ServiceFault::CutOff, "portal/");
    const int before = agency_.CountRequests(GetContributionListPath(*other));
    WaitFor(StartMove(photos));
    EXPECT_EQ(to_->LocalAssetCount(), 2) << "the photos aren't moved";
    EXPECT_THAT(Platform().alerts, IsEmpty());
    EXPECT_EQ(agency_.CountRequests(GetContributionListPath(*other)), before)
        << "the move also asks about the second batch, and would wait for another time-out";
}

TEST_F(MovedUploadsTest, ACancelledMoveKeepsUploadedPhotosInTheirBatchButLocalOnesHaveMoved) {
    const auto uploaded = AddPhoto(*from_), local = AddPhoto(*from_);
    Upload({uploaded});
    SubmitFromAnotherComputer(*uploaded);
    // Before the uploaded photo moves, the program asks the portal whether it was submitted elsewhere. Hold that
    // answer.
    HoldAnswerTo(GetContributionListPath(*from_));
    const Task<> move = StartMove({uploaded, local});
    EXPECT_TRUE(RunUntil([&] { return local->Batch() == to_ && !GetHeldRequest().isEmpty(); }));
    EXPECT_FALSE(move.isReady());
    EXPECT_FALSE(from_->AllowDelete()) << "the photo would be deleted with the batch before it is moved";

    Macros::CancelAll();
    EXPECT_TRUE(Finishes(move));
    EXPECT_EQ(uploaded->Batch(), from_);
    EXPECT_FALSE(uploaded->IsDeleted());
    EXPECT_TRUE(from_->AllowDelete());
    EXPECT_THAT(Platform().alerts, IsEmpty());
    // The program shows this alert when it quits, after it has saved everything.
    Macros::MoveAssets().ShowFailures();
    EXPECT_THAT(Platform().alerts, ElementsAre(Env::rsc(Phrase::MoveInterrupted, 1)));
}

TEST_F(MovedUploadsTest, APhotoThatIsBeingMovedIsNotSubmittedInItsOldBatch) {
    // The photo is uploaded and queued for its submission. Then the user moves it to another batch.
    const auto photo = AddPhoto(*from_);
    Upload({photo});
    Queue({photo});
    const Task<> move = StartMoveAndHoldAnswer(photo);
    EXPECT_FALSE(photo->AllowMove() || photo->AllowReImport());

    // An upload that runs during the move must leave the photo alone. Otherwise it could be submitted from both
    // batches.
    StartUploadWithAnotherPhoto();
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0) << "submitted during the move";
    FinishMove(move);
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0) << "submitted in its old batch after the move";
    EXPECT_TRUE(photo->MovedAway()) << GetHistoryText();
    EXPECT_EQ(to_->LocalAssetCount(), 1);
}

TEST_F(MovedUploadsTest, APhotoThatIsBeingMovedCannotBeQueuedAndTheUserLearnsWhy) {
    const auto photo = AddPhoto(*from_);
    Upload({photo});
    const Task<> move = StartMoveAndHoldAnswer(photo);
    EXPECT_FALSE(photo->AllowMove() || photo->AllowReImport());
    EXPECT_TRUE(AssetGrid::CommandAllow(AssetGridCommand::QueueUpload, {photo}).IsAllowed)
        << "the command is disabled, so it can't explain why the photo isn't queued";
    WaitFor(AssetGrid::ExecQueueUpload(MakeSharedList(Assets{photo})));
    EXPECT_THAT(Platform().alerts,
                ElementsAre(Env::rsc(Phrase::NothingQueued) + '\n' + Env::rsc(Phrase::AssetBeingMoved)));

    // So an upload doesn't submit the photo in its old batch, neither during the move nor afterwards.
    StartUploadWithAnotherPhoto();
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0);
    FinishMove(move);
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0);
    EXPECT_TRUE(photo->MovedAway()) << GetHistoryText();
    EXPECT_EQ(to_->LocalAssetCount(), 1);
}

TEST_F(MovedUploadsTest, TheOriginalOfAMovedPhotoCannotBeRestoredIfItsCopyWasSubmittedAndDeleted) {
    auto original = AddAsset(*from_, "Photo", "file");
    original->SetFileOrigPath(GetTempPath("photo.jpg"));
    WriteFile(original->FileOrigPath(), "file");
    Upload({original});
    // The move adds a copy of the photo to the other batch. The original is marked as deleted.
    WaitFor(StartMove({original}));
    const auto copy = to_->FirstAsset();
    SetSubmitAfterUpload(true);
    Upload({copy});
    ASSERT_EQ(copy->Status(), Submitted) << GetHistoryText();

    // If the user could restore the original now, the same photo could be submitted twice.
    WaitFor(DeleteAssets({copy->ID()}));
    EXPECT_FALSE(original->AllowUndelete());
    original = SaveAndRestart(original);
    EXPECT_FALSE(original->AllowUndelete()) << "after a restart";
    // The agency still has the copy, so a sync brings it back.
    Sync();
    const auto restoredCopy = Dbs::Assets().GetForKRTID(copy->KRTID());
    ASSERT_TRUE(restoredCopy && restoredCopy->Status() == Submitted) << GetHistoryText();
    EXPECT_FALSE(original->AllowUndelete()) << "after a sync";
}

TEST_F(MovedUploadsTest, TheOriginalOfAMovedPhotoCanBeRestoredOnlyAfterItsCopyWasDeleted) {
    const auto uploaded = AddPhoto(*from_);
    Upload({uploaded});
    const QString portalID = uploaded->KRTID();
    // The move adds a copy of the photo to the other batch. The original is marked as deleted, and then disappears with
    // its batch.
    WaitFor(StartMove({uploaded}));
    WaitFor(DeleteBatches({from_->ID()}));
    ASSERT_FALSE(Dbs::Assets().GetForKRTID(portalID));
    Save();
    RestartWithoutSaving();

    // The portal still has the original, so a sync adds it again.
    Sync();
    const auto original = Dbs::Assets().GetForKRTID(portalID);
    ASSERT_TRUE(original && original->IsDeleted()) << "the original is no longer marked as deleted\n"
                                                   << GetHistoryText();
    EXPECT_FALSE(original->AllowUndelete()) << "the same photo could be submitted from both batches";
    Dbs::Batches()[to_->ID()]->FirstAsset()->Delete();
    EXPECT_TRUE(original->AllowUndelete()) << "without its copy, the photo can't be submitted at all";
}

} // namespace
} // namespace Velmora
