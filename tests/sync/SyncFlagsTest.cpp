#include "StandIn/SampleAccount.h"
#include "StandIn/services/SimulatedBriefFeeds.h"
#include "StandIn/services/SimulatedLibrary.h"
#include "StandIn/services/SimulatedTokenService.h"
#include "agency/Boards.h"
#include "agency/Briefs.h"
#include "catalogue/Assets.h"
#include "support/SignedIn.h"
#include "sync/Macro_Sync.h"
#include "sync/ServiceStepTest.h"
#include "sync/SyncTest.h"

namespace Velmora {

namespace {

/// The flags of an account say which steps a sync runs. At the beginning of each test, the agency has an asset, a board
/// and a brief that the catalogue lacks.
class SyncFlagsTest : public ServiceStepTest {
protected:
    SyncFlagsTest() {
        agency_.ClearAnswersAndFaults();
        agency_.RedirectProgramHere();
        SignIn(agency_, AgencySite::Lumbre);
        Dbs::Admin().SetCredentials(&AdminFields::LUMBRE, SimulatedTokenService::User, SimulatedTokenService::Password);
        const QString masterID = agency_.GetService<SimulatedLibrary>()->Publish({.title = "Sea"});
        agency_.GetService<SimulatedLibrary>()->Add(
            {.user = SimulatedTokenService::User, .name = "Best", .masterIDs = {masterID}});
        agency_.GetService<SimulatedBriefFeeds>()->Add({.title = "Coasts"});
    }

    static void SetFlags(std::initializer_list<AdminFlag> flags, bool on) {
        for (const AdminFlag flag : flags)
            Dbs::Admin().Change([&](AdminFields& f) { f.Flags.Set(flag, on); });
    }

    static bool HasFlag(AdminFlag flag) { return Dbs::Admin().Data().Flags.Is(flag); }

    void Sync() {
        constexpr qint64 MaxPauseMs = 200;
        WaitForSkippingPauses(Macros::Sync().StartAsync(), MaxPauseMs);
    }
};

/// Tests the account that `./run` creates, together with the stand-in.
class SampleAccountTest : public SyncTest {
protected:
    void StartWithSampleAccount() {
        Macros::Close();
        WaitForPoolWork();
        Dbs::Close();
        QDir(Env::DataPath()).removeRecursively();
        MakeSampleAccount();
        OpenCatalogue();
        SignIn(*agency_, AgencySite::Lumbre);
    }
};

} // namespace

TEST_F(SyncFlagsTest, ANewAccountRequestsTheImportOfItsWholePortfolio) {
    EXPECT_TRUE(HasFlag(AdminFlag::ImportFullPortfolio));
}

TEST_F(SyncFlagsTest, ASyncSkipsTheStepsThatAreSwitchedOff) {
    SetFlags({AdminFlag::SyncPortfolio, AdminFlag::ImportFullPortfolio, AdminFlag::SyncBriefs, AdminFlag::SyncBoards},
             false);
    Sync();
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_EQ(Dbs::Briefs().Count(), 0);
    EXPECT_EQ(Dbs::Boards().Count(), 0);
}

TEST_F(SyncFlagsTest, TheNextSyncRepeatsTheStepsThatHaveFailed) {
    SetFlags({AdminFlag::SyncPortfolio}, false);
    SetFlags({AdminFlag::ImportFullPortfolio, AdminFlag::SyncBriefs, AdminFlag::SyncBoards}, true);
    // The portfolio and the boards come from the image API, which fails. The briefs come from the portal.
    SetJsonAnswer("images/", "{}");
    Sync();
    EXPECT_EQ(Dbs::Assets().Count(), 0);
    EXPECT_EQ(Dbs::Boards().Count(), 0);
    EXPECT_EQ(Dbs::Briefs().Count(), 1);
    EXPECT_TRUE(HasFlag(AdminFlag::ImportFullPortfolio)) << "the portfolio counts as imported";
    EXPECT_FALSE(Dbs::Admin().Data().BoardsSyncedOn) << "the boards count as synced";

    agency_.ClearAnswersAndFaults();
    Sync();
    EXPECT_EQ(Dbs::Assets().Count(), 1);
    EXPECT_EQ(Dbs::Boards().Count(), 1);
    EXPECT_EQ(Dbs::Briefs().Count(), 1);
    EXPECT_FALSE(HasFlag(AdminFlag::ImportFullPortfolio)) << "each sync would import the whole portfolio again";
    EXPECT_TRUE(Dbs::Admin().Data().BoardsSyncedOn);
}

TEST_F(SyncFlagsTest, AFailureOfTheImageAPIDoesNotMakeTheNextSyncRepeatThePortalSteps) {
    // A sync requests only what has changed on the portal since LastSyncOn. So this time must advance even if another
    // service fails.
    Sync();
    const auto firstSync = Dbs::Admin().Data().LastSyncOn;
    clock_.Advance(1000);
    // The second sync also imports the portfolio from the image API, which returns no data.
    SetFlags({AdminFlag::ImportFullPortfolio}, true);
    SetJsonAnswer("images/", "{}");
    Sync();
    EXPECT_GT(Dbs::Admin().Data().LastSyncOn, firstSync);
}

TEST_F(SampleAccountTest, TheSampleAccountDoesNotReplaceAnExistingAccount) {
    // For trials, MakeSampleAccount writes an account into the data folder, which the next start of the program then
    // opens. But if the folder already contains an account, that one must stay. So save this test's own account first.
    QuitAndStartAgain();
    MakeSampleAccount();
    QuitAndStartAgain();
    // Only the sample account has these sign-in details.
    EXPECT_FALSE(Dbs::Admin().Data().LUMBRE.ArePresent()) << "the sample account has replaced the other one";
}

TEST_F(SampleAccountTest, TheSampleAccountGetsItsBoardsInTheFirstSync) {
    StartWithSampleAccount();
    const QString masterID = agency_->GetService<SimulatedLibrary>()->Publish({.title = "Sea"});
    agency_->GetService<SimulatedLibrary>()->Add(
        {.user = SimulatedTokenService::User, .name = "Best", .masterIDs = {masterID}});
    Sync();
    EXPECT_EQ(Dbs::Boards().Count(), 1);
}

} // namespace Velmora
