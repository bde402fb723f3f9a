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
    // If it moved them to another batch, the user could submit them there a second time. So it first asks the portal.
    const Assets photos = {AddPhoto(*from_), AddPhoto(*from_)};
    Upload(photos);
    for (const auto& photo : photos)
        SubmitFromAnotherComputer(*photo);

    WaitFor(StartMove(photos));
    EXPECT_EQ(to_->LocalAssetCount(), 0);
    EXPECT_THAT(Platform().alerts, ElementsAre(Env::rsc(Phrase::NotMovedSubmittedElsewhere, 2)));
    for (const auto& photo : photos) {
        EXPECT_EQ(photo->Batch(), from_);
        EXPECT_EQ(photo->Status(), ReadySubmit);
        EXPECT_FALSE(photo->AllowMove()) << "the user can try again, and the photo would be submitted twice";
    }
    Sync();
    for (const auto& photo : photos)
        EXPECT_EQ(photo->Status(), Submitted) << "the sync hasn't noticed the submission";
}

TEST_F(MovedUploadsTest, PhotosThatWereNotSubmittedElsewhereMoveThoughOthersMustStay) {
    // One photo was submitted from another computer, so it must stay in its batch. The others may move: one is only
    // uploaded, one was rejected by the reviewers, and one exists only here.
    const auto submitted = AddPhoto(*from_), uploaded = AddPhoto(*from_), rejected = AddPhoto(*from_),
               local = AddPhoto(*from_);
    Upload({submitted, uploaded, rejected});
    ASSERT_EQ(uploaded->Status(), ReadySubmit) << GetHistoryText();
    SubmitFromAnotherComputer(*submitted);
    SubmitFromAnotherComputer(*rejected);
    rejected->SetStatusAndNotify(Rejected);

    const int requestsBefore = agency_.CountRequests(GetContributionListPath(*from_));
    WaitFor(StartMove({submitted, uploaded, rejected, local}));
    EXPECT_EQ(submitted->Batch(), from_);
    EXPECT_FALSE(submitted->IsDeleted());
    EXPECT_EQ(local->Batch(), to_);
    // The portal can't move an uploaded photo. So the new batch gets a copy, and the original is marked as deleted.
    EXPECT_TRUE(uploaded->IsDeleted() && rejected->IsDeleted()) << "the moved photos are still in their old batch";
    EXPECT_EQ(to_->LocalAssetCount(), 3);
    EXPECT_EQ(agency_.CountRequests(GetContributionListPath(*from_)) - requestsBefore, 1)
        << "the move doesn't ask the portal exactly once for the whole batch";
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
    // A photo that exists only here moves at once. Before an uploaded photo moves, the program asks the portal whether
    // it was submitted elsewhere.
    const auto uploaded = AddPhoto(*from_), local = AddPhoto(*from_);
    Upload({uploaded});
    // This photo was. If it moved without the portal's answer, it could be submitted twice.
    SubmitFromAnotherComputer(*uploaded);
    HoldAnswerTo(GetContributionListPath(*from_));
    const Task<> move = StartMove({uploaded, local});
    EXPECT_TRUE(RunUntil([&] { return local->Batch() == to_ && !GetHeldRequest().isEmpty(); }))
        << "the local photo doesn't move at once";
    EXPECT_FALSE(move.isReady()) << "the move doesn't wait for the portal";
    EXPECT_FALSE(from_->AllowDelete()) << "the photo would be deleted with the batch before it is moved";

    Macros::CancelAll();
    EXPECT_TRUE(Finishes(move));
    EXPECT_EQ(uploaded->Batch(), from_);
    EXPECT_FALSE(uploaded->IsDeleted()) << "the photo counts as moved";
    EXPECT_TRUE(from_->AllowDelete());

    // The program cancels moves when it quits. So it shows this alert later, after it has saved everything.
    EXPECT_THAT(Platform().alerts, IsEmpty());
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
    // The photo is uploaded, but not submitted yet. While the user moves it to another batch, the command that would
    // queue it for its submission only says why that is impossible.
    const auto photo = AddPhoto(*from_);
    Upload({photo});
    ASSERT_EQ(photo->Status(), ReadySubmit);
    const Task<> move = StartMoveAndHoldAnswer(photo);
    EXPECT_FALSE(photo->AllowMove() || photo->AllowReImport());
    EXPECT_TRUE(AssetGrid::CommandAllow(AssetGridCommand::QueueUpload, {photo}).IsAllowed)
        << "the command is disabled, so it can't explain why the photo isn't queued";
    WaitFor(AssetGrid::ExecQueueUpload(MakeSharedList(Assets{photo})));
    EXPECT_THAT(Platform().alerts,
                ElementsAre(Env::rsc(Phrase::NothingQueued) + '\n' + Env::rsc(Phrase::AssetBeingMoved)));

    // So an upload doesn't submit the photo in its old batch, neither during the move nor afterwards.
    StartUploadWithAnotherPhoto();
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0) << "submitted during the move";
    FinishMove(move);
    EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0) << "submitted in its old batch after the move";
    EXPECT_TRUE(photo->MovedAway()) << "the original isn't marked as moved\n" << GetHistoryText();
    EXPECT_EQ(to_->LocalAssetCount(), 1) << "the new batch has no copy of the photo";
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
    // The portal can't move an uploaded photo. So the new batch gets a copy, and the original is marked as deleted. As
    // long as there is a copy, the user can't restore the original, because the same photo could be submitted twice.
    const auto uploaded = AddPhoto(*from_);
    Upload({uploaded});
    const QString portalID = uploaded->KRTID();
    WaitFor(StartMove({uploaded}));

    // Even if the program has lost the original, it must remember that. Here, the user deletes the batch with the
    // original. After a restart, a sync adds the original again, because the portal still has it.
    WaitFor(DeleteBatches({from_->ID()}));
    ASSERT_FALSE(Dbs::Assets().GetForKRTID(portalID));
    Save();
    RestartWithoutSaving();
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
