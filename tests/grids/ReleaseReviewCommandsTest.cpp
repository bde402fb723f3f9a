/*
 * Runs the commands of the release list and the review list against small in-memory records, and
 * checks what they change, ask or open. A fixture fills the databases behind Dbs, a test passes a
 * selection to CommandAllow for the title and state of a command or to CommandExec to run it, and
 * then reads the result from Dbs or from what Platform() has recorded. Answers to questions have
 * to be queued in Platform().answers before the command runs. Two tests skip the commands and call
 * ReleaseSort directly, to fix the order of releases with equal values.
 */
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

// ReleaseSort takes its direction as a signed number, so these are +1 and -1 and not true and
// false.
constexpr int Ascending = +1;
constexpr int Descending = -1;

// Fixture for the release tests. Releases and assets are linked only by the release's ID in the
// asset's ReleaseRefs, so a test can check either side after a deletion.
class ReleaseCommandsTest : public TestWorld {
protected:
    /// Adds a release, and this number of assets that use it.
    static std::shared_ptr<Release> AddRelease(const QString& name, int useCount = 0) {
        const auto release = std::make_shared<Release>();
        release->Change([&](ReleaseFields& f) { f.Name = name; });
        Dbs::Releases().AddOrUpdate(release);
        // Every pass creates a new asset with a single reference, so two releases never share an
        // asset here. The tests rely on this when they add up: releases with 2 and 5 uses give 7
        // assets.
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
    // The releases have 0, 2, 5 and 0 assets, and the last one has no name.
    const auto unused = AddRelease("Unused"), usedTwice = AddRelease("Twice", /*useCount*/ 2),
               usedFiveTimes = AddRelease("Often", /*useCount*/ 5), unnamed = AddRelease("");

    // The question depends on the selection. A single release is shown by its name, and the line
    // is left out if the name is empty. Several releases are summed up instead: of the three in
    // the last case only two are in use, with 2 + 5 = 7 assets. The sentence about the agency
    // appears only if assets are affected.
    const struct {
        ReleaseGrid::Selection selection;
        const char* commandTitle;
        const char* question;
    } cases[] = {
        {.selection = {unused},
         .commandTitle = "Delete…",
         .question = "Do you want to delete this release?\n\nUnused\nNo assets are affected."},
        {.selection = {unnamed},
         .commandTitle = "Delete…",
         .question = "Do you want to delete this release?\n\nNo assets are affected."},
        {.selection = {usedFiveTimes},
         .commandTitle = "Delete…",
         .question = "Do you want to delete this release?\n\nOften\nAssets that use it: 5\nAt the agency, deleted "
                     "releases are removed when these assets are next submitted."},
        {.selection = {unused, usedTwice, usedFiveTimes},
         .commandTitle = "Delete 3 Items…",
         .question = "Do you want to delete these 3 releases?\n\nReleases in use: 2, assets that use them: 7\nAt the "
                     "agency, deleted releases are removed when these assets are next submitted."},
    };

    for (const auto& [selection, commandTitle, question] : cases) {
        EXPECT_EQ(ReleaseGrid::CommandAllow(Delete, selection).Title, commandTitle);
        // No answer is queued in this test, and the count after the loop shows that this has the
        // effect of a no. Taking the last question out of the list leaves none behind that a later
        // case could mistake for its own.
        ReleaseGrid::CommandExec(Delete, selection);
        EXPECT_EQ(Platform().questions.takeLast(), question);
    }
    EXPECT_EQ(Dbs::Releases().Count(), 4) << "a release was deleted although the user said no";
    // With nothing selected there is nothing to delete, so the command is disabled and not merely
    // without effect.
    EXPECT_FALSE(ReleaseGrid::CommandAllow(Delete, {}).IsAllowed);
}

TEST_F(ReleaseCommandsTest, DeletingReleasesRemovesThemFromTheirAssetsAndKeepsTheAssets) {
    const auto unused = AddRelease("Unused"), kept = AddRelease("Twice", /*useCount*/ 2),
               usedFiveTimes = AddRelease("Often", /*useCount*/ 5);
    const bool confirmsDeletion = true;
    // The answer has to be queued before CommandExec, because the command asks its question while
    // it runs.
    Platform().answers = {confirmsDeletion};
    ReleaseGrid::CommandExec(ReleaseGridCommand::Delete, {unused, usedFiveTimes});
    // The deletion may still be going on when CommandExec returns, so the test waits until one of
    // the three releases is left. The checks below would otherwise see a half-finished state.
    EXPECT_TRUE(RunUntil([] { return Dbs::Releases().Count() == 1; }));
    EXPECT_EQ(Dbs::Assets().Count(), 7) << "assets were deleted with their releases";
    // The count is looked up by ID, since the release itself is no longer in the database. The
    // five assets still exist, so 0 means that their references were removed.
    EXPECT_EQ(Dbs::Releases().UseCount(usedFiveTimes->ID()), 0);
    EXPECT_EQ(kept->LiveUseCount(), 2) << "assets have lost a release that still exists";
}

TEST_F(ReleaseCommandsTest, ReleasesWithEqualValuesAreSortedByDateAdded) {
    // In descending order, the dates are reversed, too.
    std::vector<std::shared_ptr<Release>> releases;
    // Adds a release and then sets its values, so the dates given here are the ones that are
    // sorted, whatever was in the field before. The releases stay in the vector in the order c, b,
    // a.
    const auto add = [&](const char* name, ReleaseEnhanced enhanced, int dayAdded) {
        releases.push_back(AddRelease(name));
        releases.back()->Change([&](ReleaseFields& f) {
            f.Enhanced = enhanced;
            f.AddedAt = DateTime(2021, 5, dayAdded);
        });
    };
    add("c", ReleaseEnhanced::No, /*dayAdded*/ 2);
    add("b", ReleaseEnhanced::Yes, /*dayAdded*/ 3);
    add("a", ReleaseEnhanced::Yes, /*dayAdded*/ 1);

    // The dates of a, b and c are day 1, day 3 and day 2. Ascending, Yes comes before No, so a and
    // b come first, ordered by day 1 and 3, and then c. If all values are equal, the dates alone
    // decide: a, c, b.
    const struct {
        const char* label;
        const char* column;
        int direction;
        /// The names of the sorted releases. Each is a single letter.
        const char* names;
    } cases[] = {
        {.label = "two releases with Yes, and then one with No",
         .column = "EnhancedImg",
         .direction = Ascending,
         .names = "abc"},
        {.label = "the same, reversed", .column = "EnhancedImg", .direction = Descending, .names = "cba"},
        {.label = "no release is selected, so all are equal",
         .column = "SelectedImg",
         .direction = Ascending,
         .names = "acb"},
        {.label = "the date itself", .column = "AddedAt", .direction = Descending, .names = "bca"},
        {.label = "different values", .column = "Name", .direction = Ascending, .names = "abc"},
    };

    for (const auto& [label, column, direction, names] : cases) {
        // Each case sorts a fresh copy, so it starts with c, b, a and not with the result of the
        // case before.
        auto sorted = releases;
        ReleaseSort(direction, QString(column)).Sort(sorted);
        QString sortedNames;
        for (const auto& release : sorted)
            sortedNames += release->Name();
        EXPECT_EQ(sortedNames, names) << label;
    }
}

TEST_F(ReleaseCommandsTest, SortingByAColumnThatIsAlwaysEmptyKeepsTheOrder) {
    // Releases have no batch. But settings of an older version may still contain this column.
    const std::vector<std::shared_ptr<Release>> releases = {AddRelease("newer"), AddRelease("older")};
    // The first release gets the later date. Sorting by date would swap the two, so an unchanged
    // order shows that the date doesn't decide here.
    releases.front()->Change([](ReleaseFields& f) { f.AddedAt = DateTime(2021, 5, 2); });
    releases.back()->Change([](ReleaseFields& f) { f.AddedAt = DateTime(2021, 5, 1); });
    auto sorted = releases;
    ReleaseSort(Ascending, u"BatchStr").Sort(sorted);
    EXPECT_EQ(sorted, releases) << "the releases are sorted by the date when they were added";
}

// Fixture for the review tests: two batches, a review for each of them, and a third review whose
// batch can't be found. GoogleTest creates a new fixture object for each test, so changes to these
// records don't reach the next one.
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

