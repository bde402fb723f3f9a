#include "portal/KRTUIAuth.h"
#include "portal/KRTUICmd.h"
#include "portal/PortalTest.h"
#include "runtime/AppEvent.h"

namespace Velmora {

namespace {

/// Tests the client of the portal's web site. The site needs a sign-in of its own, which the client does itself.
class WebSiteTest : public PortalTest {
protected:
    /// Signs in at the portal's API, as every user of the program does.
    void SignInToAPI() { SignIn(agency_); }

    int CountWebSiteSignIns() const { return agency_.CountRequests("portal/ui/sessions"); }
};

TEST_F(WebSiteTest, TheFirstRequestSignsInAtTheWebSiteAutomatically) {
    // The user has signed in only at the portal's API. The portal's web site needs a separate sign-in, which the first
    // request to the site does by itself.
    SignInToAPI();
    EXPECT_EQ(CountWebSiteSignIns(), 0);
    EXPECT_EQ(WaitFor(KRTUICmd::GetAuthorizedUser({})).username, Account().UserName);
    EXPECT_EQ(CountWebSiteSignIns(), 1);
}

TEST_F(WebSiteTest, AfterTheSessionHasExpiredOneRequestFailsAndTheNextSignsInAgain) {
    // The first request signs in at the web site, too.
    SignInToAPI();
    WaitFor(KRTUICmd::GetAuthorizedUser({}));
    agency_.GetService<SimulatedPortal>()->EndWebSessions();
    EXPECT_TRUE(CatchFailure(KRTUICmd::GetAuthorizedUser({}))) << "the sign-in page is accepted as an answer";
    EXPECT_EQ(CountEvents(AppEvent::PortalSiteCallFailed), 1);
    EXPECT_EQ(CountEvents(AppEvent::GetAuthorizedUserFailed), 1);
    EXPECT_EQ(WaitFor(KRTUICmd::GetAuthorizedUser({})).username, Account().UserName);
    EXPECT_EQ(CountWebSiteSignIns(), 2);
}

TEST_F(WebSiteTest, AnAnswerWhichSaysThatTheSessionHasExpiredIsAFailureDespiteItsSuccessfulStatus) {
    SignInToAPI();
    WaitFor(KRTUICmd::GetAuthorizedUser({}));
    agency_.SetAnswer("portal/ui/user", AgencyAnswer::Json(R"({"Status":"SessionExpired"})"));
    EXPECT_TRUE(CatchFailure<APIKRTAuthException>(KRTUICmd::GetAuthorizedUser({})));
}

TEST_F(WebSiteTest, ARefusedSignInFormIsSentThreeTimes) {
    // If a form has no name and no password, the site signs in the user who has last signed in at the portal. Here,
    // nobody has, so the site refuses the form each time.
    const QString pageAfterSignIn = "/";
    const std::nullopt_t noName = std::nullopt, noPassword = std::nullopt;
    auto signIn = KRTUIAuth::GetLoginWithRetriesAsync(pageAfterSignIn, noName, noPassword, {});
    constexpr qint64 FirstPauseMs = 2000, SecondPauseMs = 4000;
    SkipPause(FirstPauseMs);
    SkipPause(SecondPauseMs);
    EXPECT_EQ(WaitFor(std::move(signIn)), "/portal/ui/sign_in") << "the site didn't lead back to its sign-in page";
    EXPECT_FALSE(KRTUIAuth::LoggedIn());
    EXPECT_EQ(CountWebSiteSignIns(), 3);
}

TEST_F(WebSiteTest, ASignInFormWithAnEmptyNameIsNotSent) {
    const QString noName;
    EXPECT_TRUE(CatchFailure<APIKRTEmptyAuthException>(KRTUIAuth::GetLoginAsync("/", noName, "secret", {})));
    EXPECT_EQ(CountWebSiteSignIns(), 0);
}

TEST_F(WebSiteTest, ParallelRequestsKeepTheirOwnLanguage) {
    // The site finds the language of its answer in a cookie. The program requests keywords in the keyword language, and
    // the recent activity always in English.
    SignInToAPI();
    Dbs::Options().Change([](OptionsFields& f) { f.KeywordLanguage = &Refs::Languages().GetForLocale("de"); });
    // Sign in at the web site first, so that the two requests below are really sent at the same time.
    WaitFor(KRTUICmd::GetAuthorizedUser({}));
    auto keywords = KRTUICmd::GetSubmissionKeywordsAsync({"a b&c"}, {});
    WaitFor(KRTUICmd::GetRecentActivity(0, 100, {}));
    EXPECT_EQ(WaitFor(std::move(keywords)).keywords.at(0).first, "a b&c");
    EXPECT_TRUE(agency_.Requests("portal/ui/keywords").at(0).headers.Get("Cookie").endsWith("; locale=de"));
    EXPECT_TRUE(agency_.Requests("portal/ui/activity").at(0).headers.Get("Cookie").endsWith("; locale=en"));
}

TEST_F(WebSiteTest, TheRecentActivityListsPublishedAssetsWithTheirTypeAndCollection) {
    // The recent activity is a page of the portal's web site.
    SignInToAPI();
    constexpr int BatchCount = 1, AssetsPerBatch = 12;
    agency_.GetService<SimulatedPortal>()->AddSampleBatches(AgencySite::Lumbre, BatchCount, AssetsPerBatch,
                                                            Verdict::Accept);
    const auto page = WaitFor(KRTUICmd::GetRecentActivity(0, 100, {}));
    ASSERT_GT(page.assets.size(), 1u);
    EXPECT_EQ(page.assets[0].AssetType(), AssetType::Photo);
    EXPECT_NE(page.assets[0].Collection(), AssetLumbreCollection::None);
    EXPECT_GT(page.assets[0].LumbreID(), 0);
}

TEST_F(WebSiteTest, TheHashOfTheRecentActivityDependsOnViewsButNotOnTheOrderOfTheAssets) {
    // The recent activity is a page of the portal's web site. It lists published assets, and how often people have
    // viewed them. The hash shows whether two versions of this page have the same assets with the same numbers of
    // views.
    SignInToAPI();
    constexpr int BatchCount = 1, AssetsPerBatch = 12;
    agency_.GetService<SimulatedPortal>()->AddSampleBatches(AgencySite::Lumbre, BatchCount, AssetsPerBatch,
                                                            Verdict::Accept);
    auto page = WaitFor(KRTUICmd::GetRecentActivity(0, 100, {}));
    const QByteArray before = page.CalcHash();
    std::ranges::reverse(page.assets);
    EXPECT_EQ(page.CalcHash(), before);
    ++page.assets.back().views;
    EXPECT_NE(page.CalcHash(), before);
}

} // namespace

} // namespace Velmora
