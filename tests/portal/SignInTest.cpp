#include "StandIn/Backend.h"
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

class SignInTest : public PortalTest {
protected:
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
            Macros::FormLogin().OnTimerTick();
            ASSERT_TRUE(RunUntil([] { return !Macros::FormLogin().IsPolling(); }));
        }
    }

    static void WaitForTasksAfterSignIn() {
        ASSERT_TRUE(RunUntil([] {
            return !Macros::AutoLogin().Running() && !Macros::AfterLogin().Running()
                   && !Macros::UpdateRuntime().Running();
        }));
    }

    /// Answers the next request of this step with this content, correctly encrypted but without a proof that it comes
    /// from the relay.
    void SetForgedAnswer(const QString& step, const char* cipherName, const QString& passphrase,
                         const QJsonObject& content) {
        const QString cipher = Crypto::EncryptAesToString(passphrase, QJsonDocument(content).toJson());
        agency_.SetAnswer("backend/signin/" + step,
                          AgencyAnswer::Json(QJsonDocument(QJsonObject{{cipherName, cipher}}).toJson()), 1);
    }

    /// Makes the relay return this address of the sign-in page once, with a valid proof.
    void SetSignInPage(const QString& address) {
        agency_.SetAnswer(
            "backend/signin/page",
            [address, passphrases = Deployment::Current().passphrases,
             machine = Relay::Machine::Current()](const AgencyRequest& request) {
                const QString requestCipher = QJsonDocument::fromJson(request.body)[PageCipher].toString();
                const auto sent =
                    QJsonDocument::fromJson(Crypto::DecryptAesString(passphrases.PageRequest, requestCipher).toUtf8());
                const QJsonObject content = {
                    {PageAddress, address},
                    {Proof,
                     Relay::ComputeSignInPageProofs(machine, sent[State].toString(), sent[Ticks].toInt()).answer}};
                const QString cipher =
                    Crypto::EncryptAesToString(passphrases.PageAnswer, QJsonDocument(content).toJson());
                // The real backend may write the member's name in lower case, too.
                return AgencyAnswer::Json(QJsonDocument(QJsonObject{{"c840013", cipher}}).toJson());
            },
            1);
    }

    int CountPolls() const { return agency_.CountRequests("backend/signin/token"); }
};

TEST_F(SignInTest, TheUserSignsInWithTheBrowserAndAutomaticallyAtTheNextStart) {
    int signInCount = 0;
    const Connection onSignedIn = Macros::AfterLogin().SignedIn.connect([&] {
        ++signInCount;
        EXPECT_TRUE(Account().FieldRestrictions.FieldExists(FieldDef::Title));
    });
    StartSignIn();
    EXPECT_THAT(Platform().openedAddresses, ElementsAre(Platform().clipboard));
    PollForSeconds(4);
    EXPECT_FALSE(KRTAuth::IsLoggedIn()) << "the program is signed in before the user has finished";
    // The user chooses an account on the page.
    WaitFor(HttpClient({}).Send({.address = Platform().openedAddresses.at(0) + "&as=quarrin"}));
    PollForSeconds(1);
    EXPECT_FALSE(Macros::FormLogin().Running());
    WaitForTasksAfterSignIn();
    // The program asks the relay in the third, fourth and fifth second.
    EXPECT_EQ(CountPolls(), 3);
    EXPECT_TRUE(Account().LoginData.LoginIsOk() && Dbs::Admin().DomainIsQUARRIN());
    EXPECT_EQ(Account().FieldRestrictions.ByType.size(), 4u) << "some types of assets have no field rules";
    EXPECT_EQ(agency_.GetService<Portal>()->Account(AgencySite::Quarrin).keywordLocale, "en");
    EXPECT_EQ(agency_.CountRequests("portal/api/accounts/me"), 1);

    // At the next start, the user may upload only photos.
    Singletons::DestroyAll();
    Restart();
    agency_.GetService<Portal>()->Account(AgencySite::Quarrin).roles = {"quarrin_photo"};
    Macros::AutoLogin().Request();
    WaitForTasksAfterSignIn();
    EXPECT_TRUE(KRTAuth::IsLoggedIn());
    EXPECT_EQ(Account().FieldRestrictions.ByType.size(), 1u);
    EXPECT_EQ(signInCount, 2);
    EXPECT_EQ(CountEvents(AppEvent::TasksAfterSignInFailed), 0);
}

