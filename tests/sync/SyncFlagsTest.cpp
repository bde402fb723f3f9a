#include "StandIn/SampleAccount.h"
#include "StandIn/services/BriefFeeds.h"
#include "StandIn/services/Library.h"
#include "StandIn/services/TokenService.h"
#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "catalogue/Assets.h"
#include "support/SignedIn.h"
#include "sync/Macro_Sync.h"
#include "sync/ServiceStepTest.h"
#include "sync/SyncTest.h"

namespace Velmora {

using SyncFlagsTest = ServiceStepTest;

TEST_F(SyncFlagsTest, TheAccountsFlagsSelectTheStepsAndAFailedStepRunsAgain) {
    agency_.ClearAnswersAndFaults();
    agency_.RedirectClients();
    SignIn(agency_, AgencySite::Lumbre);
    Dbs::Admin().SetCredentials(&AdminFields::LUMBRE, TokenService::User, TokenService::Password);
    const QString masterID = agency_.GetService<Library>()->Publish({.title = "Sea"});
    agency_.GetService<Library>()->Add({.user = TokenService::User, .name = "Best", .masterIDs = {masterID}});
    agency_.GetService<BriefFeeds>()->Add({.title = "Coasts"});
    const auto setFlag = [](AdminFlag flag, bool on) {
        Dbs::Admin().Change([&](AdminFields& f) { f.Flags.Set(flag, on); });
    };
    constexpr qint64 LongestPauseMs = 200;
    // Returns how many assets, briefs and boards the catalogue has after a sync.
    const auto syncAndCount = [&] {
        WaitForSkippingPauses(Macros::Sync().StartAsync(), LongestPauseMs);
        return std::vector{Dbs::Assets().Count(), Dbs::Briefs().Count(), Dbs::Boards().Count()};
    };
    using testing::ElementsAre;

    EXPECT_TRUE(Dbs::Admin().Data().Flags.Is(AdminFlag::ImportFullPortfolio))
        << "a new account doesn't import the whole portfolio";
    for (const AdminFlag flag : {AdminFlag::SyncPortfolio, AdminFlag::ImportFullPortfolio})
        setFlag(flag, false);
    EXPECT_THAT(syncAndCount(), ElementsAre(0, 0, 0));
    const auto firstSync = Dbs::Admin().Data().LastSyncOn;

    for (const AdminFlag flag : {AdminFlag::ImportFullPortfolio, AdminFlag::SyncBriefs, AdminFlag::SyncBoards})
        setFlag(flag, true);
    clock_.Advance(1000);
    SetJsonAnswer("images/", "{}");
    EXPECT_THAT(syncAndCount(), ElementsAre(0, 1, 0));
    EXPECT_TRUE(Dbs::Admin().Data().Flags.Is(AdminFlag::ImportFullPortfolio));
    EXPECT_GT(Dbs::Admin().Data().LastSyncOn, firstSync)
        << "a failure of another service kept the portal steps from counting";
    EXPECT_FALSE(Dbs::Admin().Data().BoardsSyncedOn);

    agency_.ClearAnswersAndFaults();
    EXPECT_THAT(syncAndCount(), ElementsAre(1, 1, 1));
    EXPECT_FALSE(Dbs::Admin().Data().Flags.Is(AdminFlag::ImportFullPortfolio));
    EXPECT_TRUE(Dbs::Admin().Data().BoardsSyncedOn);
}

using SampleAccountTest = SyncTest;

TEST_F(SampleAccountTest, TheSampleAccountGetsBoardsInItsFirstSyncAndReplacesNoOtherAccount) {
    QuitAndStartAgain();
    MakeSampleAccount();
    QuitAndStartAgain();
    EXPECT_FALSE(Dbs::Admin().Data().LUMBRE.ArePresent());

    Macros::Close();
    WaitForPoolWork();
    Dbs::Close();
    QDir(Env::DataPath()).removeRecursively();
    MakeSampleAccount();
    OpenCatalogue();
    SignIn(*agency_, AgencySite::Lumbre);
    const QString masterID = agency_->GetService<Library>()->Publish({.title = "Sea"});
    agency_->GetService<Library>()->Add({.user = TokenService::User, .name = "Best", .masterIDs = {masterID}});
    Sync();
    EXPECT_EQ(Dbs::Boards().Count(), 1);
}

} // namespace Velmora
