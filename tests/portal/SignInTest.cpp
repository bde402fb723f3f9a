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
        agency_.Answer("blob/", AgencyAnswer::Json(R"({"items":{}})"));
    }

    ~SignInTest() override { Macros::Close(); }

    void OpenPage() {
        Platform().browsed.clear();
        Macros::FormLogin().Request();
        ASSERT_TRUE(RunUntil([&] { return !Platform().browsed.isEmpty() || !Macros::FormLogin().Running(); }));
    }

    /// So many seconds, each with the time for its poll to be answered.
    void Tick(int seconds) {
        for (; seconds > 0; --seconds) {
            Macros::FormLogin().OnTimerTick();
            ASSERT_TRUE(RunUntil([] { return !Macros::FormLogin().IsPolling(); }));
        }
    }

    static void AwaitWhatFollows() {
        ASSERT_TRUE(RunUntil([] {
            return !Macros::AutoLogin().Running() && !Macros::AfterLogin().Running()
                   && !Macros::UpdateRuntime().Running();
        }));
    }

    /// Somebody who has the passphrase answers a step with this bundle.
    void Forge(const QString& step, const char* cipherName, const QString& passphrase, const QJsonObject& bundle) {
        const QString cipher = Crypto::EncryptAesToString(passphrase, QJsonDocument(bundle).toJson());
        agency_.Answer("backend/signin/" + step,
                       AgencyAnswer::Json(QJsonDocument(QJsonObject{{cipherName, cipher}}).toJson()), 1);
    }

    /// The relay names this page, with a right proof.
    void NamePage(const QString& address) {
        agency_.Answer(
            "backend/signin/page",
            [address, words = Deployment::Current().passphrases,
             machine = Relay::Machine::Here()](const AgencyRequest& request) {
                const QString sent = QJsonDocument::fromJson(request.body)["C840013"].toString();
                const auto asked = QJsonDocument::fromJson(Crypto::DecryptAesString(words.PageRequest, sent).toUtf8());
                const QJsonObject bundle = {
                    {"F4", address},
                    {"F15", Relay::PageProofs(machine, asked["F1"].toString(), asked["F14"].toInt()).answer}};
                const QString cipher = Crypto::EncryptAesToString(words.PageAnswer, QJsonDocument(bundle).toJson());
                // The backend is not particular about case.
                return AgencyAnswer::Json(QJsonDocument(QJsonObject{{"c840013", cipher}}).toJson());
            },
            1);
    }

    int Polls() const { return agency_.CountOf("backend/signin/token"); }
};

TEST_F(SignInTest, ThroughTheBrowserAndByItselfAtTheNextStart) {
    int told = 0;
    const Connection onSignedIn = Macros::AfterLogin().SignedIn.connect([&] {
        ++told;
        EXPECT_TRUE(Account().FieldRestrictions.FieldExists(FieldDef::Title));
    });
    OpenPage();
    EXPECT_THAT(Platform().browsed, ElementsAre(Platform().clipboard));
    Tick(4);
    EXPECT_FALSE(KRTAuth::IsLoggedIn());
    Await(HttpClient({}).Send({.address = Platform().browsed.at(0) + "&as=quarrin"}));
    Tick(1);
    EXPECT_FALSE(Macros::FormLogin().Running());
    AwaitWhatFollows();
    EXPECT_EQ(Polls(), 3);
    EXPECT_TRUE(Account().LoginData.LoginIsOk() && Dbs::Admin().DomainIsQUARRIN());
    EXPECT_EQ(Account().FieldRestrictions.ByType.size(), 4u);
    EXPECT_EQ(agency_.The<Portal>()->Account(AgencySite::Quarrin).locale, "en");
    EXPECT_EQ(agency_.CountOf("portal/api/accounts/me"), 1);

    Singletons::DropAll();
    Restart();
    agency_.The<Portal>()->Account(AgencySite::Quarrin).roles = {"quarrin_photo"};
    Macros::AutoLogin().Request();
    AwaitWhatFollows();
    EXPECT_TRUE(KRTAuth::IsLoggedIn());
    EXPECT_EQ(Account().FieldRestrictions.ByType.size(), 1u);
    EXPECT_EQ(told, 2);
    EXPECT_EQ(CountOf(AppEvent::AfterSignInFailed), 0);
}