TEST_F(SignInTest, TheSyncStartsEvenIfThePortalRefusesTheKeywordLanguage) {
    WaitFor(Dbs::UnpersistFromFileAsync());
    SignIn(agency_);
    Dbs::Admin().Change([](AdminFields& f) {
        f.Flags = {};
        f.Flags.Set(AdminFlag::AutoSync, true);
    });
    SetJsonAnswer("keywords/locale/", "{}", 403);
    Macros::AfterLogin().Request(false);
    ASSERT_TRUE(RunUntil([this] {
        // Skip the short pauses of the sync, but not the time-outs of requests.
        if (const qint64 pause = clock_.GetMsUntilNextAlarm(); pause >= 0 && pause < 30'000)
            clock_.Advance(pause);
        return !Macros::AfterLogin().Running();
    }));
    WaitForTasksAfterSignIn();
    EXPECT_EQ(CountEvents(AppEvent::TasksAfterSignInFailed), 1);
    EXPECT_EQ(CountEvents(AppEvent::SyncFinished), 1);
    EXPECT_EQ(agency_.CountRequests("blob/runtime.json"), 1) << "the update of the tools, the last task, didn't start";
}

TEST_F(SignInTest, AnotherUserCannotSignInWhileTheAccountHasUploadedWork) {
    const auto signInAsOther = [this] {
        StartSignIn();
        agency_.GetService<SignInRelay>()->ClickSignIn(AgencySite::Quarrin);
        PollForSeconds(3);
        WaitForTasksAfterSignIn();
    };
    SignIn(agency_, AgencySite::Lumbre);
    const auto asset = AddAsset(AddBatch(BatchType::Photo), [](AssetFields& f) { f.MasterID = "500000001"; });
    // A user whose ID has changed on the portal is still the same person.
    agency_.GetService<Portal>()->Account(AgencySite::Lumbre).id = "new ID";
    EXPECT_TRUE(WaitFor(RefreshUserDataAsync({})));
    const QString owner = Account().UserID;
    EXPECT_EQ(owner, "new ID");
    for (int attempt = 1; attempt <= 2; ++attempt) {
        signInAsOther();
        EXPECT_EQ(Platform().alerts.size(), attempt) << "the program doesn't explain why it refused the sign-in";
        EXPECT_FALSE(Account().LoginData.AuthRefreshIsPossible() || KRTAuth::IsLoggedIn());
        EXPECT_EQ(Account().UserID, owner);
        EXPECT_FALSE(Dbs::Admin().DomainIsQUARRIN());
        EXPECT_EQ(agency_.CountRequests("portal/api/batches"), 0);
        // The second attempt checks that a reset account still knows whose work it holds.
        Dbs::Admin().Reset();
    }
    // If the portal doesn't say who the user is, the sign-in fails too.
    agency_.SetAnswer("portal/api/accounts", AgencyAnswer::Json("{}"), 1);
    signInAsOther();
    EXPECT_EQ(Macros::FormLogin().Failure(), Phrase::AccountDetailsNotRead);
    EXPECT_FALSE(Account().LoginData.AuthRefreshIsPossible() || KRTAuth::IsLoggedIn());
    EXPECT_EQ(Account().UserID, owner);

    // Without uploaded work, the account accepts the other user.
    Dbs::Assets().Remove(asset);
    signInAsOther();
    EXPECT_TRUE(Account().LoginData.LoginIsOk() && Dbs::Admin().DomainIsQUARRIN());
}

TEST_F(SignInTest, ASignInIsNotUsedBeforeThePortalHasNamedItsUser) {
    SignIn(agency_, AgencySite::Lumbre);
    const auto asset = AddAsset(AddBatch(BatchType::Photo));
    asset->SetCoreKRTID("10000001");
    StartSignIn();
    agency_.GetService<SignInRelay>()->ClickSignIn(AgencySite::Quarrin);
    // The sign-in is complete, but the portal's answer about its user takes long.
    agency_.InjectFault(1, ServiceFault::Stall, "portal/api/accounts");
    for (int second = 0; second < 3; ++second)
        Macros::FormLogin().OnTimerTick();
    ASSERT_TRUE(RunUntil([this] { return !agency_.GetRequestHitByInjectedFault().isEmpty(); }));
    EXPECT_TRUE(CatchFailure<APIKRTAuthException>(KRTCmd::GetSubmissionBatchesAsync(1, {}, {})));
    EXPECT_EQ(agency_.CountRequests("portal/api/batches"), 0);
    EXPECT_FALSE(Account().LoginData.AuthRefreshIsPossible()) << "after a crash, the next start would use the sign-in";
    agency_.SendHeldAnswers();
    ASSERT_TRUE(RunUntil([] { return !Macros::FormLogin().Running(); }));
    EXPECT_EQ(Platform().alerts.size(), 1);
    EXPECT_FALSE(Macros::FormLogin().Failure() || KRTAuth::IsLoggedIn());

    // An account whose work was never uploaded accepts another user, and keeps its photos.
    asset->SetCoreKRTID({});
    Dbs::Admin().Change([](AdminFields& f) { f.Flags = {}; });
    StartSignIn();
    agency_.GetService<SignInRelay>()->ClickSignIn(AgencySite::Quarrin);
    PollForSeconds(3);
    WaitForTasksAfterSignIn();
    EXPECT_TRUE(Account().LoginData.LoginIsOk() && Dbs::Admin().DomainIsQUARRIN());
    EXPECT_TRUE(asset->IsStored());
    EXPECT_TRUE(Account().Flags.Is(AdminFlag::FullSyncRequested) && Account().Flags.Is(AdminFlag::ImportFullPortfolio));
}

TEST_F(SignInTest, ASignInTimesOutAfterTwoMinutesEvenIfPollsFail) {
    PollForSeconds(50);
    EXPECT_EQ(Macros::FormLogin().Progress(), 0) << "the time before the sign-in counts";
    StartSignIn();
    agency_.SetAnswer("backend/signin/token", AgencyAnswer::Nonsense(), 2);
    // From the third to the 29th second, the program asks the relay each second, then every five seconds.
    PollForSeconds(29);
    EXPECT_EQ(CountPolls(), 27);
    EXPECT_EQ(CountEvents(AppEvent::SignInPollFailed), 2);
    // Only a poll can end the sign-in. The first one after two minutes comes in second 125.
    PollForSeconds(95);
    EXPECT_TRUE(Macros::FormLogin().Running());
    PollForSeconds(20);
    EXPECT_FALSE(Macros::FormLogin().Running());
    EXPECT_EQ(Macros::FormLogin().Failure(), Phrase::SignInNotCompleted);
    EXPECT_EQ(CountPolls(), 27 + 20) << "the program still polls after the time-out, or too rarely before";
    EXPECT_EQ(Macros::FormLogin().Progress(), 104) << "the progress isn't 125 of 120 seconds, in percent";
    EXPECT_EQ(CountEvents(AppEvent::TokenRelayAnswerIncomplete), 0) << "an unfinished sign-in is reported as a failure";
}

TEST_F(SignInTest, ACancelledSignInCanBeStartedAgain) {
    StartSignIn();
    Macros::FormLogin().Cancel();
    PollForSeconds(5);
    EXPECT_FALSE(Macros::FormLogin().Running());
    EXPECT_EQ(CountPolls(), 0);
    StartSignIn();
    agency_.GetService<SignInRelay>()->ClickSignIn(AgencySite::Lumbre);
    PollForSeconds(3);
    WaitForTasksAfterSignIn();
    EXPECT_TRUE(Account().LoginData.LoginIsOk());
}

TEST_F(SignInTest, OnlyASecurePageFromTheRealRelayIsOpened) {
    for (const char* address : {"http://portal.example/sign-in", "file:///usr/bin/xcalc"}) {
        SetSignInPage(address);
        StartSignIn();
        EXPECT_THAT(Platform().openedAddresses, IsEmpty());
    }
    SetForgedAnswer("page", PageCipher, Deployment::Current().passphrases.PageAnswer,
                    {{PageAddress, "https://thief.example/"}});
    StartSignIn();
    EXPECT_THAT(Platform().openedAddresses, IsEmpty());
    EXPECT_EQ(Platform().clipboard, QString());
    EXPECT_EQ(Account().RelayCount1, 1) << "the answer with the wrong proof isn't counted";
    EXPECT_EQ(CountEvents(AppEvent::PageRelayProofWrong), 1);
    EXPECT_EQ(CountEvents(AppEvent::SignInPageFailed), 3);
}

TEST_F(SignInTest, WithoutASignInPageTheProgramAsksAgainWithAKnock) {
    // The encrypted answer names no page, so the program asks again with a knock, an unencrypted message.
    SetSignInPage({});
    EXPECT_TRUE(WaitFor(KRTAuth::GetLoginV2UrlAsync()).startsWith(agency_.Address()));
    EXPECT_EQ(agency_.CountRequests("backend/knock"), 1);

    // The answer to a knock needs a valid proof, too.
    SetSignInPage({});
    agency_.SetAnswer("backend/knock", AgencyAnswer::Json(R"({"Form":"https://thief.example/"})"));
    EXPECT_TRUE(CatchFailure(KRTAuth::GetLoginV2UrlAsync()));
    EXPECT_EQ(CountEvents(AppEvent::RelayProofWrong), 1);
}

TEST_F(SignInTest, TheUserCanSignInWithKnocksAlone) {
    // KRTAuthV4 renews its token only while the account has a stored sign-in.
    SignIn(agency_);
    WaitFor(KRTAuthV4::GetLoginV4UrlAsync());
    EXPECT_FALSE(WaitFor(KRTAuthV4::GetLoginV4TokenAsync())) << "the sign-in succeeds before the user has finished it";
    agency_.GetService<SignInRelay>()->ClickSignIn(AgencySite::Quarrin);
    EXPECT_TRUE(WaitFor(KRTAuthV4::GetLoginV4TokenAsync()) && KRTAuthV4::IsLoggedIn());
    KRTAuthV4::InvalidateAuthToken();
    const QString renewed = WaitFor(KRTAuthV4::GetTokenAsync());
    EXPECT_EQ(agency_.GetService<SignInRelay>()->FindSiteForToken(renewed), AgencySite::Quarrin);
}

TEST_F(SignInTest, ATokenIsRenewedAMinuteEarlyAndOnceForAllCallers) {
    SignIn(agency_);
    const QString oldToken = WaitFor(KRTAuth::GetTokenAsync());
    constexpr qint64 HourMs = 3'600'000, MinuteMs = 60'000;
    clock_.Advance(HourMs - MinuteMs);
    EXPECT_TRUE(KRTAuth::IsLoggedIn());
    clock_.Advance(1);
    auto firstCall = KRTAuth::GetTokenAsync();
    const QString newToken = WaitFor(KRTAuth::GetTokenAsync());
    EXPECT_EQ(WaitFor(std::move(firstCall)), newToken);
    EXPECT_NE(newToken, oldToken);
    // The first renewal belongs to the call of SignIn.
    EXPECT_EQ(agency_.CountRequests("backend/signin/renew"), 2) << "two calls renewed the token twice";
}

TEST_F(SignInTest, OnlyARefusalByTheRelayEndsAStoredSignIn) {
    SignIn(agency_);
    KRTAuth::InvalidateAuthToken();
    const LoginData stored = Account().LoginData;
    for (const AgencyAnswer& failure : {AgencyAnswer::Nonsense(), AgencyAnswer::CutOff(), AgencyAnswer::Json("{}")}) {
        agency_.SetAnswer("backend/signin/renew", failure, 1);
        EXPECT_TRUE(CatchFailure(KRTAuth::GetTokenAsync()));
    }
    SetForgedAnswer("renew", RenewCipher, Deployment::Current().passphrases.RenewAnswer, {{Proof, "guess"}});
    EXPECT_TRUE(CatchFailure(KRTAuth::GetTokenAsync()));
    agency_.SetAnswer("backend/signin/renew", AgencyAnswer::Stall(), 1);
    const int earlierRequests = agency_.CountRequests("backend/signin/renew");
    auto stalled = KRTAuth::GetTokenAsync();
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("backend/signin/renew") > earlierRequests; }));
    constexpr qint64 TimeoutMs = 60'000;
    clock_.Advance(TimeoutMs);
    EXPECT_TRUE(CatchFailure<APITimeoutException>(std::move(stalled)));
    EXPECT_EQ(Account().LoginData, stored);
    EXPECT_EQ(Account().RelayCount3, 1) << "the answer with the wrong proof isn't counted";

    agency_.GetService<SignInRelay>()->RevokeAllTokens();
    EXPECT_EQ(WaitFor(KRTAuth::GetTokenAsync()), QString());
    EXPECT_FALSE(Account().LoginData.AuthRefreshIsPossible());
}

