#include "StandIn/SignInRelay.h"
#include "StandIn/services/Accounting.h"
#include "StandIn/services/ContributorApp.h"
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

class StandingTest : public ServiceStepTest {
protected:
    StandingTest() {
        agency_.ClearAnswersAndFaults();
        agency_.GetService<SignInRelay>()->SignInDirectly(AgencySite::Quarrin);
    }

    struct ListedAsset {
        QString masterID;
        int views = 0;
        QString lumbreID = {};
    };

    /// Makes an entry of the web site's list of assets that were viewed lately.
    static QJsonObject MakeEntry(const ListedAsset& asset) {
        return {{"master_id", asset.masterID}, {"lumbre_id", asset.lumbreID}, {"views", asset.views},
                {"title", "Listed"},           {"kind", "Creative"},          {"media", "photo"}};
    }

    /// Reads the recent activity with these entries on the web site. Returns the result in the history.
    QString ReadActivity(const QList<QJsonObject>& entries, bool isSecondPageMissing = false) {
        agency_.SetAnswer("portal/ui/activity", [=](const AgencyRequest& request) {
            const int offset = request.query.queryItemValue("offset").toInt();
            QJsonArray page;
            int views = 0;
            for (const QJsonObject& asset : entries)
                views += asset["views"].toInt();
            for (const QJsonObject& asset : entries.mid(offset, 100))
                page << asset;
            return MakeJsonAnswer(offset > 0 && isSecondPageMissing
                                      ? QJsonObject()
                                      : QJsonObject{{"assets", page}, {"views", views}, {"total", entries.size()}});
        });
        WaitFor(Macros::GetRecentActivity().GetAsync(MakeSyncRun()));
        return TakeHistory().back().section(" | ", 1);
    }

    static std::shared_ptr<Asset> AddAsset(const QString& masterID, qint64 lumbreID = -1) {
        const auto asset = std::make_shared<Asset>();
        asset->SetMasterID(masterID);
        asset->SetLumbreID(lumbreID);
        return Dbs::Assets().AddOrUpdate(asset, false);
    }
};

} // namespace

TEST_F(StandingTest, TheProfilePageUpdatesTheRoyaltyRatesAndAddsOneActivityADay) {
    agency_.GetService<Accounting>()->GetContributorData(AgencySite::Quarrin).downloads = {1234, 5, 6};
    EXPECT_TRUE(WaitFor(GetProfileYTDCountsAsync(MakeSyncRun())) && WaitFor(GetProfileYTDCountsAsync(MakeSyncRun())));
    EXPECT_EQ(TakeHistory().back().section(" | ", 1), "OK: Photos 1234, Illustrations 5, Videos 6");
    ASSERT_EQ(Dbs::Activities().Count(), 1);
    EXPECT_EQ(Dbs::Activities().AsList().front()->Data().ImageDownloads, 1234);
    EXPECT_EQ(Dbs::Admin().GetRoyaltyRate(MediaType::Video), 30);
    EXPECT_EQ(Dbs::Admin().Data().ProfilePayment, "Bank transfer");

    clock_.Advance(2 * 86'400'000LL);
    agency_.SetAnswer("accounting/profile",
                      AgencyAnswer::Html(R"(<td class="ytd-downloads">1</td> profile-unavailable)"));
    EXPECT_FALSE(WaitFor(GetProfileYTDCountsAsync(MakeSyncRun())));
    EXPECT_TRUE(TakeHistory().back().contains("no download counts"));
    EXPECT_EQ(std::pair(Dbs::Activities().Count(), Dbs::Admin().GetRoyaltyRate(MediaType::Video)),
              std::pair(qsizetype(1), 30));
}

TEST_F(StandingTest, RewardsAreStoredOnlyIfTheyHaveChanged) {
    EXPECT_TRUE(WaitFor(GetRewardsAsync(MakeSyncRun())) && WaitFor(GetRewardsAsync(MakeSyncRun())));
    EXPECT_EQ(Dbs::Rewards().Count(), 1);
    agency_.GetService<ContributorApp>()->member["future_reward_level"] = 4;
    EXPECT_TRUE(WaitFor(GetRewardsAsync(MakeSyncRun())));
    SetJsonAnswer("contributor/api/member", "{}");
    EXPECT_FALSE(WaitFor(GetRewardsAsync(MakeSyncRun())));
    EXPECT_EQ(Dbs::Rewards().Count(), 2);
    EXPECT_EQ(Dbs::Rewards().LastReward()->Data().FutureLevel, 4);
}

TEST_F(StandingTest, ViewsAreStoredOnlyForTheListedAssets) {
    const auto byMasterID = AddAsset("1"), byLumbreID = AddAsset("", 22), withoutID = AddAsset("");
    const QList entries = {MakeEntry({.masterID = "1", .views = 5}),
                           MakeEntry({.masterID = "2", .views = 7, .lumbreID = "22"}),
                           MakeEntry({.masterID = "", .views = 9}),
                           // The catalogue lacks this asset.
                           MakeEntry({.masterID = "3", .views = 1}),
                           // A second entry of the same asset is ignored.
                           MakeEntry({.masterID = "1", .views = 100})};
    EXPECT_EQ(ReadActivity(entries), "Views: 122, interactions: 0, waiting for the portfolio import: 1");
    EXPECT_EQ(std::tuple(byMasterID->RecentViews(), byLumbreID->RecentViews(), withoutID->RecentViews()),
              std::tuple(5, 7, 0));
    EXPECT_EQ(byLumbreID->MasterID(), "2");
    EXPECT_EQ(CountEvents(AppEvent::DuplicateRecentAsset), 1);
    EXPECT_TRUE(ReadActivity(entries).startsWith("No change"));

    Dbs::Batches().CreateOrUpdatePortfolioBatch(BatchType::Photo);
    SetJsonAnswer("images/images",
                  R"({"images":[{"caption":"Found","graphical_style":"photo","asset_family":"creative"}]})");
    const auto lastViewed = byMasterID->LastViewDate();
    clock_.Advance(1000);
    EXPECT_TRUE(ReadActivity({MakeEntry({.masterID = "1", .views = 4}), MakeEntry({.masterID = "3", .views = 2})})
                    .endsWith("added: 1"));
    EXPECT_EQ(std::tuple(byMasterID->ViewChanges(), byLumbreID->ViewChanges(), byLumbreID->RecentViews()),
              std::tuple(-1, -7, 0));
    EXPECT_EQ(byMasterID->LastViewDate(), lastViewed) << "the date changed although there are no new views";
    const auto added = Dbs::Assets().GetForMasterID("3");
    EXPECT_TRUE(added->Batch()->IsPortfolio() && added->RecentViews() == 2 && added->Description() == "Found");
}

TEST_F(StandingTest, AMissingPageOfTheActivityResetsNoCounts) {
    QList<QJsonObject> entries;
    for (int i = 0; i < 250; ++i)
        entries << MakeEntry({.masterID = QString::number(i), .views = 1});
    const auto lastListed = AddAsset("249");
    ReadActivity(entries);
    // Without a change on the first page, the other pages would not be read.
    entries[0]["views"] = 2;
    constexpr bool IsSecondPageMissing = true;
    EXPECT_TRUE(ReadActivity(entries, IsSecondPageMissing).startsWith("Error"));
    EXPECT_EQ(std::pair(lastListed->RecentViews(), Dbs::Admin().Data().ActivityCount1), std::pair(1, 250));
}

} // namespace Velmora
