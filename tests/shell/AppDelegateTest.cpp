#include "shell/AppDelegate.h"

#include "StandIn/AgencyServer.h"
#include "StandIn/Backend.h"
#include "StandIn/BlobStore.h"
#include "StandIn/portal/Portal.h"
#include "appkit/NSAlert.h"
#include "appkit/NSComboBox.h"
#include "appkit/NSToolbar.h"
#include "appkit/NSVLTableView.h"
#include "base/Clock.h"
#include "catalogue/Assets.h"
#include "desktop/FileDrag.h"
#include "export/ExportItems.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AggregateAssetSales.h"
#include "operations/Macro_AggregateBoardSales.h"
#include "operations/Macros.h"
#include "portal/KRTAuth.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "shell/MainWindowController.h"
#include "shell/NSVLViewController.h"
#include "store/RootFiles.h"
#include "submission/Batches.h"
#include "submission/Releases.h"
#include "support/CommonFieldRules.h"
#include "support/FullDisk.h"
#include "support/WaitFor.h"
#include "undo/UndoHandler.h"

#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QDesktopServices>
#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLineEdit>
#include <QMenuBar>
#include <QPushButton>
#include <QSessionManager>
#include <QTemporaryDir>
#include <QTest>
#include <QTextBrowser>
#include <QTimer>
#include <gmock/gmock.h>

#include <csignal>
#include <linux/fs.h>
#include <sys/ioctl.h>

namespace Velmora {

namespace {

using testing::IsEmpty;

/// The content of a database that wasn't written completely.
constexpr const char* DamagedFile = "cut sho";

/// Runs the whole program with real files. Its clock runs ten times as fast as the real one, and alerts are closed
/// automatically.
class AppDelegateTest : public testing::Test {
protected:
    AppDelegateTest() {
        qputenv("XDG_DATA_HOME", QFile::encodeName(folder_.path()));
        timer_.callOnTimeout([this] { OnTimer(); });
        timer_.start(10);
    }

    ~AppDelegateTest() override {
        Dbs::Close();
        Env::Current() = {};
    }

    /// Starts the program, calls `onStarted` once the main window shows a section, and returns when the program has
    /// quit. Returns the texts of all alerts.
    QStringList RunProgram(const std::function<void()>& onStarted) {
        Dbs::Close();
        Env::Current() = {};
        alerts_.clear();
        onStarted_ = onStarted;
        AppDelegate program;
        EXPECT_TRUE(program.WillFinishLaunching());
        program.DidFinishLaunching();
        QApplication::exec();
        // Wait for these operations, which the start has begun. They need the databases, which the next run closes.
        EXPECT_TRUE(RunUntil(
            [] { return !Macros::AggregateAssetSales().Running() && !Macros::AggregateBoardSales().Running(); }));
        return alerts_;
    }

    /// Starts the program and quits it. The first start shows the license, which would disturb most tests.
    void RunFirstStart() { RunProgram(Quit); }

    static void Quit() { MainWindowController::Instance()->Menu().Item(MenuCommand::Quit).trigger(); }

    /// Asks the program to save, as the desktop does before a logout. The user may still cancel the logout.
    static void RequestSaveForLogout() { Q_EMIT qApp->commitDataRequest(*qApp->findChild<QSessionManager*>()); }

    QString GetDatabasePath(const QString& name) const { return folder_.filePath("Velmora/Account3/Dbs/" + name); }

    static void WriteFile(const QString& path, const QByteArray& bytes) {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(bytes);
    }

    /// Opens the editor with the only asset of the catalogue, and returns its title field. If there is no asset,
    /// creates one.
    static NSComboBox& OpenTitleEditor() {
        AllowCommonFields();
        if (Dbs::Assets().Count() == 0)
            Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*Dbs::Batches().AddOrUpdate(std::make_shared<Batch>())),
                                      true);
        Env::Platform().DoAssets(Dbs::Assets().AsList());
        NSComboBox* title = nullptr;
        EXPECT_TRUE(RunUntil([&] {
            for (auto* window : QApplication::topLevelWidgets())
                if (window->isVisible() && window != &MainWindowController::Instance()->Window())
                    title = dynamic_cast<NSComboBox*>(window->findChild<QComboBox*>("title"));
            return title && title->isVisible() && title->currentText() == GetAssetTitle();
        }));
        return *title;
    }

