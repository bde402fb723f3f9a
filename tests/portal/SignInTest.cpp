#include "StandIn/SimulatedBackend.h"
#include "backend/RelayProofs.h"
#include "operations/Macro_AfterLogin.h"
#include "operations/Macro_AutoLogin.h"
#include "operations/Macro_FormLogin.h"
#include "operations/Macro_UpdateRuntime.h"
#include "operations/Macros.h"
#include "portal/KRTCmd.h"
#include "portal/KRTUICmd.h"
#include "portal/PortalTest.h"
#include "runtime/AppEvent.h"
#include "runtime/Singleton.h"

#include <QDirIterator>
#include <QJsonDocument>

namespace Velmora {

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The names of members in the relay's messages. The value of a `…Cipher` member is encrypted, and contains the other
// members.
constexpr char PageCipher[] = "C840013", TokenCipher[] = "C942611", RenewCipher[] = "C035959";
constexpr char State[] = "F1", PageAddress[] = "F4", Token[] = "F6", RefreshToken[] = "F7", ApiKey[] = "F10",
               Ticks[] = "F14", Proof[] = "F15";

/// A request to the relay. Its answer has the member `cipherName`, which is encrypted with this passphrase.
struct RelayRequest {
    const char* path;
    const char* cipherName;
    QString Deployment::Passphrases::* passphrase;
};

constexpr RelayRequest GetSignInPage = {"page", PageCipher, &Deployment::Passphrases::PageAnswer},
                       GetFirstToken = {"token", TokenCipher, &Deployment::Passphrases::TokenAnswer},
                       RenewToken = {"renew", RenewCipher, &Deployment::Passphrases::RenewAnswer};

/// Tests the sign-in. The program opens a page in the browser, on which the user signs in. Meanwhile it polls the
/// relay: it asks this part of our backend again and again for the result. The result is a token for requests to the
/// portal. The program can renew this token without the user.
class SignInTest : public PortalTest {
protected:
    /// From this second on, the program asks the relay whether the user has finished.
    static constexpr int FirstPollSecond = 3;

    /// Two users of the portal. The stand-in has one on each site of the agency.
    static constexpr AgencySite Owner = AgencySite::Lumbre, OtherUser = AgencySite::Quarrin;

    /// True if the account in the program belongs to OtherUser.
    static bool OtherUserHasAccount() { return Dbs::Admin().DomainIsQUARRIN(); }

    /// Adds an asset with an ID that the agency gives uploaded work.
    static std::shared_ptr<Asset> AddUploadedAsset() {
        return AddAsset(AddBatch(BatchType::Photo), [](AssetFields& f) { f.MasterID = "500000001"; });
    }

    SignInTest() {
        Macros::Init();
        // These tests don't need the tools and the vocabulary, which the program would download after a sign-in.
        agency_.SetAnswer("blob/", AgencyAnswer::Json(R"({"items":{}})"));
    }

    ~SignInTest() override { Macros::Close(); }

    /// Starts a sign-in, and waits until the browser has opened the sign-in page or the sign-in has failed.
    void StartSignIn() {
        Platform().openedAddresses.clear();
        Macros::FormLogin().Request();
        ASSERT_TRUE(RunUntil([&] { return !Platform().openedAddresses.isEmpty() || !Macros::FormLogin().Running(); }));
    }

    /// Lets this many seconds pass for the sign-in. Waits after each for the answer of the relay, which the program
    /// asks whether the user has finished.
    void PollForSeconds(int seconds) {
        for (; seconds > 0; --seconds) {
            Macros::FormLogin().PollForSignInOnTimerTick();
            ASSERT_TRUE(RunUntil([] { return !Macros::FormLogin().IsPolling(); }));
        }
    }

    /// Signs in with the browser, on the page of this site.
    void SignInWithBrowser(AgencySite site) {
        StartSignIn();
        agency_.GetService<SimulatedSignInRelay>()->SimulateUserSigningIn(site);
        PollForSeconds(FirstPollSecond);
        WaitForTasksAfterSignIn();
    }

    /// True if nobody is signed in, and the next start of the program will not sign in automatically either.
    static bool IsSignedOut() { return !Account().LoginData.AuthRefreshIsPossible() && !KRTAuth::IsLoggedIn(); }

    static void WaitForTasksAfterSignIn() {
        ASSERT_TRUE(RunUntil([] {
            return !Macros::AutoLogin().Running() && !Macros::AfterLogin().Running()
                   && !Macros::UpdateRuntime().Running();
        }));
    }

