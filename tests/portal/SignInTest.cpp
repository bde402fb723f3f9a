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

class SignInTest : public PortalTest {
protected:
    SignInTest() {
        Macros::Init();
        // The tools and the vocabulary are large, and not the point here.
        agency_.SetAnswer("blob/", AgencyAnswer::Json(R"({"items":{}})"));
    }

    ~SignInTest() override { Macros::Close(); }

    void OpenPage() {
        Platform().openedAddresses.clear();
        Macros::FormLogin().Request();
        ASSERT_TRUE(RunUntil([&] { return !Platform().openedAddresses.isEmpty() || !Macros::FormLogin().Running(); }));
    }

    /// So many seconds, each with the time for its poll to be answered.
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

    /// Somebody who has the passphrase answers a step with this bundle.
    void SetForgedAnswer(const QString& step, const char* cipherName, const QString& passphrase,
                         const QJsonObject& bundle) {
        const QString cipher = Crypto::EncryptAesToString(passphrase, QJsonDocument(bundle).toJson());
        agency_.SetAnswer("backend/signin/" + step,
                          AgencyAnswer::Json(QJsonDocument(QJsonObject{{cipherName, cipher}}).toJson()), 1);
    }

    /// The relay names this page, with a right proof.
    void SetSignInPage(const QString& address) {
        agency_.SetAnswer(
            "backend/signin/page",
            [address, words = Deployment::Current().passphrases,
             machine = Relay::Machine::Current()](const AgencyRequest& request) {
                const QString sent = QJsonDocument::fromJson(request.body)["C840013"].toString();
                const auto asked = QJsonDocument::fromJson(Crypto::DecryptAesString(words.PageRequest, sent).toUtf8());
                const QJsonObject bundle = {
                    {"F4", address},
                    {"F15", Relay::ComputePageProofs(machine, asked["F1"].toString(), asked["F14"].toInt()).answer}};
                const QString cipher = Crypto::EncryptAesToString(words.PageAnswer, QJsonDocument(bundle).toJson());
                // The backend is not particular about case.
                return AgencyAnswer::Json(QJsonDocument(QJsonObject{{"c840013", cipher}}).toJson());
            },
            1);
    }

    int Polls() const { return agency_.CountRequests("backend/signin/token"); }
};

TEST_F(SignInTest, TheUserSignsInWithTheBrowserAndAutomaticallyAtTheNextStart) {
    int told = 0;
    const Connection onSignedIn = Macros::AfterLogin().SignedIn.connect([&] {
        ++told;
        EXPECT_TRUE(Account().FieldRestrictions.FieldExists(FieldDef::Title));
    });
    OpenPage();
    EXPECT_THAT(Platform().openedAddresses, ElementsAre(Platform().clipboard));
    PollForSeconds(4);
    EXPECT_FALSE(KRTAuth::IsLoggedIn());
    WaitFor(HttpClient({}).Send({.address = Platform().openedAddresses.at(0) + "&as=quarrin"}));
    PollForSeconds(1);
    EXPECT_FALSE(Macros::FormLogin().Running());
    WaitForTasksAfterSignIn();
    EXPECT_EQ(Polls(), 3);
    EXPECT_TRUE(Account().LoginData.LoginIsOk() && Dbs::Admin().DomainIsQUARRIN());
    EXPECT_EQ(Account().FieldRestrictions.ByType.size(), 4u);
    EXPECT_EQ(agency_.GetService<Portal>()->Account(AgencySite::Quarrin).keywordLocale, "en");
    EXPECT_EQ(agency_.CountRequests("portal/api/accounts/me"), 1);

    Singletons::DestroyAll();
    Restart();
    agency_.GetService<Portal>()->Account(AgencySite::Quarrin).roles = {"quarrin_photo"};
    Macros::AutoLogin().Request();
    WaitForTasksAfterSignIn();
    EXPECT_TRUE(KRTAuth::IsLoggedIn());
    EXPECT_EQ(Account().FieldRestrictions.ByType.size(), 1u);
    EXPECT_EQ(told, 2);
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
        // The sync pauses between its requests.
        if (const qint64 due = clock_.GetMsUntilNextAlarm(); due >= 0 && due < 30'000)
            clock_.Advance(due);
        return !Macros::AfterLogin().Running();
    }));
    WaitForTasksAfterSignIn();
    EXPECT_EQ(CountEvents(AppEvent::TasksAfterSignInFailed), 1);
    EXPECT_EQ(CountEvents(AppEvent::SyncFinished), 1);
    EXPECT_EQ(agency_.CountRequests("blob/runtime.json"), 1);
}

