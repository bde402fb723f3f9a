#include "StandIn/portal/SimulatedPortal.h"
#include "StandIn/services/SimulatedTokenService.h"
#include "appkit/NSButton.h"
#include "appkit/NSLabel.h"
#include "appkit/NSPopUpButton.h"
#include "appkit/Theme.h"
#include "base/Clock.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "catalogue/Tags.h"
#include "controls/ButtonVM.h"
#include "controls/ContainerVMs.h"
#include "controls/LabelVM.h"
#include "controls/TextFieldVM.h"
#include "desktop/DesktopTest.h"
#include "dialogs/AccountSelectController.h"
#include "dialogs/PreferencesController.h"
#include "operations/Macro_FormLogin.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macro_UpdateRuntime.h"
#include "runtime/Phrase.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "support/SignedIn.h"
#include "sync/Macro_Sync.h"
#include "upload/AssetMetadataWriter.h"
#include "viewmodels/CredentialsCheckVM.h"

#include <QCheckBox>
#include <QDir>
#include <QTabWidget>
#include <gmock/gmock.h>

namespace Velmora {

namespace {

using testing::ElementsAre;

/// Each account has a folder. In every test, the open account is "Account3".
class PreferencesTest : public DesktopTest {
protected:
    PreferencesTest() {
        agency_.RedirectProgramHere();
        agency_.SetAnswer("blob/", AgencyAnswer::Json(R"({"items":{}})"));
    }

    ~PreferencesTest() override {
        Macros::Close();
        Theme::SetDark(false);
        Refs::Phrases().Load("en");
    }

    /// Opens the preferences and runs `act`. Returns true if this has closed the dialog. Otherwise presses Escape.
    bool RunInPreferences(PreferencesTab tab, const std::function<void()>& act) {
        PreferencesController dialog(tab);
        return RunDialog(dialog.Window(), act, [&] { dialog.ShowWindow(); });
    }

    /// Like RunInPreferences, for the dialog that asks at the program's start which account to open.
    bool RunInAccountDialog(const std::function<void()>& act) {
        AccountSelectController dialog;
        return RunDialog(dialog.Window(), act, [&] { dialog.RunModal(); });
    }

    template <typename Widget = QAbstractButton>
    Widget& FindWidget(const char* name) {
        return Find<Widget>(*window_, name);
    }

    QString Text(const char* label) { return FindWidget<QLabel>(label).text(); }

    static void Press(QAbstractButton& button) {
        ASSERT_TRUE(button.isVisible() && button.isEnabled()) << qPrintable(button.objectName() + button.text());
        QTest::keyClick(&button, Qt::Key_Space);
    }

    void Press(const char* name) { Press(FindWidget(name)); }

    void Choose(const char* name, const QString& text) {
        auto& list = FindWidget<NSPopUpButton>(name);
        ASSERT_GE(list.findText(text), 0) << qPrintable(text);
        list.setCurrentIndex(list.findText(text));
    }

    /// Starts a sign-in, and waits until its page has opened in the browser.
    void StartSignIn() {
        Press("verifyCredentialsKRT");
        RunUntil([&] { return !Platform().openedAddresses.isEmpty(); });
    }

    /// Creates the folder of another account, which belongs to this user.
    static void CreateAccount(const QString& dirName, const QString& user) {
        const auto setUser = [](const QString& name) {
            Dbs::Admin().Change([&](AdminFields& f) { f.LoginData.UserName = name; });
        };
        const QString openUser = Account().LoginData.UserName;
        setUser(user);
        WaitFor(Dbs::Admin().PersistToFile());
        const QString folder = Env::DataPath() + '/' + dirName + "/Dbs";
        QDir().mkpath(folder);
        QFile::copy(Dbs::Admin().CurPath(), folder + "/Admin.db");
        setUser(openUser);
    }

    static void CreateDamagedAccount(const QString& dirName) {
        CreateAccount(dirName, "broken");
        constexpr int TruncatedSize = 9;
        QFile::resize(Env::DataPath() + '/' + dirName + "/Dbs/Admin.db", TruncatedSize);
    }

    /// Lets the backend announce a beta version. The latest release is installed already.
    static void AnnounceBetaVersion() {
        Env::Current().LatestVersions = {{1, 0, 0}, DateTime(2026, 1, 1), {1, 1, 0}, DateTime(2026, 2, 1)};
        VL::NotifyLatestSoftVersionChanged();
    }

