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
    /// With so many assets that it covers.
    static std::shared_ptr<Release> AddRelease(const QString& name, int uses = 0) {
        const auto release = std::make_shared<Release>();
        release->Change([&](ReleaseFields& f) { f.Name = name; });
        Dbs::Releases().AddOrUpdate(release);
        for (int i = 0; i < uses; ++i) {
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
    const auto twice = AddRelease("Twice", 2);
    const auto often = AddRelease("Often", 5);
    const auto unnamed = AddRelease("");

    const struct {
        ReleaseGrid::Selection selection;
        const char* title;
        const char* question;
    } cases[] = {
        {{unused}, "Delete…", "Do you want to delete this release?\n\nUnused\nNo assets are affected."},
        {{unnamed}, "Delete…", "Do you want to delete this release?\n\nNo assets are affected."},
        {{often},
         "Delete…",
         "Do you want to delete this release?\n\nOften\nAssets that use it: 5\nAt the agency, deleted releases are "
         "removed when these assets are next submitted."},
        {{unused, twice, often},
         "Delete 3 Items…",
         "Do you want to delete these 3 releases?\n\nReleases in use: 2, assets that use them: 7\nAt the agency, "
         "deleted releases are removed when these assets are next submitted."},
    };

    for (const auto& [selection, title, question] : cases) {
        EXPECT_EQ(ReleaseGrid::CommandAllow(Delete, selection).Title, title);
        ReleaseGrid::CommandExec(Delete, selection);
        EXPECT_EQ(Platform().questions.takeLast(), question);
    }
    EXPECT_EQ(Dbs::Releases().Count(), 4) << "The user said no";
    EXPECT_FALSE(ReleaseGrid::CommandAllow(Delete, {}).IsAllowed);

    Platform().answers = {true};
    ReleaseGrid::CommandExec(Delete, {unused, often, unnamed});
    EXPECT_TRUE(RunUntil([] { return Dbs::Releases().Count() == 1; }));
    EXPECT_EQ(Dbs::Assets().Count(), 7);
    EXPECT_EQ(Dbs::Releases().UseCount(often->ID()), 0);
    EXPECT_EQ(twice->LiveUseCount(), 2);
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
        const char* order;
    } cases[] = {
        {+1, "EnhancedImg", "abc"}, {-1, "EnhancedImg", "cba"}, {+1, "SelectedImg", "acb"},
        {-1, "AddedAt", "bca"},     {+1, "Name", "abc"},        {+1, "BatchStr", "cba"},
    };

    for (const auto& [direction, property, order] : cases) {
        auto sorted = releases;
        ReleaseSort(direction, QString(property)).Sort(sorted);
        QString names;
        for (const auto& release : sorted)
            names += release->Name();
        EXPECT_EQ(names, order) << property << ' ' << direction;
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
    std::shared_ptr<Review> ofSea = AddReview(sea);
    std::shared_ptr<Review> ofHills = AddReview(hills);
    std::shared_ptr<Review> ofNone = AddReview({});
};

using enum ReviewGridCommand;

TEST_F(ReviewCommandsTest, GoToBatchOpensTheCommonBatchOfTheSelectedReviews) {
    const struct {
        ReviewGrid::Selection selection;
        const char* title;
    } cases[] = {
        {{ofSea}, "Go to Batch “Sea”"},
        {{ofNone, ofSea, ofSea}, "Go to Batch “Sea”"},
        {{ofSea, ofNone}, ""},
        {{ofSea, ofHills}, ""},
        {{ofNone}, ""},
        {{}, ""},
    };

    for (const auto& [selection, title] : cases) {
        const auto state = ReviewGrid::CommandAllow(GoToBatch, selection);
        EXPECT_EQ(state.Title, title);
        EXPECT_EQ(state.IsAllowed, !state.Title.isEmpty());
    }

    Dbs::Admin().SetActiveBatch(hills);
    ReviewGrid::CommandExec(GoToBatch, {ofNone});
    EXPECT_EQ(Dbs::Admin().ActiveBatchID(), hills->ID()) << "stays, as there is nowhere to go";
    EXPECT_TRUE(Platform().openedSections.empty());

    ReviewGrid::CommandExec(GoToBatch, {ofNone, ofSea});
    EXPECT_EQ(Dbs::Admin().ActiveBatchID(), sea->ID());
    const auto asset = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*sea), true);
    ReviewGrid::CommandExec(GoToBatch, {ofSea}, asset->ID().toString(QUuid::WithoutBraces));
    EXPECT_EQ(Platform().openedSections,
              (std::vector{std::pair(UISection::Assets, QUuid()), {UISection::Assets, asset->ID()}}));
}

TEST_F(ReviewCommandsTest, ThePortalsPageOpensForTheBatchOfASingleReview) {
    for (const ReviewGrid::Selection& selection : {ReviewGrid::Selection{ofSea, ofSea}, {ofNone}, {}}) {
        EXPECT_FALSE(ReviewGrid::CommandAllow(ViewOnKRTSite, selection).IsAllowed);
        ReviewGrid::CommandExec(ViewOnKRTSite, selection);
    }
    EXPECT_TRUE(ReviewGrid::CommandAllow(ViewOnKRTSite, {ofSea}).IsAllowed);
    ReviewGrid::CommandExec(ViewOnKRTSite, {ofSea});
    ASSERT_EQ(Platform().openedAddresses.size(), 1);
    EXPECT_TRUE(Platform().openedAddresses[0].endsWith("/batches/s%2F1"))
        << Platform().openedAddresses[0].toStdString();
}

TEST_F(ReviewCommandsTest, DeletingAReviewAlsoDeletesItsReasons) {
    const auto reason = std::make_shared<Reason>();
    reason->Change([&](ReasonFields& f) { f.ReviewID = ofSea->ID(); });
    Dbs::Reasons().AddOrUpdate(reason);
    ReviewGrid::CommandExec(Delete, {ofSea, ofNone});
    EXPECT_EQ(Dbs::Reviews().AsList(), std::vector{ofHills});
    EXPECT_EQ(Dbs::Reasons().Count(), 0);
}

} // namespace

} // namespace Velmora
