#include "catalogue/AssetDeletion.h"

#include "catalogue/Assets.h"
#include "media/Img.h"
#include "runtime/Dbs.h"
#include "store/RootFiles.h"
#include "submission/Batches.h"
#include "submission/DeletedUploads.h"
#include "submission/Reasons.h"
#include "submission/Reviews.h"
#include "support/TestWorld.h"

#include <QDir>

namespace Velmora {

namespace {

class AssetDeletionTest : public TestWorld {
protected:
    static std::shared_ptr<Batch> AddBatch() { return Dbs::Batches().AddOrUpdate(std::make_shared<Batch>()); }

    static std::shared_ptr<Asset> AddAssetTo(const Batch& batch) {
        return Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(batch), true);
    }

    /// Adds so many assets that they are not deleted at once, but in time slices.
    static void AddManyAssetsTo(const Batch& batch) {
        for (int i = 0; i < 10 * MaxAssetsWithoutYield; ++i)
            AddAssetTo(batch);
    }

    /// Adds a review of these assets, for which the reviewers gave one reason.
    static std::shared_ptr<Review> AddReviewWithReason(std::vector<QUuid> assets) {
        const auto review = std::make_shared<Review>();
        review->Change([&](ReviewFields& f) { f.AssetIDs = assets; });
        const auto reason = std::make_shared<Reason>();
        reason->Change([&](ReasonFields& f) { f.ReviewID = review->ID(); });
        Dbs::Reasons().AddOrUpdate(reason);
        return Dbs::Reviews().AddOrUpdate(review);
    }
};

TEST_F(AssetDeletionTest, DeletingAnAssetThatIsAlreadyDeletedDoesNothing) {
    const auto asset = AddAssetTo(*AddBatch());
    asset->Delete();
    asset->Delete();
    EXPECT_EQ(Dbs::Assets().Count(), 0);
}

TEST_F(AssetDeletionTest, OnlyDeletedAssetsThatWereUploadedAreRememberedAfterARestart) {
    // The portal keeps an uploaded asset, so the next sync adds it to the catalogue again. The list DeletedUploads
    // tells the sync that the user has deleted this asset.
    Env::CreateDataFoldersIfNotExists();
    WaitFor(Dbs::DeletedUploads().UnpersistFromFile());
    const auto batch = AddBatch();
    const auto uploaded = AddAssetTo(*batch), local = AddAssetTo(*batch);
    uploaded->Change([](AssetFields& f) { f.KRTID = "7"; });
    WaitFor(DeleteAssets({uploaded->ID(), local->ID()}));
    // Save the list, close it and load it again, like a new start of the program.
    EXPECT_TRUE(WaitFor(Dbs::DeletedUploads().PersistToFile()));
    Dbs::Close();
    WaitFor(Dbs::DeletedUploads().UnpersistFromFile());
    EXPECT_EQ(Dbs::DeletedUploads().Count(), 1);
    EXPECT_TRUE(Dbs::DeletedUploads().ContainsKey("7"));
}

TEST_F(AssetDeletionTest, OnlyTheNextSyncLearnsThatTheUserHasDeletedAnUploadedAsset) {
    // The portal keeps an uploaded asset that the user has deleted, so the next sync adds it to the catalogue again.
    // This sync must mark the asset as deleted, so that it stays hidden. Later syncs must not: the user may have
    // restored the asset meanwhile.
    DeletedUploadFields deleted;
    deleted.KRTID = "7";
    Dbs::DeletedUploads().Add(deleted);
    // Each sync that adds the asset makes this call.
    const auto wasDeletedByUser = [] { return Dbs::DeletedUploads().Remove("7") != nullptr; };
    EXPECT_TRUE(wasDeletedByUser());
    EXPECT_FALSE(wasDeletedByUser()) << "a later sync could hide the restored asset";
}

TEST_F(AssetDeletionTest, DeletingABatchAlsoDeletesReviewsThatConcernNoOtherAsset) {
    const auto deleted = AddBatch();
    AddManyAssetsTo(*deleted);
    const auto assetOfOtherBatch = AddAssetTo(*AddBatch());
    AddReviewWithReason({AddAssetTo(*deleted)->ID(), AddAssetTo(*deleted)->ID()});
    const auto sharedReview = AddReviewWithReason({AddAssetTo(*deleted)->ID(), assetOfOtherBatch->ID()});
    deleted->Delete();
    ASSERT_TRUE(RunUntil([&] { return !deleted->IsStored(); }));
    EXPECT_EQ(Dbs::Reviews().AsList(), std::vector{sharedReview});
    EXPECT_EQ(sharedReview->AssetIDs(), std::vector{assetOfOtherBatch->ID()});
    EXPECT_EQ(Dbs::Reasons().Count(), 1) << "only the reason of the remaining review may be left";
}

TEST_F(AssetDeletionTest, AnAssetThatIsImportedWhileItsBatchIsBeingDeletedIsDeletedToo) {
    const auto deleted = AddBatch();
    AddManyAssetsTo(*deleted);
    const auto assetOfOtherBatch = AddAssetTo(*AddBatch());
    // Deleting so many assets takes a while. Meanwhile, an import that is still running adds another one.
    deleted->Delete();
    ASSERT_TRUE(deleted->IsStored()) << "the batch was deleted at once";
    AddAssetTo(*deleted);
    ASSERT_TRUE(RunUntil([&] { return !deleted->IsStored(); }));
    EXPECT_EQ(Dbs::Assets().AsList(), std::vector{assetOfOtherBatch});
}

TEST_F(AssetDeletionTest, AnAssetWhoseUploadBeginsWhileItsBatchIsBeingDeletedIsOnlyMarkedAsDeleted) {
    // An asset can't be removed from the catalogue while it is being uploaded, since the portal may already have it. It
    // is only marked as deleted, so that the program doesn't submit it. If the agency's reviewers already have the
    // asset, it isn't even marked, because nobody can withdraw it.
    const auto batch = AddBatch();
    AddManyAssetsTo(*batch);
    const auto uploading = AddAssetTo(*batch), submitted = AddAssetTo(*batch);
    uploading->SetStatusAndNotify(AssetStatus::Queued);
    const QString preview = Img::GetFilePathForImage(ImgSize::Large, uploading->ID(), ImgType::jpg);
    ASSERT_TRUE(QDir().mkpath(QFileInfo(preview).path()));
    WriteFileAtomically(preview, "picture");

    // Deleting so many assets takes a while. Meanwhile, the uploads of two assets begin. One of them even reaches the
    // agency's reviewers.
    batch->Delete();
    ASSERT_TRUE(uploading->IsStored()) << "the assets were deleted at once";
    constexpr int BeginOfUploadPercent = 1;
    uploading->SetUploadPercentageAndNotify(BeginOfUploadPercent);
    submitted->SetUploadPercentageAndNotify(BeginOfUploadPercent);
    submitted->SetStatusAndNotify(AssetStatus::Submitted);
    ASSERT_TRUE(RunUntil([] { return Dbs::Assets().Count() == 2; })) << "the other assets weren't deleted";
    WaitForPoolWork();

    EXPECT_EQ(uploading->Batch(), batch) << "the asset has lost its batch";
    EXPECT_TRUE(QFile::exists(preview)) << "the asset has lost its preview";
    EXPECT_TRUE(uploading->IsDeleted()) << "the asset would be submitted although the user has deleted it";
    EXPECT_FALSE(submitted->IsDeleted()) << "the reviewers have the asset already";
}

} // namespace

} // namespace Velmora
