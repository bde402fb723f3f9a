#include "StandIn/portal/Portal.h"
#include "StandIn/services/TokenService.h"
#include "appkit/NSButton.h"
#include "appkit/NSLabel.h"
#include "appkit/NSPopUpButton.h"
#include "appkit/Theme.h"
#include "base/Clock.h"
#include "catalogue/Refs.h"
#include "controls/ButtonVM.h"
#include "controls/ContainerVMs.h"
#include "controls/LabelVM.h"
#include "controls/TextFieldVM.h"
#include "desktop/DesktopTest.h"
#include "dialogs/AccountSelectController.h"
#include "dialogs/PreferencesController.h"
#include "operations/Macro_FormLogin.h"
#include "operations/Macro_UpdateRuntime.h"
#include "runtime/Phrase.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "support/SignedIn.h"
#include "sync/Macro_Sync.h"
#include "viewmodels/CredentialsCheckVM.h"

#include <QCheckBox>
#include <QDir>
#include <QTabWidget>
#include <gmock/gmock.h>

namespace Velmora {

namespace {

using testing::ElementsAre;

class PreferencesTest : public DesktopTest {
protected:
    PreferencesTest() {
        agency_.RedirectClients();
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

    /// Creates the folder of another account, which belongs to this user.
    static void CreateAccount(const QString& dirName, const QString& user) {
        Dbs::Admin().Change([&](AdminFields& f) { f.LoginData.UserName = user; });
        WaitFor(Dbs::Admin().PersistToFile());
        const QString folder = Env::DataPath() + '/' + dirName + "/Dbs";
        QDir().mkpath(folder);
        QFile::copy(Dbs::Admin().CurPath(), folder + "/Admin.db");
    }

    static const AdminFields& Account() { return Dbs::Admin().Data(); }

    static const OptionsFields& Settings() { return Dbs::Options().Data(); }

    ManualClock clock_;
    AgencyServer agency_;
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

TEST_F(PreferencesTest, AMessageSaysThatASignInCouldNotBegin) {
    RunInPreferences(PreferencesTab::General, [&] {
        agency_.SetAnswer("backend", AgencyAnswer::Unavailable());
        Press("verifyCredentialsKRT");
        RunUntil([&] { return clock_.Advance(100), !Macros::FormLogin().Running(); });
        EXPECT_EQ(Text("loginStatusTextKRT"), Env::rsc(Phrase::SignInServiceFailed));

        agency_.ClearAnswersAndFaults();
        Press("verifyCredentialsKRT");
        RunUntil([&] { return !Platform().openedAddresses.isEmpty(); });
        Press("cancelButtonKRT");
        Macros::FormLogin().OnTimerTick();
        EXPECT_EQ(Text("loginStatusTextKRT"), "");
    });
}

TEST_F(PreferencesTest, TheUserCanCancelASignInSignInAndSignOut) {
    RunInPreferences(PreferencesTab::General, [&] {
        ASSERT_TRUE(QTest::qWaitForWindowActive(window_));
        FindWidget("verifyCredentialsKRT").setFocus();
        Press("verifyCredentialsKRT");
        EXPECT_TRUE(FindWidget<QWidget>("loginProgressKRT").isVisible()
                    && !FindWidget("verifyCredentialsKRT").isVisible());
        RunUntil([&] { return !Platform().openedAddresses.isEmpty(); });
        // The user double-clicks Sign In. The first click replaces this button by Cancel, so Cancel gets the second
        // click and must ignore it.
        QTest::mouseDClick(&FindWidget("cancelButtonKRT"), Qt::LeftButton);
        QTest::mouseRelease(&FindWidget("cancelButtonKRT"), Qt::LeftButton);
        Macros::FormLogin().OnTimerTick();
        EXPECT_TRUE(FindWidget<QWidget>("loginProgressKRT").isVisible());
        Press("cancelButtonKRT");
        Macros::FormLogin().OnTimerTick();
        EXPECT_EQ(Text("loginStatusTextKRT"), "");
        EXPECT_TRUE(FindWidget("verifyCredentialsKRT").hasFocus());

        Press("verifyCredentialsKRT");
        RunUntil([&] { return Platform().openedAddresses.size() == 2; });
        agency_.GetService<SignInRelay>()->ClickSignIn(AgencySite::Lumbre);
        for (int second = 0; second < 3; ++second)
            Macros::FormLogin().OnTimerTick();
        RunUntil([&] { return agency_.CountRequests("blob/") > 0; });
        const QString name = agency_.GetService<Portal>()->Account(AgencySite::Lumbre).username;
        EXPECT_EQ(Text("loginResultKRT"), Env::rsc(Phrase::SignedInAs, name));
        EXPECT_TRUE(FindWidget("ok").hasFocus()) << "the next Space would sign out or open the help";
        EXPECT_EQ(FindWidget("account0").text(), name + " (Lumbre)");

        Press("verifyCredentialsKRT");
        EXPECT_FALSE(KRTAuth::IsLoggedIn() || Account().LoginData.AuthRefreshIsPossible());
        EXPECT_EQ(FindWidget("verifyCredentialsKRT").text(), Env::rsc(Phrase::SignInButton));
        QTest::keyClick(&FindWidget("helpKRT"), Qt::Key_Return);
        EXPECT_EQ(Platform().openedAddresses.last(), Deployment::Current().pages.Help);
        EXPECT_TRUE(window_->isVisible()) << "Return has pressed OK instead of the focused Help button";
    });
}

TEST_F(PreferencesTest, BeforeTheSignInReturnStartsItOnTheGeneralTabAndClosesTheDialogOnOtherTabs) {
    // The user's name may be known without a sign-in, for example if another computer's data was copied.
    for (const char* userName : {"", "ann"}) {
        Dbs::Admin().Change([&](AdminFields& f) { f.LoginData.UserName = userName; });
        EXPECT_TRUE(RunInPreferences(PreferencesTab::General, [&] {
            QTest::keyClick(window_, Qt::Key_Return);
            ASSERT_TRUE(RunUntil([&] { return !Platform().openedAddresses.isEmpty(); })) << userName;
            Press("cancelButtonKRT");
            Macros::FormLogin().OnTimerTick();
            Platform().openedAddresses.clear();
            FindWidget<QTabWidget>("tabControl").setCurrentIndex(int(PreferencesTab::Keywords));
            QTest::keyClick(window_, Qt::Key_Return);
        }));
    }
}

TEST_F(PreferencesTest, ClosingTheDialogSavesAllSettingsAndReopeningShowsThem) {
    SignIn(agency_);
    Dbs::Admin().SetCredentials(&AdminFields::LUMBRE, "old", "secret");
    int languageChanges = 0;
    const Connection onLanguage = Refs::Phrases().LanguageChanged.connect([&] { ++languageChanges; });
    RunInPreferences(PreferencesTab::General, [&] {
        Choose("keywordLanguage", "Deutsch");
        Choose("uiLanguage", "Türkçe");
        QTest::keyClicks(&FindWidget<NSPopUpButton>("defaultCountry"), "USA");
        Choose("uploadRegion", Options::UploadRegionStr(UploadRegion::Frankfurt));
        for (const char* box : {"copyImages", "copyVideo", "submit"})
            Press(box);
        EXPECT_FALSE(Dbs::Options().Is(MiscFlag::SubmitAfterUpload))
            << "a running upload could still submit assets until the dialog closes";
        FindWidget<QTabWidget>("tabControl").setCurrentIndex(int(PreferencesTab::Advanced));
        Press("darkTheme");
        EXPECT_TRUE(Theme::IsDark());
    });
    const auto checkSavedSettings = [&] {
        EXPECT_EQ(Dbs::Options().KeywordLanguage().Locale, "de");
        EXPECT_EQ(Settings().UILanguage, "tr");
        EXPECT_EQ(Settings().UploadRegion, UploadRegion::Frankfurt);
        EXPECT_TRUE(Dbs::Options().Is(MiscFlag::DarkTheme) && !Dbs::Options().Is(MiscFlag::SubmitAfterUpload));
        EXPECT_EQ(Account().ShootCountryMode, ShootCountryMode::Fixed);
        EXPECT_EQ(Account().ShootCountry, Refs::UnitedStates());
        EXPECT_THAT(Account().ImportFlags, ElementsAre(0, 0, 1, 1, 1));
        EXPECT_TRUE(Account().LUMBRE.ArePresent());
        EXPECT_EQ(languageChanges, 1);
    };
    checkSavedSettings();
    EXPECT_TRUE(RunUntil([&] {
        return agency_.GetService<Portal>()->Account(AgencySite::Lumbre).keywordLocale == "de"
               && !Macros::UpdateRuntime().Running();
    }));
    EXPECT_GT(agency_.CountRequests("blob/"), 0) << "the vocabulary of the new language was not downloaded";

    EXPECT_TRUE(RunInPreferences(PreferencesTab::General, [&] { QTest::keyClick(window_, Qt::Key_Return); }));
    checkSavedSettings();
    EXPECT_FALSE(Macros::UpdateRuntime().Running()) << "the vocabulary is downloaded again without a change";
}

TEST_F(PreferencesTest, EachCheckBoxOfTheKeywordsTabChangesOneSetting) {
    int changes = 0;
    const Connection onChange = Dbs::Admin().KeywordingChanged.connect([&] { ++changes; });
    RunInPreferences(PreferencesTab::Keywords, [] {});
    EXPECT_EQ(changes, 0);

    // Each check box changes one bit, either of the kinds of suggestions or of the options.
    const struct {
        Phrase title;
        qint32 typeBit;
        qint32 optionBit;
    } cases[] = {
        {Phrase::Suggestions, 0x1, 0},
        {Phrase::VisualSuggestions, 0x2, 0},
        {Phrase::ColorSuggestionsLabel, 0x100, 0},
        {Phrase::Age, 0x4, 0},
        {Phrase::WomenAndGirls, 0x8, 0},
        {Phrase::MenAndBoys, 0x10, 0},
        {Phrase::NumberOfPeople, 0x20, 0},
        {Phrase::Composition, 0x40, 0},
        {Phrase::Viewpoint, 0x80, 0},
        {Phrase::ImageTechnique, 0x20000, 0},
        {Phrase::VideoTechnique, 0x10000, 0},
        {Phrase::PositiveEmotions, 0x40000, 0},
        {Phrase::NegativeEmotions, 0x80000, 0},
        {Phrase::Pandemic, 0x200, 0},
        {Phrase::ShowPopularity, 0, 0x1},
        {Phrase::UseMoreButtons, 0, 0x2},
    };

    for (const auto& [title, typeBit, optionBit] : cases) {
        const KeywordSuggestions before = Account().KeywordSuggestions;
        RunInPreferences(PreferencesTab::Keywords, [&] {
            for (auto* box : window_->findChildren<QCheckBox*>())
                if (box->text() == Env::rsc(title))
                    Press(*box);
        });
        EXPECT_EQ(Account().KeywordSuggestions,
                  (KeywordSuggestions{before.TypeBank ^ typeBit, before.OptionBank ^ optionBit}))
            << Env::rsc(title).toStdString();
    }
    EXPECT_EQ(changes, int(std::size(cases)));
}

TEST_F(PreferencesTest, ClosingTheDialogKeepsTheSettingsOfAReset) {
    Dbs::Options().Change([](OptionsFields& f) { f.UploadRegion = UploadRegion::Frankfurt; });
    Dbs::Options().Set(MiscFlag::DarkTheme, true);
    Dbs::Admin().SetCopyFileOnImport(BatchType::Video, true);
    Dbs::Admin().Change([](AdminFields& f) { f.KeywordSuggestions = {0, 0}; });
    EXPECT_FALSE(RunInPreferences(PreferencesTab::Advanced, [&] { Press("clearPreferences"); }));
    EXPECT_EQ(Settings().UploadRegion, UploadRegion::Frankfurt);
    EXPECT_TRUE(Platform().questions[0].contains("Not set up yet (Account3)"))
        << "the question doesn't say which account it is about";

    Platform().answers = {true};
    EXPECT_TRUE(RunInPreferences(PreferencesTab::Advanced, [&] { Press("clearPreferences"); }));
    EXPECT_EQ(Settings().UploadRegion, OptionsFields().UploadRegion);
    EXPECT_FALSE(Dbs::Options().Is(MiscFlag::DarkTheme));
    EXPECT_EQ(Account().ImportFlags, AdminFields().ImportFlags);
    EXPECT_EQ(Account().KeywordSuggestions, KeywordSuggestions());
}

TEST_F(PreferencesTest, TheLocalDataOfTheOpenAccountCanBeShownAndDeleted) {
    SignIn(agency_);
    Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    Dbs::Admin().SetCopyFileOnImport(BatchType::Video, true);
    Env::CreateAccountDir("Account4");
    Platform().answers = {false, true};
    EXPECT_TRUE(RunInPreferences(PreferencesTab::Advanced, [&] {
        Press("openLocalDbsDir");
        const bool isOpenAccountFirst = Env::ListAccountDirNames().indexOf("Account3") == 0;
        Press(isOpenAccountFirst ? "account1" : "account0");
        Press("clearLocalDbs");
        const QString openAccount = FindWidget(isOpenAccountFirst ? "account0" : "account1").text();
        EXPECT_EQ(Platform().questions, QStringList(Env::rsc(Phrase::AskDeleteDataOfAccount, openAccount)))
            << "the question isn't about the open account, but about the one that is selected for the next start";
        Press("clearLocalDbs");
        EXPECT_FALSE(FindWidget("clearLocalDbs").isEnabled());
        // A request renews the token just before the data is deleted. The token must be deleted, too.
        EXPECT_NE(WaitFor(KRTAuth::GetTokenAsync()), QString());
        clock_.Advance(2000);
        EXPECT_TRUE(RunUntil([this] { return !window_ || !window_->isVisible(); }));
    }));
    EXPECT_THAT(Platform().openedPaths, ElementsAre(Env::DataPath()));
    EXPECT_TRUE(Dbs::Batches().Count() == 0 && Dbs::Admin().MemberConfigNeeded());
    EXPECT_EQ(Account().ImportFlags, AdminFields().ImportFlags);
    EXPECT_TRUE(RunUntil([] { return !KRTAuth::IsLoggedIn(); }));
    EXPECT_EQ(WaitFor(KRTAuth::GetTokenAsync()), QString());
}

TEST_F(PreferencesTest, ImportingThePortfolioStartsASyncUnlessOneIsRunning) {
    SignIn(agency_);
    agency_.SetAnswer("portal/api/", AgencyAnswer::Stall());
    Platform().answers = {true};
    EXPECT_TRUE(RunInPreferences(PreferencesTab::Advanced, [&] { Press("importPortfolio"); }));
    EXPECT_TRUE(Macros::Sync().Running() && Account().Flags.Is(AdminFlag::ImportFullPortfolio));
    EXPECT_TRUE(RunInPreferences(PreferencesTab::Advanced, [&] { Press("importPortfolio"); }));
    EXPECT_THAT(Platform().alerts, ElementsAre(Env::rsc(Phrase::SyncIsRunning)));
    EXPECT_EQ(Platform().questions.size(), 1);
}

TEST_F(PreferencesTest, ABetaVersionIsOfferedAsSoonAsTheUserChoosesBetas) {
    RunInPreferences(PreferencesTab::Updates, [&] {
        EXPECT_FALSE(FindWidget("updateOpenDownloadPage").isEnabled());
        // The latest release, which is installed, and a newer beta version.
        Env::Current().LatestVersions = {{1, 0, 0}, DateTime(2026, 1, 1), {1, 1, 0}, DateTime(2026, 2, 1)};
        VL::NotifyLatestSoftVersionChanged();
        EXPECT_EQ(Text("updateStatus"), Env::rsc(Phrase::YouHaveLatestVersion));
        Press("updateCheckBeta");
        EXPECT_TRUE(Settings().UpdateCheckBeta);
        EXPECT_EQ(Text("updateStatus"), Env::rsc(Phrase::NewVersionAvailable));
        EXPECT_TRUE(Text("updateDetails").contains("1.1.0"));
        Press("updateOpenDownloadPage");
    });
    EXPECT_THAT(Platform().openedAddresses, ElementsAre(Deployment::Current().pages.Download));
    EXPECT_EQ(Platform().exits, 1);
}

TEST_F(PreferencesTest, CredentialsAreValidOnlyIfTheServiceReturnsAToken) {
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
        name.setText(QString(" ") + TokenService::User);
        password.setText(typedPassword);
        verify.click();
        RunUntil([&] { return verify.isEnabled(); });
        return result.text();
    };
    EXPECT_EQ(checkPassword("  "), Env::rsc(Phrase::EnterUserNameAndPassword));
    EXPECT_EQ(checkPassword(TokenService::Password), Env::rsc(Phrase::SignedInAs, QString(TokenService::User)));
    agency_.SetAnswer("auth/", AgencyAnswer::Json(R"({"error":"access_denied"})"));
    EXPECT_EQ(checkPassword("guess"), Env::rsc(Phrase::SignInWasRefused));
}

TEST_F(PreferencesTest, TheDialogFitsOnASmallScreenWithEightAccounts) {
    // With the open account, these are more accounts than the dialog can show.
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
    RunInPreferences(PreferencesTab::Advanced, [&] {
        for (const char* control : {"addAccount", "restart", "showAtStartup"})
            EXPECT_FALSE(FindWidget(control).isEnabled()) << control;
    });
    SignIn(agency_);
    RunInPreferences(PreferencesTab::Advanced, [&] {
        Press("addAccount");
        EXPECT_EQ(FindWidget("account1").text(), Env::rsc(Phrase::NotSetUpYet));
        EXPECT_FALSE(FindWidget("addAccount").isEnabled());
        FindWidget("account0").setFocus();
        for (const char* next : {"account1", "showAtStartup", "restart", "ok"}) {
            QTest::keyClick(window_->focusWidget(), Qt::Key_Tab);
            EXPECT_EQ(window_->focusWidget()->objectName(), next);
        }
        Press("showAtStartup");
        Press("restart");
        EXPECT_EQ(Platform().restarts, 1);
        EXPECT_THAT(Env::ListAccountDirNames(), ElementsAre("Account3", "Account4"));
    });
    EXPECT_EQ(Settings().ActiveAccountDirName, "Account4");
    EXPECT_TRUE(Dbs::Options().Is(MiscFlag::ShowAccountSelectAtStartup));

    // The second account's folder is on a disk that isn't connected now.
    ASSERT_TRUE(QDir().rename(Env::DataPath() + "/Account4", GetTempPath("disk")));
    RunInPreferences(PreferencesTab::Advanced, [&] { Press("ok"); });
    EXPECT_TRUE(Dbs::Options().Is(MiscFlag::ShowAccountSelectAtStartup))
        << "the choice is lost, although the other account may come back";
}

TEST_F(PreferencesTest, TheAccountDialogListsAllAccountsAndStoresOnlyAConfirmedChoice) {
    // The file of the second account is damaged.
    CreateAccount("Account4", "broken");
    constexpr int TruncatedSize = 9;
    QFile::resize(Env::DataPath() + "/Account4/Dbs/Admin.db", TruncatedSize);
    CreateAccount("Account5", "R&D");
    Dbs::Admin().Change([](AdminFields& f) { f.LoginData.UserName = "me"; });
    // Adds an account, but then selects the last one that exists already.
    const auto selectLast = [&] {
        EXPECT_TRUE(RunUntil([&] { return FindWidget("account2").text() == "R&&D"; }));
        EXPECT_EQ(FindWidget("account1").text(), Env::rsc(Phrase::AccountUnreadable));
        EXPECT_FALSE(FindWidget("account3").isVisible());
        Press("addAccount");
        Press("account2");
        EXPECT_TRUE(FindWidget("account2").property("active").toBool());
    };
    RunInAccountDialog(selectLast);
    EXPECT_EQ(Settings().ActiveAccountDirName, "Account3")
        << "a choice was stored, although Escape has closed the dialog";
    const auto pressReturn = [&] { QTest::keyClick(window_->focusWidget(), Qt::Key_Return); };
    EXPECT_TRUE(RunInAccountDialog(pressReturn));
    EXPECT_EQ(Settings().ActiveAccountDirName, "Account3");
    EXPECT_TRUE(RunInAccountDialog([&] {
        selectLast();
        pressReturn();
    }));
    EXPECT_EQ(Settings().ActiveAccountDirName, "Account5");
    EXPECT_EQ(Env::ListAccountDirNames().size(), 3) << "an account was created that the user has added, but not chosen";
    EXPECT_EQ(Platform().restarts, 0);
}

} // namespace

} // namespace Velmora
