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

/// Tests the client of the portal's API. Its functions return coroutines, which throw if the request fails.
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

TEST_F(KRTCmdTest, AFailingRequestIsSentThreeTimesAndReportedOnce) {
    SetJsonAnswer("batches/7", "{}", 503);
    auto request = KRTCmd::GetSubmissionBatchAsync("7", {});
    SkipPause(FirstPauseMs);
    SkipPause(SecondPauseMs);
    const auto failure = CatchFailure<APIHttpException>(std::move(request));
    ASSERT_TRUE(failure);
    EXPECT_EQ(failure->Status(), 503);
    EXPECT_EQ(agency_.CountRequests("portal/api/batches/7"), 3);
    EXPECT_EQ(CountEvents(AppEvent::PortalCallFailed), 1);
    EXPECT_EQ(CountEvents(AppEvent::GetBatchFailed), 1);
}

TEST_F(KRTCmdTest, TheErrorTextListsWhatIsWrongWithEachField) {
    // If there are errors for single fields, the general message isn't shown.
    SetJsonAnswer("batches/7", R"({"errors":{"name":["is odd","is long"],"note":null},"message":"unused"})", 503);
    auto request = KRTCmd::GetSubmissionBatchAsync("7", {});
    SkipPause(FirstPauseMs);
    SkipPause(SecondPauseMs);
    const auto failure = CatchFailure<APIHttpException>(std::move(request));
    ASSERT_TRUE(failure);
    EXPECT_EQ(failure->Text(), "name is odd, is long");
}

TEST_F(KRTCmdTest, AnExpiredTokenIsRenewedBeforeTheNextAttempt) {
    // The portal refuses the first attempt because of the token. The second one succeeds.
    agency_.GetService<SimulatedSignInRelay>()->ExpireTokens();
    auto request = KRTCmd::GetAccountAsync("me", {});
    SkipPause(FirstPauseMs);
    EXPECT_EQ(WaitFor(std::move(request)).username, Account().UserName);
    EXPECT_EQ(CountEvents(AppEvent::PortalCallFailed), 0);
}

TEST_F(KRTCmdTest, ARequestTimesOutIfThePortalNeverAnswers) {
    agency_.SetAnswer("portal/api/", AgencyAnswer::Stall());
    auto request = KRTCmd::GetReviewsAsync("7", {});
    constexpr qint64 TimeoutMs = 60'000;
    SkipPause(TimeoutMs);
    EXPECT_TRUE(CatchFailure<APITimeoutException>(std::move(request)));
}

TEST_F(KRTCmdTest, ACancelledRequestIsNotReportedAsAFailure) {
    agency_.SetAnswer("portal/api/", AgencyAnswer::Stall());
    std::stop_source stop;
    auto request = KRTCmd::GetSubmissionKeywordsAsync({"sea"}, stop.get_token());
    stop.request_stop();
    EXPECT_TRUE(CatchFailure<TaskCancelled>(std::move(request)));
    EXPECT_EQ(CountEvents(AppEvent::PortalCallFailed) + CountEvents(AppEvent::GetSubmissionKeywordsFailed), 0);
}

TEST_F(KRTCmdTest, WithoutASignInARequestFailsBeforeItIsSent) {
    KRTAuth::InvalidateAuthToken();
    Dbs::Admin().ForgetPortalSignIn();
    EXPECT_TRUE(CatchFailure<APIKRTAuthException>(KRTCmd::GetReviewsAsync("7", {})));
    EXPECT_EQ(agency_.CountRequests("portal/api/batches"), 0);
    EXPECT_EQ(CountEvents(AppEvent::PortalAuthorizationFailed), 1);
}

