#include "catalogue/Assets.h"
#include "grids/ReleaseGrid.h"
#include "grids/ReviewGrid.h"
#include "grids/Sorts.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "submission/Reasons.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class ReleaseCommandsTest : public TestWorld {
protected:
    /// Adds a release, and this number of assets that use it.
    static std::shared_ptr<Release> AddRelease(const QString& name, int useCount = 0) {
        const auto release = std::make_shared<Release>();
        release->Change([&](ReleaseFields& f) { f.Name = name; });
        Dbs::Releases().AddOrUpdate(release);
        for (int i = 0; i < useCount; ++i) {
            const auto asset = std::make_shared<Asset>();
            asset->Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Add(release->ID()); });
            Dbs::Assets().AddOrUpdate(asset, true);
        }
        return release;
    }
};

TEST_F(ReleaseCommandsTest, TheQuestionBeforeDeletingReleasesCountsTheAssetsThatUseThem) {
    using enum ReleaseGridCommand;
    const auto unused = AddRelease("Unused");
    const auto usedTwice = AddRelease("Twice", 2);
    const auto usedFiveTimes = AddRelease("Often", 5);
    const auto unnamed = AddRelease("");

    const struct {
        ReleaseGrid::Selection selection;
        const char* title;
        const char* question;
    } cases[] = {
        {.selection = {unused},
         .title = "Delete…",
         .question = "Do you want to delete this release?\n\nUnused\nNo assets are affected."},
        {.selection = {unnamed},
         .title = "Delete…",
         .question = "Do you want to delete this release?\n\nNo assets are affected."},
        {.selection = {usedFiveTimes},
         .title = "Delete…",
         .question = "Do you want to delete this release?\n\nOften\nAssets that use it: 5\nAt the agency, deleted "
                     "releases are removed when these assets are next submitted."},
        {.selection = {unused, usedTwice, usedFiveTimes},
         .title = "Delete 3 Items…",
         .question = "Do you want to delete these 3 releases?\n\nReleases in use: 2, assets that use them: 7\nAt the "
                     "agency, deleted releases are removed when these assets are next submitted."},
    };

    for (const auto& [selection, title, question] : cases) {
        EXPECT_EQ(ReleaseGrid::CommandAllow(Delete, selection).Title, title);
        ReleaseGrid::CommandExec(Delete, selection);
        EXPECT_EQ(Platform().questions.takeLast(), question);
    }
    EXPECT_EQ(Dbs::Releases().Count(), 4) << "a release was deleted although the user said no";
    EXPECT_FALSE(ReleaseGrid::CommandAllow(Delete, {}).IsAllowed);

    Platform().answers = {true};
    ReleaseGrid::CommandExec(Delete, {unused, usedFiveTimes, unnamed});
    EXPECT_TRUE(RunUntil([] { return Dbs::Releases().Count() == 1; }));
    EXPECT_EQ(Dbs::Assets().Count(), 7) << "assets were deleted with their releases";
    EXPECT_EQ(Dbs::Releases().UseCount(usedFiveTimes->ID()), 0);
    EXPECT_EQ(usedTwice->LiveUseCount(), 2);
}

TEST_F(ReleaseCommandsTest, ReleasesWithEqualValuesAreSortedByDateAdded) {
    std::vector<std::shared_ptr<Release>> releases;
    const auto add = [&](const char* name, ReleaseEnhanced enhanced, int day) {
        releases.push_back(AddRelease(name));
        releases.back()->Change([&](ReleaseFields& f) {
            f.Enhanced = enhanced;
            f.AddedAt = DateTime(2021, 5, day);
        });
    };
    add("c", ReleaseEnhanced::No, 2);
    add("b", ReleaseEnhanced::Yes, 3);
    add("a", ReleaseEnhanced::Yes, 1);

    const struct {
        int direction;
        const char* property;
        const char* names;
    } cases[] = {
        {.direction = +1, .property = "EnhancedImg", .names = "abc"},
        {.direction = -1, .property = "EnhancedImg", .names = "cba"},
        {.direction = +1, .property = "SelectedImg", .names = "acb"},
        {.direction = -1, .property = "AddedAt", .names = "bca"},
        {.direction = +1, .property = "Name", .names = "abc"},
        // This column is always empty, so the releases keep their order.
        {.direction = +1, .property = "BatchStr", .names = "cba"},
    };

    for (const auto& [direction, property, names] : cases) {
        auto sorted = releases;
        ReleaseSort(direction, QString(property)).Sort(sorted);
        QString sortedNames;
        for (const auto& release : sorted)
            sortedNames += release->Name();
        EXPECT_EQ(sortedNames, names) << "sorted by " << property << ", direction " << direction;
    }
}

