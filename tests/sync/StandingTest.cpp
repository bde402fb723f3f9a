#include "StandIn/SimulatedSignInRelay.h"
#include "StandIn/services/SimulatedAccounting.h"
#include "StandIn/services/SimulatedContributorApp.h"
#include "agency/Activities.h"
#include "agency/Rewards.h"
#include "catalogue/Assets.h"
#include "runtime/AppEvent.h"
#include "submission/Batches.h"
#include "sync/Macro_GetRecentActivity.h"
#include "sync/ServiceStepTest.h"
#include "sync/SyncStanding.h"

namespace Velmora {

namespace {

/// Reads what the agency says about the user: downloads, royalty rates, rewards, and how often assets were viewed.
class StandingTest : public ServiceStepTest {
protected:
    StandingTest() {
        agency_.ClearAnswersAndFaults();
        agency_.GetService<SimulatedSignInRelay>()->SignInWithoutWebPage(AgencySite::Quarrin);
    }

    /// The royalty rate for videos on the stand-in's profile page, in percent.
    static constexpr int VideoRateOnPage = 30;

    /// An entry of the web site's list of assets that were viewed lately.
    struct ViewedAsset {
        QString masterID;
        int views = 0;
        QString lumbreID = {};
    };

    bool ReadProfile() { return WaitFor(GetProfileYTDCountsAsync(MakeSyncRun())); }

    bool ReadRewards() { return WaitFor(GetRewardsAsync(MakeSyncRun())); }

    /// Reads the list of assets that were viewed lately while the web site has these entries. Returns the result in the
    /// history.
    QString ReadRecentViews(const QList<ViewedAsset>& assets, bool isSecondPageMissing = false) {
        agency_.SetAnswer("portal/ui/activity", [=](const AgencyRequest& request) {
            const int offset = request.query.queryItemValue("offset").toInt();
            int allViews = 0;
            for (const ViewedAsset& asset : assets)
                allViews += asset.views;
            QJsonArray page;
            for (const ViewedAsset& asset : assets.mid(offset, 100))
                page << QJsonObject{{"master_id", asset.masterID}, {"lumbre_id", asset.lumbreID},
                                    {"views", asset.views},        {"title", "Listed"},
                                    {"kind", "Creative"},          {"media", "photo"}};
            return MakeJsonAnswer(offset > 0 && isSecondPageMissing
                                      ? QJsonObject()
                                      : QJsonObject{{"assets", page}, {"views", allViews}, {"total", assets.size()}});
        });
        WaitFor(Macros::GetRecentActivity().GetAsync(MakeSyncRun()));
        return GetLastResult();
    }

    static QString GetLastResult() { return GetNewHistory().back().section(" | ", 1); }