    static QString GetAssetTitle() {
        return Dbs::Assets().Count() == 0 ? QString() : (*Dbs::Assets().begin())->Title();
    }

    static void ReplaceText(NSComboBox& field, const QString& text) {
        field.lineEdit()->selectAll();
        QTest::keyClicks(&field, text);
    }

    QStringList alerts_;
    /// The key that the test presses in each alert.
    QKeyCombination alertKey_ = Qt::Key_Return;
    /// The test calls this repeatedly while the preferences or the account chooser are open.
    std::function<void(QDialog&)> handleDialog_ = [](QDialog& dialog) { dialog.close(); };
    ManualClock clock_;

private:
    void OnTimer() {
        if (auto* alert = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
            if (alert->objectName() == "Preferences" || alert->objectName() == "AccountSelect")
                return handleDialog_(*alert);
            if (const auto* message = alert->findChild<QTextEdit*>())
                alerts_ << message->toPlainText();
            QTest::keyClick(alert, alertKey_.key(), alertKey_.keyboardModifiers());
            return;
        }
        const auto* window = MainWindowController::Instance();
        if (onStarted_ && window && window->CurrentSection())
            PostToMainThread(std::exchange(onStarted_, {}));
        clock_.Advance(100);
    }

    QTemporaryDir folder_;
    QTimer timer_;
    std::function<void()> onStarted_;
};

TEST_F(AppDelegateTest, TheStartSendsAUsageReportAndEnablesTheMenuItems) {
    QJsonArray report;
    const Connection onReport = VL::Reported.connect([&](AppEvent event, const auto&, const QString& content) {
        if (event == AppEvent::StartupUsage)
            report = QJsonDocument::fromJson(content.toUtf8()).array();
    });
    QStringList disabled;
    RunProgram([&] {
        EXPECT_TRUE(RunUntil([&] { return !report.isEmpty(); }));
        for (const auto* menu : MainWindowController::Instance()->Window().findChild<QMenuBar*>()->actions())
            for (const auto* item : menu->menu()->actions())
                if (!item->isSeparator() && !item->isEnabled() && !item->menu())
                    disabled << item->text();
        Quit();
    });
    EXPECT_EQ(disabled, (QStringList{"Undo", "Redo"}));

    // The backend identifies the values by their positions in the report.
    enum { AccountFlags = 14, LastSync = 15, Switches = 45, PasswordLength = 51, DataFolder = 71, ValueCount = 73 };

    constexpr int AccountFlagCount = 15;

    ASSERT_EQ(report.size(), ValueCount);
    EXPECT_EQ(report[AccountFlags].toObject().size(), AccountFlagCount);
    EXPECT_TRUE(report[LastSync].isNull());
    EXPECT_EQ(report[Switches].toInteger(), OptionsFields().Switches);
    EXPECT_EQ(report[PasswordLength].toString(), "0");
    EXPECT_EQ(report[DataFolder].toString(), Env::DataPath());
}

TEST_F(AppDelegateTest, TheLicenseIsShownOnceAndAPageThatCannotBeOpenedIsNamed) {
    const QStringList firstStart = RunProgram([] { MainWindowController::Instance()->Window().close(); });
    EXPECT_EQ(firstStart, QStringList(Env::LicenseText())) << "the first start must show the license";
    EXPECT_TRUE(QFile::exists(GetDatabasePath("Admin.db")));
    EXPECT_THAT(RunProgram(Quit), IsEmpty()) << "the second start has shown an alert";

    const QString page = "https://velmora.example/help?a=%20b";
    const QStringList withoutBrowser = RunProgram([&] {
        Env::Platform().ShowInBrowser(page);
        Quit();
    });
    EXPECT_EQ(withoutBrowser, QStringList("This could not be opened:\n\n" + page));
}