TEST_F(SignInTest, AnotherContributorCannotSignInWhileTheAccountHasUploadedWork) {
    const auto signInAsOther = [this] {
        OpenPage();
        agency_.GetService<SignInRelay>()->ClickSignIn(AgencySite::Quarrin);
        PollForSeconds(3);
        WaitForTasksAfterSignIn();
    };
    SignIn(agency_, AgencySite::Lumbre);
    const auto asset = AddAsset(AddBatch(BatchType::Photo), [](AssetFields& f) { f.MasterID = "500000001"; });
    agency_.GetService<Portal>()->Account(AgencySite::Lumbre).id = "renumbered";
    EXPECT_TRUE(WaitFor(RefreshUserDataAsync({})));
    const QString owner = Account().UserID;
    EXPECT_EQ(owner, "renumbered");
    for (int refusals = 1; refusals <= 2; ++refusals) {
        signInAsOther();
        EXPECT_EQ(Platform().alerts.size(), refusals);
        EXPECT_FALSE(Account().LoginData.AuthRefreshIsPossible() || KRTAuth::IsLoggedIn());
        EXPECT_EQ(Account().UserID, owner);
        EXPECT_FALSE(Dbs::Admin().DomainIsQUARRIN());
        EXPECT_EQ(agency_.CountRequests("portal/api/batches"), 0);
        Dbs::Admin().Reset();
    }
    // Who it is can't be asked.
    agency_.SetAnswer("portal/api/accounts", AgencyAnswer::Json("{}"), 1);
    signInAsOther();
    EXPECT_EQ(Macros::FormLogin().Failure(), Phrase::AccountDetailsNotRead);
    EXPECT_FALSE(Account().LoginData.AuthRefreshIsPossible() || KRTAuth::IsLoggedIn());
    EXPECT_EQ(Account().UserID, owner);

    Dbs::Assets().Remove(asset);
    signInAsOther();
    EXPECT_TRUE(Account().LoginData.LoginIsOk() && Dbs::Admin().DomainIsQUARRIN());
}

TEST_F(SignInTest, ASignInIsNotUsedBeforeThePortalHasNamedItsUser) {
    SignIn(agency_, AgencySite::Lumbre);
    const auto asset = AddAsset(AddBatch(BatchType::Photo));
    asset->SetCoreKRTID("10000001");
    OpenPage();
    agency_.GetService<SignInRelay>()->ClickSignIn(AgencySite::Quarrin);
    agency_.InjectFault(1, ServiceFault::Stall, "portal/api/accounts");
    for (int second = 0; second < 3; ++second)
        Macros::FormLogin().OnTimerTick();
    ASSERT_TRUE(RunUntil([this] { return !agency_.GetFaultyRequest().isEmpty(); }));
    EXPECT_TRUE(CatchFailure<APIKRTAuthException>(KRTCmd::GetSubmissionBatchesAsync(1, {}, {})));
    EXPECT_EQ(agency_.CountRequests("portal/api/batches"), 0);
    EXPECT_FALSE(Account().LoginData.AuthRefreshIsPossible()) << "After a kill the next start would use it";
    agency_.SendHeldAnswers();
    ASSERT_TRUE(RunUntil([] { return !Macros::FormLogin().Running(); }));
    EXPECT_EQ(Platform().alerts.size(), 1);
    EXPECT_FALSE(Macros::FormLogin().Failure() || KRTAuth::IsLoggedIn());

    // Whoever signed in as the wrong person first keeps the photos that the agency never had.
    asset->SetCoreKRTID({});
    Dbs::Admin().Change([](AdminFields& f) { f.Flags = {}; });
    OpenPage();
    agency_.GetService<SignInRelay>()->ClickSignIn(AgencySite::Quarrin);
    PollForSeconds(3);
    WaitForTasksAfterSignIn();
    EXPECT_TRUE(Account().LoginData.LoginIsOk() && Dbs::Admin().DomainIsQUARRIN());
    EXPECT_TRUE(asset->IsStored());
    EXPECT_TRUE(Account().Flags.Is(AdminFlag::FullSyncRequested) && Account().Flags.Is(AdminFlag::ImportFullPortfolio));
}

TEST_F(SignInTest, ASignInTimesOutAfterTwoMinutesEvenIfPollsFail) {
    PollForSeconds(50);
    EXPECT_EQ(Macros::FormLogin().Progress(), 0);
    OpenPage();
    agency_.SetAnswer("backend/signin/token", AgencyAnswer::Nonsense(), 2);
    PollForSeconds(29);
    EXPECT_EQ(Polls(), 27);
    EXPECT_EQ(CountEvents(AppEvent::SignInPollFailed), 2);
    PollForSeconds(95);
    EXPECT_TRUE(Macros::FormLogin().Running());
    PollForSeconds(20);
    EXPECT_FALSE(Macros::FormLogin().Running());
    EXPECT_EQ(Macros::FormLogin().Failure(), Phrase::SignInNotCompleted);
    EXPECT_EQ(Polls(), 27 + 20);
    EXPECT_EQ(Macros::FormLogin().Progress(), 104);
    EXPECT_EQ(CountEvents(AppEvent::TokenRelayAnswerIncomplete), 0) << "the user just isn't done yet";
}