TEST_F(KRTCmdTest, IfThePortalReturnsAMessageInPlaceOfAListTheMessageIsThrown) {
    SetJsonAnswer("batches/7/", R"({"message":"The batch is archived"})");
    EXPECT_EQ(CatchFailure(KRTCmd::GetContributionsAsync("7", {}))->Message(), "The batch is archived");
    EXPECT_EQ(CatchFailure(KRTCmd::GetReleaseMetadataAsync("7", {}))->Message(), "The batch is archived");
    EXPECT_EQ(CatchFailure(KRTCmd::GetReviewsAsync("7", {}))->Message(), "The batch is archived");
    EXPECT_EQ(CountEvents(AppEvent::AnswerListUnreadable), 3);
}

TEST_F(KRTCmdTest, ASubmissionSucceedsWhateverThePortalWritesIntoItsAnswer) {
    // Only the status of the answer counts, as long as the answer isn't a web page and contains no errors.
    const auto asset = AddAssetOnPortal();
    for (const char* answer : {"", " ", "OK", "null", R"({"note":"<b>Done</b>"})"}) {
        agency_.SetAnswer("portal/api/", {.body = answer});
        EXPECT_FALSE(CatchFailure(KRTCmd::SubmitContributionAsync(*asset, {})))
            << "the submission failed after the answer: " << answer;
    }
}

TEST_F(KRTCmdTest, AWebPageInPlaceOfAnAnswerIsAFailure) {
    // For example, a hotel's network may answer each request with its own sign-in page.
    const auto asset = AddAssetOnPortal();
    agency_.SetAnswer("portal/api/", AgencyAnswer::Html("<!doctype html><title>Welcome</title>"));
    EXPECT_TRUE(CatchFailure(KRTCmd::SubmitContributionAsync(*asset, {})));
    EXPECT_TRUE(CatchFailure(KRTCmd::CreateReleaseAssociation("8", "9", {})));
    EXPECT_EQ(CountEvents(AppEvent::AnswerUnreadable), 2);
}

TEST_F(KRTCmdTest, NotFoundInPlainTextDoesNotMeanThatThePortalHasDeletedSomething) {
    // The portal answers with JSON. So this text comes from somebody else, such as a proxy.
    agency_.SetAnswer("portal/api/", {404, "Not found"});
    EXPECT_EQ(CatchFailure(KRTCmd::DeleteContributionAsync("7", "8", {}))->Message(),
              Env::rsc(Phrase::AnswerUnreadable));
    EXPECT_EQ(CountEvents(AppEvent::AnswerUnreadable), 1);
}

TEST_F(KRTCmdTest, AnAnswerWithErrorsIsAFailureEvenIfItsStatusIsSuccessful) {
    const auto asset = AddAssetOnPortal();

    const struct {
        const char* answer;
        const char* errorText;
    } refusals[] = {
        {R"({"errors":{"headline":["is required"]}})", "headline is required"},
        {R"({"errors":["The batch is archived"]})", "The batch is archived"},
        {R"({"error":"not_ready","message":"Try again tomorrow"})", "Try again tomorrow"},
    };

    constexpr int Success = 200;
    for (const auto& [answer, errorText] : refusals) {
        SetJsonAnswer("batches", answer, Success);
        const auto failure = CatchFailure<APIHttpException>(KRTCmd::SubmitContributionAsync(*asset, {}));
        ASSERT_TRUE(failure) << "the submission counts as successful after " << answer;
        EXPECT_EQ(failure->Text(), errorText);
        EXPECT_FALSE(failure->WorthRetrying());
        EXPECT_TRUE(CatchFailure(KRTCmd::UpdateSubmissionBatchAsync(*asset->Batch(), {})))
            << "the batch counts as updated after " << answer;
    }
}

TEST_F(KRTCmdTest, AnAnswerWithAnEmptyListOfErrorsIsASuccess) {
    const auto asset = AddAssetOnPortal();
    SetJsonAnswer("batches", R"({"errors":{},"message":"Thank you"})");
    EXPECT_FALSE(CatchFailure(KRTCmd::SubmitContributionAsync(*asset, {})));
}