    /// Answers the next request of this kind with this content, correctly encrypted but without a valid proof that it
    /// comes from the relay.
    void SetForgedAnswer(const RelayRequest& request, const QJsonObject& content) {
        const QString cipher = Crypto::EncryptAesToString(Deployment::Current().passphrases.*request.passphrase,
                                                          QJsonDocument(content).toJson());
        agency_.SetAnswer(QStringLiteral("backend/signin/") + request.path,
                          AgencyAnswer::Json(QJsonDocument(QJsonObject{{request.cipherName, cipher}}).toJson()), 1);
    }

    /// The account counts the relay's answers without a valid proof, separately for each kind of request.
    static int CountForgedSignInPages() { return Account().RelayCount1; }

    static int CountForgedRenewals() { return Account().RelayCount3; }

    /// Makes the relay return this address of the sign-in page once, with a valid proof.
    void SetSignInPage(const QString& address) {
        agency_.SetAnswer(
            "backend/signin/page",
            [address, passphrases = Deployment::Current().passphrases,
             computer = Relay::ComputerInfo::Current()](const AgencyRequest& request) {
                const QString requestCipher = QJsonDocument::fromJson(request.body)[PageCipher].toString();
                const auto sent =
                    QJsonDocument::fromJson(Crypto::DecryptAesString(passphrases.PageRequest, requestCipher).toUtf8());
                const QJsonObject content = {{PageAddress, address},
                                             {Proof, Relay::ComputeAuthenticityProofsForSignInPage(
                                                         computer, sent[State].toString(), sent[Ticks].toInt())
                                                         .answer}};
                const QString cipher =
                    Crypto::EncryptAesToString(passphrases.PageAnswer, QJsonDocument(content).toJson());
                // The real backend may write the member's name in lower case, too.
                return AgencyAnswer::Json(QJsonDocument(QJsonObject{{"c840013", cipher}}).toJson());
            },
            1);
    }