TEST_F(SignInTest, ACancelledSignInCanBeStartedAgain) {
    OpenPage();
    Macros::FormLogin().Cancel();
    PollForSeconds(5);
    EXPECT_FALSE(Macros::FormLogin().Running());
    EXPECT_EQ(Polls(), 0);
    OpenPage();
    agency_.GetService<SignInRelay>()->ClickSignIn(AgencySite::Lumbre);
    PollForSeconds(3);
    WaitForTasksAfterSignIn();
    EXPECT_TRUE(Account().LoginData.LoginIsOk());
}

TEST_F(SignInTest, OnlyASecurePageFromTheRealRelayIsOpened) {
    for (const char* address : {"http://portal.example/sign-in", "file:///usr/bin/xcalc"}) {
        SetSignInPage(address);
        OpenPage();
        EXPECT_THAT(Platform().openedAddresses, IsEmpty());
    }
    SetForgedAnswer("page", "C840013", Deployment::Current().passphrases.PageAnswer,
                    {{"F4", "https://thief.example/"}});
    OpenPage();
    EXPECT_THAT(Platform().openedAddresses, IsEmpty());
    EXPECT_EQ(Platform().clipboard, QString());
    EXPECT_EQ(Account().RelayCount1, 1);
    EXPECT_EQ(CountEvents(AppEvent::PageRelayProofWrong), 1);
    EXPECT_EQ(CountEvents(AppEvent::SignInPageFailed), 3);
}