TEST_F(KRTCmdTest, IfThePortalIsTooBusyToCreateAContributionTheCallerMayTryAgain) {
    const auto asset = AddAssetOnPortal();
    // After status 500 callers try again, but not after 400. So the client replaces the status if the portal is busy.
    SetJsonAnswer("contributions", R"({"message":"try_again later"})", 400, 1);
    EXPECT_EQ(CatchFailure<APIHttpException>(KRTCmd::CreateContributionAsync(*asset, "bucket", {}))->Status(), 500);
    SetJsonAnswer("contributions", R"({"message":"no"})", 400, 1);
    EXPECT_EQ(CatchFailure<APIHttpException>(KRTCmd::CreateContributionAsync(*asset, "bucket", {}))->Status(), 400);
}

TEST_F(KRTCmdTest, ARequestToUploadToAnUnknownContributionFailsWithItsOwnException) {
    // A contribution is the portal's record of an asset. After this failure, an upload tries again, because the portal
    // may not find a new contribution yet.
    constexpr int FirstPart = 1;
    constexpr bool IsRaster = false;
    const QString digest(64, u'0');
    EXPECT_TRUE(CatchFailure<APIContributionNotFoundException>(
        KRTCmd::AuthorizeContributionAsync("unknown", FirstPart, digest, IsRaster, {})));
}

TEST_F(KRTCmdTest, LinkingAReleaseSucceedsIfItIsLinkedAlready) {
    SetJsonAnswer("contributions/8/releases/9", R"({"message":"already_associated"})", 409, 1);
    EXPECT_FALSE(CatchFailure(KRTCmd::CreateReleaseAssociation("8", "9", {})));
}

TEST_F(KRTCmdTest, LinkingAReleaseToAnUnknownContributionFails) {
    EXPECT_TRUE(CatchFailure(KRTCmd::CreateReleaseAssociation("unknown", "9", {})));
    EXPECT_EQ(CountEvents(AppEvent::LinkReleaseFailed), 1);
}

TEST_F(KRTCmdTest, AReleaseThatCannotBeUnlinkedIsAFailureUnlessTheCallerIgnoresIt) {
    // The portal has neither this contribution nor this release.
    constexpr bool IgnoreFailure = true;
    EXPECT_FALSE(CatchFailure(KRTCmd::DeleteReleaseAssociation("8", "9", IgnoreFailure, {})));
    EXPECT_TRUE(CatchFailure(KRTCmd::DeleteReleaseAssociation("8", "9", !IgnoreFailure, {})));
}

TEST_F(KRTCmdTest, ABatchWhoseNameIsTakenFailsWithATextForTheUser) {
    SetJsonAnswer("batches", R"({"message":"name_taken"})", 422, 1);
    EXPECT_EQ(CatchFailure(KRTCmd::CreateSubmissionBatchAsync(Batch(), {}))->Message(),
              Env::rsc(Phrase::BatchNotAccepted));
}

TEST_F(KRTCmdTest, ARequestWithAMissingOrUnsafeIDIsNotSent) {
    // Without the ID of a contribution, the address means all contributions of the batch. With "..", it means the batch
    // itself.
    EXPECT_FALSE(WaitFor(KRTCmd::SafeDeleteContributionAsync("7", "")));
    EXPECT_FALSE(WaitFor(KRTCmd::SafeDeleteContributionAsync("7", "..")));
    EXPECT_EQ(CountEvents(AppEvent::DeleteContributionFailed), 2);
    EXPECT_FALSE(WaitFor(KRTCmd::SafeDeleteReleaseAsync("", "9")));
    EXPECT_EQ(CountEvents(AppEvent::DeleteReleaseFailed), 1);
    const Asset assetWithoutBatch;
    EXPECT_TRUE(CatchFailure(KRTCmd::SubmitContributionAsync(assetWithoutBatch, {})));
    EXPECT_EQ(CountEvents(AppEvent::SubmitContributionFailed), 1);
    EXPECT_EQ(agency_.CountRequests("portal/api/batches"), 0) << "a request was sent";
}

