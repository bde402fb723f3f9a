#include "portal/KRTCmd.h"

#include "portal/KeywordCheck.h"
#include "portal/PortalTest.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"

namespace Velmora {

namespace {

using testing::ElementsAre;

class KRTCmdTest : public PortalTest {
protected:
    KRTCmdTest() { SignIn(agency_); }

    static std::shared_ptr<Asset> AssetInBatchOnPortal() {
        const auto batch = std::make_shared<Batch>();
        batch->Change([](BatchFields& f) { f.KRTID = "7"; });
        return AddAsset(Dbs::Batches().AddOrUpdate(batch), [](AssetFields& f) { f.KRTID = "8"; });
    }
};

TEST_F(KRTCmdTest, TriesThreeTimesAndThenTellsThePortalsWords) {
    Say("batches/7", R"({"errors":{"name":["is odd","is long"],"note":null},"message":"unused"})", 503);
    auto asked = KRTCmd::GetSubmissionBatchAsync("7", {});
    SitOut(5000);
    SitOut(30'000);
    const auto failure = FailureOf<APIHttpException>(std::move(asked));
    ASSERT_TRUE(failure);
    EXPECT_EQ(failure->Status(), 503);
    EXPECT_EQ(failure->Text(), "name is odd, is long");
    EXPECT_EQ(agency_.CountOf("portal/api/batches/7"), 3);
    EXPECT_EQ(CountOf(AppEvent::PortalCallFailed), 1);
    EXPECT_EQ(CountOf(AppEvent::GetBatchFailed), 1);
}

TEST_F(KRTCmdTest, ARefusedTokenIsRenewedForTheNextAttempt) {
    agency_.The<SignInRelay>()->ExpireTokens();
    auto asked = KRTCmd::GetAccountAsync("me", {});
    SitOut(5000);
    EXPECT_EQ(Await(std::move(asked)).username, Account().UserName);
    EXPECT_EQ(CountOf(AppEvent::PortalCallFailed), 0);
}

TEST_F(KRTCmdTest, ASilentPortalTimesOutAndACancelledCallIsNoFailureOfIt) {
    agency_.Answer("portal/api/", AgencyAnswer::Stall());
    std::stop_source stop;
    auto cancelled = KRTCmd::GetSubmissionKeywordsAsync({"sea"}, stop.get_token());
    auto forgotten = KRTCmd::GetReviewsAsync("7", {});
    stop.request_stop();
    EXPECT_TRUE(FailureOf<TaskCancelled>(std::move(cancelled)));
    EXPECT_EQ(CountOf(AppEvent::PortalCallFailed) + CountOf(AppEvent::GetSubmissionKeywordsFailed), 0);
    SitOut(60'000);
    EXPECT_TRUE(FailureOf<APITimeoutException>(std::move(forgotten)));
}

TEST_F(KRTCmdTest, WithoutASignInNothingIsSent) {
    KRTAuth::InvalidateAuthToken();
    Dbs::Admin().InvalidateLogin();
    EXPECT_TRUE(FailureOf<APIKRTAuthException>(KRTCmd::GetReviewsAsync("7", {})));
    EXPECT_EQ(agency_.CountOf("portal/api/batches"), 0);
    EXPECT_EQ(CountOf(AppEvent::PortalAuthorizationFailed), 1);
}

TEST_F(KRTCmdTest, AMessageInPlaceOfAListIsTold) {
    Say("batches/7/", R"({"message":"The batch is archived"})");
    EXPECT_EQ(FailureOf(KRTCmd::GetContributionsAsync("7", {}))->Message(), "The batch is archived");
    EXPECT_EQ(FailureOf(KRTCmd::GetReleaseMetadataAsync("7", {}))->Message(), "The batch is archived");
    EXPECT_EQ(FailureOf(KRTCmd::GetReviewsAsync("7", {}))->Message(), "The batch is archived");
    EXPECT_EQ(CountOf(AppEvent::AnswerListUnreadable), 3);
}

TEST_F(KRTCmdTest, AWebPageIsNoSuccess) {
    const auto asset = AssetInBatchOnPortal();
    for (const char* nothingToTell : {"", " ", "OK", "null", R"({"note":"<b>Done</b>"})"}) {
        agency_.Answer("portal/api/", {.body = nothingToTell});
        EXPECT_FALSE(FailureOf(KRTCmd::SubmitContributionAsync(*asset, {}))) << nothingToTell;
    }
    agency_.Answer("portal/api/", AgencyAnswer::Html("<!doctype html><title>Welcome</title>"));
    EXPECT_TRUE(FailureOf(KRTCmd::SubmitContributionAsync(*asset, {})));
    EXPECT_TRUE(FailureOf(KRTCmd::CreateReleaseAssociation("8", "9", {})));
    // Nor does anybody else know what the portal has. The report tells what they said.
    agency_.Answer("portal/api/", {404, "Not found"});
    EXPECT_EQ(FailureOf(KRTCmd::DeleteContributionAsync("7", "8", {}))->Message(), Env::rsc(Phrase::AnswerUnreadable));
    EXPECT_EQ(CountOf(AppEvent::AnswerUnreadable), 3);
}

TEST_F(KRTCmdTest, ARefusalIsNoSuccessWhateverItsStatus) {
    const auto asset = AssetInBatchOnPortal();
    const std::pair<const char*, const char*> refusals[] = {
        {R"({"errors":{"headline":["is required"]}})", "headline is required"},
        {R"({"errors":["The batch is archived"]})", "The batch is archived"},
        {R"({"error":"not_ready","message":"Try again tomorrow"})", "Try again tomorrow"},
    };
    for (const auto& [body, words] : refusals) {
        Say("batches", body);
        const auto failure = FailureOf<APIHttpException>(KRTCmd::SubmitContributionAsync(*asset, {}));
        ASSERT_TRUE(failure) << body;
        EXPECT_EQ(failure->Text(), words);
        EXPECT_FALSE(failure->WorthRetrying());
        EXPECT_TRUE(FailureOf(KRTCmd::UpdateSubmissionBatchAsync(*asset->Batch(), {}))) << body;
    }
    Say("batches", R"({"errors":{},"message":"Thank you"})");
    EXPECT_FALSE(FailureOf(KRTCmd::SubmitContributionAsync(*asset, {})));
}

TEST_F(KRTCmdTest, SomeRefusalsMeanSomethingElse) {
    const auto asset = AssetInBatchOnPortal();
    Say("contributions", R"({"message":"try_again later"})", 400, 1);
    EXPECT_EQ(FailureOf<APIHttpException>(KRTCmd::CreateContributionAsync(*asset, "b", {}))->Status(), 500);
    Say("contributions", R"({"message":"no"})", 400, 1);
    EXPECT_EQ(FailureOf<APIHttpException>(KRTCmd::CreateContributionAsync(*asset, "b", {}))->Status(), 400);

    EXPECT_TRUE(FailureOf<APIContributionNotFoundException>(
        KRTCmd::AuthorizeContributionAsync("404", 1, QString(64, u'0'), false, {})));

    Say("contributions/8/releases/9", R"({"message":"already_associated"})", 409, 1);
    EXPECT_FALSE(FailureOf(KRTCmd::CreateReleaseAssociation("8", "9", {})));
    EXPECT_TRUE(FailureOf(KRTCmd::CreateReleaseAssociation("8", "9", {})));
    EXPECT_EQ(CountOf(AppEvent::LinkReleaseFailed), 1);
    EXPECT_FALSE(FailureOf(KRTCmd::DeleteReleaseAssociation("8", "9", true, {})));
    EXPECT_TRUE(FailureOf(KRTCmd::DeleteReleaseAssociation("8", "9", false, {})));

    Say("batches", R"({"message":"name_taken"})", 422, 1);
    EXPECT_EQ(FailureOf(KRTCmd::CreateSubmissionBatchAsync(Batch(), {}))->Message(),
              Env::rsc(Phrase::BatchNotAccepted));
}

TEST_F(KRTCmdTest, WhatCannotBeAddressedIsNotSent) {
    EXPECT_FALSE(Await(KRTCmd::SafeDeleteContributionAsync("7", "")));
    EXPECT_FALSE(Await(KRTCmd::SafeDeleteContributionAsync("7", "..")));
    EXPECT_FALSE(Await(KRTCmd::SafeDeleteReleaseAsync("", "9")));
    EXPECT_TRUE(FailureOf(KRTCmd::SubmitContributionAsync(Asset(), {})));
    EXPECT_EQ(agency_.CountOf("portal/api/batches"), 0);
    for (const AppEvent event :
         {AppEvent::DeleteContributionFailed, AppEvent::DeleteReleaseFailed, AppEvent::SubmitContributionFailed})
        EXPECT_EQ(CountOf(event), event == AppEvent::DeleteContributionFailed ? 2 : 1);
}

TEST_F(KRTCmdTest, ValuesCannotChangeAnAddress) {
    Say("", R"({"keywords":{}})");
    Await(KRTCmd::GetSubmissionKeywordsAsync({"a b&c", "1+1, 100%1", "海"}, {}));
    Await(KRTCmd::GetSubmissionBatchesAsync(2, "x&page=9", {}));
    Await(KRTCmd::GetSubmissionBatchAsync("7?x#y", {}));
    EXPECT_EQ(agency_.Requests("portal/api/keywords/lookup").at(0).rawQuery,
              "submission_type=lumbre_photo&keywords=a+b%26c,1%2B1%2C+100%251,%E6%B5%B7");
    const auto batches = agency_.Requests("portal/api/batches");
    EXPECT_EQ(batches.at(0).rawQuery, "page_size=20&page=2&integration_id=x%26page%3D9");
    EXPECT_EQ(batches.at(1).path, "portal/api/batches/7?x#y");
}

TEST_F(KRTCmdTest, ContributionsAreCreatedOneAtATime) {
    const auto asset = AssetInBatchOnPortal();
    Say("contributions", R"({"contribution_id":"2"})");
    agency_.Answer("portal/api/contributions", {.status = 422, .body = "{}", .delivery = AgencyAnswer::Delivery::Held},
                   1);
    auto first = KRTCmd::CreateContributionAsync(*asset, "b", {});
    auto second = KRTCmd::CreateContributionAsync(*asset, "b", {});
    ASSERT_TRUE(RunUntil([&] { return agency_.CountOf("portal/api/contributions") > 0; }));
    Await(KRTCmd::GetAccountAsync("me", {}));
    EXPECT_EQ(agency_.CountOf("portal/api/contributions"), 1);
    agency_.Release();
    EXPECT_TRUE(FailureOf(std::move(first)));
    EXPECT_EQ(Await(std::move(second)).contribution_id, "2");
}

TEST_F(KRTCmdTest, TheFirstAnswerAboutATermCounts) {
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(5, "shore"));
    TermRefs terms;
    terms.Add(5);
    Say("keywords/lookup",
        R"({"keywords":{"z":[{"term_id":"5","term":"Shore"}],"a":[{"term_id":"5","term":"Bank"}]}})");
    EXPECT_THAT(Await(QueryValidKeywords(terms, 50, {})).Keywords,
                ElementsAre(KRT_SubmissionTermUpdate{"5", "Shore", true}));
    Say("keywords/lookup", "{}");
    EXPECT_TRUE(FailureOf(QueryValidKeywords(terms, 50, {}))) << "or every keyword would go as free text";
}

} // namespace

} // namespace Velmora