    // Without a batch, the review gets a random ID that belongs to no batch. The field is
    // therefore filled, and a command has to look up the batch to notice that there is none.
    static std::shared_ptr<Review> AddReview(const std::shared_ptr<Batch>& batch) {
        const auto review = std::make_shared<Review>();
        review->Change([&](ReviewFields& f) { f.BatchID = batch ? batch->ID() : QUuid::createUuid(); });
        return Dbs::Reviews().AddOrUpdate(review);
    }

    // Members are initialized in the order of their declaration, so the batches have to stay above
    // the reviews that use them. The slash in the first KRTID is there for the test that checks
    // how the ID is written in an address.
    std::shared_ptr<Batch> sea = AddBatch("Sea", "s/1");
    std::shared_ptr<Batch> hills = AddBatch("Hills", "2");
    std::shared_ptr<Review> reviewOfSea = AddReview(sea);
    std::shared_ptr<Review> reviewOfHills = AddReview(hills);
    std::shared_ptr<Review> reviewWithoutBatch = AddReview({});
};

using enum ReviewGridCommand;

TEST_F(ReviewCommandsTest, GoToBatchIsEnabledIfTheSelectedReviewsHaveACommonBatch) {
    // The program looks for the first review with a batch, and compares all later ones with it. So a review without a
    // batch only prevents the command if it comes later. This difference has no purpose of its own.
    const struct {
        // An empty title stands for a disabled command. In the second case the first review is
        // skipped, the next one yields "Sea", and the last one is compared with it. The same
        // review appears twice there in place of two reviews of one batch.
        const char* label;
        ReviewGrid::Selection selection;
        const char* title;
    } cases[] = {
        {.label = "one review", .selection = {reviewOfSea}, .title = "Go to Batch “Sea”"},
        {.label = "the review without a batch comes first",
         .selection = {reviewWithoutBatch, reviewOfSea, reviewOfSea},
         .title = "Go to Batch “Sea”"},
        {.label = "the review without a batch comes later",
         .selection = {reviewOfSea, reviewWithoutBatch},
         .title = ""},
        {.label = "two batches", .selection = {reviewOfSea, reviewOfHills}, .title = ""},
        {.label = "no batch", .selection = {reviewWithoutBatch}, .title = ""},
        {.label = "no review", .selection = {}, .title = ""},
    };

    for (const auto& [label, selection, title] : cases) {
        const auto state = ReviewGrid::CommandAllow(GoToBatch, selection);
        EXPECT_EQ(state.Title, title) << label;
        // Title and state have to agree: the title is empty exactly when the command is disabled.
        EXPECT_EQ(state.IsAllowed, !state.Title.isEmpty()) << label;
    }
}

