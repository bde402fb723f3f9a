#include "catalogue/Assets.h"
#include "catalogue/FilterData.h"
#include "runtime/Dbs.h"
#include "submission/Batches.h"
#include "submission/Reasons.h"
#include "submission/Reviews.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class ReviewTest : public TestWorld {
protected:
    ReviewTest() {
        Dbs::Batches().AddOrUpdate(batch);
        for (const auto& asset : {first, second})
            Dbs::Assets().AddOrUpdate(asset, true);
        const auto made = std::make_shared<Review>();
        made->Change([&](ReviewFields& f) {
            f.BatchID = batch->ID();
            f.AssetIDs = {first->ID(), second->ID()};
            f.Note = "Too dark";
        });
        review = Dbs::Reviews().AddOrUpdate(made);
    }

    std::shared_ptr<Reason> AddReason(const QString& title, std::optional<DateTime> updated) {
        const auto reason = std::make_shared<Reason>();
        reason->Change([&](ReasonFields& f) {
            f.ReviewID = review->ID();
            f.Title = title;
            f.UpdatedAt = updated;
        });
        return Dbs::Reasons().AddOrUpdate(reason);
    }

    std::shared_ptr<Batch> batch = std::make_shared<Batch>();
    std::shared_ptr<Asset> first = std::make_shared<Asset>(*batch);
    std::shared_ptr<Asset> second = std::make_shared<Asset>(*batch);
    std::shared_ptr<Review> review;
};

TEST_F(ReviewTest, AReviewListsItsReasonsByTheirLastChange) {
    int changes = 0;
    const Connection listening = Dbs::Reviews().CollectionChangedUnthrottled.connect([&](const auto&) { ++changes; });
    const auto late = AddReason("Noise", DateTime(2021, 5, 1));
    const auto early = AddReason("Focus", DateTime(2021, 4, 1));
    const auto undated = AddReason("Other", {});
    EXPECT_EQ(review->ReasonList(), (std::vector{undated, early, late}));
    EXPECT_EQ(changes, 3) << "a new reason must also raise a change of its review";
}

TEST_F(ReviewTest, AReviewIsDeletedWithItsLastAsset) {
    AddReason("Noise", {});
    const QUuid unknownAssetID = QUuid::createUuid();
    review->RemoveAsset(unknownAssetID);
    EXPECT_EQ(review->AssetIDs().size(), 2u);
    review->RemoveAsset(first->ID());
    EXPECT_EQ(review->AssetIDs(), std::vector{second->ID()});
    EXPECT_EQ(Dbs::Reviews().GetForAsset(*second), review);
    EXPECT_EQ(Dbs::Reviews().GetForAsset(*first), nullptr);
    review->RemoveAsset(second->ID());
    EXPECT_EQ(Dbs::Reviews().Count(), 0);
    EXPECT_EQ(Dbs::Reasons().Count(), 0);
}

TEST_F(ReviewTest, AReviewCanBeShownWithoutItsAssetOrBatch) {
    Dbs::Assets().Remove(first);
    EXPECT_EQ(review->Assets().size(), 1u);
    EXPECT_EQ(review->LargeThumbFilePath(), "");
    EXPECT_TRUE(review->PassesFilter(FilterData("dark")));
    EXPECT_FALSE(review->PassesFilter(FilterData("light")));
    Dbs::Batches().Remove(batch);
    EXPECT_EQ(review->BatchName(), QStringLiteral("–"));
    EXPECT_TRUE(review->PassesFilter(FilterData("light"))) << "a search hides a review without a batch";
}

} // namespace

} // namespace Velmora
