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

    static QJsonObject Listed(const QString& masterID, int views, const QString& lumbreID = {}) {
        return {{"master_id", masterID}, {"lumbre_id", lumbreID}, {"views", views},
                {"title", "Listed"},     {"kind", "Creative"},    {"media", "photo"}};
    }

    /// Gives the run's result.
    QString ReadActivity(const QList<QJsonObject>& list, bool secondPageIsLost = false) {
        agency_.SetAnswer("portal/ui/activity", [=](const AgencyRequest& request) {
            const int offset = request.query.queryItemValue("offset").toInt();
            QJsonArray page;
            int views = 0;
            for (const QJsonObject& asset : list)
                views += asset["views"].toInt();
            for (const QJsonObject& asset : list.mid(offset, 100))
                page << asset;
            return MakeJsonAnswer(offset > 0 && secondPageIsLost
                                      ? QJsonObject()
                                      : QJsonObject{{"assets", page}, {"views", views}, {"total", list.size()}});
        });
        WaitFor(Macros::GetRecentActivity().GetAsync(MakeSyncRun()));
        return TakeHistory().back().section(" | ", 1);
    }

    static std::shared_ptr<Asset> AssetWith(const QString& masterID, qint64 lumbreID = -1) {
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
    const auto known = AssetWith("1"), byNumber = AssetWith("", 22), local = AssetWith("");
    QList list = {Listed("1", 5), Listed("2", 7, "22"), Listed("", 9), Listed("3", 1), Listed("1", 100)};
    EXPECT_EQ(ReadActivity(list), "Views: 122, interactions: 0, waiting for the portfolio import: 1");
    EXPECT_EQ(std::tuple(known->RecentViews(), byNumber->RecentViews(), local->RecentViews()), std::tuple(5, 7, 0));
    EXPECT_EQ(byNumber->MasterID(), "2");
    EXPECT_EQ(CountEvents(AppEvent::DuplicateRecentAsset), 1);
    EXPECT_TRUE(ReadActivity(list).startsWith("No change"));

    Dbs::Batches().CreateOrUpdatePortfolioBatch(BatchType::Photo);
    SetJsonAnswer("images/images",
                  R"({"images":[{"caption":"Found","graphical_style":"photo","asset_family":"creative"}]})");
    const auto lastViewed = known->LastViewDate();
    clock_.Advance(1000);
    EXPECT_TRUE(ReadActivity({Listed("1", 4), Listed("3", 2)}).endsWith("added: 1"));
    EXPECT_EQ(std::tuple(known->ViewChanges(), byNumber->ViewChanges(), byNumber->RecentViews()),
              std::tuple(-1, -7, 0));
    EXPECT_EQ(known->LastViewDate(), lastViewed);
    const auto added = Dbs::Assets().GetForMasterID("3");
    EXPECT_TRUE(added->Batch()->IsPortfolio() && added->RecentViews() == 2 && added->Description() == "Found");
}

TEST_F(StandingTest, AMissingPageOfTheActivityResetsNoCounts) {
    QList<QJsonObject> list;
    for (int i = 0; i < 250; ++i)
        list << Listed(QString::number(i), 1);
    const auto last = AssetWith("249");
    ReadActivity(list);
    list[0]["views"] = 2;
    EXPECT_TRUE(ReadActivity(list, true).startsWith("Error"));
    EXPECT_EQ(std::pair(last->RecentViews(), Dbs::Admin().Data().ActivityCount1), std::pair(1, 250));
}

} // namespace Velmora