    int CountPolls() const { return agency_.CountRequests("backend/signin/token"); }
};

TEST_F(SignInTest, TheUserSignsInOnAPageInTheBrowser) {
    StartSignIn();
    EXPECT_THAT(Platform().openedAddresses, ElementsAre(Platform().clipboard))
        << "the address is not on the clipboard, where the user finds it if the browser doesn't open";
    PollForSeconds(4);
    EXPECT_FALSE(KRTAuth::IsLoggedIn()) << "the program is signed in before the user has finished";

    // The user chooses an account on the page.
    WaitFor(HttpClient({}).Send({.address = Platform().openedAddresses.at(0) + "&as=quarrin"}));
    PollForSeconds(1);
    EXPECT_FALSE(Macros::FormLogin().Running());
    WaitForTasksAfterSignIn();
    EXPECT_TRUE(Account().LoginData.LoginIsOk());
    EXPECT_TRUE(Dbs::Admin().DomainIsQUARRIN());
    // The program has asked the relay in the third, fourth and fifth second.
    EXPECT_EQ(CountPolls(), 3);
}

TEST_F(SignInTest, AfterASignInTheProgramGetsTheFieldRulesAndSendsTheKeywordLanguage) {
    SignInWithBrowser(AgencySite::Quarrin);
    constexpr size_t AssetTypesOfQuarrin = 4;
    EXPECT_EQ(Account().FieldRestrictions.ByType.size(), AssetTypesOfQuarrin);
    EXPECT_EQ(agency_.GetService<SimulatedPortal>()->Account(AgencySite::Quarrin).keywordLocale, "en");
    EXPECT_EQ(agency_.CountRequests("portal/api/accounts/me"), 1) << "the account was requested more than once";
    EXPECT_EQ(CountEvents(AppEvent::TasksAfterSignInFailed), 0);
}

TEST_F(SignInTest, TheProgramAnnouncesASignInWhenItHasTheFieldRules) {
    int announcementCount = 0;
    const Connection onSignedIn = Macros::AfterLogin().SignedIn.connect([&] {
        ++announcementCount;
        EXPECT_TRUE(Account().FieldRestrictions.FieldExists(FieldDef::Title));
    });
    SignInWithBrowser(AgencySite::Quarrin);
    EXPECT_EQ(announcementCount, 1);
}

TEST_F(SignInTest, TheNextStartSignsInAutomaticallyAndUpdatesTheFieldRules) {
    SignInWithBrowser(AgencySite::Quarrin);
    // Start the program again. Meanwhile, the user has lost all roles except the one for photos.
    Singletons::DestroyAll();
    Restart();
    agency_.GetService<SimulatedPortal>()->Account(AgencySite::Quarrin).roles = {"quarrin_photo"};
    Macros::AutoLogin().Request();
    WaitForTasksAfterSignIn();
    EXPECT_TRUE(KRTAuth::IsLoggedIn());
    EXPECT_EQ(Account().FieldRestrictions.ByType.size(), 1u) << "there are rules for assets other than photos";
    EXPECT_EQ(CountEvents(AppEvent::TasksAfterSignInFailed), 0);
}

TEST_F(SignInTest, TheSyncStartsEvenIfThePortalRefusesTheKeywordLanguage) {
    // After a sign-in, the program sends the keyword language to the portal, then syncs, and then updates its tools.
    // The sync needs the whole catalogue, so load it.
    WaitFor(Dbs::UnpersistFromFileAsync());
    SignIn(agency_);
    Dbs::Admin().Change([](AdminFields& f) {
        f.Flags = {};
        f.Flags.Set(AdminFlag::AutoSync, true);
    });
    SetJsonAnswer("keywords/locale/", "{}", 403);
    constexpr bool RefreshesAccount = true;
    Macros::AfterLogin().Request(!RefreshesAccount);
    ASSERT_TRUE(RunUntil([this] {
        // Skip the short pauses of the sync, but not the time-outs of requests.
        if (const qint64 pause = clock_.GetMsUntilNextAlarm(); pause >= 0 && pause < 30'000)
            clock_.Advance(pause);
        return !Macros::AfterLogin().Running();
    }));
    WaitForTasksAfterSignIn();
    EXPECT_EQ(CountEvents(AppEvent::TasksAfterSignInFailed), 1);
    EXPECT_EQ(CountEvents(AppEvent::SyncFinished), 1);
    EXPECT_EQ(agency_.CountRequests("blob/runtime.json"), 1) << "the update of the tools didn't start";
}

TEST_F(SignInTest, AnotherUserCannotSignInWhileTheAccountHasUploadedWork) {
    // Otherwise, a sync would mix the work of both users.
    SignIn(agency_, Owner);
    AddUploadedAsset();
    const QString ownerID = Account().UserID;
    SignInWithBrowser(OtherUser);
    EXPECT_TRUE(IsSignedOut());
    EXPECT_EQ(Platform().alerts.size(), 1) << "the program doesn't explain why it refused the sign-in";
    EXPECT_EQ(Account().UserID, ownerID);
    EXPECT_FALSE(OtherUserHasAccount());
    EXPECT_EQ(agency_.CountRequests("portal/api/batches"), 0) << "a sync has started";
}

TEST_F(SignInTest, AnotherUserCannotSignInAfterAResetOfTheAccountEither) {
    // While the account has uploaded work, only its owner can sign in. The reset clears the account's settings, but not
    // its assets. So the account must remember whose they are.
    SignIn(agency_, Owner);
    AddUploadedAsset();
    const QString ownerID = Account().UserID;
    Dbs::Admin().Reset();
    SignInWithBrowser(OtherUser);
    EXPECT_TRUE(IsSignedOut());
    EXPECT_EQ(Platform().alerts.size(), 1) << "the program doesn't explain why it refused the sign-in";
    EXPECT_EQ(Account().UserID, ownerID);
    EXPECT_FALSE(OtherUserHasAccount());
    EXPECT_EQ(agency_.CountRequests("portal/api/batches"), 0) << "a sync has started";
}

TEST_F(SignInTest, AUserWhoseIDHasChangedOnThePortalCanStillUseTheAccount) {
    // While the account has uploaded work, only its owner can use it. The program recognizes the owner by the ID or by
    // the name. Here, only the name is still the same.
    SignIn(agency_, Owner);
    AddUploadedAsset();
    agency_.GetService<SimulatedPortal>()->Account(Owner).id = "new ID";
    EXPECT_TRUE(WaitFor(RefreshUserDataAsync({}))) << "the owner counts as another user";
    EXPECT_EQ(Account().UserID, "new ID");
}

TEST_F(SignInTest, ASignInFailsIfThePortalDoesNotSayWhoTheUserIs) {
    // While the account has uploaded work, only its owner can sign in. So the program asks the portal who the user is.
    SignIn(agency_, Owner);
    AddUploadedAsset();
    const QString ownerID = Account().UserID;
    const QByteArray answerWithoutUser = "{}";
    agency_.SetAnswer("portal/api/accounts", AgencyAnswer::Json(answerWithoutUser), 1);
    SignInWithBrowser(OtherUser);
    EXPECT_EQ(Macros::FormLogin().Failure(), Phrase::AccountDetailsNotRead);
    EXPECT_TRUE(IsSignedOut());
    EXPECT_EQ(Account().UserID, ownerID) << "the failed sign-in has changed the account's owner";
}

TEST_F(SignInTest, AnotherUserCanSignInWhenTheUploadedWorkIsGone) {
    // Only uploaded work prevents another user from signing in.
    SignIn(agency_, Owner);
    const auto uploadedAsset = AddUploadedAsset();
    Dbs::Assets().Remove(uploadedAsset);
    SignInWithBrowser(OtherUser);
    EXPECT_TRUE(Account().LoginData.LoginIsOk());
    EXPECT_TRUE(OtherUserHasAccount());
}

TEST_F(SignInTest, AContributorGetsNoSecondAccountButCanUseTwoThatExist) {
    // The owner has an account, and adds another one. The browser is still signed in as the owner.
    SignIn(agency_, Owner);
    WaitFor(Dbs::Admin().PersistToFile());
    const AdminFields firstAccount = Account();
    const QString copy = Admin::GetPathInAccount("Account4");
    ASSERT_TRUE(QDir().mkpath(QFileInfo(copy).path()) && QFile::copy(Dbs::Admin().CurPath(), copy));
    Dbs::Admin().Change([](AdminFields& f) { f = {}; });
    SignInWithBrowser(Owner);
    EXPECT_TRUE(IsSignedOut());
    EXPECT_THAT(Platform().alerts, ElementsAre(Env::rsc(Phrase::ContributorHasOtherAccount, firstAccount.UserName,
                                                        firstAccount.UserName + " (Lumbre)")));

    // Earlier versions of the program allowed two accounts. Both must stay usable.
    Dbs::Admin().Change([&](AdminFields& f) { f.UserID = firstAccount.UserID; });
    SignInWithBrowser(Owner);
    EXPECT_TRUE(Account().LoginData.LoginIsOk());
}

TEST_F(SignInTest, WhenAnotherUserSignsInPhotosThatWereNeverUploadedStayAndAFullSyncIsRequested) {
    // Photos that were never uploaded don't prevent another user from signing in.
    SignIn(agency_, Owner);
    const auto photo = AddAsset(AddBatch(BatchType::Photo));
    // Each new account requests a full sync. Clear this request, so that only the other user's sign-in can repeat it.
    Dbs::Admin().Change([](AdminFields& f) { f.Flags = {}; });
    SignInWithBrowser(OtherUser);
    EXPECT_TRUE(Account().LoginData.LoginIsOk());
    EXPECT_TRUE(OtherUserHasAccount());
    EXPECT_TRUE(photo->IsStored()) << "the photo is no longer in the catalogue";
    // The catalogue has nothing of what the other user has uploaded and published so far.
    EXPECT_TRUE(Account().Flags.Is(AdminFlag::FullSyncRequested));
    EXPECT_TRUE(Account().Flags.Is(AdminFlag::ImportFullPortfolio));
}

TEST_F(SignInTest, ASignInIsNotUsedBeforeThePortalHasNamedItsUser) {
    // The account has uploaded work. So the program refuses the sign-in of another user as soon as the portal has said
    // who the user is. Before that, a request with this sign-in could mix the work of both users.
    SignIn(agency_, Owner);
    AddAsset(AddBatch(BatchType::Photo), [](AssetFields& f) { f.KRTID = "10000001"; });

    // The other user signs in on the web page. The program gets this sign-in and asks the portal who it is, but the
    // portal's answer takes long.
    StartSignIn();
    agency_.GetService<SimulatedSignInRelay>()->SimulateUserSigningIn(OtherUser);
    agency_.InjectFault(1, ServiceFault::Stall, "portal/api/accounts");
    for (int second = 0; second < FirstPollSecond; ++second)
        Macros::FormLogin().PollForSignInOnTimerTick();
    ASSERT_TRUE(RunUntil([this] { return !agency_.GetRequestHitByInjectedFault().isEmpty(); }));

    // Meanwhile, any other request to the portal fails as if nobody was signed in.
    EXPECT_TRUE(CatchFailure<APIKRTAuthException>(KRTCmd::GetSubmissionBatchesAsync(1, {}, {})));
    EXPECT_EQ(agency_.CountRequests("portal/api/batches"), 0) << "a request was sent with the new sign-in";
    EXPECT_FALSE(Account().LoginData.AuthRefreshIsPossible()) << "after a crash, the next start would use the sign-in";

    // Now the portal answers, and the program refuses the sign-in.
    agency_.SendHeldAnswers();
    ASSERT_TRUE(RunUntil([] { return !Macros::FormLogin().Running(); }));
    EXPECT_EQ(Platform().alerts.size(), 1) << "the program doesn't explain why it refused the sign-in";
    EXPECT_FALSE(Macros::FormLogin().Failure()) << "the program shows a second message beside the alert";
    EXPECT_FALSE(KRTAuth::IsLoggedIn());
}

TEST_F(SignInTest, TheProgramAsksForTheResultEachSecondAndLaterEveryFiveSeconds) {
    // Nobody signs in within two seconds. So the program asks for the first time in the third one.
    StartSignIn();
    PollForSeconds(29);
    constexpr int PollsEachSecond = 29 - 2;
    EXPECT_EQ(CountPolls(), PollsEachSecond) << "the program didn't ask in each of the seconds 3 to 29";
    PollForSeconds(100 - 29);
    constexpr int PollsEveryFiveSeconds = (100 - 30) / 5 + 1;
    EXPECT_EQ(CountPolls(), PollsEachSecond + PollsEveryFiveSeconds)
        << "the program didn't ask in the seconds 30, 35 and so on until 100";
    EXPECT_EQ(CountEvents(AppEvent::TokenRelayAnswerIncomplete), 0) << "an unfinished sign-in is reported as a failure";
}

TEST_F(SignInTest, AFailedPollDoesNotEndTheSignIn) {
    StartSignIn();
    // The program can't read the first two answers. The third one says that the user hasn't finished yet.
    agency_.SetAnswer("backend/signin/token", AgencyAnswer::Nonsense(), 2);
    PollForSeconds(FirstPollSecond + 2);
    EXPECT_EQ(CountEvents(AppEvent::SignInPollFailed), 2);
    EXPECT_TRUE(Macros::FormLogin().Running());
}

TEST_F(SignInTest, TheProgressOfASignInIsTheElapsedPartOfTwoMinutes) {
    PollForSeconds(50);
    EXPECT_EQ(Macros::FormLogin().Progress(), 0) << "the time before the sign-in counts";
    StartSignIn();
    PollForSeconds(60);
    EXPECT_EQ(Macros::FormLogin().Progress(), 50);
}

TEST_F(SignInTest, ASignInTimesOutAfterTwoMinutes) {
    // After half a minute, the program asks only every five seconds whether the user has signed in. If the answer is
    // still no after more than 120 seconds, it gives up. So it does that in second 125.
    constexpr int MaxSeconds = 120, LastQuestion = 125;
    StartSignIn();
    PollForSeconds(LastQuestion - 1);
    EXPECT_TRUE(Macros::FormLogin().Running());
    PollForSeconds(1);
    EXPECT_FALSE(Macros::FormLogin().Running());
    EXPECT_EQ(Macros::FormLogin().Failure(), Phrase::SignInNotCompleted);
    EXPECT_EQ(Macros::FormLogin().Progress(), LastQuestion * 100 / MaxSeconds)
        << "the progress isn't the elapsed part of the two minutes";

    const int pollsBefore = CountPolls();
    PollForSeconds(19);
    EXPECT_EQ(CountPolls(), pollsBefore) << "the program still asks for the result";
}

TEST_F(SignInTest, ACancelledSignInCanBeStartedAgain) {
    StartSignIn();
    Macros::FormLogin().Cancel();
    PollForSeconds(5);
    EXPECT_FALSE(Macros::FormLogin().Running());
    EXPECT_EQ(CountPolls(), 0) << "the program still asks for the result";
    SignInWithBrowser(AgencySite::Lumbre);
    EXPECT_TRUE(Account().LoginData.LoginIsOk());
}

TEST_F(SignInTest, AnInsecureSignInPageIsNotOpened) {
    // The program would also copy the address to the clipboard, in case the browser doesn't open.
    for (const char* address : {"http://portal.example/sign-in", "file:///usr/bin/xcalc"}) {
        SetSignInPage(address);
        StartSignIn();
        EXPECT_THAT(Platform().openedAddresses, IsEmpty());
        EXPECT_EQ(Platform().clipboard, QString());
    }
    EXPECT_EQ(CountEvents(AppEvent::SignInPageFailed), 2);
}

TEST_F(SignInTest, ASignInPageThatDoesNotComeFromTheRelayIsNotOpened) {
    // The program asks the relay, a part of our backend, for the page on which the user signs in. Somebody else could
    // answer with a page that steals the password. So the answer must contain a proof that only the relay can compute.
    // This answer has none.
    SetForgedAnswer(GetSignInPage, {{PageAddress, "https://thief.example/"}});
    StartSignIn();
    EXPECT_THAT(Platform().openedAddresses, IsEmpty());
    EXPECT_EQ(Platform().clipboard, QString()) << "the user could paste the false address into the browser";
    EXPECT_EQ(CountForgedSignInPages(), 1);
    EXPECT_EQ(CountEvents(AppEvent::PageRelayProofWrong), 1);
    EXPECT_EQ(CountEvents(AppEvent::SignInPageFailed), 1);
}

TEST_F(SignInTest, IfTheRelayNamesNoSignInPageTheProgramAsksAgainWithoutEncryption) {
    // The relay is the part of our backend that knows the page on which the user signs in. It offers two ways to ask
    // for this page: an encrypted request, and an unencrypted one, which is called a knock. If the first way yields no
    // page, the program tries the second.
    const QString noPage;
    SetSignInPage(noPage);
    const QString pageInAnswerToKnock = WaitFor(KRTAuth::GetLoginV2UrlAsync());
    EXPECT_TRUE(pageInAnswerToKnock.startsWith(agency_.Address()));
    EXPECT_EQ(agency_.CountRequests("backend/knock"), 1);
}

TEST_F(SignInTest, AnUnencryptedAnswerIsRefusedIfItDoesNotComeFromTheRelay) {
    // The relay is the part of our backend that knows the page on which the user signs in. If its answer to the
    // encrypted request names no page, the program sends an unencrypted request, which is called a knock.
    const QString noPage;
    SetSignInPage(noPage);
    // Somebody else answers the knock. So the answer lacks the proof that only the relay can compute.
    agency_.SetAnswer("backend/knock", AgencyAnswer::Json(R"({"Form":"https://thief.example/"})"));
    EXPECT_TRUE(CatchFailure(KRTAuth::GetLoginV2UrlAsync())) << "the program accepts the page of a thief";
    EXPECT_EQ(CountEvents(AppEvent::RelayProofWrong), 1);
}

TEST_F(SignInTest, KRTAuthV4SignsInAndRenewsItsTokenWithUnencryptedRequests) {
    // KRTAuthV4 is a second client for the sign-in, beside the usual one, KRTAuth. It sends only unencrypted requests,
    // which are called knocks. It stores no sign-in in the account, but it can renew its token only if there is one. So
    // sign in with the usual client first.
    SignIn(agency_);

    // Get the sign-in page, and then a token.
    WaitFor(KRTAuthV4::GetLoginV4UrlAsync());
    EXPECT_FALSE(WaitFor(KRTAuthV4::GetLoginV4TokenAsync())) << "the sign-in succeeds before the user has finished it";
    agency_.GetService<SimulatedSignInRelay>()->SimulateUserSigningIn(AgencySite::Quarrin);
    EXPECT_TRUE(WaitFor(KRTAuthV4::GetLoginV4TokenAsync()));
    EXPECT_TRUE(KRTAuthV4::IsLoggedIn());

    // Renew the token.
    KRTAuthV4::InvalidateAuthToken();
    const QString renewedToken = WaitFor(KRTAuthV4::GetTokenAsync());
    EXPECT_EQ(agency_.CountRequests("backend/knock"), 4) << "not each of the four requests was a knock";
    EXPECT_EQ(agency_.GetService<SimulatedSignInRelay>()->FindSiteForToken(renewedToken), AgencySite::Quarrin);
}

TEST_F(SignInTest, ATokenIsRenewedAMinuteBeforeItExpires) {
    SignIn(agency_);
    const QString oldToken = WaitFor(KRTAuth::GetTokenAsync());
    // The token is valid for an hour.
    constexpr qint64 HourMs = 3'600'000, MinuteMs = 60'000;
    clock_.Advance(HourMs - MinuteMs);
    EXPECT_TRUE(KRTAuth::IsLoggedIn());
    EXPECT_EQ(WaitFor(KRTAuth::GetTokenAsync()), oldToken);
    clock_.Advance(1);
    EXPECT_NE(WaitFor(KRTAuth::GetTokenAsync()), oldToken);
}

TEST_F(SignInTest, TwoCallsDuringARenewalGetTheSameNewToken) {
    SignIn(agency_);
    const int renewalsBefore = agency_.CountRequests("backend/signin/renew");
    KRTAuth::InvalidateAuthToken();
    auto firstCall = KRTAuth::GetTokenAsync();
    const QString tokenOfSecondCall = WaitFor(KRTAuth::GetTokenAsync());
    EXPECT_EQ(WaitFor(std::move(firstCall)), tokenOfSecondCall);
    EXPECT_EQ(agency_.CountRequests("backend/signin/renew"), renewalsBefore + 1)
        << "each call has renewed the token itself";
}

TEST_F(SignInTest, AFailedRenewalOfTheTokenKeepsTheStoredSignIn) {
    SignIn(agency_);
    KRTAuth::InvalidateAuthToken();
    const LoginData stored = Account().LoginData;
    for (const AgencyAnswer& failure : {AgencyAnswer::Nonsense(), AgencyAnswer::CutOff(), AgencyAnswer::Json("{}")}) {
        agency_.SetAnswer("backend/signin/renew", failure, 1);
        EXPECT_TRUE(CatchFailure(KRTAuth::GetTokenAsync())) << failure.body.data();
        EXPECT_EQ(Account().LoginData, stored) << failure.body.data();
    }
}

TEST_F(SignInTest, AForgedRefusalKeepsTheStoredSignIn) {
    // The program renews its token at the relay, a part of our backend. An answer without a token means that the portal
    // no longer accepts the stored sign-in, and the user must sign in again. Only the relay may say that. It proves its
    // answers with a value that nobody else can compute.
    SignIn(agency_);
    KRTAuth::InvalidateAuthToken();
    const LoginData stored = Account().LoginData;
    // This answer has no token, and somebody has guessed its proof.
    SetForgedAnswer(RenewToken, {{Proof, "a wrong guess"}});
    EXPECT_TRUE(CatchFailure(KRTAuth::GetTokenAsync()));
    EXPECT_EQ(Account().LoginData, stored);
    EXPECT_EQ(CountForgedRenewals(), 1);
}

TEST_F(SignInTest, ARenewalThatTimesOutKeepsTheStoredSignIn) {
    SignIn(agency_);
    KRTAuth::InvalidateAuthToken();
    const LoginData stored = Account().LoginData;
    agency_.SetAnswer("backend/signin/renew", AgencyAnswer::Stall(), 1);
    const int requestsBefore = agency_.CountRequests("backend/signin/renew");
    auto renewal = KRTAuth::GetTokenAsync();
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("backend/signin/renew") > requestsBefore; }));
    constexpr qint64 TimeoutMs = 60'000;
    clock_.Advance(TimeoutMs);
    EXPECT_TRUE(CatchFailure<APITimeoutException>(std::move(renewal)));
    EXPECT_EQ(Account().LoginData, stored);
}

TEST_F(SignInTest, ARefusalByTheRelayEndsTheStoredSignIn) {
    // The relay, a part of our backend, renews the program's token for the portal. It refuses that if the sign-in was
    // revoked. Then the user must sign in again.
    SignIn(agency_);
    // The program discards its token, so it needs a new one.
    KRTAuth::InvalidateAuthToken();
    agency_.GetService<SimulatedSignInRelay>()->RevokeAllTokens();
    const QString noToken;
    EXPECT_EQ(WaitFor(KRTAuth::GetTokenAsync()), noToken);
    EXPECT_TRUE(IsSignedOut());
}

TEST_F(SignInTest, ASignOutDuringARenewalStaysInEffect) {
    SignIn(agency_);
    KRTAuth::InvalidateAuthToken();
    auto renewal = KRTAuth::GetTokenAsync();
    // The user signs out before the relay has answered.
    Dbs::Admin().ForgetPortalSignIn();
    const QString noToken;
    EXPECT_EQ(WaitFor(std::move(renewal)), noToken);
    EXPECT_FALSE(KRTAuth::IsLoggedIn());
}

TEST_F(SignInTest, IfTheSecondRequestForTheAccountFailsTheAccountStaysUnchanged) {
    // The first answer contains the new user name. The second one is missing.
    SignIn(agency_);
    const AdminFields before = Account();
    agency_.GetService<SimulatedPortal>()->Account(AgencySite::Lumbre).username = "other";
    for (const ServiceFault fault : {ServiceFault::Nonsense, ServiceFault::EmptyObject, ServiceFault::CutOff}) {
        constexpr int SecondRequest = 2;
        agency_.InjectFault(SecondRequest, fault, "portal/api/");
        EXPECT_FALSE(WaitFor(RefreshUserDataAsync({})));
        EXPECT_TRUE(Account() == before) << "the account has changed after fault " << int(fault);
    }
}

TEST_F(SignInTest, IfOneRequestForFieldRulesFailsAllOldRulesStay) {
    // There is one request for each type of asset.
    SignIn(agency_);
    const AdminFields before = Account();
    for (const ServiceFault fault : {ServiceFault::Nonsense, ServiceFault::EmptyObject, ServiceFault::CutOff}) {
        constexpr int ThirdRequest = 3;
        agency_.InjectFault(ThirdRequest, fault, "portal/api/");
        WaitFor(FetchFieldRestrictionsFromKRTAsync({}));
        EXPECT_TRUE(Account() == before) << "the account has changed after fault " << int(fault);
    }
}

TEST_F(SignInTest, NoSecretIsLoggedReportedOrStoredUnencrypted) {
    // Sign in, and collect all secrets that the program then knows. `Handle` is the API key for the portal.
    SignInWithBrowser(AgencySite::Lumbre);
    WaitFor(KRTUICmd::GetAuthorizedUser({}));
    const QString refreshToken =
        Crypto::DecryptAesString(Deployment::Current().passphrases.Handle, Account().LoginData.RefreshToken);
    const QString token = WaitFor(KRTAuth::GetTokenAsync());
    const QByteArray cookie = agency_.Requests("portal/ui/user").back().headers.Get("Cookie").split(';').first();
    const QStringList secrets = {token, refreshToken, Account().LoginData.Handle, cookie.split('=').last()};

    // Provoke failures whose answers contain these secrets: in the sign-in, in requests to the portal's API and to its
    // web site, and in the renewal of the token. A careless report would include the answer.
    QStringList readableTexts;
    const QJsonObject content = {{Token, token}, {RefreshToken, refreshToken}, {ApiKey, Account().LoginData.Handle}};
    SetForgedAnswer(GetFirstToken, content);
    readableTexts += CatchFailure(KRTAuth::GetLoginV2TokenAsync())->Message();
    agency_.SetAnswer("portal/",
                      [cookie](const AgencyRequest&) { return AgencyAnswer{403, "{}", {{"Set-Cookie", cookie}}}; });
    readableTexts += CatchFailure(KRTCmd::GetAccountAsync("me", {}))->Message();
    readableTexts += CatchFailure(KRTUICmd::GetAuthorizedUser({}))->Message();
    KRTAuth::InvalidateAuthToken();
    SetForgedAnswer(RenewToken, content);
    readableTexts += CatchFailure(KRTCmd::GetAccountAsync("me", {}))->Message();

    // Collect all texts that other people could read: reports to the backend, logs, alerts and files.
    ASSERT_TRUE(RunUntil([&] { return agency_.GetService<SimulatedBackend>()->Events().size() == Events().size(); }));
    for (const auto& event : std::vector(agency_.GetService<SimulatedBackend>()->Events()))
        readableTexts += event.content;
    readableTexts += Platform().logged + Platform().alerts;
    Restart();
    ASSERT_TRUE(Account().LoginData.LoginIsOk());
    for (QDirIterator files(GetTempPath(), {"*.db*"}, QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
        QFile file(files.next());
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        readableTexts += QString::fromLatin1(InflateFile(file.readAll()));
    }
    for (const QString& secret : secrets) {
        ASSERT_GT(secret.size(), 8) << "a secret is missing, or so short that it could occur by chance";
        EXPECT_THAT(readableTexts.filter(secret), IsEmpty()) << "these texts contain a secret";
    }
}

TEST_F(SignInTest, TheProgramTalksOnlyToARelayWithAPinnedKey) {
    // A pin is the digest of a server's public key. The program has a list of pins. So nobody else can pretend to be
    // the relay, even with a valid certificate.
    const auto secure = agency_.ListenSecurely();
    qputenv("SSL_CERT_FILE", QFile::encodeName(secure.certificatePath));
    const auto resetCertificate = qScopeGuard([] { qunsetenv("SSL_CERT_FILE"); });
    const auto canReachRelay = [&](const QStringList& pins) {
        Deployment pinned = Deployment::Current();
        pinned.addresses.Backend = pinned.addresses.BackendFallback = secure.address + "backend/";
        pinned.pins = pins;
        Deployment::SetCurrent(pinned);
        Singletons::DestroyAll();
        return !CatchFailure(KRTAuth::GetLoginV2UrlAsync());
    };
    const QString otherPin = QByteArray(32, 'x').toBase64();
    EXPECT_TRUE(canReachRelay({otherPin, secure.pin}));
    EXPECT_FALSE(canReachRelay({otherPin}));
    EXPECT_EQ(agency_.CountRequests("backend/signin/page"), 1) << "a relay without a pinned key got a request";
}

} // namespace

} // namespace Velmora