TEST_F(KRTCmdTest, SpecialCharactersInValuesAreEncodedInTheAddress) {
    // Each of these values contains characters that have a meaning in an address, such as "&" and "?".
    SetJsonAnswer("", R"({"keywords":{}})");
    WaitFor(KRTCmd::GetSubmissionKeywordsAsync({"a b&c", "1+1, 100%1", "海"}, {}));
    EXPECT_EQ(agency_.Requests("portal/api/keywords/lookup").at(0).rawQuery,
              "submission_type=lumbre_photo&keywords=a+b%26c,1%2B1%2C+100%251,%E6%B5%B7");
    constexpr int Page = 2;
    WaitFor(KRTCmd::GetSubmissionBatchesAsync(Page, "x&page=9", {}));
    EXPECT_EQ(agency_.Requests("portal/api/batches").at(0).rawQuery, "page_size=20&page=2&integration_id=x%26page%3D9");
    WaitFor(KRTCmd::GetSubmissionBatchAsync("7?x#y", {}));
    EXPECT_EQ(agency_.Requests("portal/api/batches").at(1).path, "portal/api/batches/7?x#y")
        << "the part after the question mark is no longer in the path";
}

TEST_F(KRTCmdTest, ContributionsAreCreatedOneAtATime) {
    // A contribution is the portal's record of an asset. The portal refuses the first creation, but its answer takes
    // long. The second creation must wait for that, and then be sent although the first one has failed.
    const auto asset = AddAssetOnPortal();
    const AgencyAnswer lateRefusal{.status = 422, .body = "{}", .delivery = AgencyAnswer::Delivery::HeldBack};
    SetJsonAnswer("contributions", R"({"contribution_id":"2"})");
    // This answer comes first, and only once.
    agency_.SetAnswer("portal/api/contributions", lateRefusal, 1);
    auto first = KRTCmd::CreateContributionAsync(*asset, "bucket", {});
    auto second = KRTCmd::CreateContributionAsync(*asset, "bucket", {});
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("portal/api/contributions") > 0; }));
    // The answer to a later request shows that the second creation had time to be sent.
    WaitFor(KRTCmd::GetAccountAsync("me", {}));
    EXPECT_EQ(agency_.CountRequests("portal/api/contributions"), 1) << "the second creation didn't wait for the first";
    agency_.SendHeldAnswers();
    EXPECT_TRUE(CatchFailure(std::move(first)));
    EXPECT_EQ(WaitFor(std::move(second)).contribution_id, "2");
}

TEST_F(KRTCmdTest, IfThePortalKnowsATermByTwoNamesTheFirstOneIsSent) {
    // The portal's answer says which terms the keywords "zone" and "area" mean. Both mean the term with the ID 5, but
    // the answer has two names for it. The first name counts, so the program must not sort the answer by keywords.
    constexpr qint32 TermID = 5;
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(TermID, "shore"));
    TermRefs terms;
    terms.Add(TermID);
    SetJsonAnswer("keywords/lookup",
                  R"({"keywords":{"zone":[{"term_id":"5","term":"Shore"}],"area":[{"term_id":"5","term":"Bank"}]}})");
    constexpr int MaxKeywords = 50;
    constexpr bool IsValid = true;
    EXPECT_THAT(WaitFor(QueryValidKeywords(terms, MaxKeywords, {})).Keywords,
                ElementsAre(KRT_SubmissionTermUpdate{"5", "Shore", IsValid}));
}

TEST_F(KRTCmdTest, AKeywordLookupFailsIfTheAnswerHasNoKeywords) {
    // Otherwise, it would look as if the portal knew none of the terms, and they would be sent as plain text.
    Dbs::Terms().AddOrUpdate(std::make_shared<Term>(5, "shore"));
    TermRefs terms;
    terms.Add(5);
    SetJsonAnswer("keywords/lookup", "{}");
    constexpr int MaxKeywords = 50;
    EXPECT_TRUE(CatchFailure(QueryValidKeywords(terms, MaxKeywords, {})));
}

} // namespace

} // namespace Velmora