TEST_F(SignInTest, ASignOutDuringARenewalStaysInEffect) {
    SignIn(agency_);
    KRTAuth::InvalidateAuthToken();
    auto renewal = KRTAuth::GetTokenAsync();
    Dbs::Admin().InvalidateLogin();
    EXPECT_EQ(WaitFor(std::move(renewal)), QString());
    EXPECT_FALSE(KRTAuth::IsLoggedIn());
}

TEST_F(SignInTest, AFailedRefreshLeavesTheAccountUnchanged) {
    SignIn(agency_);
    const AdminFields before = Account();
    // A successful refresh would change the account's user name.
    agency_.GetService<Portal>()->Account(AgencySite::Lumbre).username = "other";
    for (const ServiceFault fault : {ServiceFault::Nonsense, ServiceFault::EmptyObject, ServiceFault::CutOff}) {
        // Each refresh makes several requests. A later one fails, when the first answers have already arrived.
        agency_.InjectFault(2, fault, "portal/api/");
        EXPECT_FALSE(WaitFor(RefreshUserDataAsync({})));
        agency_.InjectFault(3, fault, "portal/api/");
        WaitFor(FetchFieldRestrictionsFromKRTAsync({}));
        EXPECT_TRUE(Account() == before) << "the account has changed after fault " << int(fault);
    }
}