TEST_F(AppDelegateTest, ANewUserSignsInOnceAndCanInstallAnUpdateAtTheNextStart) {
    AgencyServer agency;
    agency.SetAnswer("blob/runtime", AgencyAnswer::Json(R"({"items":{}})"));
    const auto button = [](const char* name) {
        return MainWindowController::Instance()->Window().findChild<QPushButton*>(name);
    };
    // Without a handler, the program would open a real browser.
    QTextBrowser browser;
    QDesktopServices::setUrlHandler("http", &browser, "anchorClicked");
    const QString name = agency.GetService<Portal>()->Account(AgencySite::Lumbre).username;
    handleDialog_ = [&](QDialog& preferences) {
        agency.RedirectClients();
        Singletons::DestroyAll();
        EXPECT_EQ(button("account")->text(), Env::rsc(Phrase::SignIn));
        QApplication::clipboard()->clear();
        preferences.findChild<QPushButton*>("verifyCredentialsKRT")->click();
        EXPECT_TRUE(RunUntil([] { return !QApplication::clipboard()->text().isEmpty(); }));
        WaitFor(HttpClient({}).Send({.address = QApplication::clipboard()->text() + "&as=lumbre"}));
        clock_.Advance(3000);
        EXPECT_TRUE(RunUntil([] { return Dbs::Admin().Data().FieldRestrictionsFetchedOn.has_value(); }));
        EXPECT_EQ(button("account")->text(), name);
        preferences.close();
    };
    RunProgram(Quit);

    Singletons::DestroyAll();
    handleDialog_ = [](QDialog& dialog) {
        ADD_FAILURE() << "The second start has opened a dialog, although the user is signed in";
        dialog.close();
    };
    const QTemporaryDir elsewhere;
    const QString createdFile = elsewhere.filePath("updated");
    agency.GetService<BlobStore>()->PutUpdate("99.0.0", "#!/bin/sh\ntouch " + createdFile.toUtf8());
    agency.GetService<Backend>()->versions["ReleaseVersion"] = "99.0.0";
    RunProgram([&] {
        EXPECT_TRUE(RunUntil([&] { return KRTAuth::IsLoggedIn() && button("account")->text() == name; }));
        EXPECT_TRUE(RunUntil([&] { return button("newVersion")->isVisible() && Env::SoftUpdateIsInstallable(); }));
        button("newVersion")->click();
    });
    EXPECT_TRUE(RunUntil([&] { return QFile::exists(createdFile); }));
    Singletons::DestroyAll();
    Deployment::SetCurrent(std::nullopt);
}

TEST_F(AppDelegateTest, TheStartAsksForTheAccountOnlyIfThereAreSeveral) {
    int chooserCount = 0;
    handleDialog_ = [&](QDialog& dialog) {
        if (dialog.objectName() != "AccountSelect")
            return dialog.accept();
        ++chooserCount;
        EXPECT_EQ(QCoreApplication::translate("QPlatformTheme", "Cancel"), "Abbrechen");
        dialog.findChild<QPushButton*>("account1")->click();
        dialog.findChild<QPushButton*>("restart")->click();
    };
    const auto setOptionsAndQuit = [] {
        Dbs::Options().Set(MiscFlag::ShowAccountSelectAtStartup, true);
        Dbs::Options().Change([](OptionsFields& f) { f.UILanguage = "de"; });
        Quit();
    };
    RunProgram(setOptionsAndQuit);
    RunProgram(setOptionsAndQuit);
    EXPECT_EQ(chooserCount, 0);
    Env::CreateAccountDir("Account4");
    RunProgram(Quit);
    EXPECT_EQ(chooserCount, 1);
    EXPECT_EQ(Env::Current().AccountDirName, "Account4");
}

TEST_F(AppDelegateTest, ADroppedPhotoIsInTheCatalogueAfterARestart) {
    const QTemporaryDir camera;
    const QString photo = PaintPhoto(camera.filePath("DSC0815.JPG"), {2048, 1536}, "Old harbour");
    RunProgram([&] {
        PostToMainThread([&] {
            auto& window = MainWindowController::Instance()->Window();
            FileDrag first(window, {photo});
            EXPECT_TRUE(first.Enter() && first.Drop());
            EXPECT_TRUE(RunUntil([&] { return alerts_.contains(Env::rsc(Phrase::NoActiveBatchForDrop)); }))
                << "no alert says that there must be an active batch";

            Dbs::Admin().Change([](AdminFields& f) { f.Roles.ReadFromKRT({"lumbre_photo"}); });
            AllowCommonFields();
            auto* createBatch = window.findChild<NSToolbarItem*>("toolCreateBatch");
            QTest::mouseClick(createBatch, Qt::LeftButton);
            FileDrag second(window, {photo});
            EXPECT_TRUE(second.Enter() && second.Drop());
            EXPECT_TRUE(RunUntil([] { return Dbs::Assets().Count() == 1 && !Macros::AddAssets().Running(); }));
            Quit();
        });
    });
    QStringList row;
    RunProgram([&] {
        auto* window = MainWindowController::Instance();
        window->GoToUISection(UISection::Assets);
        const auto& list = *window->CurrentPane()->View()->findChild<NSVLTableView*>();
        for (int column = 0; list.model()->rowCount() == 1 && column < list.model()->columnCount(); ++column)
            row << list.model()->index(0, column).data().toString();
        Quit();
    });
    EXPECT_TRUE(row.contains("Old harbour")) << row.join(" | ").toStdString();
}