    static std::shared_ptr<Asset> AddAsset(const QString& masterID, qint64 lumbreID = -1) {
        const auto asset = std::make_shared<Asset>();
        asset->SetMasterID(masterID);
        asset->SetLumbreID(lumbreID);
        return Dbs::Assets().AddOrUpdate(asset, false);
    }
};

} // namespace

TEST_F(StandingTest, TheProfilePageSuppliesDownloadsRoyaltyRatesAndTheKindOfPayment) {
    agency_.GetService<SimulatedAccounting>()->GetContributorData(AgencySite::Quarrin).downloads = {1234, 5, 6};
    EXPECT_TRUE(ReadProfile());
    EXPECT_EQ(GetLastResult(), "OK: Photos 1234, Illustrations 5, Videos 6");
    EXPECT_EQ(Dbs::Activities().AsList().front()->Data().ImageDownloads, 1234);
    EXPECT_EQ(Dbs::Admin().GetRoyaltyRate(MediaType::Video), VideoRateOnPage);
    EXPECT_EQ(Dbs::Admin().Data().ProfilePayment, "Bank transfer");
}

TEST_F(StandingTest, TheDownloadsAreStoredOnlyOnceADay) {
    // Each activity is a record with the downloads of one day.
    EXPECT_TRUE(ReadProfile());
    EXPECT_TRUE(ReadProfile());
    EXPECT_EQ(Dbs::Activities().Count(), 1);
}

TEST_F(StandingTest, AProfilePageWithoutDownloadsAndRatesKeepsTheStoredOnes) {
    // The first page is complete. The program stores its royalty rates, and its downloads as the activity of this day.
    EXPECT_TRUE(ReadProfile());
    constexpr qint64 DayMs = 86'400'000;
    clock_.Advance(2 * DayMs);

    // The second page has no rates, and only one of the three numbers of downloads. Its text "profile-unavailable" says
    // that the agency can't show them at the moment. Without this text, the program would report a failure.
    agency_.SetAnswer("accounting/profile",
                      AgencyAnswer::Html(R"(<td class="ytd-downloads">1</td> profile-unavailable)"));
    EXPECT_FALSE(ReadProfile());
    EXPECT_TRUE(GetNewHistory().back().contains("no download counts"));
    EXPECT_EQ(Dbs::Activities().Count(), 1) << "the incomplete downloads are stored";
    EXPECT_EQ(Dbs::Admin().GetRoyaltyRate(MediaType::Video), VideoRateOnPage) << "the rate of the first page is lost";
}

TEST_F(StandingTest, RewardsAreStoredOnlyIfTheyHaveChanged) {
    EXPECT_TRUE(ReadRewards());
    EXPECT_TRUE(ReadRewards());
    EXPECT_EQ(Dbs::Rewards().Count(), 1);
    agency_.GetService<SimulatedContributorApp>()->member["future_reward_level"] = 4;
    EXPECT_TRUE(ReadRewards());
    EXPECT_EQ(Dbs::Rewards().Count(), 2);
    EXPECT_EQ(Dbs::Rewards().LastReward()->Data().FutureLevel, 4);
}

TEST_F(StandingTest, AnAnswerWithoutRewardsStoresNothing) {
    SetJsonAnswer("contributor/api/member", "{}");
    EXPECT_FALSE(ReadRewards());
    EXPECT_EQ(Dbs::Rewards().Count(), 0);
}

TEST_F(StandingTest, AListedAssetGetsItsNumberOfViews) {
    // The portal's web site lists the assets that customers have viewed lately. The program finds each of them by its
    // master ID, or by its ID on the site Lumbre.
    const auto withMasterID = AddAsset("1");
    const auto withLumbreID = AddAsset("", 22);
    ReadRecentViews({{.masterID = "1", .views = 5}, {.masterID = "2", .views = 7, .lumbreID = "22"}});
    EXPECT_EQ(withMasterID->RecentViews(), 5);
    EXPECT_EQ(withLumbreID->RecentViews(), 7);
    EXPECT_EQ(withLumbreID->MasterID(), "2") << "the asset didn't get the ID that it lacked";
}

TEST_F(StandingTest, TheViewsOfAnEntryWithoutAnIDGoToNoAsset) {
    // The portal's web site lists the assets that customers have viewed lately.
    const auto assetWithoutID = AddAsset("");
    ReadRecentViews({{.masterID = "1", .views = 5}, {.masterID = "", .views = 9}});
    EXPECT_EQ(assetWithoutID->RecentViews(), 0);
}

TEST_F(StandingTest, IfAnAssetIsListedTwiceItsSecondEntryIsIgnored) {
    // The portal's web site lists the assets that customers have viewed lately.
    const auto asset = AddAsset("1");
    ReadRecentViews({{.masterID = "1", .views = 5}, {.masterID = "1", .views = 100}});
    EXPECT_EQ(asset->RecentViews(), 5);
    EXPECT_EQ(CountEvents(AppEvent::DuplicateRecentAsset), 1);
}

TEST_F(StandingTest, AViewedAssetThatTheCatalogueLacksIsAddedAfterThePortfolioImport) {
    EXPECT_EQ(ReadRecentViews({{.masterID = "3", .views = 1}}),
              "Views: 1, interactions: 0, waiting for the portfolio import: 1");
    EXPECT_FALSE(Dbs::Assets().GetForMasterID("3"));

    // The portfolio import creates this batch, so now it seems to have run.
    Dbs::Batches().CreateOrUpdatePortfolioBatch(BatchType::Photo);
    SetJsonAnswer("images/images",
                  R"({"images":[{"caption":"Found","graphical_style":"photo","asset_family":"creative"}]})");
    EXPECT_TRUE(ReadRecentViews({{.masterID = "3", .views = 2}}).endsWith("added: 1"));
    const auto added = Dbs::Assets().GetForMasterID("3");
    ASSERT_TRUE(added);
    EXPECT_TRUE(added->Batch()->IsPortfolio());
    EXPECT_EQ(added->RecentViews(), 2);
    EXPECT_EQ(added->Description(), "Found") << "the description doesn't come from the image API";
}

TEST_F(StandingTest, TheHistorySaysThatNothingWasViewedSinceTheLastTime) {
    AddAsset("1");
    ReadRecentViews({{.masterID = "1", .views = 5}});
    EXPECT_TRUE(ReadRecentViews({{.masterID = "1", .views = 5}}).startsWith("No change"));
}

TEST_F(StandingTest, FewerViewsThanBeforeAreStoredButDoNotCountAsANewView) {
    // The web site counts only recent views, so the number can go down. It no longer lists the second asset.
    const auto listed = AddAsset("1"), unlisted = AddAsset("2");
    ReadRecentViews({{.masterID = "1", .views = 5}, {.masterID = "2", .views = 7}});
    const auto lastViewed = listed->LastViewDate();
    clock_.Advance(1000);
    ReadRecentViews({{.masterID = "1", .views = 4}});
    EXPECT_EQ(listed->ViewChanges(), -1);
    EXPECT_EQ(listed->LastViewDate(), lastViewed) << "the date changed although there are no new views";
    EXPECT_EQ(unlisted->ViewChanges(), -7);
    EXPECT_EQ(unlisted->RecentViews(), 0);
}

TEST_F(StandingTest, IfAPageOfTheViewedAssetsIsMissingNoAssetLosesItsViews) {
    // The web site lists 100 assets a page. Each of these assets was viewed once.
    constexpr int AssetCount = 250, SumOfAllViews = AssetCount;
    QList<ViewedAsset> assets;
    for (int i = 0; i < AssetCount; ++i)
        assets << ViewedAsset{.masterID = QString::number(i), .views = 1};
    const auto assetOnLastPage = AddAsset(assets.back().masterID);
    ReadRecentViews(assets);

    // Change the first page. Otherwise the program wouldn't read the others.
    assets[0].views = 2;
    constexpr bool IsSecondPageMissing = true;
    EXPECT_TRUE(ReadRecentViews(assets, IsSecondPageMissing).startsWith("Error"));
    EXPECT_EQ(assetOnLastPage->RecentViews(), 1);
    EXPECT_EQ(Dbs::Admin().Data().ActivityCount1, SumOfAllViews) << "the sum of an incomplete list is stored";
}

} // namespace Velmora
