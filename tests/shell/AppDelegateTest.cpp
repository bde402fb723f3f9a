#include "shell/AppDelegate.h"

#include "StandIn/SimulatedAgency.h"
#include "StandIn/SimulatedBackend.h"
#include "StandIn/SimulatedBlobStore.h"
#include "StandIn/portal/SimulatedPortal.h"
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
#include "operations/Macro_ReImportAsset.h"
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
#include <QPlainTextEdit>
#include <QPushButton>
#include <QSessionManager>
#include <QTemporaryDir>
#include <QTest>
#include <QTextBrowser>
#include <QTimer>
#include <gmock/gmock.h>

#include <csignal>
#include <exiv2/exiv2.hpp>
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
    /// quit. `onStarted` must let it quit. Returns the texts of all alerts.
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

    /// Signs in at the portal, as the user does in the preferences and in the browser.
    void SignIn(const QDialog& preferences) {
        QApplication::clipboard()->clear();
        preferences.findChild<QPushButton*>("verifyCredentialsKRT")->click();
        // The program opens the portal's sign-in page, and also copies its address to the clipboard. Sign in there.
        EXPECT_TRUE(RunUntil([] { return !QApplication::clipboard()->text().isEmpty(); }));
        WaitFor(HttpClient({}).Send({.address = QApplication::clipboard()->text() + "&as=lumbre"}));
        // After three seconds, the program asks whether the user has signed in. Then it fetches the account's data, and
        // the rules for fields are the last part of them.
        clock_.Advance(3000);
        EXPECT_TRUE(RunUntil([] { return Dbs::Admin().Data().FieldRestrictionsFetchedOn.has_value(); }));
    }

    /// Lets later tests use the default addresses again. Call this after `SimulatedAgency::RedirectProgramHere`.
    static void EndRedirection() {
        Singletons::DestroyAll();
        Deployment::SetCurrent(std::nullopt);
    }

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
            // On a busy computer, the alert may still be open when the timer fires again.
            const bool isNew = std::exchange(lastAlert_, alert) != alert;
            if (const auto* message = alert->findChild<QTextEdit*>(); message && isNew)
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
    QPointer<QDialog> lastAlert_;
    std::function<void()> onStarted_;
};