TEST_F(AppDelegateTest, EveryWayToQuitSavesTheTextThatTheUserIsTyping) {
    RunFirstStart();

    const struct {
        QString title;
        std::function<void(QWidget& titleField)> quit;
    } cases[] = {
        {"Menu", [](QWidget&) { Quit(); }},
        {"Shortcut in the editor", [](QWidget& field) { QTest::keyClick(&field, Qt::Key_Q, Qt::ControlModifier); }},
        {"Shortcut in a dialog",
         [this](QWidget&) {
             alertKey_ = QKeyCombination(Qt::CTRL, Qt::Key_Q);
             EXPECT_FALSE(Env::Platform().UserConfirmsDialog("?", Phrase::OK, Phrase::Cancel, Phrase::Attention));
         }},
        {"Closing the main window", [](QWidget&) { MainWindowController::Instance()->Window().close(); }},
        {"SIGTERM", [](QWidget&) { std::raise(SIGTERM); }},
        {"SIGINT", [](QWidget&) { std::raise(SIGINT); }},
        {"SIGHUP", [](QWidget&) { std::raise(SIGHUP); }},
        {"Quit function of Qt", [](QWidget&) { QCoreApplication::quit(); }},
        {"Logout",
         [](QWidget&) {
             RequestSaveForLogout();
             EXPECT_FALSE(Dbs::Assets().DiskDirty() || Dbs::IsSaving())
                 << "not everything was saved when the desktop could end the program";
             QCoreApplication::quit();
         }},
    };

    QString lastTitle;
    for (const auto& testCase : cases) {
        RunProgram([&] {
            EXPECT_EQ(GetAssetTitle(), lastTitle);
            auto& title = OpenTitleEditor();
            ReplaceText(title, lastTitle = testCase.title);
            testCase.quit(title);
        });
    }
    RunProgram([&] {
        EXPECT_EQ(GetAssetTitle(), lastTitle);
        Quit();
    });
}

TEST_F(AppDelegateTest, ALogoutSavesOpenPreferencesAndCanBeCancelled) {
    RunFirstStart();
    bool wasAsked = false;
    handleDialog_ = [&](QDialog& dialog) {
        // Close the preferences that the start has opened. This test needs those that open from the editor.
        if (!dialog.parentWidget() || dialog.parentWidget() == &MainWindowController::Instance()->Window())
            dialog.close();
        if (!dialog.isVisible() || std::exchange(wasAsked, true))
            return;
        const bool before = Dbs::Options().Is(MiscFlag::SubmitAfterUpload);
        dialog.findChild<QCheckBox*>("submit")->click();
        RequestSaveForLogout();
        EXPECT_NE(Dbs::Options().Is(MiscFlag::SubmitAfterUpload), before);
        EXPECT_FALSE(Dbs::Options().DiskDirty());
        ProcessDueEvents();
        EXPECT_TRUE(dialog.isVisible() && MainWindowController::Instance()->Window().isVisible());
        RequestSaveForLogout();
        QCoreApplication::quit();
    };
    RunProgram([] {
        const QWidget* editor = OpenTitleEditor().window();
        EXPECT_TRUE(RunUntil([&] { return editor->isActiveWindow(); }));
        Env::Platform().DoPreferences({});
    });
    EXPECT_TRUE(wasAsked);
}

