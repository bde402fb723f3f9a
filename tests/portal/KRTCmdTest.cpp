#include "portal/KRTCmd.h"

#include "portal/KeywordCheck.h"
#include "portal/PortalTest.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"

namespace Velmora {

namespace {

using testing::ElementsAre;

/// The pauses before the second and the third attempt of a request.
constexpr qint64 FirstPauseMs = 5000, SecondPauseMs = 30'000;

class KRTCmdTest : public PortalTest {
protected:
    KRTCmdTest() { SignIn(agency_); }

    /// Adds an asset to the catalogue that is contribution 8 in batch 7 on the portal.
    static std::shared_ptr<Asset> AddAssetOnPortal() {
        const auto batch = std::make_shared<Batch>();
        batch->Change([](BatchFields& f) { f.KRTID = "7"; });
        return AddAsset(Dbs::Batches().AddOrUpdate(batch), [](AssetFields& f) { f.KRTID = "8"; });
    }
};

TEST_F(KRTCmdTest, AFailingRequestIsSentThreeTimesAndThrowsThePortalsErrorText) {
    SetJsonAnswer("batches/7", R"({"errors":{"name":["is odd","is long"],"note":null},"message":"unused"})", 503);
    auto request = KRTCmd::GetSubmissionBatchAsync("7", {});
    SkipPause(FirstPauseMs);
    SkipPause(SecondPauseMs);
    const auto failure = CatchFailure<APIHttpException>(std::move(request));
    ASSERT_TRUE(failure);
    EXPECT_EQ(failure->Status(), 503);
    EXPECT_EQ(failure->Text(), "name is odd, is long");
    EXPECT_EQ(agency_.CountRequests("portal/api/batches/7"), 3);
    EXPECT_EQ(CountEvents(AppEvent::PortalCallFailed), 1);
    EXPECT_EQ(CountEvents(AppEvent::GetBatchFailed), 1);
}

TEST_F(KRTCmdTest, ARefusedTokenIsRenewedForTheNextAttempt) {
    agency_.GetService<SignInRelay>()->ExpireTokens();
    auto request = KRTCmd::GetAccountAsync("me", {});
    SkipPause(FirstPauseMs);
    EXPECT_EQ(WaitFor(std::move(request)).username, Account().UserName);
    EXPECT_EQ(CountEvents(AppEvent::PortalCallFailed), 0);
}

TEST_F(KRTCmdTest, ASilentPortalTimesOutButACancelledRequestReportsNoFailure) {
    agency_.SetAnswer("portal/api/", AgencyAnswer::Stall());
    std::stop_source stop;
    auto cancelled = KRTCmd::GetSubmissionKeywordsAsync({"sea"}, stop.get_token());
    auto unanswered = KRTCmd::GetReviewsAsync("7", {});
    stop.request_stop();
    EXPECT_TRUE(CatchFailure<TaskCancelled>(std::move(cancelled)));
    EXPECT_EQ(CountEvents(AppEvent::PortalCallFailed) + CountEvents(AppEvent::GetSubmissionKeywordsFailed), 0);
    constexpr qint64 TimeoutMs = 60'000;
    SkipPause(TimeoutMs);
    EXPECT_TRUE(CatchFailure<APITimeoutException>(std::move(unanswered)));
}

TEST_F(KRTCmdTest, WithoutASignInARequestFailsBeforeItIsSent) {
    KRTAuth::InvalidateAuthToken();
    Dbs::Admin().InvalidateLogin();
    EXPECT_TRUE(CatchFailure<APIKRTAuthException>(KRTCmd::GetReviewsAsync("7", {})));
    EXPECT_EQ(agency_.CountRequests("portal/api/batches"), 0);
    EXPECT_EQ(CountEvents(AppEvent::PortalAuthorizationFailed), 1);
}

TEST_F(KRTCmdTest, AMessageInPlaceOfAListIsThrown) {
    SetJsonAnswer("batches/7/", R"({"message":"The batch is archived"})");
    EXPECT_EQ(CatchFailure(KRTCmd::GetContributionsAsync("7", {}))->Message(), "The batch is archived");
    EXPECT_EQ(CatchFailure(KRTCmd::GetReleaseMetadataAsync("7", {}))->Message(), "The batch is archived");
    EXPECT_EQ(CatchFailure(KRTCmd::GetReviewsAsync("7", {}))->Message(), "The batch is archived");
    EXPECT_EQ(CountEvents(AppEvent::AnswerListUnreadable), 3);
}

TEST_F(KRTCmdTest, AWebPageInPlaceOfAnAnswerIsAFailure) {
    const auto asset = AddAssetOnPortal();
    for (const char* success : {"", " ", "OK", "null", R"({"note":"<b>Done</b>"})"}) {
        agency_.SetAnswer("portal/api/", {.body = success});
        EXPECT_FALSE(CatchFailure(KRTCmd::SubmitContributionAsync(*asset, {})))
            << "a success counts as a failure: " << success;
    }
    agency_.SetAnswer("portal/api/", AgencyAnswer::Html("<!doctype html><title>Welcome</title>"));
    EXPECT_TRUE(CatchFailure(KRTCmd::SubmitContributionAsync(*asset, {})));
    EXPECT_TRUE(CatchFailure(KRTCmd::CreateReleaseAssociation("8", "9", {})));
    // A proxy says "not found" in plain text. The program must not believe that the portal has deleted the
    // contribution.
    agency_.SetAnswer("portal/api/", {404, "Not found"});
    EXPECT_EQ(CatchFailure(KRTCmd::DeleteContributionAsync("7", "8", {}))->Message(),
              Env::rsc(Phrase::AnswerUnreadable));
    EXPECT_EQ(CountEvents(AppEvent::AnswerUnreadable), 3);
}

TEST_F(KRTCmdTest, ARefusalWithASuccessfulStatusIsAFailure) {
    const auto asset = AddAssetOnPortal();

    const struct {
        const char* answer;
        const char* errorText;
    } refusals[] = {
        {R"({"errors":{"headline":["is required"]}})", "headline is required"},
        {R"({"errors":["The batch is archived"]})", "The batch is archived"},
        {R"({"error":"not_ready","message":"Try again tomorrow"})", "Try again tomorrow"},
    };

    for (const auto& [answer, errorText] : refusals) {
        SetJsonAnswer("batches", answer);
        const auto failure = CatchFailure<APIHttpException>(KRTCmd::SubmitContributionAsync(*asset, {}));
        ASSERT_TRUE(failure) << "the submission counts as successful after " << answer;
        EXPECT_EQ(failure->Text(), errorText);
        EXPECT_FALSE(failure->WorthRetrying());
        EXPECT_TRUE(CatchFailure(KRTCmd::UpdateSubmissionBatchAsync(*asset->Batch(), {})))
            << "the batch counts as updated after " << answer;
    }
    SetJsonAnswer("batches", R"({"errors":{},"message":"Thank you"})");
    EXPECT_FALSE(CatchFailure(KRTCmd::SubmitContributionAsync(*asset, {})));
}

TEST_F(KRTCmdTest, SomeRefusalsAreTurnedIntoOtherFailuresOrIntoSuccess) {
    const auto asset = AddAssetOnPortal();
    // The portal is only busy. Status 500 tells the caller to try again.
    SetJsonAnswer("contributions", R"({"message":"try_again later"})", 400, 1);
    EXPECT_EQ(CatchFailure<APIHttpException>(KRTCmd::CreateContributionAsync(*asset, "b", {}))->Status(), 500);
    SetJsonAnswer("contributions", R"({"message":"no"})", 400, 1);
    EXPECT_EQ(CatchFailure<APIHttpException>(KRTCmd::CreateContributionAsync(*asset, "b", {}))->Status(), 400);

    EXPECT_TRUE(CatchFailure<APIContributionNotFoundException>(
        KRTCmd::AuthorizeContributionAsync("unknown", 1, QString(64, u'0'), false, {})));

    SetJsonAnswer("contributions/8/releases/9", R"({"message":"already_associated"})", 409, 1);
    EXPECT_FALSE(CatchFailure(KRTCmd::CreateReleaseAssociation("8", "9", {})))
        << "an existing link counts as a failure";
    // The portal answers normally again, and has neither the contribution nor the release.
    EXPECT_TRUE(CatchFailure(KRTCmd::CreateReleaseAssociation("8", "9", {})));
    EXPECT_EQ(CountEvents(AppEvent::LinkReleaseFailed), 1);
    const bool ignoreFailure = true;
    EXPECT_FALSE(CatchFailure(KRTCmd::DeleteReleaseAssociation("8", "9", ignoreFailure, {})));
    EXPECT_TRUE(CatchFailure(KRTCmd::DeleteReleaseAssociation("8", "9", !ignoreFailure, {})));

    SetJsonAnswer("batches", R"({"message":"name_taken"})", 422, 1);
    EXPECT_EQ(CatchFailure(KRTCmd::CreateSubmissionBatchAsync(Batch(), {}))->Message(),
              Env::rsc(Phrase::BatchNotAccepted));
}

TEST_F(KRTCmdTest, ARequestWithAMissingOrUnsafeIDIsNotSent) {
    EXPECT_FALSE(WaitFor(KRTCmd::SafeDeleteContributionAsync("7", "")));
    EXPECT_FALSE(WaitFor(KRTCmd::SafeDeleteContributionAsync("7", "..")));
    EXPECT_FALSE(WaitFor(KRTCmd::SafeDeleteReleaseAsync("", "9")));
    EXPECT_TRUE(CatchFailure(KRTCmd::SubmitContributionAsync(Asset(), {})));
    EXPECT_EQ(agency_.CountRequests("portal/api/batches"), 0);
    EXPECT_EQ(CountEvents(AppEvent::DeleteContributionFailed), 2);
    EXPECT_EQ(CountEvents(AppEvent::DeleteReleaseFailed), 1);
    EXPECT_EQ(CountEvents(AppEvent::SubmitContributionFailed), 1);
}

TEST_F(KRTCmdTest, SpecialCharactersInValuesAreEncodedInTheAddress) {
    SetJsonAnswer("", R"({"keywords":{}})");
    WaitFor(KRTCmd::GetSubmissionKeywordsAsync({"a b&c", "1+1, 100%1", "海"}, {}));
    WaitFor(KRTCmd::GetSubmissionBatchesAsync(2, "x&page=9", {}));
    WaitFor(KRTCmd::GetSubmissionBatchAsync("7?x#y", {}));
    EXPECT_EQ(agency_.Requests("portal/api/keywords/lookup").at(0).rawQuery,
              "submission_type=lumbre_photo&keywords=a+b%26c,1%2B1%2C+100%251,%E6%B5%B7");
    const auto batches = agency_.Requests("portal/api/batches");
    EXPECT_EQ(batches.at(0).rawQuery, "page_size=20&page=2&integration_id=x%26page%3D9");
    EXPECT_EQ(batches.at(1).path, "portal/api/batches/7?x#y");
}

TEST_F(KRTCmdTest, ContributionsAreCreatedOneAtATime) {
    const auto asset = AddAssetOnPortal();
    SetJsonAnswer("contributions", R"({"contribution_id":"2"})");
    agency_.SetAnswer("portal/api/contributions",
                      {.status = 422, .body = "{}", .delivery = AgencyAnswer::Delivery::HeldBack}, 1);
    auto first = KRTCmd::CreateContributionAsync(*asset, "b", {});
    auto second = KRTCmd::CreateContributionAsync(*asset, "b", {});
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("portal/api/contributions") > 0; }));
    // The answer to a later request shows that the second creation had time to be sent.
    WaitFor(KRTCmd::GetAccountAsync("me", {}));
    EXPECT_EQ(agency_.CountRequests("portal/api/contributions"), 1) << "the second creation didn't wait for the first";
    agency_.SendHeldAnswers();
    EXPECT_TRUE(CatchFailure(std::move(first)));
    EXPECT_EQ(WaitFor(std::move(second)).contribution_id, "2");
}

TEST_F(KRTCmdTest, ATermGetsTheFirstNameThatThePortalReturns) {
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(5, "shore"));
    TermRefs terms;
    terms.Add(5);
    constexpr int MaxKeywords = 50;
    SetJsonAnswer("keywords/lookup",
                  R"({"keywords":{"z":[{"term_id":"5","term":"Shore"}],"a":[{"term_id":"5","term":"Bank"}]}})");
    EXPECT_THAT(WaitFor(QueryValidKeywords(terms, MaxKeywords, {})).Keywords,
                ElementsAre(KRT_SubmissionTermUpdate{"5", "Shore", true}));

    // Without this failure, every keyword would be sent as free text.
    SetJsonAnswer("keywords/lookup", "{}");
    EXPECT_TRUE(CatchFailure(QueryValidKeywords(terms, MaxKeywords, {}))) << "an answer without keywords is accepted";
}

} // namespace

} // namespace Velmora