TEST_F(AppDelegateTest, TheStartSendsAUsageReport) {
    QJsonArray report;
    const Connection onReport = VL::Reported.connect([&](AppEvent event, const auto&, const QString& content) {
        if (event == AppEvent::StartupUsage)
            report = QJsonDocument::fromJson(content.toUtf8()).array();
    });
    RunProgram([&] {
        EXPECT_TRUE(RunUntil([&] { return !report.isEmpty(); }));
        Quit();
    });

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

TEST_F(AppDelegateTest, AfterTheStartAllMenuItemsAreEnabledExceptUndoAndRedo) {
    // The usage report is the last step of the start.
    bool hasStarted = false;
    const Connection onReport =
        VL::Reported.connect([&](AppEvent event, auto&&...) { hasStarted |= event == AppEvent::StartupUsage; });
    QStringList disabledItems;
    RunProgram([&] {
        EXPECT_TRUE(RunUntil([&] { return hasStarted; }));
        for (const auto* menu : MainWindowController::Instance()->Window().findChild<QMenuBar*>()->actions())
            for (const auto* item : menu->menu()->actions())
                if (!item->isSeparator() && !item->isEnabled() && !item->menu())
                    disabledItems << item->text();
        Quit();
    });
    EXPECT_EQ(disabledItems, (QStringList{"Undo", "Redo"}));
}

TEST_F(AppDelegateTest, OnlyTheFirstStartShowsTheLicense) {
    const QStringList firstAlerts = RunProgram([] { MainWindowController::Instance()->Window().close(); });
    EXPECT_EQ(firstAlerts, QStringList(Env::LicenseText()));
    EXPECT_TRUE(QFile::exists(GetDatabasePath("Admin.db")));
    const QStringList secondAlerts = RunProgram(Quit);
    EXPECT_THAT(secondAlerts, IsEmpty());
}

TEST_F(AppDelegateTest, IfNoBrowserCanOpenAPageAnAlertShowsItsAddress) {
    RunFirstStart();
    // The tests run without a desktop, so Qt can't open a browser.
    const QString page = "https://velmora.example/help?a=%20b";
    const QStringList alerts = RunProgram([&] {
        Env::Platform().ShowInBrowser(page);
        Quit();
    });
    EXPECT_EQ(alerts, QStringList("This could not be opened:\n\n" + page));
}

TEST_F(AppDelegateTest, ANewUserSignsInOnceAndIsStillSignedInAfterARestart) {
    SimulatedAgency agency;
    agency.SetAnswer("blob/runtime", AgencyAnswer::Json(R"({"items":{}})")); // Don't download any video tools.
    const QString userName = agency.GetService<SimulatedPortal>()->Account(AgencySite::Lumbre).username;
    const auto getTextOfAccountButton = [] {
        return MainWindowController::Instance()->Window().findChild<QPushButton*>("account")->text();
    };
    // Without a handler, the program would open a real browser.
    QTextBrowser browser;
    QDesktopServices::setUrlHandler("http", &browser, "anchorClicked");

    // The first start opens the preferences, where the user signs in.
    handleDialog_ = [&](QDialog& preferences) {
        agency.RedirectProgramHere();
        EXPECT_EQ(getTextOfAccountButton(), Env::rsc(Phrase::SignIn));
        SignIn(preferences);
        EXPECT_EQ(getTextOfAccountButton(), userName);
        preferences.close();
    };
    RunProgram(Quit);

    // Start the program again, as a new process that remembers nothing.
    Singletons::DestroyAll();
    handleDialog_ = [](QDialog& dialog) {
        ADD_FAILURE() << "The second start has opened a dialog, although the user is signed in";
        dialog.close();
    };
    RunProgram([&] {
        EXPECT_TRUE(RunUntil([&] { return KRTAuth::IsLoggedIn() && getTextOfAccountButton() == userName; }))
            << "the user isn't signed in any more";
        Quit();
    });
    EndRedirection();
}

TEST_F(AppDelegateTest, AClickOnTheButtonForANewVersionQuitsTheProgramAndStartsTheUpdate) {
    RunFirstStart();
    SimulatedAgency agency;
    agency.SetAnswer("blob/runtime", AgencyAnswer::Json(R"({"items":{}})")); // Don't download any video tools.
    // The update of this test only creates a file.
    const QTemporaryDir elsewhere;
    const QString fileOfUpdate = elsewhere.filePath("updated");
    agency.GetService<SimulatedBlobStore>()->PutUpdate("99.0.0", "#!/bin/sh\ntouch " + fileOfUpdate.toUtf8());
    agency.GetService<SimulatedBackend>()->versions["ReleaseVersion"] = "99.0.0";
    agency.RedirectProgramHere();
    RunProgram([] {
        auto& button = *MainWindowController::Instance()->Window().findChild<QPushButton*>("newVersion");
        EXPECT_TRUE(RunUntil([&] { return button.isVisible() && Env::SoftUpdateIsInstallable(); }))
            << "the program hasn't downloaded the update";
        button.click();
    });
    EXPECT_TRUE(RunUntil([&] { return QFile::exists(fileOfUpdate); })) << "the update wasn't started";
    EndRedirection();
}

TEST_F(AppDelegateTest, TheStartAsksForTheAccountOnlyIfThereAreSeveral) {
    int questions = 0;
    handleDialog_ = [&](QDialog& dialog) {
        if (dialog.objectName() != "AccountSelect")
            return dialog.accept();
        ++questions;
        EXPECT_EQ(QCoreApplication::translate("QPlatformTheme", "Cancel"), "Abbrechen")
            << "the dialog opens before Qt's own texts are in the user's language";
        // The dialog has a button for each account. Choose the second one, which is Account4.
        dialog.findChild<QPushButton*>("account1")->click();
        dialog.findChild<QPushButton*>("restart")->click();
    };
    // The user wants to choose the account at each start. The first run stores this, so the second one could ask.
    const auto setOptionsAndQuit = [] {
        Dbs::Options().Set(MiscFlag::ShowAccountSelectAtStartup, true);
        Dbs::Options().Change([](OptionsFields& f) { f.UILanguage = "de"; });
        Quit();
    };
    RunProgram(setOptionsAndQuit);
    RunProgram(setOptionsAndQuit);
    EXPECT_EQ(questions, 0) << "there is only one account";
    Env::CreateAccountDir("Account4");
    RunProgram(Quit);
    EXPECT_EQ(questions, 1);
    EXPECT_EQ(Env::Current().AccountDirName, "Account4") << "the program hasn't opened the chosen account";
}

TEST_F(AppDelegateTest, APhotoCannotBeDroppedWithoutAnActiveBatch) {
    const QTemporaryDir camera;
    const QString photo = PaintPhoto(camera.filePath("DSC0815.JPG"));
    RunProgram([&] {
        PostToMainThread([&] {
            FileDrag drag(MainWindowController::Instance()->Window(), {photo});
            EXPECT_TRUE(drag.Enter() && drag.Drop());
            EXPECT_TRUE(RunUntil([&] { return alerts_.contains(Env::rsc(Phrase::NoActiveBatchForDrop)); }));
            EXPECT_EQ(Dbs::Assets().Count(), 0);
            Quit();
        });
    });
}

TEST_F(AppDelegateTest, ADroppedPhotoIsInTheCatalogueAfterARestart) {
    const QTemporaryDir camera;
    const QString photo = PaintPhoto(camera.filePath("DSC0815.JPG"), {2048, 1536}, "Old harbour");
    RunProgram([&] {
        PostToMainThread([&] {
            auto& window = MainWindowController::Instance()->Window();
            Dbs::Admin().Change([](AdminFields& f) { f.Roles.ReadFromKRT({"lumbre_photo"}); });
            AllowCommonFields();
            // The new batch becomes the active one, which gets the photo.
            QTest::mouseClick(window.findChild<NSToolbarItem*>("toolCreateBatch"), Qt::LeftButton);
            FileDrag drag(window, {photo});
            EXPECT_TRUE(drag.Enter() && drag.Drop());
            EXPECT_TRUE(RunUntil([] { return Dbs::Assets().Count() == 1 && !Macros::AddAssets().Running(); }));
            Quit();
        });
    });
    QStringList cells;
    RunProgram([&] {
        auto* window = MainWindowController::Instance();
        window->GoToUISection(UISection::Assets);
        const auto& list = *window->CurrentPane()->View()->findChild<NSVLTableView*>();
        for (int column = 0; list.model()->rowCount() == 1 && column < list.model()->columnCount(); ++column)
            cells << list.model()->index(0, column).data().toString();
        Quit();
    });
    EXPECT_TRUE(cells.contains("Old harbour")) << "the list shows " << cells.join(" | ").toStdString();
}

TEST_F(AppDelegateTest, IfTheUserQuitsInsteadOfConfirmingANewFileTheOldOneIsNoLongerQueued) {
    RunFirstStart();
    const QTemporaryDir memoryCard;
    const QString newFile = memoryCard.filePath("new.jpg");
    QImage picture(2000, 1500, QImage::Format_RGB32);
    picture.fill(Qt::red);
    ASSERT_TRUE(picture.save(newFile));
    const auto metadata = Exiv2::ImageFactory::open(newFile.toStdString());
    metadata->exifData()["Exif.Photo.DateTimeOriginal"] = "2024:05:01 12:00:00";
    metadata->writeMetadata();

    const QStringList alerts = RunProgram([&] {
        AllowCommonFields();
        const auto photo = std::make_shared<Asset>(*Dbs::Batches().AddOrUpdate(std::make_shared<Batch>()));
        photo->Change([](AssetFields& f) {
            f.FileOrigPath = "old.jpg";
            f.File = {{.Digest = "old file", .PictureDigest = "old picture", .TakenAt = DateTime::Now()}};
            f.Status = AssetStatus::Queued;
        });
        Dbs::Assets().AddOrUpdate(photo, true);
        // The user quits while the program asks whether the photo should really get a file that was taken at another
        // time.
        alertKey_ = QKeyCombination(Qt::CTRL, Qt::Key_Q);
        Macros::ReImportAsset().Request(photo->ID(), newFile);
        EXPECT_TRUE(RunUntil([&] { return !alerts_.isEmpty(); }));
        alertKey_ = Qt::Key_Return;
    });
    EXPECT_EQ(alerts, (QStringList{Env::rsc(Phrase::AskReplaceWithOtherPhoto, "new.jpg", "old.jpg"),
                                   Env::rsc(Phrase::NotReplacedBecauseClosed, "old.jpg")}));
    RunProgram([&] {
        EXPECT_FALSE((*Dbs::Assets().begin())->IsInQueue()) << "the next upload would send the old file";
        Quit();
    });
}

TEST_F(AppDelegateTest, TheAlertAboutTheOldFileOfADrawingAppearsAgainIfTheUserHasQuitBeforeReadingIt) {
    RunFirstStart();
    const QTemporaryDir folder;
    QFile newFile(folder.filePath("new.eps"));
    ASSERT_TRUE(newFile.open(QFile::WriteOnly) && newFile.write("%!PS new") > 0);
    newFile.close();

    const QStringList alerts = RunProgram([&] {
        AllowCommonFields();
        const auto batch = std::make_shared<Batch>();
        batch->Change([](BatchFields& f) { f.Type = BatchType::Illustration; });
        const auto drawing = std::make_shared<Asset>(*Dbs::Batches().AddOrUpdate(batch));
        drawing->Change([](AssetFields& f) {
            f.FileOrigPath = "/old/old.eps";
            f.Raster = AssetRaster{"/old/old.jpg"};
        });
        Dbs::Assets().AddOrUpdate(drawing, true);
        // Ctrl+Q closes the first alert and quits the program. The program shows the alert again before it ends.
        alertKey_ = QKeyCombination(Qt::CTRL, Qt::Key_Q);
        Macros::ReImportAsset().Request(drawing->ID(), newFile.fileName());
        EXPECT_TRUE(RunUntil([&] { return !alerts_.isEmpty(); }));
        alertKey_ = Qt::Key_Return;
    });
    const QString alert = Env::rsc(Phrase::PartnerFileNotReplaced, "/old/old.jpg");
    EXPECT_EQ(alerts, (QStringList{alert, alert}));
}

TEST_F(AppDelegateTest, EveryWayToQuitSavesTheTextThatTheUserIsTyping) {
    RunFirstStart();

    // The label is also the title that the user types.
    const struct {
        QString label;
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

    for (const auto& [label, quit] : cases) {
        SCOPED_TRACE(label.toStdString());
        RunProgram([&] {
            auto& title = OpenTitleEditor();
            ReplaceText(title, label);
            quit(title);
        });
        RunProgram([&] {
            EXPECT_EQ(GetAssetTitle(), label) << "the title wasn't saved";
            Quit();
        });
    }
}

TEST_F(AppDelegateTest, BeforeALogoutTheProgramCompletesTheYearThatTheUserIsTyping) {
    RunFirstStart();
    RunProgram([] {
        auto& date = *OpenTitleEditor().window()->findChild<QComboBox*>("shootDate");
        QTest::keyClicks(&date, "5/5/19");
        RequestSaveForLogout();
        EXPECT_EQ((*Dbs::Assets().begin())->ShootDate(), DateTime(2019, 5, 5));
        Quit();
    });
}

TEST_F(AppDelegateTest, BeforeALogoutTheProgramSavesOpenPreferencesAndKeepsItsWindowsOpen) {
    // Before the desktop ends the program, it asks the program to save. The user may still cancel the logout, so the
    // program must not close its windows yet.
    RunFirstStart();
    bool hasLoggedOut = false;
    RunProgram([&] {
        const QWidget* editor = OpenTitleEditor().window();
        EXPECT_TRUE(RunUntil([&] { return editor->isActiveWindow(); }));

        // The user opens the preferences while the editor is the active window, clicks a check box there and logs out.
        handleDialog_ = [&hasLoggedOut, editor](QDialog& preferences) {
            // The test calls this function repeatedly, until the preferences are closed.
            if (std::exchange(hasLoggedOut, true))
                return;
            const auto submitsAfterUpload = [] { return Dbs::Options().Is(MiscFlag::SubmitAfterUpload); };
            const bool before = submitsAfterUpload();
            preferences.findChild<QCheckBox*>("submit")->click();
            RequestSaveForLogout();
            EXPECT_NE(submitsAfterUpload(), before) << "the clicked check box hasn't changed the settings";
            EXPECT_FALSE(Dbs::Options().DiskDirty()) << "the settings were not saved";
            ProcessDueEvents();
            EXPECT_TRUE(preferences.isVisible()) << "the program has closed the preferences";
            EXPECT_TRUE(editor->isVisible()) << "the program has closed the editor";
            EXPECT_TRUE(MainWindowController::Instance()->Window().isVisible()) << "the program has closed its window";
            // The user cancels this logout. The next one ends the program.
            RequestSaveForLogout();
            QCoreApplication::quit();
        };
        Env::Platform().DoPreferences({});
    });
    EXPECT_TRUE(hasLoggedOut) << "the preferences haven't opened, so this test has checked nothing";
}

TEST_F(AppDelegateTest, AnAlertDuringALogoutAppearsOnlyIfTheUserCancelsTheLogout) {
    // An open alert would block the program until the desktop kills it.
    RunFirstStart();
    RunProgram([&] {
        // Change the account's rules, so that there is something to save.
        AllowCommonFields();
        PostToMainThread([] { Env::Platform().ShowAlertDialog("Nothing was queued", AlertStyle::Warning); });
        RequestSaveForLogout();
        EXPECT_THAT(alerts_, IsEmpty());
        EXPECT_FALSE(Dbs::IsSaving()) << "not everything was saved when the desktop could end the program";
        // Nothing ends the program, so the user has cancelled the logout.
        EXPECT_TRUE(RunUntil([&] { return !alerts_.isEmpty(); }));
        Quit();
    });
}

TEST_F(AppDelegateTest, ADialogThatOpensDuringALogoutIsClosedAgain) {
    // Before a logout, the desktop asks the program to save. An open dialog would then block the program until the
    // desktop kills it.
    RunFirstStart();
    bool hasOpened = false;
    RunProgram([&] {
        // Change the account's rules, so that there is something to save.
        AllowCommonFields();
        // This dialog doesn't open at once, but while the program is saving.
        PostToMainThread([&] {
            hasOpened = true;
            Env::Platform().DoExport({});
        });
        RequestSaveForLogout();
        EXPECT_TRUE(hasOpened) << "the dialog hasn't opened, so this test has checked nothing";
        EXPECT_EQ(QApplication::activeModalWidget(), nullptr) << "the dialog is still open";
        Quit();
    });
}

TEST_F(AppDelegateTest, IfSavingFailsAtTheEndEscapeTriesAgainAndNothingIsLost) {
    RunFirstStart();
    // Each failed attempt shows an alert, which the test closes with Escape. After two of them, the disk has space
    // again.
    alertKey_ = Qt::Key_Escape;
    constexpr qsizetype FailedAttempts = 2;
    std::optional<FullDisk> fullDisk;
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

TEST_F(AppDelegateTest, TheKeyForUndoDoesNothingWhileADialogIsOpen) {
    RunFirstStart();
    RunProgram([&] {
        ReplaceText(OpenTitleEditor(), "Harbour");
        Dbs::UndoHandler().CommitRequested();
        // The user opens the preferences, and presses the key there.
        handleDialog_ = [](QDialog& preferences) {
            QTest::keySequence(preferences.findChild<QPushButton*>("ok"), QKeySequence::Undo);
            preferences.close();
        };
        Env::Platform().DoPreferences({});
        EXPECT_EQ(GetAssetTitle(), "Harbour") << "the key has changed an asset behind the dialog";
        Quit();
    });
}

TEST_F(AppDelegateTest, CtrlWDoesNotCloseTheMainWindow) {
    RunFirstStart();
    RunProgram([] {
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
        EXPECT_TRUE(!editor || !editor->isVisible()) << "Ctrl+W hasn't closed the editor";
        Quit();
    });
}

TEST_F(AppDelegateTest, LettersTypedWithCtrlOrAltDoNotReachTheFieldsOfTheEditor) {
    // Some desktops use such keys for editing. For example, Ctrl+U would delete the title.
    struct LetterCounter : QObject {
        bool eventFilter(QObject*, QEvent* event) override {
            letterCount += event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() < Qt::Key_Escape;
            return false;
        }

        int letterCount = 0;
    };

    RunFirstStart();
    RunProgram([] {
        auto& title = OpenTitleEditor();
        ReplaceText(title, "Harbour");
        title.lineEdit()->selectAll();
        auto& keywordField = *title.window()->findChild<QPlainTextEdit*>("keywordField");
        for (QWidget* field : std::initializer_list<QWidget*>{&title, &keywordField}) {
            LetterCounter counter;
            field->installEventFilter(&counter);
            QTest::keyClick(field, Qt::Key_U, Qt::ControlModifier);
            QTest::keyClick(field, Qt::Key_D, Qt::ControlModifier);
            QTest::keyClick(field, Qt::Key_R, Qt::AltModifier);
            EXPECT_EQ(counter.letterCount, 0) << field->objectName().toStdString();
        }
        Quit();
    });
}

TEST_F(AppDelegateTest, CharactersTypedWithAltGrReachATitle) {
    RunFirstStart();
    RunProgram([] {
        auto& title = OpenTitleEditor();
        title.lineEdit()->selectAll();
        // On a German keyboard, AltGr and Q type this character.
        QTest::sendKeyEvent(QTest::Click, &title, Qt::Key_At, "@", Qt::GroupSwitchModifier);
        EXPECT_EQ(title.currentText(), "@");
        Quit();
    });
}

TEST_F(AppDelegateTest, AFailureOfBackgroundWorkIsReportedAndTheProgramContinues) {
    RunFirstStart();
    int reportedFailures = 0;
    const Connection onReport = VL::Reported.connect(
        [&](AppEvent event, auto&&...) { reportedFailures += event == AppEvent::MainThreadActionFailed ? 1 : 0; });
    const auto alerts = RunProgram([&] {
        const auto fail = [] { throw Exception("Failed"); };
        // Fail on the thread pool, on the main thread, in a timer and in the listener of an event.
        constexpr int FailureCount = 4;
        Forget(OnPool(fail));
        PostToMainThread(fail);
        Timer timer(fail);
        timer.Start(1);
        Event<> event;
        bool wasNextListenerCalled = false;
        event.connect(fail);
        event.connect([&] { wasNextListenerCalled = true; });
        event();
        EXPECT_TRUE(wasNextListenerCalled);
        EXPECT_TRUE(RunUntil([&] { return reportedFailures == FailureCount; }));
        EXPECT_TRUE(MainWindowController::Instance()->Window().isVisible());
        Quit();
    });
    EXPECT_THAT(alerts, IsEmpty()) << "the user was bothered with failures of background work";
}

TEST_F(AppDelegateTest, OnlyTheUserCanReadTheDataFolder) {
    RunProgram([] {
        constexpr int RightsOfGroupAndOthers = 0x77;
        EXPECT_EQ(int(QFile::permissions(Env::DataPath())) & RightsOfGroupAndOthers, 0);
        Quit();
    });
}

TEST_F(AppDelegateTest, CopyingAnEmptyTextKeepsTheContentsOfTheClipboard) {
    RunProgram([] {
        Env::Platform().StoreToClipboard("Harbour");
        Env::Platform().StoreToClipboard("");
        EXPECT_EQ(QGuiApplication::clipboard()->text(), "Harbour");
        Quit();
    });
}

TEST_F(AppDelegateTest, TheVersionOfTheProgramHasFourNumbers) {
    // The backend expects a version such as 1.2.0.0.
    RunProgram([] {
        EXPECT_EQ(Env::Current().SoftVersion.segmentCount(), 4);
        Quit();
    });
}

TEST_F(AppDelegateTest, ASecondInstanceShowsAMessageInTheUsersLanguageAndDoesNotStart) {
    const auto restoreEnglish = qScopeGuard([] { Refs::Phrases().Load("en"); });
    RunProgram([] {
        Dbs::Options().Change([](OptionsFields& f) { f.UILanguage = "de"; });
        Quit();
    });
    Dbs::Close();
    alerts_.clear();
    AppDelegate first;
    EXPECT_TRUE(first.WillFinishLaunching());
    AppDelegate second;
    EXPECT_FALSE(second.WillFinishLaunching());
    EXPECT_EQ(alerts_, QStringList("Velmora läuft bereits."));
}

TEST_F(AppDelegateTest, ALockFileFromAnotherComputerDoesNotPreventTheStart) {
    // The lock file says that the program is running. If the user has copied the data folder while the program was
    // running on another computer, the copy contains such a file, too.
    RunFirstStart();
    const QString path = Env::DataPath() + "/velmora.lock";
    Dbs::Close();
    WriteFile(path, "4711\nvelmora\nelsewhere\n");
    // The copied file may belong to another user, so make it read-only. Root can still write to such a file, unless the
    // file is immutable.
    QFile lockFile(path);
    ASSERT_TRUE(lockFile.setPermissions(QFile::ReadOwner) && lockFile.open(QFile::ReadOnly));
    const auto setAttributes = [&](int attributes) { return ::ioctl(lockFile.handle(), FS_IOC_SETFLAGS, &attributes); };
    setAttributes(FS_IMMUTABLE_FL);
    const auto restore = qScopeGuard([&] { setAttributes(0); });
    alerts_.clear();
    AppDelegate program;
    EXPECT_TRUE(program.WillFinishLaunching());
    EXPECT_THAT(alerts_, IsEmpty());
}

TEST_F(AppDelegateTest, IfADatabaseIsDamagedTheUserIsWarnedAndItsOlderCopyIsOpened) {
    RunProgram([] {
        Dbs::Admin().Change([](AdminFields& f) { f.LastUploadOn = DateTime::UtcNow(); });
        Quit();
    });
    ASSERT_TRUE(QFile::rename(GetDatabasePath("Admin.db"), GetDatabasePath("Admin.db.old")));
    WriteFile(GetDatabasePath("Admin.db"), DamagedFile);
    const QStringList alerts = RunProgram([] {
        EXPECT_TRUE(Dbs::Admin().Data().LastUploadOn.has_value()) << "the program hasn't read the older copy";
        Quit();
    });
    EXPECT_EQ(alerts, QStringList(Env::rsc(Phrase::CatalogPartlyDamaged)));
}

TEST_F(AppDelegateTest, AssetsWhoseReleaseIsLostLeaveTheUploadQueueWithAWarning) {
    RunProgram([] {
        // Save the database after each of two releases. Its older copy then lacks the second one, which the photo
        // needs.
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
    const QByteArray backupOfAssets = ReadWholeFile(GetDatabasePath("Assets.db"));
    const QString warning = Env::rsc(Phrase::UnqueuedForMissingRelease, 1);

    // The next start opens the older copy of the releases.
    WriteFile(GetDatabasePath("Releases.db"), DamagedFile);
    EXPECT_EQ(RunProgram(Quit), QStringList(Env::rsc(Phrase::CatalogPartlyDamaged) + "\n\n" + warning));
    EXPECT_THAT(RunProgram(Quit), IsEmpty()) << "the user was warned a second time";

    // Now the user restores only the assets from a backup. There, the photo is still in the upload queue.
    WriteFile(GetDatabasePath("Assets.db"), backupOfAssets);
    EXPECT_EQ(RunProgram(Quit), QStringList(warning));
}

TEST_F(AppDelegateTest, DamagedSettingsAreResetAndTheCatalogueIsKept) {
    RunProgram([] {
        Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
        Quit();
    });
    const QString settings = Env::DataPath() + "/Options.db";
    const QByteArray incomplete = DamagedFile, ofAnotherKind = DeflateFile("of another kind");
    for (const QByteArray& damaged : {incomplete, ofAnotherKind}) {
        ASSERT_TRUE(QFile::exists(settings));
        QFile::remove(settings + ".old");
        WriteFile(settings, damaged);
        const QStringList alerts = RunProgram([] {
            EXPECT_EQ(Dbs::Batches().Count(), 1) << "the catalogue has lost its batch";
            Quit();
        });
        // With new settings, the program shows the license again.
        EXPECT_EQ(alerts, QStringList({Env::rsc(Phrase::SettingsNotRead), Env::LicenseText()}));
        EXPECT_TRUE(QFile::exists(settings + ".damaged")) << "the program hasn't kept the damaged file";
        EXPECT_THAT(RunProgram(Quit), IsEmpty()) << "the next start has shown an alert, too";
    }
}

TEST_F(AppDelegateTest, IfAnAccountCannotBeReadTheUserCanOpenAnother) {
    // After such a failure, the user chooses another account, and the program restarts itself. Here it starts the test
    // program, which must then run no tests.
    qputenv("GTEST_FILTER", "None");
    const auto restore = qScopeGuard([] { qunsetenv("GTEST_FILTER"); });
    RunFirstStart();
    Env::CreateAccountDir("Account4");
    handleDialog_ = [](QDialog& dialog) {
        if (dialog.objectName() != "AccountSelect")
            return dialog.accept();
        // The dialog has already selected the other account.
        dialog.findChild<QPushButton*>("restart")->click();
    };
    const auto damage = [this](const QString& database) {
        WriteFile(GetDatabasePath(database), DamagedFile);
        // Otherwise, the program would read the previous version of the file.
        QFile::remove(GetDatabasePath(database) + ".old");
    };

    const struct {
        const char* label;
        std::function<void()> causeFailure;
    } cases[] = {
        {.label = "the vocabulary is damaged", .causeFailure = [&] { damage("Terms.db"); }},
        {.label = "the account's settings are damaged", .causeFailure = [&] { damage("Admin.db"); }},
        {.label = "the account is on a disk that isn't connected",
         .causeFailure =
             [] {
                 const QString folder = Env::DataPath() + "/Account3";
                 ASSERT_TRUE(QDir().rename(folder, Env::DataPath() + "/disk")
                             && QFile::link("/media/nobody/disk", folder));
             }},
    };

    for (const auto& [label, causeFailure] : cases) {
        SCOPED_TRACE(label);
        causeFailure();
        const QStringList alerts = RunProgram([] { FAIL() << "The program has opened a damaged account"; });
        EXPECT_EQ(alerts.size(), 1) << "there should be one alert, which says why the account can't be opened";
        // This is the restart after the user's choice.
        RunProgram(Quit);
        EXPECT_EQ(Env::Current().AccountDirName, "Account4") << "the restart hasn't opened the other account";

        // Repair the first account, and let the next case open it again. The program replaces missing files by new
        // ones.
        for (const char* database : {"Terms.db", "Admin.db"})
            QFile::remove(GetDatabasePath(database));
        RunProgram([] {
            Dbs::Options().Change([](OptionsFields& f) { f.ActiveAccountDirName = "Account3"; });
            Quit();
        });
    }
}

TEST_F(AppDelegateTest, AnAlertNamesTheFileThatCannotBeReadAndTheProgramDoesNotChangeTheFile) {
    RunFirstStart();
    const QString damagedFile = GetDatabasePath("Terms.db");
    WriteFile(damagedFile, DamagedFile);
    const QStringList alerts = RunProgram([] { FAIL() << "The program has opened a damaged account"; });
    ASSERT_EQ(alerts.size(), 1);
    EXPECT_TRUE(alerts[0].contains(damagedFile)) << alerts[0].toStdString();
    EXPECT_EQ(ReadWholeFile(damagedFile), DamagedFile);
}

} // namespace

} // namespace Velmora