TEST_F(AppDelegateTest, ADialogThatOpensDuringALogoutDoesNotDelayIt) {
    RunFirstStart();
    RunProgram([&] {
        AllowCommonFields();
        PostToMainThread([] { Env::Platform().ShowAlertDialog("Nothing was queued", AlertStyle::Warning); });
        RequestSaveForLogout();
        EXPECT_THAT(alerts_, IsEmpty()) << "an alert has delayed the logout";
        EXPECT_FALSE(Dbs::IsSaving());
        EXPECT_TRUE(RunUntil([&] { return !alerts_.isEmpty(); }))
            << "the alert must appear if the user cancels the logout";

        AllowCommonFields();
        PostToMainThread([] { Env::Platform().DoExport({}); });
        RequestSaveForLogout();
        EXPECT_EQ(QApplication::activeModalWidget(), nullptr);
        Quit();
    });
}

TEST_F(AppDelegateTest, IfSavingFailsEscapeTriesAgainAndNothingIsLost) {
    RunFirstStart();
    alertKey_ = Qt::Key_Escape;
    std::optional<FullDisk> fullDisk;
    constexpr qsizetype FailedAttempts = 2;
    QTimer cleaner;
    cleaner.callOnTimeout([&] {
        if (alerts_.size() == FailedAttempts)
            fullDisk.reset();
    });
    cleaner.start(1);
    const QStringList alerts = RunProgram([&] {
        ReplaceText(OpenTitleEditor(), "Harbour");
        fullDisk.emplace();
        Quit();
    });
    EXPECT_GE(alerts.size(), FailedAttempts);
    RunProgram([] {
        EXPECT_EQ(GetAssetTitle(), "Harbour");
        Quit();
    });
}

TEST_F(AppDelegateTest, UndoDoesNothingBehindADialogAndCtrlWKeepsTheMainWindowOpen) {
    RunFirstStart();
    bool isEdited = false;
    handleDialog_ = [&](QDialog& dialog) {
        if (isEdited)
            QTest::keySequence(dialog.findChild<QPushButton*>("ok"), QKeySequence::Undo);
        dialog.close();
    };
    RunProgram([&] {
        auto& title = OpenTitleEditor();
        ReplaceText(title, "Harbour");
        Dbs::UndoHandler().CommitRequested();
        isEdited = true;
        Env::Platform().DoPreferences({});
        EXPECT_EQ(GetAssetTitle(), "Harbour");
        auto& window = MainWindowController::Instance()->Window();
        QTest::keyClick(&window, Qt::Key_W, Qt::ControlModifier);
        ProcessDueEvents();
        EXPECT_TRUE(window.isVisible());
        Quit();
    });
}

TEST_F(AppDelegateTest, TheKeysForUndoRedoAndCloseWorkInTheEditor) {
    RunFirstStart();
    RunProgram([] {
        auto& title = OpenTitleEditor();
        ReplaceText(title, "Harbour");
        QTest::keySequence(&title, QKeySequence::Undo);
        EXPECT_EQ(GetAssetTitle(), "");
        QTest::keySequence(&title, QKeySequence::Redo);
        EXPECT_EQ(GetAssetTitle(), "Harbour");
        const QPointer editor = title.window();
        QTest::keyClick(&title, Qt::Key_W, Qt::ControlModifier);
        EXPECT_TRUE(!editor || !editor->isVisible());
        Quit();
    });
}

TEST_F(AppDelegateTest, KeysThatAreCommandsElsewhereDoNotChangeATitle) {
    /// Counts the letters that reach a field. What a field does with them depends on the desktop.
    struct KeyCounter : QObject {
        bool eventFilter(QObject*, QEvent* event) override {
            letterCount += event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() < Qt::Key_Escape;
            return false;
        }

        int letterCount = 0;
    };

    RunProgram(Quit);
    RunProgram([] {
        auto& title = OpenTitleEditor();
        ReplaceText(title, "Harbour");
        title.lineEdit()->selectAll();
        KeyCounter counter;
        title.installEventFilter(&counter);
        QTest::keyClick(&title, Qt::Key_U, Qt::ControlModifier);
        QTest::keyClick(&title, Qt::Key_D, Qt::ControlModifier);
        QTest::keyClick(&title, Qt::Key_R, Qt::AltModifier);
        EXPECT_EQ(counter.letterCount, 0);
        // On a German keyboard, AltGr and Q type this character.
        QTest::sendKeyEvent(QTest::Click, &title, Qt::Key_At, "@", Qt::GroupSwitchModifier);
        EXPECT_EQ(title.currentText(), "@");
        Quit();
    });
}

