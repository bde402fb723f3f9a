#include "portal/KRTUIAuth.h"
#include "portal/KRTUICmd.h"
#include "portal/PortalTest.h"
#include "runtime/AppEvent.h"

namespace Velmora {

namespace {

using WebSiteTest = PortalTest;

TEST_F(WebSiteTest, ARequestSignsInAutomaticallyAndAgainAfterTheSessionHasExpired) {
    SignIn(agency_);
    EXPECT_EQ(WaitFor(KRTUICmd::GetAuthorizedUser({})).username, Account().UserName);
    agency_.GetService<Portal>()->EndWebSessions();
    EXPECT_TRUE(CatchFailure(KRTUICmd::GetAuthorizedUser({}))) << "the answer of an expired session is accepted";
    EXPECT_EQ(CountEvents(AppEvent::PortalSiteCallFailed) + CountEvents(AppEvent::GetAuthorizedUserFailed), 2);
    EXPECT_EQ(WaitFor(KRTUICmd::GetAuthorizedUser({})).username, Account().UserName);
    EXPECT_EQ(agency_.CountRequests("portal/ui/sessions"), 2) << "the program didn't sign in exactly twice";

    // The site can also say so in an answer with a successful status.
    agency_.SetAnswer("portal/ui/user", AgencyAnswer::Json(R"({"Status":"SessionExpired"})"));
    EXPECT_TRUE(CatchFailure<APIKRTAuthException>(KRTUICmd::GetAuthorizedUser({})));
}

TEST_F(WebSiteTest, ARefusedSignInFormIsSentThreeTimes) {
    // Nobody has signed in at the portal, so the site refuses a form without a name.
    auto signIn = KRTUIAuth::GetLoginWithRetriesAsync("/", {}, {}, {});
    constexpr qint64 FirstPauseMs = 2000, SecondPauseMs = 4000;
    SkipPause(FirstPauseMs);
    SkipPause(SecondPauseMs);
    EXPECT_EQ(WaitFor(std::move(signIn)), "/portal/ui/sign_in");
    EXPECT_FALSE(KRTUIAuth::LoggedIn());

    // An empty name isn't even sent.
    EXPECT_TRUE(CatchFailure<APIKRTEmptyAuthException>(KRTUIAuth::GetLoginAsync("/", QString(), "secret", {})));
    EXPECT_EQ(agency_.CountRequests("portal/ui/sessions"), 3);
}

TEST_F(WebSiteTest, ParallelRequestsKeepTheirOwnLanguage) {
    SignIn(agency_);
    Dbs::Options().Change([](OptionsFields& f) { f.KeywordLanguage = &Refs::Languages().GetForLocale("de"); });
    WaitFor(KRTUICmd::GetAuthorizedUser({}));
    // Keywords are requested in the keyword language, the recent activity always in English.
    auto keywords = KRTUICmd::GetSubmissionKeywordsAsync({"a b&c"}, {});
    WaitFor(KRTUICmd::GetRecentActivity(0, 100, {}));
    EXPECT_EQ(WaitFor(std::move(keywords)).keywords.at(0).first, "a b&c");
    EXPECT_TRUE(agency_.Requests("portal/ui/keywords").at(0).headers.Get("Cookie").endsWith("; locale=de"));
    EXPECT_TRUE(agency_.Requests("portal/ui/activity").at(0).headers.Get("Cookie").endsWith("; locale=en"));
}

TEST_F(WebSiteTest, TheHashOfTheRecentActivityDependsOnCountsButNotOnOrder) {
    SignIn(agency_);
    constexpr int BatchCount = 1, AssetsPerBatch = 12;
    agency_.GetService<Portal>()->AddSampleBatches(AgencySite::Lumbre, BatchCount, AssetsPerBatch, Verdict::Accept);
    auto page = WaitFor(KRTUICmd::GetRecentActivity(0, 100, {}));
    ASSERT_GT(page.assets.size(), 1u);
    EXPECT_EQ(page.assets[0].AssetType(), AssetType::Photo);
    EXPECT_NE(page.assets[0].Collection(), AssetLumbreCollection::None);
    EXPECT_GT(page.assets[0].LumbreID(), 0);
    const QByteArray before = page.CalcHash();
    std::ranges::reverse(page.assets);
    EXPECT_EQ(page.CalcHash(), before) << "the hash depends on the order of the assets";
    ++page.assets.back().views;
    EXPECT_NE(page.CalcHash(), before) << "the hash ignores how often an asset was viewed";
}

} // namespace

} // namespace Velmora