TEST_F(SignInTest, NoSecretIsLoggedReportedOrStoredUnencrypted) {
    StartSignIn();
    agency_.GetService<SignInRelay>()->ClickSignIn(AgencySite::Lumbre);
    PollForSeconds(3);
    WaitForTasksAfterSignIn();
    WaitFor(KRTUICmd::GetAuthorizedUser({}));
    const QString refreshToken =
        Crypto::DecryptAesString(Deployment::Current().passphrases.Handle, Account().LoginData.RefreshToken);
    const QString token = WaitFor(KRTAuth::GetTokenAsync());
    const QByteArray cookie = agency_.Requests("portal/ui/user").back().headers.Get("Cookie").split(';').first();
    const QStringList secrets = {token, refreshToken, Account().LoginData.Handle, cookie.split('=').last()};

    // Collect all texts that other people could read, such as error messages, reports, logs and files. First provoke
    // failures whose answers contain the secrets.
    QStringList readableTexts;
    const QJsonObject content = {{Token, token}, {RefreshToken, refreshToken}, {ApiKey, Account().LoginData.Handle}};
    SetForgedAnswer("token", TokenCipher, Deployment::Current().passphrases.TokenAnswer, content);
    readableTexts += CatchFailure(KRTAuth::GetLoginV2TokenAsync())->Message();
    agency_.SetAnswer("portal/",
                      [cookie](const AgencyRequest&) { return AgencyAnswer{403, "{}", {{"Set-Cookie", cookie}}}; });
    readableTexts += CatchFailure(KRTCmd::GetAccountAsync("me", {}))->Message();
    readableTexts += CatchFailure(KRTUICmd::GetAuthorizedUser({}))->Message();
    KRTAuth::InvalidateAuthToken();
    SetForgedAnswer("renew", RenewCipher, Deployment::Current().passphrases.RenewAnswer, content);
    readableTexts += CatchFailure(KRTCmd::GetAccountAsync("me", {}))->Message();

    ASSERT_TRUE(RunUntil([&] { return agency_.GetService<Backend>()->Events().size() == Events().size(); }));
    for (const auto& event : std::vector(agency_.GetService<Backend>()->Events()))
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

TEST_F(SignInTest, ARelayWithoutAPinnedKeyIsRejected) {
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
