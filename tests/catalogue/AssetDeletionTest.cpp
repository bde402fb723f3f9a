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
    static std::shared_ptr<Asset> AddTo(const Batch& batch) {
        return Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(batch), true);
    }

    /// Adds a review of these assets, with one reason.
    static std::shared_ptr<Review> AddReview(std::vector<QUuid> assets) {
        const auto review = std::make_shared<Review>();
        review->Change([&](ReviewFields& f) { f.AssetIDs = assets; });
        const auto reason = std::make_shared<Reason>();
        reason->Change([&](ReasonFields& f) { f.ReviewID = review->ID(); });
        Dbs::Reasons().AddOrUpdate(reason);
        return Dbs::Reviews().AddOrUpdate(review);
    }

    const std::shared_ptr<Batch> batch = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
};

TEST_F(AssetDeletionTest, AnAssetCanBeDeletedTwice) {
    const auto asset = AddTo(*batch);
    asset->Delete();
    asset->Delete();
    EXPECT_EQ(Dbs::Assets().Count(), 0);
}

TEST_F(AssetDeletionTest, ADeletedUploadIsRememberedUntilItIsRestored) {
    Env::CreateDataFoldersIfNotExists();
    WaitFor(Dbs::DeletedUploads().UnpersistFromFile());
    const auto uploaded = AddTo(*batch);
    uploaded->Change([](AssetFields& f) { f.KRTID = "7"; });
    WaitFor(DeleteAssets({uploaded->ID(), AddTo(*batch)->ID()}));
    EXPECT_TRUE(WaitFor(Dbs::DeletedUploads().PersistToFile()));
    Dbs::Close();
    WaitFor(Dbs::DeletedUploads().UnpersistFromFile());
    EXPECT_EQ(Dbs::DeletedUploads().Count(), 1);
    EXPECT_TRUE(Dbs::DeletedUploads().Remove("7"));
    EXPECT_FALSE(Dbs::DeletedUploads().Remove("7")) << "the same deletion was reverted twice";
}

TEST_F(AssetDeletionTest, ALargeBatchIsDeletedWithItsAssetsAndReviews) {
    const auto other = AddTo(*Dbs::Batches().AddOrUpdate(std::make_shared<Batch>()));
    const auto sharedReview = AddReview({AddTo(*batch)->ID(), other->ID()});
    AddReview({AddTo(*batch)->ID(), AddTo(*batch)->ID()});
    for (int i = 0; i < 10 * MaxAssetsWithoutYield; ++i)
        AddTo(*batch);
    batch->Delete();
    // An import that is still running adds another asset.
    if (batch->IsStored())
        AddTo(*batch);
    ASSERT_TRUE(RunUntil([&] { return !batch->IsStored(); }));
    EXPECT_EQ(Dbs::Assets().AsList(), std::vector{other});
    EXPECT_EQ(Dbs::Reviews().AsList(), std::vector{sharedReview});
    EXPECT_EQ(sharedReview->AssetIDs(), std::vector{other->ID()});
    EXPECT_EQ(Dbs::Reasons().Count(), 1);
}

TEST_F(AssetDeletionTest, AnAssetWhoseUploadBeginsDuringTheDeletionStaysWithItsBatch) {
    for (int i = 0; i < 2 * MaxAssetsWithoutYield; ++i)
        AddTo(*batch);
    const auto asset = AddTo(*batch), submitted = AddTo(*batch);
    asset->SetCoreStatus(AssetStatus::Queued);
    const QString picture = Img::GetFilePathForImage(ImgSize::Large, asset->ID(), ImgType::jpg);
    ASSERT_TRUE(QDir().mkpath(QFileInfo(picture).path()));
    WriteFileAtomically(picture, "picture");
    batch->Delete();
    ASSERT_TRUE(asset->IsStored());
    for (const auto& uploading : {asset, submitted})
        uploading->SetCoreUploadPercentage(1);
    submitted->SetCoreStatus(AssetStatus::Submitted);
    ASSERT_TRUE(RunUntil([] { return Dbs::Assets().Count() == 2; }));
    WaitForPoolWork();
    EXPECT_EQ(asset->Batch(), batch);
    EXPECT_TRUE(QFile::exists(picture));
    EXPECT_TRUE(asset->IsDeleted()) << "the asset would be submitted although the user has deleted it";
    EXPECT_FALSE(submitted->IsDeleted()) << "the reviewers have the asset already";
}

} // namespace

} // namespace Velmora
