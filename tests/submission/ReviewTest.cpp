/*
 * Tests how a review works together with its batch, assets and reasons. The fixture stores a batch
 * and two of its assets, then a review that refers to them by ID. The tests change or search this
 * small set, and add reasons where they need them.
 */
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

    // Members are initialised in this order before the body of the constructor runs, so the batch
    // must stay above the assets that are made from it.
    std::shared_ptr<Batch> batch = std::make_shared<Batch>();
    std::shared_ptr<Asset> first = std::make_shared<Asset>(*batch);
    std::shared_ptr<Asset> second = std::make_shared<Asset>(*batch);
    std::shared_ptr<Review> review;
};

TEST_F(ReviewTest, TheReasonsOfAReviewAreSortedByTheirLastChange) {
    // The reasons are added in the reverse of the expected order, so a list that merely kept the
    // order of adding would fail. A reason without a date comes first.
    const auto late = AddReason("Noise", DateTime(2021, 5, 1)), early = AddReason("Focus", DateTime(2021, 4, 1)),
               undated = AddReason("Other", {});
    EXPECT_EQ(review->ReasonList(), (std::vector{undated, early, late}));
}

TEST_F(ReviewTest, ANewReasonUpdatesTheListOfReviews) {
    int changeCount = 0;
    // The fixture has stored the review already, so only the effect of the new reason is counted.
    // The review itself isn't edited.
    const Connection onChange =
        Dbs::Reviews().CollectionChangedUnthrottled.connect([&](const auto&) { ++changeCount; });
    AddReason("Noise", {});
    EXPECT_EQ(changeCount, 1);
}

TEST_F(ReviewTest, AReviewLosesOnlyTheAssetThatIsRemoved) {
    // The review is about the assets `first` and `second`.
    const QUuid unknownAssetID = QUuid::createUuid();
    review->RemoveAsset(unknownAssetID);
    EXPECT_EQ(review->AssetIDs(), (std::vector{first->ID(), second->ID()}));
    review->RemoveAsset(first->ID());
    EXPECT_EQ(review->AssetIDs(), std::vector{second->ID()});
    EXPECT_EQ(Dbs::Reviews().GetForAsset(*first), nullptr);
    EXPECT_EQ(Dbs::Reviews().GetForAsset(*second), review);
}

TEST_F(ReviewTest, AReviewAndItsReasonsAreDeletedWithItsLastAsset) {
    // The review is about the assets `first` and `second`.
    AddReason("Noise", {});
    // The review survives this step, as it still has its second asset. Removing that one must
    // delete the reasons too, or they would refer to a review that is gone.
    review->RemoveAsset(first->ID());
    review->RemoveAsset(second->ID());
    EXPECT_EQ(Dbs::Reviews().Count(), 0);
    EXPECT_EQ(Dbs::Reasons().Count(), 0);
}

TEST_F(ReviewTest, AReviewWithoutItsFirstAssetHasNoPicture) {
    // The picture comes from the first asset only. The second one is still there but isn't used
    // instead.
    Dbs::Assets().Remove(first);
    EXPECT_EQ(review->Assets(), std::vector{second});
    EXPECT_EQ(review->LargeThumbFilePath(), "");
}

TEST_F(ReviewTest, ASearchFindsAReviewByTheReviewersNote) {
    // The fixture has set the note "Too dark".
    EXPECT_TRUE(review->PassesFilter(FilterData("dark")));
    EXPECT_FALSE(review->PassesFilter(FilterData("light")));
}

TEST_F(ReviewTest, AReviewWithoutABatchIsAlwaysListed) {
    // A search usually hides all reviews that lack its text. But the program doesn't filter reviews whose batch is
    // gone.
    Dbs::Batches().Remove(batch);
    // The name belongs to the stored batch, so a dash stands in for it once the batch is removed.
    EXPECT_EQ(review->BatchName(), QStringLiteral("–"));
    EXPECT_TRUE(review->PassesFilter(FilterData("a text that the review doesn't contain")))
        << "the search hides the review";
}

} // namespace

} // namespace Velmora