TEST_F(SignInTest, TheSyncFollowsThoughThePortalCannotBeToldTheKeywordLanguage) {
    Await(Dbs::UnpersistFromFileAsync());
    SignIn(agency_);
    Dbs::Admin().Change([](AdminFields& f) {
        f.Flags = {};
        f.Flags.Set(AdminFlag::AutoSync, true);
    });
    Say("keywords/locale/", "{}", 403);
    Macros::AfterLogin().Request(false);
    ASSERT_TRUE(RunUntil([this] {
        // The sync pauses between its requests.
        if (const qint64 due = clock_.NextDue(); due >= 0 && due < 30'000)
            clock_.Advance(due);
        return !Macros::AfterLogin().Running();
    }));
    AwaitWhatFollows();
    EXPECT_EQ(CountOf(AppEvent::AfterSignInFailed), 1);
    EXPECT_EQ(CountOf(AppEvent::SyncFinished), 1);
    EXPECT_EQ(agency_.CountOf("blob/runtime.json"), 1);
}

TEST_F(SignInTest, AnotherContributorNeedsAnAccountOfTheirOwn) {
    const auto signInAsOther = [this] {
        OpenPage();
        agency_.The<SignInRelay>()->ClickSignIn(AgencySite::Quarrin);
        Tick(3);
        AwaitWhatFollows();
    };
    SignIn(agency_, AgencySite::Lumbre);
    const auto asset = AddAsset(AddBatch(BatchType::Photo), [](AssetFields& f) { f.MasterID = "500000001"; });
    agency_.The<Portal>()->Account(AgencySite::Lumbre).id = "renumbered";
    EXPECT_TRUE(Await(RefreshUserDataAsync({})));
    const QString owner = Account().UserID;
    EXPECT_EQ(owner, "renumbered");
    for (int refusals = 1; refusals <= 2; ++refusals) {
        signInAsOther();
        EXPECT_EQ(Platform().alerts.size(), refusals);
        EXPECT_FALSE(Account().LoginData.AuthRefreshIsPossible() || KRTAuth::IsLoggedIn());
        EXPECT_EQ(Account().UserID, owner);
        EXPECT_FALSE(Dbs::Admin().DomainIsQUARRIN());
        EXPECT_EQ(agency_.CountOf("portal/api/batches"), 0);
        Dbs::Admin().Reset();
    }
    // Who it is can't be asked.
    agency_.Answer("portal/api/accounts", AgencyAnswer::Json("{}"), 1);
    signInAsOther();
    EXPECT_EQ(Macros::FormLogin().Failure(), Phrase::AccountNotRead);
    EXPECT_FALSE(Account().LoginData.AuthRefreshIsPossible() || KRTAuth::IsLoggedIn());
    EXPECT_EQ(Account().UserID, owner);

    Dbs::Assets().Remove(asset);
    signInAsOther();
    EXPECT_TRUE(Account().LoginData.LoginIsOk() && Dbs::Admin().DomainIsQUARRIN());
}

TEST_F(SignInTest, NobodyUsesASignInBeforeThePortalHasToldWhoseItIs) {
    SignIn(agency_, AgencySite::Lumbre);
    const auto asset = AddAsset(AddBatch(BatchType::Photo));
    asset->SetCoreKRTID("10000001");
    OpenPage();
    agency_.The<SignInRelay>()->ClickSignIn(AgencySite::Quarrin);
    agency_.Disturb(1, Trouble::Stall, "portal/api/accounts");
    for (int second = 0; second < 3; ++second)
        Macros::FormLogin().OnTimerTick();
    ASSERT_TRUE(RunUntil([this] { return !agency_.Disturbed().isEmpty(); }));
    EXPECT_TRUE(FailureOf<APIKRTAuthException>(KRTCmd::GetSubmissionBatchesAsync(1, {}, {})));
    EXPECT_EQ(agency_.CountOf("portal/api/batches"), 0);
    EXPECT_FALSE(Account().LoginData.AuthRefreshIsPossible()) << "After a kill the next start would use it";
    agency_.Release();
    ASSERT_TRUE(RunUntil([] { return !Macros::FormLogin().Running(); }));
    EXPECT_EQ(Platform().alerts.size(), 1);
    EXPECT_FALSE(Macros::FormLogin().Failure() || KRTAuth::IsLoggedIn());

    // Whoever signed in as the wrong person first keeps the photos that the agency never had.
    asset->SetCoreKRTID({});
    Dbs::Admin().Change([](AdminFields& f) { f.Flags = {}; });
    OpenPage();
    agency_.The<SignInRelay>()->ClickSignIn(AgencySite::Quarrin);
    Tick(3);
    AwaitWhatFollows();
    EXPECT_TRUE(Account().LoginData.LoginIsOk() && Dbs::Admin().DomainIsQUARRIN());
    EXPECT_TRUE(asset->IsStored());
    EXPECT_TRUE(Account().Flags.Is(AdminFlag::FullSyncRequested) && Account().Flags.Is(AdminFlag::ImportFullPortfolio));
}

TEST_F(SignInTest, WaitsTwoMinutesWhateverAPollComesTo) {
    Tick(50);
    EXPECT_EQ(Macros::FormLogin().Progress(), 0);
    OpenPage();
    agency_.Answer("backend/signin/token", AgencyAnswer::Nonsense(), 2);
    Tick(29);
    EXPECT_EQ(Polls(), 27);
    EXPECT_EQ(CountOf(AppEvent::SignInPollFailed), 2);
    Tick(95);
    EXPECT_TRUE(Macros::FormLogin().Running());
    Tick(20);
    EXPECT_FALSE(Macros::FormLogin().Running());
    EXPECT_EQ(Macros::FormLogin().Failure(), Phrase::SignInNotCompleted);
    EXPECT_EQ(Polls(), 27 + 20);
    EXPECT_EQ(Macros::FormLogin().Progress(), 104);
    EXPECT_EQ(CountOf(AppEvent::TokenRelayAnswerIncomplete), 0) << "the user just isn't done yet";
}

TEST_F(SignInTest, CancelEndsTheWaitAndAnotherCanBegin) {
    OpenPage();
    Macros::FormLogin().Cancel();
    Tick(5);
    EXPECT_FALSE(Macros::FormLogin().Running());
    EXPECT_EQ(Polls(), 0);
    OpenPage();
    agency_.The<SignInRelay>()->ClickSignIn(AgencySite::Lumbre);
    Tick(3);
    AwaitWhatFollows();
    EXPECT_TRUE(Account().LoginData.LoginIsOk());
}

TEST_F(SignInTest, OnlyASecurePageOfTheTrueRelayIsOpened) {
    for (const char* address : {"http://portal.example/sign-in", "file:///usr/bin/xcalc"}) {
        NamePage(address);
        OpenPage();
        EXPECT_THAT(Platform().browsed, IsEmpty());
    }
    Forge("page", "C840013", Deployment::Current().passphrases.PageAnswer, {{"F4", "https://thief.example/"}});
    OpenPage();
    EXPECT_THAT(Platform().browsed, IsEmpty());
    EXPECT_EQ(Platform().clipboard, QString());
    EXPECT_EQ(Account().RelayCount1, 1);
    EXPECT_EQ(CountOf(AppEvent::PageRelayProofWrong), 1);
    EXPECT_EQ(CountOf(AppEvent::SignInPageFailed), 3);
}

TEST_F(SignInTest, WithoutAPageItKnocks) {
    NamePage({});
    EXPECT_TRUE(Await(KRTAuth::GetLoginV2UrlAsync()).startsWith(agency_.Address()));
    EXPECT_EQ(agency_.CountOf("backend/knock"), 1);

    NamePage({});
    agency_.Answer("backend/knock", AgencyAnswer::Json(R"({"Form":"https://thief.example/"})"));
    EXPECT_TRUE(FailureOf(KRTAuth::GetLoginV2UrlAsync()));
    EXPECT_EQ(CountOf(AppEvent::RelayProofWrong), 1);
}

TEST_F(SignInTest, KnocksAloneSignInToo) {
    SignIn(agency_);
    Await(KRTAuthV4::GetLoginV4UrlAsync());
    EXPECT_FALSE(Await(KRTAuthV4::GetLoginV4TokenAsync()));
    agency_.The<SignInRelay>()->ClickSignIn(AgencySite::Quarrin);
    EXPECT_TRUE(Await(KRTAuthV4::GetLoginV4TokenAsync()) && KRTAuthV4::IsLoggedIn());
    KRTAuthV4::InvalidateAuthToken();
    const QString renewed = Await(KRTAuthV4::GetTokenAsync());
    EXPECT_EQ(agency_.The<SignInRelay>()->HolderOf(renewed), AgencySite::Quarrin);
}

TEST_F(SignInTest, ATokenIsRenewedAMinuteEarlyAndOnceForAll) {
    SignIn(agency_);
    const QString first = Await(KRTAuth::GetTokenAsync());
    clock_.Advance(3540'000);
    EXPECT_TRUE(KRTAuth::IsLoggedIn());
    clock_.Advance(1);
    auto one = KRTAuth::GetTokenAsync();
    const QString other = Await(KRTAuth::GetTokenAsync());
    EXPECT_EQ(Await(std::move(one)), other);
    EXPECT_NE(other, first);
    EXPECT_EQ(agency_.CountOf("backend/signin/renew"), 2) << "the first was that of the sign-in";
}

TEST_F(SignInTest, OnlyTheRelaysOwnNoEndsAStoredSignIn) {
    SignIn(agency_);
    KRTAuth::InvalidateAuthToken();
    const LoginData stored = Account().LoginData;
    for (const AgencyAnswer& trouble : {AgencyAnswer::Nonsense(), AgencyAnswer::CutOff(), AgencyAnswer::Json("{}")}) {
        agency_.Answer("backend/signin/renew", trouble, 1);
        EXPECT_TRUE(FailureOf(KRTAuth::GetTokenAsync()));
    }
    Forge("renew", "C035959", Deployment::Current().passphrases.RenewAnswer, {{"F15", "guess"}});
    EXPECT_TRUE(FailureOf(KRTAuth::GetTokenAsync()));
    agency_.Answer("backend/signin/renew", AgencyAnswer::Stall(), 1);
    auto stalled = KRTAuth::GetTokenAsync();
    ASSERT_TRUE(RunUntil([&] { return agency_.CountOf("backend/signin/renew") == 6; }));
    clock_.Advance(60'000);
    EXPECT_TRUE(FailureOf<APITimeoutException>(std::move(stalled)));
    EXPECT_EQ(Account().LoginData, stored);
    EXPECT_EQ(Account().RelayCount3, 1);

    agency_.The<SignInRelay>()->RevokeAll();
    EXPECT_EQ(Await(KRTAuth::GetTokenAsync()), QString());
    EXPECT_FALSE(Account().LoginData.AuthRefreshIsPossible());
}

TEST_F(SignInTest, ARenewalUnderWayDoesNotUndoASignOut) {
    SignIn(agency_);
    KRTAuth::InvalidateAuthToken();
    auto renewal = KRTAuth::GetTokenAsync();
    Dbs::Admin().InvalidateLogin();
    EXPECT_EQ(Await(std::move(renewal)), QString());
    EXPECT_FALSE(KRTAuth::IsLoggedIn());
}

TEST_F(SignInTest, AFailedRefreshLeavesTheAccountAsItWas) {
    SignIn(agency_);
    const AdminFields before = Account();
    agency_.The<Portal>()->Account(AgencySite::Lumbre).username = "other";
    for (const Trouble trouble : {Trouble::Nonsense, Trouble::EmptyObject, Trouble::CutOff}) {
        agency_.Disturb(2, trouble, "portal/api/");
        EXPECT_FALSE(Await(RefreshUserDataAsync({})));
        agency_.Disturb(3, trouble, "portal/api/");
        Await(FetchFieldRestrictionsFromKRTAsync({}));
        EXPECT_TRUE(Account() == before) << int(trouble);
    }
}

TEST_F(SignInTest, NoSecretIsLoggedReportedOrStoredInTheClear) {
    OpenPage();
    agency_.The<SignInRelay>()->ClickSignIn(AgencySite::Lumbre);
    Tick(3);
    AwaitWhatFollows();
    Await(KRTUICmd::GetAuthorizedUser({}));
    const QString handle =
        Crypto::DecryptAesString(Deployment::Current().passphrases.Handle, Account().LoginData.RefreshToken);
    const QString token = Await(KRTAuth::GetTokenAsync());
    const QByteArray cookie = agency_.Requests("portal/ui/user").back().headers.Get("Cookie").split(';').first();
    const QStringList secrets = {token, handle, Account().LoginData.Handle, cookie.split('=').last()};

    QStringList seen;
    const QJsonObject bundle = {{"F6", token}, {"F7", handle}, {"F10", Account().LoginData.Handle}};
    Forge("token", "C942611", Deployment::Current().passphrases.TokenAnswer, bundle);
    seen += FailureOf(KRTAuth::GetLoginV2TokenAsync())->Message();
    agency_.Answer("portal/",
                   [cookie](const AgencyRequest&) { return AgencyAnswer{403, "{}", {{"Set-Cookie", cookie}}}; });
    seen += FailureOf(KRTCmd::GetAccountAsync("me", {}))->Message();
    seen += FailureOf(KRTUICmd::GetAuthorizedUser({}))->Message();
    KRTAuth::InvalidateAuthToken();
    Forge("renew", "C035959", Deployment::Current().passphrases.RenewAnswer, bundle);
    seen += FailureOf(KRTCmd::GetAccountAsync("me", {}))->Message();

    ASSERT_TRUE(RunUntil([&] { return agency_.The<Backend>()->Events().size() == Events().size(); }));
    for (const auto& event : std::vector(agency_.The<Backend>()->Events()))
        seen += event.content;
    seen += Platform().logged + Platform().alerts;
    Restart();
    ASSERT_TRUE(Account().LoginData.LoginIsOk());
    for (QDirIterator files(Folder(), {"*.db*"}, QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
        QFile file(files.next());
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        seen += QString::fromLatin1(InflateFile(file.readAll()));
    }
    for (const QString& secret : secrets) {
        ASSERT_GT(secret.size(), 8);
        EXPECT_THAT(seen.filter(secret), IsEmpty());
    }
}

TEST_F(SignInTest, TheRelayMustHaveAPinnedKey) {
    const auto secure = agency_.ListenSecurely();
    qputenv("SSL_CERT_FILE", QFile::encodeName(secure.certificatePath));
    const auto untrust = qScopeGuard([] { qunsetenv("SSL_CERT_FILE"); });
    const auto reaches = [&](const QStringList& pins) {
        Deployment pinned = Deployment::Current();
        pinned.addresses.Backend = pinned.addresses.BackendFallback = secure.address + "backend/";
        pinned.pins = pins;
        Deployment::Use(pinned);
        Singletons::DropAll();
        return !FailureOf(KRTAuth::GetLoginV2UrlAsync());
    };
    const QString other = QByteArray(32, 'x').toBase64();
    EXPECT_TRUE(reaches({other, secure.pin}));
    EXPECT_FALSE(reaches({other}));
    EXPECT_EQ(agency_.CountOf("backend/signin/page"), 1);
}

} // namespace

} // namespace Velmora