TEST_F(ReviewCommandsTest, GoToBatchMakesTheBatchOfAReviewActiveAndShowsItsAssets) {
    // A review without a batch can't change the active one.
    Dbs::Admin().SetActiveBatch(hills);
    // CommandExec is called although CommandAllow refuses this selection, so the command has to
    // check for a batch itself.
    ReviewGrid::CommandExec(GoToBatch, {reviewWithoutBatch});
    EXPECT_EQ(Dbs::Admin().ActiveBatchID(), hills->ID()) << "the active batch changed although there was none to go to";
    EXPECT_TRUE(Platform().openedSections.empty());

    // The review without a batch comes first again, and the command has to look past it to find
    // "Sea".
    ReviewGrid::CommandExec(GoToBatch, {reviewWithoutBatch, reviewOfSea});
    EXPECT_EQ(Dbs::Admin().ActiveBatchID(), sea->ID());
    // A default QUuid is null. It says that the list of assets opens without selecting one.
    const QUuid noSelectedAsset;
    EXPECT_EQ(Platform().openedSections, (std::vector{std::pair(UISection::Assets, noSelectedAsset)}));
}

TEST_F(ReviewCommandsTest, ALinkOnThePageOfAReviewGoesToItsAsset) {
    // A link on the page runs the command "Go to Batch", too, but with the ID of an asset. The command then also
    // selects this asset in the list.
    const auto assetInSea = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*sea), true);
    ReviewGrid::CommandExec(GoToBatch, {reviewOfSea}, assetInSea->ID().toString(QUuid::WithoutBraces));
    EXPECT_EQ(Platform().openedSections, (std::vector{std::pair(UISection::Assets, assetInSea->ID())}));
}

TEST_F(ReviewCommandsTest, ThePortalsPageOpensForTheBatchOfASingleReview) {
    // Two entries are refused even though both belong to the same batch, so it is the number of
    // reviews that counts and not the number of batches.
    const ReviewGrid::Selection twoReviews{reviewOfSea, reviewOfSea}, noBatch{reviewWithoutBatch}, noReview;
    for (const ReviewGrid::Selection& selection : {twoReviews, noBatch, noReview}) {
        EXPECT_FALSE(ReviewGrid::CommandAllow(ViewOnKRTSite, selection).IsAllowed);
        ReviewGrid::CommandExec(ViewOnKRTSite, selection);
    }
    EXPECT_EQ(Platform().openedAddresses, QStringList());

    EXPECT_TRUE(ReviewGrid::CommandAllow(ViewOnKRTSite, {reviewOfSea}).IsAllowed);
    ReviewGrid::CommandExec(ViewOnKRTSite, {reviewOfSea});
    // ASSERT ends the test here if no address was opened, because the next check reads the first
    // element. The slash of the ID has to appear as %2F, otherwise it would split the ID into two
    // parts of the path.
    ASSERT_EQ(Platform().openedAddresses.size(), 1);
    // On the portal, this batch has the ID "s/1".
    EXPECT_TRUE(Platform().openedAddresses[0].endsWith("/batches/s%2F1"))
        << Platform().openedAddresses[0].toStdString();
}

TEST_F(ReviewCommandsTest, DeletingAReviewAlsoDeletesItsReasons) {
    const auto reason = std::make_shared<Reason>();
    // The reason refers to its review by ID only. This is the link that the deletion has to
    // follow.
    reason->Change([&](ReasonFields& f) { f.ReviewID = reviewOfSea->ID(); });
    Dbs::Reasons().AddOrUpdate(reason);
    // No answer is queued, and the checks follow without RunUntil, so the reviews and the reason
    // have to be gone when CommandExec returns.
    ReviewGrid::CommandExec(Delete, {reviewOfSea, reviewWithoutBatch});
    EXPECT_EQ(Dbs::Reviews().AsList(), std::vector{reviewOfHills});
    EXPECT_EQ(Dbs::Reasons().Count(), 0) << "the reason of a deleted review remains";
}

} // namespace

} // namespace Velmora