TEST_F(SignInTest, WithoutASignInPageTheProgramAsksAgainWithAKnock) {
    SetSignInPage({});
    EXPECT_TRUE(WaitFor(KRTAuth::GetLoginV2UrlAsync()).startsWith(agency_.Address()));
    EXPECT_EQ(agency_.CountRequests("backend/knock"), 1);

    SetSignInPage({});
    agency_.SetAnswer("backend/knock", AgencyAnswer::Json(R"({"Form":"https://thief.example/"})"));
    EXPECT_TRUE(CatchFailure(KRTAuth::GetLoginV2UrlAsync()));
    EXPECT_EQ(CountEvents(AppEvent::RelayProofWrong), 1);
}

TEST_F(SignInTest, TheUserCanSignInWithKnocksAlone) {
    SignIn(agency_);
    WaitFor(KRTAuthV4::GetLoginV4UrlAsync());
    EXPECT_FALSE(WaitFor(KRTAuthV4::GetLoginV4TokenAsync()));
    agency_.GetService<SignInRelay>()->ClickSignIn(AgencySite::Quarrin);
    EXPECT_TRUE(WaitFor(KRTAuthV4::GetLoginV4TokenAsync()) && KRTAuthV4::IsLoggedIn());
    KRTAuthV4::InvalidateAuthToken();
    const QString renewed = WaitFor(KRTAuthV4::GetTokenAsync());
    EXPECT_EQ(agency_.GetService<SignInRelay>()->FindSiteForToken(renewed), AgencySite::Quarrin);
}

TEST_F(SignInTest, ATokenIsRenewedAMinuteEarlyAndOnceForAllCallers) {
    SignIn(agency_);
    const QString first = WaitFor(KRTAuth::GetTokenAsync());
    clock_.Advance(3540'000);
    EXPECT_TRUE(KRTAuth::IsLoggedIn());
    clock_.Advance(1);
    auto one = KRTAuth::GetTokenAsync();
    const QString other = WaitFor(KRTAuth::GetTokenAsync());
    EXPECT_EQ(WaitFor(std::move(one)), other);
    EXPECT_NE(other, first);
    EXPECT_EQ(agency_.CountRequests("backend/signin/renew"), 2) << "the first was that of the sign-in";
}

TEST_F(SignInTest, OnlyARefusalByTheRelayEndsAStoredSignIn) {
    SignIn(agency_);
    KRTAuth::InvalidateAuthToken();
    const LoginData stored = Account().LoginData;
    for (const AgencyAnswer& trouble : {AgencyAnswer::Nonsense(), AgencyAnswer::CutOff(), AgencyAnswer::Json("{}")}) {
        agency_.SetAnswer("backend/signin/renew", trouble, 1);
        EXPECT_TRUE(CatchFailure(KRTAuth::GetTokenAsync()));
    }
    SetForgedAnswer("renew", "C035959", Deployment::Current().passphrases.RenewAnswer, {{"F15", "guess"}});
    EXPECT_TRUE(CatchFailure(KRTAuth::GetTokenAsync()));
    agency_.SetAnswer("backend/signin/renew", AgencyAnswer::Stall(), 1);
    auto stalled = KRTAuth::GetTokenAsync();
    ASSERT_TRUE(RunUntil([&] { return agency_.CountRequests("backend/signin/renew") == 6; }));
    clock_.Advance(60'000);
    EXPECT_TRUE(CatchFailure<APITimeoutException>(std::move(stalled)));
    EXPECT_EQ(Account().LoginData, stored);
    EXPECT_EQ(Account().RelayCount3, 1);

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
    agency_.GetService<Portal>()->Account(AgencySite::Lumbre).username = "other";
    for (const ServiceFault trouble : {ServiceFault::Nonsense, ServiceFault::EmptyObject, ServiceFault::CutOff}) {
        agency_.InjectFault(2, trouble, "portal/api/");
        EXPECT_FALSE(WaitFor(RefreshUserDataAsync({})));
        agency_.InjectFault(3, trouble, "portal/api/");
        WaitFor(FetchFieldRestrictionsFromKRTAsync({}));
        EXPECT_TRUE(Account() == before) << int(trouble);
    }
}

TEST_F(SignInTest, NoSecretIsLoggedReportedOrStoredUnencrypted) {
    OpenPage();
    agency_.GetService<SignInRelay>()->ClickSignIn(AgencySite::Lumbre);
    PollForSeconds(3);
    WaitForTasksAfterSignIn();
    WaitFor(KRTUICmd::GetAuthorizedUser({}));
    const QString handle =
        Crypto::DecryptAesString(Deployment::Current().passphrases.Handle, Account().LoginData.RefreshToken);
    const QString token = WaitFor(KRTAuth::GetTokenAsync());
    const QByteArray cookie = agency_.Requests("portal/ui/user").back().headers.Get("Cookie").split(';').first();
    const QStringList secrets = {token, handle, Account().LoginData.Handle, cookie.split('=').last()};

    QStringList seen;
    const QJsonObject bundle = {{"F6", token}, {"F7", handle}, {"F10", Account().LoginData.Handle}};
    SetForgedAnswer("token", "C942611", Deployment::Current().passphrases.TokenAnswer, bundle);
    seen += CatchFailure(KRTAuth::GetLoginV2TokenAsync())->Message();
    agency_.SetAnswer("portal/",
                      [cookie](const AgencyRequest&) { return AgencyAnswer{403, "{}", {{"Set-Cookie", cookie}}}; });
    seen += CatchFailure(KRTCmd::GetAccountAsync("me", {}))->Message();
    seen += CatchFailure(KRTUICmd::GetAuthorizedUser({}))->Message();
    KRTAuth::InvalidateAuthToken();
    SetForgedAnswer("renew", "C035959", Deployment::Current().passphrases.RenewAnswer, bundle);
    seen += CatchFailure(KRTCmd::GetAccountAsync("me", {}))->Message();

    ASSERT_TRUE(RunUntil([&] { return agency_.GetService<Backend>()->Events().size() == Events().size(); }));
    for (const auto& event : std::vector(agency_.GetService<Backend>()->Events()))
        seen += event.content;
    seen += Platform().logged + Platform().alerts;
    Restart();
    ASSERT_TRUE(Account().LoginData.LoginIsOk());
    for (QDirIterator files(GetTempPath(), {"*.db*"}, QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
        QFile file(files.next());
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        seen += QString::fromLatin1(InflateFile(file.readAll()));
    }
    for (const QString& secret : secrets) {
        ASSERT_GT(secret.size(), 8);
        EXPECT_THAT(seen.filter(secret), IsEmpty());
    }
}

TEST_F(SignInTest, ARelayWithoutAPinnedKeyIsRejected) {
    const auto secure = agency_.ListenSecurely();
    qputenv("SSL_CERT_FILE", QFile::encodeName(secure.certificatePath));
    const auto untrust = qScopeGuard([] { qunsetenv("SSL_CERT_FILE"); });
    const auto reaches = [&](const QStringList& pins) {
        Deployment pinned = Deployment::Current();
        pinned.addresses.Backend = pinned.addresses.BackendFallback = secure.address + "backend/";
        pinned.pins = pins;
        Deployment::SetCurrent(pinned);
        Singletons::DestroyAll();
        return !CatchFailure(KRTAuth::GetLoginV2UrlAsync());
    };
    const QString other = QByteArray(32, 'x').toBase64();
    EXPECT_TRUE(reaches({other, secure.pin}));
    EXPECT_FALSE(reaches({other}));
    EXPECT_EQ(agency_.CountRequests("backend/signin/page"), 1);
}

} // namespace

} // namespace Velmora