class ReviewCommandsTest : public TestWorld {
protected:
    static std::shared_ptr<Batch> AddBatch(const QString& name, const QString& krtID) {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) {
            f.Name = name;
            f.KRTID = krtID;
        });
        return Dbs::Batches().AddOrUpdate(batch);
    }

    static std::shared_ptr<Review> AddReview(const std::shared_ptr<Batch>& batch) {
        const auto review = std::make_shared<Review>();
        review->Change([&](ReviewFields& f) { f.BatchID = batch ? batch->ID() : QUuid::createUuid(); });
        return Dbs::Reviews().AddOrUpdate(review);
    }

    std::shared_ptr<Batch> sea = AddBatch("Sea", "s/1");
    std::shared_ptr<Batch> hills = AddBatch("Hills", "2");
    std::shared_ptr<Review> reviewOfSea = AddReview(sea);
    std::shared_ptr<Review> reviewOfHills = AddReview(hills);
    std::shared_ptr<Review> reviewWithoutBatch = AddReview({});
};

using enum ReviewGridCommand;

TEST_F(ReviewCommandsTest, GoToBatchOpensTheCommonBatchOfTheSelectedReviews) {
    const struct {
        ReviewGrid::Selection selection;
        const char* title;
    } cases[] = {
        {.selection = {reviewOfSea}, .title = "Go to Batch “Sea”"},
        {.selection = {reviewWithoutBatch, reviewOfSea, reviewOfSea}, .title = "Go to Batch “Sea”"},
        {.selection = {reviewOfSea, reviewWithoutBatch}, .title = ""},
        {.selection = {reviewOfSea, reviewOfHills}, .title = ""},
        {.selection = {reviewWithoutBatch}, .title = ""},
        {.selection = {}, .title = ""},
    };

    for (const auto& [selection, title] : cases) {
        const auto state = ReviewGrid::CommandAllow(GoToBatch, selection);
        EXPECT_EQ(state.Title, title);
        EXPECT_EQ(state.IsAllowed, !state.Title.isEmpty());
    }

    Dbs::Admin().SetActiveBatch(hills);
    ReviewGrid::CommandExec(GoToBatch, {reviewWithoutBatch});
    EXPECT_EQ(Dbs::Admin().ActiveBatchID(), hills->ID()) << "the active batch changed although there was none to go to";
    EXPECT_TRUE(Platform().openedSections.empty());

    ReviewGrid::CommandExec(GoToBatch, {reviewWithoutBatch, reviewOfSea});
    EXPECT_EQ(Dbs::Admin().ActiveBatchID(), sea->ID());
    const auto asset = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*sea), true);
    ReviewGrid::CommandExec(GoToBatch, {reviewOfSea}, asset->ID().toString(QUuid::WithoutBraces));
    EXPECT_EQ(Platform().openedSections,
              (std::vector{std::pair(UISection::Assets, QUuid()), {UISection::Assets, asset->ID()}}));
}

TEST_F(ReviewCommandsTest, ThePortalsPageOpensForTheBatchOfASingleReview) {
    for (const ReviewGrid::Selection& selection :
         {ReviewGrid::Selection{reviewOfSea, reviewOfSea}, {reviewWithoutBatch}, {}}) {
        EXPECT_FALSE(ReviewGrid::CommandAllow(ViewOnKRTSite, selection).IsAllowed);
        ReviewGrid::CommandExec(ViewOnKRTSite, selection);
    }
    EXPECT_TRUE(ReviewGrid::CommandAllow(ViewOnKRTSite, {reviewOfSea}).IsAllowed);
    ReviewGrid::CommandExec(ViewOnKRTSite, {reviewOfSea});
    ASSERT_EQ(Platform().openedAddresses.size(), 1);
    EXPECT_TRUE(Platform().openedAddresses[0].endsWith("/batches/s%2F1"))
        << Platform().openedAddresses[0].toStdString();
}

TEST_F(ReviewCommandsTest, DeletingAReviewAlsoDeletesItsReasons) {
    const auto reason = std::make_shared<Reason>();
    reason->Change([&](ReasonFields& f) { f.ReviewID = reviewOfSea->ID(); });
    Dbs::Reasons().AddOrUpdate(reason);
    ReviewGrid::CommandExec(Delete, {reviewOfSea, reviewWithoutBatch});
    EXPECT_EQ(Dbs::Reviews().AsList(), std::vector{reviewOfHills});
    EXPECT_EQ(Dbs::Reasons().Count(), 0) << "the reason of a deleted review remains";
}

} // namespace

} // namespace Velmora
