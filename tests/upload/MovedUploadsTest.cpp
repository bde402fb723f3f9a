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

    static std::shared_ptr<Asset> Add(const Batch& batch) {
        static quint32 seed = 0;
        ++seed;
        return AddAsset(batch, "Photo " + QString::number(seed), MakeRandomBytes(100, seed));
    }

    static QString GetContributionListPath(const Batch& batch) {
        return QStringLiteral("portal/api/batches/%1/contributions").arg(batch.KRTID());
    }

    Task<> Move(const Assets& assets) const { return Macros::MoveAssets().MoveAsync(assets, to_); }

    /// Submits an asset from another computer.
    void SubmitElsewhere(const Asset& asset) { SubmitFromAnotherComputer(asset); }

    const std::shared_ptr<Batch> from_ = AddBatch("Harbour"), to_ = AddBatch("Boats");
};

TEST_F(MovedUploadsTest, PhotosSubmittedElsewhereSinceTheLastSyncAreNotMoved) {
    const Assets submitted = {Add(*from_), Add(*from_)};
    const auto waiting = Add(*from_), rejected = Add(*from_), local = Add(*from_);
    Upload({submitted[0], submitted[1], waiting, rejected});
    ASSERT_EQ(waiting->Status(), ReadySubmit) << GetHistoryText();
    for (const auto& asset : submitted)
        SubmitElsewhere(*asset);
    SubmitElsewhere(*rejected);
    rejected->SetCoreStatus(Rejected);

    const int before = agency_.CountRequests(GetContributionListPath(*from_));
    WaitFor(Move({submitted[0], waiting, rejected, submitted[1], local}));
    EXPECT_EQ(agency_.CountRequests(GetContributionListPath(*from_)) - before, 1)
        << "the move doesn't ask exactly once for the whole batch";
    EXPECT_EQ(to_->LocalAssetCount(), 3);
    EXPECT_TRUE(waiting->IsDeleted() && rejected->IsDeleted());
    EXPECT_THAT(Platform().alerts, ElementsAre(Env::rsc(Phrase::NotMovedSubmittedElsewhere, 2)));
    for (const auto& asset : submitted) {
        EXPECT_EQ(asset->Batch(), from_);
        EXPECT_EQ(asset->Status(), ReadySubmit);
        EXPECT_FALSE(asset->AllowMove());
    }
    Sync();
    for (const auto& asset : submitted)
        EXPECT_EQ(asset->Status(), Submitted);
}

TEST_F(MovedUploadsTest, WithoutAnAnswerOfThePortalAllPhotosMove) {
    const auto other = AddBatch("Hills");
    const Assets photos = {Add(*from_), Add(*other)};
    Upload(photos);
    FailAllRequests(ServiceFault::CutOff, "portal/");
    const int before = agency_.CountRequests(GetContributionListPath(*other));
    WaitFor(Move(photos));
    EXPECT_EQ(to_->LocalAssetCount(), 2);
    EXPECT_THAT(Platform().alerts, IsEmpty());
    EXPECT_EQ(agency_.CountRequests(GetContributionListPath(*other)), before) << "the move waits for another time-out";
}

TEST_F(MovedUploadsTest, LocalPhotosMoveAtOnceAndACancellationKeepsUploadedOnesInTheirBatch) {
    const auto uploaded = Add(*from_), local = Add(*from_);
    Upload({uploaded});
    SubmitElsewhere(*uploaded);
    HoldAnswerTo(GetContributionListPath(*from_));
    const Task<> move = Move({uploaded, local});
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
    SetSubmitAfterUpload(true);
    for (const bool isQueuedBefore : {true, false}) {
        SCOPED_TRACE(isQueuedBefore ? "queued before the move" : "queued during the move");
        SetSubmitAfterUpload(false);
        const auto photo = Add(*from_), other = Add(*from_);
        Upload({photo});
        if (isQueuedBefore)
            Queue({photo});
        HoldAnswerTo(GetContributionListPath(*from_));
        const Task<> move = Move({photo});
        ASSERT_TRUE(WaitForHeldRequest());
        EXPECT_FALSE(photo->AllowMove() || photo->AllowReImport());
        if (!isQueuedBefore) {
            EXPECT_TRUE(AssetGrid::CommandAllow(AssetGridCommand::QueueUpload, {photo}).IsAllowed)
                << "the command is disabled, so it can't explain why the photo isn't queued";
            WaitFor(AssetGrid::ExecQueueUpload(MakeSharedList(Assets{photo})));
            EXPECT_THAT(std::exchange(Platform().alerts, {}),
                        ElementsAre(Env::rsc(Phrase::NothingQueued) + '\n' + Env::rsc(Phrase::AssetBeingMoved)));
        }
        Queue({other});
        upload_ = StartUpload();
        EXPECT_TRUE(RunUntil([&] { return other->Status() == ReadySubmit; }));
        EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0);
        agency_.SendHeldAnswers();
        EXPECT_TRUE(Finishes(move));
        FinishUpload();
        EXPECT_TRUE(photo->MovedAway()) << GetHistoryText();
        EXPECT_EQ(GetFromPortal(*photo).timesSubmitted, 0);
        EXPECT_EQ(to_->LocalAssetCount(), isQueuedBefore ? 1 : 2);
    }
}

TEST_F(MovedUploadsTest, AMovedPhotosOriginalCannotBeRestoredAfterItsSubmittedCopyWasDeleted) {
    const auto uploaded = AddAsset(*from_, "Photo", "file");
    uploaded->SetFileOrigPath(GetTempPath("photo.jpg"));
    WriteFile(uploaded->FileOrigPath(), "file");
    Upload({uploaded});
    const QUuid id = uploaded->ID();
    WaitFor(Move({uploaded}));
    SetSubmitAfterUpload(true);
    const auto copy = to_->FirstAsset();
    Upload({copy});
    ASSERT_EQ(copy->Status(), Submitted) << GetHistoryText();
    WaitFor(DeleteAssets({copy->ID()}));
    EXPECT_FALSE(uploaded->AllowUndelete());
    Save();
    RestartWithoutSaving();
    EXPECT_FALSE(Dbs::Assets()[id]->AllowUndelete());
    Sync();
    const auto back = Dbs::Assets().GetForKRTID(copy->KRTID());
    ASSERT_TRUE(back && back->Status() == Submitted) << GetHistoryText();
    EXPECT_FALSE(Dbs::Assets()[id]->AllowUndelete());
}

TEST_F(MovedUploadsTest, AMovedPhotosOriginalThatASyncBringsBackCannotBeRestoredBesideItsCopy) {
    const auto uploaded = Add(*from_);
    Upload({uploaded});
    const QString krtID = uploaded->KRTID();
    WaitFor(Move({uploaded}));
    WaitFor(DeleteBatches({from_->ID()}));
    ASSERT_FALSE(Dbs::Assets().GetForKRTID(krtID));
    Save();
    RestartWithoutSaving();
    Sync();
    const auto back = Dbs::Assets().GetForKRTID(krtID);
    ASSERT_TRUE(back && back->IsDeleted()) << GetHistoryText();
    EXPECT_FALSE(back->AllowUndelete());
    Dbs::Batches()[to_->ID()]->FirstAsset()->Delete();
    EXPECT_TRUE(back->AllowUndelete());
}

} // namespace
} // namespace Velmora