TEST_F(AppDelegateTest, AFailureOfBackgroundWorkIsReportedAndTheProgramContinues) {
    RunFirstStart();
    int reported = 0;
    const Connection onReport = VL::Reported.connect(
        [&](AppEvent event, auto&&...) { reported += event == AppEvent::MainThreadActionFailed ? 1 : 0; });
    const auto alerts = RunProgram([&] {
        const auto fail = [] { throw Exception("Failed"); };
        Forget(OnPool(fail));
        PostToMainThread(fail);
        Timer timer(fail);
        timer.Start(1);
        Event<> event;
        bool heard = false;
        event.connect(fail);
        event.connect([&] { heard = true; });
        event();
        EXPECT_TRUE(heard) << "the next listener wasn't called";
        constexpr int FailureCount = 4; // in the pool, on the main thread, in the timer and in the listener
        EXPECT_TRUE(RunUntil([&] { return reported == FailureCount; }));
        EXPECT_TRUE(MainWindowController::Instance()->Window().isVisible());
        Quit();
    });
    EXPECT_THAT(alerts, IsEmpty());
}

TEST_F(AppDelegateTest, TheDataFolderIsPrivateAndCopyingAnEmptyTextKeepsTheClipboard) {
    RunProgram([] {
        Env::Platform().StoreToClipboard("Harbour");
        Env::Platform().StoreToClipboard("");
        EXPECT_EQ(QGuiApplication::clipboard()->text(), "Harbour");
        constexpr int RightsOfOthers = 0x77; // of the group and of all other users
        EXPECT_EQ(int(QFile::permissions(Env::DataPath())) & RightsOfOthers, 0) << "others can read the data";
        EXPECT_EQ(Env::Current().SoftVersion.segmentCount(), 4);
        Quit();
    });
}

TEST_F(AppDelegateTest, ASecondInstanceShowsAMessageInTheUsersLanguageAndDoesNotStart) {
    const auto english = qScopeGuard([] { Refs::Phrases().Load("en"); });
    RunProgram([] {
        Dbs::Options().Change([](OptionsFields& f) { f.UILanguage = "de"; });
        Quit();
    });
    Dbs::Close();
    alerts_.clear();
    // The user may have copied the data folder from another computer, while the program was running there. The copy
    // then contains this lock file.
    WriteFile(Env::DataPath() + "/velmora.lock", "4711\nvelmora\nelsewhere\n");
    // The copied file may belong to another user, so make it read-only. Root can still write to such a file, unless the
    // file is immutable.
    QFile lock(Env::DataPath() + "/velmora.lock");
    ASSERT_TRUE(lock.setPermissions(QFile::ReadOwner) && lock.open(QFile::ReadOnly));
    const auto setAttributes = [&](int attributes) { return ::ioctl(lock.handle(), FS_IOC_SETFLAGS, &attributes); };
    setAttributes(FS_IMMUTABLE_FL);
    const auto restore = qScopeGuard([&] { setAttributes(0); });
    AppDelegate first;
    EXPECT_TRUE(first.WillFinishLaunching());
    AppDelegate second;
    EXPECT_FALSE(second.WillFinishLaunching());
    EXPECT_EQ(alerts_, QStringList("Velmora läuft bereits."));
}

TEST_F(AppDelegateTest, IfADatabaseIsDamagedTheUserIsWarnedAndItsOlderCopyIsOpened) {
    RunFirstStart();
    ASSERT_TRUE(QFile::rename(GetDatabasePath("Admin.db"), GetDatabasePath("Admin.db.old")));
    WriteFile(GetDatabasePath("Admin.db"), DamagedFile);
    EXPECT_EQ(RunProgram(Quit), QStringList(Env::rsc(Phrase::CatalogPartlyDamaged)));
}

