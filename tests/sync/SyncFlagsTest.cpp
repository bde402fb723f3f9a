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
    const QString work = agency_.GetService<Library>()->Publish({.title = "Sea"});
    agency_.GetService<Library>()->Add({.user = TokenService::User, .name = "Best", .masterIDs = {work}});
    agency_.GetService<BriefFeeds>()->Add({.title = "Coasts"});
    const auto set = [](AdminFlag flag, bool on) {
        Dbs::Admin().Change([&](AdminFields& f) { f.Flags.Set(flag, on); });
    };
    const auto sync = [&] {
        WaitForSkippingPauses(Macros::Sync().StartAsync(), 200);
        return std::vector{Dbs::Assets().Count(), Dbs::Briefs().Count(), Dbs::Boards().Count()};
    };
    using testing::ElementsAre;

    EXPECT_TRUE(Dbs::Admin().Data().Flags.Is(AdminFlag::ImportFullPortfolio)) << "a new account gets all";
    for (const AdminFlag flag : {AdminFlag::SyncPortfolio, AdminFlag::ImportFullPortfolio})
        set(flag, false);
    EXPECT_THAT(sync(), ElementsAre(0, 0, 0));
    const auto firstSync = Dbs::Admin().Data().LastSyncOn;

    for (const AdminFlag flag : {AdminFlag::ImportFullPortfolio, AdminFlag::SyncBriefs, AdminFlag::SyncBoards})
        set(flag, true);
    clock_.Advance(1000);
    SetJsonAnswer("images/", "{}");
    EXPECT_THAT(sync(), ElementsAre(0, 1, 0));
    EXPECT_TRUE(Dbs::Admin().Data().Flags.Is(AdminFlag::ImportFullPortfolio));
    EXPECT_GT(Dbs::Admin().Data().LastSyncOn, firstSync) << "what came from the portal can be shown";
    EXPECT_FALSE(Dbs::Admin().Data().BoardsSyncedOn);

    agency_.ClearAnswersAndFaults();
    EXPECT_THAT(sync(), ElementsAre(1, 1, 1));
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
    const QString work = agency_->GetService<Library>()->Publish({.title = "Sea"});
    agency_->GetService<Library>()->Add({.user = TokenService::User, .name = "Best", .masterIDs = {work}});
    Sync();
    EXPECT_EQ(Dbs::Boards().Count(), 1);
}

} // namespace Velmora