    static const AdminFields& Account() { return Dbs::Admin().Data(); }

    static const OptionsFields& Settings() { return Dbs::Options().Data(); }

    ManualClock clock_;
    SimulatedAgency agency_;
    QWidget* window_ = nullptr;

private:
    bool RunDialog(QDialog& window, const std::function<void()>& act, const std::function<void()>& run) {
        window_ = &window;
        bool closed = false;
        QTimer::singleShot(0, [&] {
            EXPECT_NO_THROW(act());
            closed = !window.isVisible();
            if (!closed)
                QTest::keyClick(&window, Qt::Key_Escape);
        });
        run();
        return closed;
    }
};

TEST_F(PreferencesTest, AMessageSaysThatASignInCouldNotBeginUntilTheUserTriesAgain) {
    RunInPreferences(PreferencesTab::General, [&] {
        // The program gets the address of the sign-in page from its backend.
        agency_.SetAnswer("backend", AgencyAnswer::Unavailable());
        Press("verifyCredentialsKRT");
        RunUntil([&] { return clock_.Advance(100), !Macros::FormLogin().Running(); });
        EXPECT_EQ(Text("loginStatusTextKRT"), Env::rsc(Phrase::SignInServiceFailed));

        agency_.ClearAnswersAndFaults();
        StartSignIn();
        Press("cancelButtonKRT");
        Macros::FormLogin().PollForSignInOnTimerTick();
        EXPECT_EQ(Text("loginStatusTextKRT"), "") << "the message of the first attempt is still visible";
    });
}

TEST_F(PreferencesTest, ASignInCanBeCancelled) {
    RunInPreferences(PreferencesTab::General, [&] {
        ASSERT_TRUE(QTest::qWaitForWindowActive(window_));
        auto& signIn = FindWidget("verifyCredentialsKRT");
        signIn.setFocus();
        StartSignIn();
        EXPECT_TRUE(FindWidget<QWidget>("loginProgressKRT").isVisible() && !signIn.isVisible());
        Press("cancelButtonKRT");
        Macros::FormLogin().PollForSignInOnTimerTick();
        EXPECT_EQ(Text("loginStatusTextKRT"), "") << "a message says that the sign-in has failed";
        EXPECT_TRUE(signIn.hasFocus()) << "Return doesn't start the next attempt";
    });
}

TEST_F(PreferencesTest, ADoubleClickOnSignInDoesNotCancelIt) {
    // The first click replaces the button by "Cancel", so this button gets the second click and must ignore it.
    RunInPreferences(PreferencesTab::General, [&] {
        StartSignIn();
        // The press of the second click arrives as a double click.
        QTest::mouseDClick(&FindWidget("cancelButtonKRT"), Qt::LeftButton);
        QTest::mouseRelease(&FindWidget("cancelButtonKRT"), Qt::LeftButton);
        // A cancelled sign-in would end now, at the next tick of the program's timer.
        Macros::FormLogin().PollForSignInOnTimerTick();
        EXPECT_TRUE(FindWidget<QWidget>("loginProgressKRT").isVisible()) << "the sign-in has ended";
    });
}

TEST_F(PreferencesTest, AfterTheSignInTheDialogNamesTheUserAndFocusesOk) {
    RunInPreferences(PreferencesTab::General, [&] {
        ASSERT_TRUE(QTest::qWaitForWindowActive(window_));
        FindWidget("verifyCredentialsKRT").setFocus();
        StartSignIn();
        // The user signs in on the page in the browser. The program's timer ticks every second, and from the third tick
        // on, the program asks for the result.
        agency_.GetService<SimulatedSignInRelay>()->SimulateUserSigningIn(AgencySite::Lumbre);
        for (int second = 1; second <= 3; ++second)
            Macros::FormLogin().PollForSignInOnTimerTick();
        // Wait for the last step after a sign-in: the program checks its file store for new vocabularies.
        RunUntil([&] { return agency_.CountRequests("blob/") > 0; });
        const QString name = agency_.GetService<SimulatedPortal>()->Account(AgencySite::Lumbre).username;
        EXPECT_EQ(Text("loginResultKRT"), Env::rsc(Phrase::SignedInAs, name));
        EXPECT_EQ(FindWidget("account0").text(), name + " (Lumbre)") << "the list of accounts doesn't show the user";
        EXPECT_TRUE(FindWidget("ok").hasFocus()) << "the next Space would sign out or open the help";
    });
}

TEST_F(PreferencesTest, TheUserCanSignOut) {
    SignIn(agency_);
    RunInPreferences(PreferencesTab::General, [&] {
        auto& signInOrOut = FindWidget("verifyCredentialsKRT");
        ASSERT_EQ(signInOrOut.text(), Env::rsc(Phrase::SignOut));
        Press(signInOrOut);
        EXPECT_FALSE(KRTAuth::IsLoggedIn() || Account().LoginData.AuthRefreshIsPossible())
            << "the program can still send requests in the user's name";
        EXPECT_EQ(signInOrOut.text(), Env::rsc(Phrase::SignInButton));
    });
}

TEST_F(PreferencesTest, ReturnPressesTheFocusedHelpButton) {
    RunInPreferences(PreferencesTab::General, [&] {
        ASSERT_TRUE(QTest::qWaitForWindowActive(window_));
        FindWidget("helpKRT").setFocus();
        QTest::keyClick(&FindWidget("helpKRT"), Qt::Key_Return);
        ASSERT_FALSE(Platform().openedAddresses.isEmpty());
        EXPECT_EQ(Platform().openedAddresses.last(), Deployment::Current().pages.Help);
        EXPECT_TRUE(window_->isVisible()) << "Return has pressed OK, too";
    });
}

TEST_F(PreferencesTest, OnTheGeneralTabReturnStartsTheSignInIfNobodyIsSignedIn) {
    // The user's name may be known without a sign-in, for example if another computer's data was copied.
    for (const char* userName : {"", "ann"}) {
        Dbs::Admin().Change([&](AdminFields& f) { f.LoginData.UserName = userName; });
        RunInPreferences(PreferencesTab::General, [&] {
            QTest::keyClick(window_, Qt::Key_Return);
            ASSERT_TRUE(RunUntil([&] { return !Platform().openedAddresses.isEmpty(); }))
                << "no sign-in page has opened in the browser for the user name \"" << userName << '"';
            Press("cancelButtonKRT");
            Macros::FormLogin().PollForSignInOnTimerTick();
            Platform().openedAddresses.clear();
        });
    }
}

TEST_F(PreferencesTest, OnOtherTabsReturnClosesTheDialogEvenIfNobodyIsSignedIn) {
    // On the general tab, Return starts the sign-in, whose button isn't visible on the other tabs. The user's name may
    // be known without a sign-in, for example if another computer's data was copied.
    for (const char* userName : {"", "ann"}) {
        Dbs::Admin().Change([&](AdminFields& f) { f.LoginData.UserName = userName; });
        const bool hasClosed = RunInPreferences(PreferencesTab::General, [&] {
            FindWidget<QTabWidget>("tabControl").setCurrentIndex(int(PreferencesTab::Keywords));
            QTest::keyClick(window_, Qt::Key_Return);
        });
        EXPECT_TRUE(hasClosed) << "Return has done something else. User name: \"" << userName << '"';
    }
}

TEST_F(PreferencesTest, ClosingTheDialogSavesAllSettingsAndClosingItAgainKeepsThem) {
    SignIn(agency_);
    int languageChanges = 0;
    const Connection onLanguage = Refs::Phrases().LanguageChanged.connect([&] { ++languageChanges; });
    RunInPreferences(PreferencesTab::General, [&] {
        Choose("keywordLanguage", "Deutsch");
        Choose("uiLanguage", "Türkçe");
        QTest::keyClicks(&FindWidget<NSPopUpButton>("defaultCountry"), "USA");
        Choose("uploadRegion", Options::UploadRegionStr(UploadRegion::Frankfurt));
        // At first, the program copies the files of added photos and illustrations, but not those of videos. The user
        // reverses this for photos and videos.
        Press("copyImages");
        Press("copyVideo");
        // At first, uploaded assets are also submitted. The user switches this off.
        Press("submit");
        FindWidget<QTabWidget>("tabControl").setCurrentIndex(int(PreferencesTab::Advanced));
        Press("darkTheme");
    });

    // Closing the dialog saves what its fields show. So the second time, they must show the saved settings.
    for (const char* when : {"after the changes", "after opening and closing the dialog again"}) {
        SCOPED_TRACE(when);
        EXPECT_EQ(Dbs::Options().KeywordLanguage().Locale, "de");
        EXPECT_EQ(Settings().UILanguage, "tr");
        EXPECT_EQ(languageChanges, 1);
        EXPECT_EQ(Settings().UploadRegion, UploadRegion::Frankfurt);
        EXPECT_TRUE(Dbs::Options().Is(MiscFlag::DarkTheme));
        EXPECT_FALSE(Dbs::Options().Is(MiscFlag::SubmitAfterUpload));
        EXPECT_EQ(Account().ShootCountryMode, ShootCountryMode::Fixed);
        EXPECT_EQ(Account().ShootCountry, Refs::UnitedStates());
        for (const auto type : {BatchType::Photo, BatchType::EditorialPhoto})
            EXPECT_FALSE(Dbs::Admin().CopyFileOnImport(type)) << int(type);
        for (const auto type : {BatchType::Video, BatchType::EditorialVideo})
            EXPECT_TRUE(Dbs::Admin().CopyFileOnImport(type)) << int(type);
        EXPECT_TRUE(Dbs::Admin().CopyFileOnImport(BatchType::Illustration))
            << "the setting for illustrations has changed, too";
        EXPECT_TRUE(RunInPreferences(PreferencesTab::Advanced, [&] { QTest::keyClick(window_, Qt::Key_Return); }));
    }
}

TEST_F(PreferencesTest, TwoSettingsApplyBeforeTheDialogCloses) {
    RunInPreferences(PreferencesTab::General, [&] {
        ASSERT_TRUE(Dbs::Options().Is(MiscFlag::SubmitAfterUpload));
        Press("submit");
        EXPECT_FALSE(Dbs::Options().Is(MiscFlag::SubmitAfterUpload))
            << "a running upload could still submit assets until the dialog closes";
        FindWidget<QTabWidget>("tabControl").setCurrentIndex(int(PreferencesTab::Advanced));
        Press("darkTheme");
        EXPECT_TRUE(Theme::IsDark()) << "the user can't see the dark theme before the dialog closes";
    });
}

TEST_F(PreferencesTest, ANewKeywordLanguageIsSentToThePortalAndItsVocabularyIsDownloadedOnce) {
    SignIn(agency_);
    RunInPreferences(PreferencesTab::General, [&] { Choose("keywordLanguage", "Deutsch"); });
    EXPECT_TRUE(RunUntil([&] {
        return agency_.GetService<SimulatedPortal>()->Account(AgencySite::Lumbre).keywordLocale == "de"
               && !Macros::UpdateRuntime().Running();
    }));
    EXPECT_GT(agency_.CountRequests("blob/"), 0) << "the vocabulary of the new language was not downloaded";

    RunInPreferences(PreferencesTab::General, [] {});
    EXPECT_FALSE(Macros::UpdateRuntime().Running()) << "the vocabulary is downloaded again without a change";
}

TEST_F(PreferencesTest, AfterAChangeOfTheKeywordLanguageTheProgramLooksUpAllKeywordsWithoutAMeaning) {
    // The agency's vocabulary has neither of these keywords. The Upload page warns about such keywords, but only after
    // the program has looked them up. After a change of the language, none of them counts as looked up.
    const QString lookedUpBefore = "tidewatch", neverLookedUp = "qwzx";
    SignIn(agency_);
    const auto asset = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    asset->Change([&](AssetFields& f) {
        for (const QString& text : {lookedUpBefore, neverLookedUp})
            f.Keywords.Edit().Add(text, true);
    });
    Macros::LookupKeywords().Request({lookedUpBefore});
    ASSERT_TRUE(RunUntil([&] { return Dbs::Tags().ContainsKey(lookedUpBefore); }));

    RunInPreferences(PreferencesTab::General, [&] { Choose("keywordLanguage", "Deutsch"); });
    EXPECT_TRUE(RunUntil([&] { return !AssetMetadataWriter::HasKeywordsToLookUp(*asset); }))
        << "not all keywords were looked up";
    EXPECT_EQ(AssetMetadataWriter::GetUnknownOrAmbiguousKeywords(*asset), QStringList({lookedUpBefore, neverLookedUp}));
}

TEST_F(PreferencesTest, ClosingTheDialogKeepsAPasswordThatItDoesNotShow) {
    Dbs::Admin().SetCredentials(&AdminFields::LUMBRE, "ann", "secret");
    RunInPreferences(PreferencesTab::General, [] {});
    EXPECT_TRUE(Account().LUMBRE.ArePresent());
}

TEST_F(PreferencesTest, EachCheckBoxOfTheKeywordsTabChangesOneSetting) {
    int changes = 0;
    const Connection onChange = Dbs::Admin().KeywordingChanged.connect([&] { ++changes; });
    RunInPreferences(PreferencesTab::Keywords, [] {});
    EXPECT_EQ(changes, 0) << "the settings have changed, although the user hasn't clicked anything";

    // The settings are stored as bits. Each check box changes one bit, either of the kinds of suggestions that the user
    // wants or of other options.
    const struct {
        Phrase title;
        qint32 kindBit = 0;
        qint32 optionBit = 0;
    } cases[] = {
        {.title = Phrase::Suggestions, .kindBit = 0x1},
        {.title = Phrase::VisualSuggestions, .kindBit = 0x2},
        {.title = Phrase::ColorSuggestionsLabel, .kindBit = 0x100},
        {.title = Phrase::Age, .kindBit = 0x4},
        {.title = Phrase::WomenAndGirls, .kindBit = 0x8},
        {.title = Phrase::MenAndBoys, .kindBit = 0x10},
        {.title = Phrase::NumberOfPeople, .kindBit = 0x20},
        {.title = Phrase::Composition, .kindBit = 0x40},
        {.title = Phrase::Viewpoint, .kindBit = 0x80},
        {.title = Phrase::ImageTechnique, .kindBit = 0x20000},
        {.title = Phrase::VideoTechnique, .kindBit = 0x10000},
        {.title = Phrase::PositiveEmotions, .kindBit = 0x40000},
        {.title = Phrase::NegativeEmotions, .kindBit = 0x80000},
        {.title = Phrase::Pandemic, .kindBit = 0x200},
        {.title = Phrase::ShowPopularity, .optionBit = 0x1},
        {.title = Phrase::UseMoreButtons, .optionBit = 0x2},
    };

    for (const auto& [title, kindBit, optionBit] : cases) {
        const KeywordSuggestions before = Account().KeywordSuggestions;
        RunInPreferences(PreferencesTab::Keywords, [&] {
            for (auto* box : window_->findChildren<QCheckBox*>())
                if (box->text() == Env::rsc(title))
                    Press(*box);
        });
        const KeywordSuggestions expected{before.TypeBank ^ kindBit, before.OptionBank ^ optionBit};
        EXPECT_EQ(Account().KeywordSuggestions, expected) << Env::rsc(title).toStdString();
    }
    EXPECT_EQ(changes, int(std::size(cases))) << "not every click has been reported as one change";
}

TEST_F(PreferencesTest, AResetNeedsAConfirmationThatNamesTheAccount) {
    Dbs::Options().Change([](OptionsFields& f) { f.UploadRegion = UploadRegion::Frankfurt; });
    // By default, the test answers questions with no.
    const bool hasClosed = RunInPreferences(PreferencesTab::Advanced, [&] { Press("clearPreferences"); });
    EXPECT_FALSE(hasClosed);
    ASSERT_EQ(Platform().questions.size(), 1);
    EXPECT_TRUE(Platform().questions[0].contains("Not set up yet (Account3)"))
        << "the question doesn't say which account it is about";
    EXPECT_EQ(Settings().UploadRegion, UploadRegion::Frankfurt) << "the settings were reset without a confirmation";
}

TEST_F(PreferencesTest, AResetRestoresTheDefaultSettingsAndTheClosingDialogKeepsThem) {
    // When the dialog closes, it saves what its fields show. So they must not show the old settings any more.
    Dbs::Options().Change([](OptionsFields& f) { f.UploadRegion = UploadRegion::Frankfurt; });
    Dbs::Options().Set(MiscFlag::DarkTheme, true);
    Dbs::Admin().SetCopyFileOnImport(BatchType::Video, true);
    Dbs::Admin().Change([](AdminFields& f) { f.KeywordSuggestions = {0, 0}; });
    const bool confirmsReset = true;
    Platform().answers = {confirmsReset};
    const bool hasClosed = RunInPreferences(PreferencesTab::Advanced, [&] { Press("clearPreferences"); });
    EXPECT_TRUE(hasClosed);
    EXPECT_EQ(Settings().UploadRegion, OptionsFields().UploadRegion);
    EXPECT_FALSE(Dbs::Options().Is(MiscFlag::DarkTheme));
    EXPECT_EQ(Account().ImportFlags, AdminFields().ImportFlags);
    EXPECT_EQ(Account().KeywordSuggestions, KeywordSuggestions());
}

TEST_F(PreferencesTest, AButtonShowsTheDataFolder) {
    RunInPreferences(PreferencesTab::Advanced, [&] { Press("openLocalDbsDir"); });
    EXPECT_THAT(Platform().openedPaths, ElementsAre(Env::DataPath()));
}

TEST_F(PreferencesTest, TheQuestionBeforeDeletingDataNamesTheOpenAccount) {
    // The user can select another account for the next start. That one isn't open, so its data isn't deleted. In this
    // test, "Account3" is open, and the user selects "Account4".
    SignIn(agency_);
    Env::CreateAccountDir("Account4");
    RunInPreferences(PreferencesTab::Advanced, [&] {
        const bool isOpenAccountFirst = Env::ListAccountDirNames().indexOf("Account3") == 0;
        const auto& openAccount = FindWidget(isOpenAccountFirst ? "account0" : "account1");
        auto& otherAccount = FindWidget(isOpenAccountFirst ? "account1" : "account0");
        Press(otherAccount);
        Press("clearLocalDbs");
        EXPECT_EQ(Platform().questions, QStringList(Env::rsc(Phrase::AskDeleteDataOfAccount, openAccount.text())));
    });
}

TEST_F(PreferencesTest, DeletingTheLocalDataAlsoDeletesTheSignIn) {
    SignIn(agency_);
    Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    Dbs::Admin().SetCopyFileOnImport(BatchType::Video, true);
    const bool confirmsDeletion = true;
    Platform().answers = {confirmsDeletion};
    const bool hasClosed = RunInPreferences(PreferencesTab::Advanced, [&] {
        Press("clearLocalDbs");
        EXPECT_FALSE(FindWidget("clearLocalDbs").isEnabled()) << "the user could start a second deletion";
        // A request gets a new token for the portal just before the data is deleted. The token must be deleted, too.
        EXPECT_NE(WaitFor(KRTAuth::GetTokenAsync()), QString());
        clock_.Advance(2000);
        EXPECT_TRUE(RunUntil([this] { return !window_ || !window_->isVisible(); }));
    });
    EXPECT_TRUE(hasClosed);
    EXPECT_EQ(Dbs::Batches().Count(), 0);
    EXPECT_EQ(Account().ImportFlags, AdminFields().ImportFlags) << "the account still has its old settings";
    EXPECT_TRUE(Dbs::Admin().MemberConfigNeeded()) << "the program doesn't ask the user to sign in again";
    EXPECT_TRUE(RunUntil([] { return !KRTAuth::IsLoggedIn(); }));
    EXPECT_EQ(WaitFor(KRTAuth::GetTokenAsync()), QString()) << "the program can still get a token for the portal";
}

TEST_F(PreferencesTest, ImportingThePortfolioStartsASyncUnlessOneIsRunning) {
    SignIn(agency_);
    // The portal doesn't answer, so the first sync is still running when the user presses the button again.
    agency_.SetAnswer("portal/api/", AgencyAnswer::Stall());
    const bool confirmsImport = true;
    Platform().answers = {confirmsImport};
    EXPECT_TRUE(RunInPreferences(PreferencesTab::Advanced, [&] { Press("importPortfolio"); }));
    EXPECT_TRUE(Macros::Sync().Running());
    EXPECT_TRUE(Account().Flags.Is(AdminFlag::ImportFullPortfolio)) << "the sync won't import the portfolio";

    EXPECT_TRUE(RunInPreferences(PreferencesTab::Advanced, [&] { Press("importPortfolio"); }));
    EXPECT_THAT(Platform().alerts, ElementsAre(Env::rsc(Phrase::SyncIsRunning)));
    EXPECT_EQ(Platform().questions.size(), 1) << "the program asks again, although it can't start another sync";
}

TEST_F(PreferencesTest, ABetaVersionIsOfferedAsSoonAsTheUserChoosesBetas) {
    RunInPreferences(PreferencesTab::Updates, [&] {
        EXPECT_FALSE(FindWidget("updateOpenDownloadPage").isEnabled());
        AnnounceBetaVersion();
        EXPECT_EQ(Text("updateStatus"), Env::rsc(Phrase::YouHaveLatestVersion));
        Press("updateCheckBeta");
        EXPECT_TRUE(Settings().UpdateCheckBeta);
        EXPECT_EQ(Text("updateStatus"), Env::rsc(Phrase::NewVersionAvailable));
        EXPECT_TRUE(Text("updateDetails").contains("1.1.0"));
    });
}

TEST_F(PreferencesTest, TheUpdateButtonOpensTheDownloadPageAndEndsTheProgram) {
    RunInPreferences(PreferencesTab::Updates, [&] {
        AnnounceBetaVersion();
        Press("updateCheckBeta");
        Press("updateOpenDownloadPage");
    });
    EXPECT_THAT(Platform().openedAddresses, ElementsAre(Deployment::Current().pages.Download));
    EXPECT_EQ(Platform().exits, 1);
}

TEST_F(PreferencesTest, AMessageSaysWhetherTheServiceAcceptsAUserNameAndPassword) {
    QLineEdit name, password;
    NSButton verify;
    QProgressBar progress;
    NSLabel result;
    TextFieldVM nameVM(name), passwordVM(password);
    ButtonVM verifyVM(verify);
    ProgressBarVM progressVM(progress);
    LabelVM resultVM(result);
    CredentialsCheckVM check(QRNKey::SecondBrand, {nameVM, passwordVM, verifyVM, progressVM, resultVM});
    check.Load();
    const auto checkPassword = [&](const QString& typedPassword) {
        name.setText(QString(" ") + SimulatedTokenService::User);
        password.setText(typedPassword);
        verify.click();
        RunUntil([&] { return verify.isEnabled(); });
        return result.text();
    };
    EXPECT_EQ(checkPassword("  "), Env::rsc(Phrase::EnterUserNameAndPassword)) << "spaces count as a password";
    EXPECT_EQ(checkPassword(SimulatedTokenService::Password),
              Env::rsc(Phrase::SignedInAs, QString(SimulatedTokenService::User)));
    agency_.SetAnswer("auth/", AgencyAnswer::Json(R"({"error":"access_denied"})"));
    EXPECT_EQ(checkPassword("guess"), Env::rsc(Phrase::SignInWasRefused));
}

TEST_F(PreferencesTest, TheDialogFitsOnASmallScreenWithEightAccounts) {
    // The dialog shows at most eight accounts. Create more.
    for (int number = 4; number < 13; ++number)
        Env::CreateAccountDir("Account" + QString::number(number));
    RunInPreferences(PreferencesTab::Advanced, [&] {
        EXPECT_TRUE(FindWidget("account7").isVisible()) << "the eighth account isn't shown";
        constexpr int ScreenWidth = 1024, ScreenHeightWithoutTitleBar = 610;
        EXPECT_LE(window_->width(), ScreenWidth);
        EXPECT_LE(window_->height(), ScreenHeightWithoutTitleBar);
    });
}

TEST_F(PreferencesTest, AnAccountCanBeAddedOnlyIfAllOthersAreSetUp) {
    // An account is set up when the user has signed in once.
    RunInPreferences(PreferencesTab::Advanced, [&] {
        for (const char* control : {"addAccount", "restart", "showAtStartup"})
            EXPECT_FALSE(FindWidget(control).isEnabled()) << control;
    });
    SignIn(agency_);
    RunInPreferences(PreferencesTab::Advanced, [&] {
        Press("addAccount");
        EXPECT_EQ(FindWidget("account1").text(), Env::rsc(Phrase::NotSetUpYet));
        EXPECT_FALSE(FindWidget("addAccount").isEnabled())
            << "a third account can be added before the second is set up";
    });
}

TEST_F(PreferencesTest, TabVisitsTheAccountsAndTheirOptionsBeforeOk) {
    SignIn(agency_);
    RunInPreferences(PreferencesTab::Advanced, [&] {
        Press("addAccount");
        FindWidget("account0").setFocus();
        for (const char* expected : {"account1", "showAtStartup", "restart", "ok"}) {
            QTest::keyClick(window_->focusWidget(), Qt::Key_Tab);
            EXPECT_EQ(window_->focusWidget()->objectName(), expected);
        }
    });
}

TEST_F(PreferencesTest, TheProgramRestartsWithAnAddedAccount) {
    // The open account is Account3.
    SignIn(agency_);
    RunInPreferences(PreferencesTab::Advanced, [&] {
        Press("addAccount");
        Press("showAtStartup");
        Press("restart");
        EXPECT_EQ(Platform().restarts, 1);
        EXPECT_THAT(Env::ListAccountDirNames(), ElementsAre("Account3", "Account4"));
    });
    EXPECT_EQ(Settings().ActiveAccountDirName, "Account4") << "the next start will open another account";
    EXPECT_TRUE(Dbs::Options().Is(MiscFlag::ShowAccountSelectAtStartup));
}

TEST_F(PreferencesTest, TheChoiceToAskForTheAccountStaysWhileTheOtherAccountIsMissing) {
    // The folder of the other account may be on a disk that isn't connected now. With only one account, there is
    // nothing to choose, so this check box is disabled and unchecked.
    SignIn(agency_);
    Dbs::Options().Set(MiscFlag::ShowAccountSelectAtStartup, true);
    RunInPreferences(PreferencesTab::Advanced, [&] {
        EXPECT_FALSE(FindWidget("showAtStartup").isEnabled());
        Press("ok");
    });
    EXPECT_TRUE(Dbs::Options().Is(MiscFlag::ShowAccountSelectAtStartup));
}

TEST_F(PreferencesTest, TheAccountDialogListsAllAccountsEvenADamagedOne) {
    CreateDamagedAccount("Account4");
    CreateAccount("Account5", "R&D");
    RunInAccountDialog([&] {
        // Buttons show "&&" as "&".
        EXPECT_TRUE(RunUntil([&] { return FindWidget("account2").text() == "R&&D"; }));
        EXPECT_EQ(FindWidget("account1").text(), Env::rsc(Phrase::AccountUnreadable));
        EXPECT_FALSE(FindWidget("account3").isVisible()) << "the dialog shows more than three accounts";
    });
}

TEST_F(PreferencesTest, TheAccountDialogStoresAChoiceOnlyIfTheUserConfirmsIt) {
    // When the program starts, this dialog asks which account to open. "Account3" was open last.
    CreateAccount("Account4", "ann");
    CreateAccount("Account5", "bob");
    const auto selectAccountOfBob = [&] {
        // The dialog has a button for each account.
        const char* thirdButton = "account2";
        EXPECT_TRUE(RunUntil([&] { return FindWidget(thirdButton).text() == "bob"; }));
        Press(thirdButton);
        EXPECT_TRUE(FindWidget(thirdButton).property("active").toBool()) << "the account isn't shown as selected";
    };
    const auto pressReturn = [&] { QTest::keyClick(window_->focusWidget(), Qt::Key_Return); };

    // RunInAccountDialog closes the dialog with Escape if the user hasn't confirmed a choice.
    RunInAccountDialog(selectAccountOfBob);
    EXPECT_EQ(Settings().ActiveAccountDirName, "Account3") << "a choice was stored, although Escape has cancelled it";
    EXPECT_TRUE(RunInAccountDialog(pressReturn));
    EXPECT_EQ(Settings().ActiveAccountDirName, "Account3")
        << "without another choice, Return hasn't chosen the account that was open last";
    EXPECT_TRUE(RunInAccountDialog([&] {
        selectAccountOfBob();
        pressReturn();
    }));
    EXPECT_EQ(Settings().ActiveAccountDirName, "Account5");
    EXPECT_EQ(Platform().restarts, 0) << "the program restarts, although it has just been started";
}

TEST_F(PreferencesTest, AnAddedAccountIsCreatedOnlyIfItIsChosen) {
    // When the program starts, a dialog asks which account to open. The user adds an account, but then opens an
    // existing one. No folder "Account6" may be left, or it would appear as another account at the next start.
    //
    // An account can be added only if the user has signed in to all others. A damaged account is no obstacle, because
    // nobody can sign in to it. So set a user's name for "Account3", which every test has.
    Dbs::Admin().Change([](AdminFields& f) { f.LoginData.UserName = "me"; });
    CreateDamagedAccount("Account4");
    CreateAccount("Account5", "ann");
    EXPECT_TRUE(RunInAccountDialog([&] {
        // The dialog has a button for each account, also for the damaged one. They are numbered from 0.
        const char* buttonOfAccount5 = "account2";
        EXPECT_TRUE(RunUntil([&] { return FindWidget(buttonOfAccount5).text() == "ann"; }));
        Press("addAccount");
        Press(buttonOfAccount5);
        QTest::keyClick(window_->focusWidget(), Qt::Key_Return);
    }));
    EXPECT_THAT(Env::ListAccountDirNames(), ElementsAre("Account3", "Account4", "Account5"))
        << "the account that the user hasn't chosen was created";
}

} // namespace

} // namespace Velmora