TEST_F(AppDelegateTest, AssetsWhoseReleaseIsLostLeaveTheUploadQueueWithAWarning) {
    RunProgram([] {
        // The database is saved after each release, so its older copy lacks the second one.
        Dbs::Releases().AddOrUpdate(std::make_shared<Release>());
        WaitFor(Dbs::SaveAsync());
        const auto release = Dbs::Releases().AddOrUpdate(std::make_shared<Release>());
        const auto photo = std::make_shared<Asset>(*Dbs::Batches().AddOrUpdate(std::make_shared<Batch>()));
        photo->Change([&](AssetFields& f) {
            f.Status = AssetStatus::Queued;
            f.ReleaseRefs.Edit().Add(release->ID());
        });
        Dbs::Assets().AddOrUpdate(photo, false);
        Quit();
    });
    const QString warning = Env::rsc(Phrase::UnqueuedForMissingRelease, 1);
    const QByteArray assets = ReadWholeFile(GetDatabasePath("Assets.db"));
    WriteFile(GetDatabasePath("Releases.db"), DamagedFile);
    EXPECT_EQ(RunProgram(Quit), QStringList(Env::rsc(Phrase::CatalogPartlyDamaged) + "\n\n" + warning));
    EXPECT_THAT(RunProgram(Quit), IsEmpty());

    // Now the user restores only this file from a backup.
    WriteFile(GetDatabasePath("Assets.db"), assets);
    EXPECT_EQ(RunProgram(Quit), QStringList(warning));
}

TEST_F(AppDelegateTest, DamagedSettingsAreResetAndTheCatalogueIsKept) {
    RunProgram([] {
        Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
        Quit();
    });
    const QString settings = Env::DataPath() + "/Options.db";
    for (const QByteArray& damaged : {QByteArray(DamagedFile), DeflateFile("of another kind")}) {
        ASSERT_TRUE(QFile::exists(settings));
        QFile::remove(settings + ".old");
        WriteFile(settings, damaged);
        const QStringList alerts = RunProgram([] {
            EXPECT_EQ(Dbs::Batches().Count(), 1);
            Quit();
        });
        EXPECT_EQ(alerts, QStringList({Env::rsc(Phrase::SettingsNotRead), Env::LicenseText()}));
        EXPECT_TRUE(QFile::exists(settings + ".damaged"));
        EXPECT_THAT(RunProgram(Quit), IsEmpty());
    }
}

TEST_F(AppDelegateTest, IfAnAccountCannotBeReadTheUserCanOpenAnother) {
    // The program restarts itself. Here it starts the test program, which must then run no tests.
    qputenv("GTEST_FILTER", "None");
    const auto restore = qScopeGuard([] { qunsetenv("GTEST_FILTER"); });
    RunProgram(Quit);
    Env::CreateAccountDir("Account4");
    handleDialog_ = [](QDialog& dialog) {
        if (dialog.objectName() != "AccountSelect")
            return dialog.accept();
        // The dialog has already selected the other account.
        dialog.findChild<QPushButton*>("restart")->click();
    };
    const auto damage = [this](const QString& name) {
        WriteFile(GetDatabasePath(name), DamagedFile);
        QFile::remove(GetDatabasePath(name) + ".old");
    };
    const auto unplugDisk = [] {
        const QString folder = Env::DataPath() + "/Account3";
        ASSERT_TRUE(QDir().rename(folder, Env::DataPath() + "/disk") && QFile::link("/media/nobody/disk", folder));
    };
    for (const std::function<void()>& causeFailure : std::initializer_list<std::function<void()>>{
             [&] { damage("Terms.db"); }, [&] { damage("Admin.db"); }, unplugDisk}) {
        causeFailure();
        EXPECT_EQ(RunProgram([] { FAIL() << "The program has opened a damaged account"; }).size(), 1);
        RunProgram(Quit);
        EXPECT_EQ(Env::Current().AccountDirName, "Account4");
        RunProgram([] {
            Dbs::Options().Change([](OptionsFields& f) { f.ActiveAccountDirName = "Account3"; });
            Quit();
        });
    }
}

TEST_F(AppDelegateTest, ACatalogueThatCannotBeReadIsNamedAndNotChanged) {
    RunFirstStart();
    WriteFile(GetDatabasePath("Terms.db"), DamagedFile);
    const QStringList alerts = RunProgram([] { FAIL() << "The program has opened a damaged account"; });
    ASSERT_EQ(alerts.size(), 1);
    EXPECT_TRUE(alerts[0].contains(GetDatabasePath("Terms.db"))) << alerts[0].toStdString();
    QFile file(GetDatabasePath("Terms.db"));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll(), DamagedFile);
}

} // namespace

} // namespace Velmora
