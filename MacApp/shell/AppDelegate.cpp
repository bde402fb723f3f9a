#include "shell/AppDelegate.h"

#include "agency/Sales.h"
#include "appkit/Guard.h"
#include "appkit/NSImage.h"
#include "appkit/Theme.h"
#include "base/Failure.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "dialogs/AssetsWindowController.h"
#include "dialogs/PreferencesController.h"
#include "export/ExportItems.h"
#include "operations/Macro_AggregateAssetSales.h"
#include "operations/Macro_AutoLogin.h"
#include "operations/Macro_DownloadSoftUpdate.h"
#include "operations/Macro_ReImportAsset.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "shell/MacPlatform.h"
#include "shell/MainWindowController.h"
#include "undo/UndoHandler.h"

#include <QApplication>
#include <QDialog>
#include <QDir>
#include <QProcess>
#include <QScopedValueRollback>
#include <QStandardPaths>
#include <QStringBuilder>

#include <sys/file.h>

namespace Velmora {

namespace {

/// How long the program continues after a failed start or end, so that its report can reach the backend.
constexpr int ReportTimeMs = 5000;

AppDelegate* instance = nullptr;

/// Cancels all open menus and dialogs, and waits until the functions that opened them have returned.
Task<> CancelDialogsAsync() {
    while (true) {
        // Yield twice. After the first time, the event loop of the dialog that was just closed may still be running.
        co_await Yield();
        co_await Yield();
        auto* popup = QApplication::activePopupWidget();
        auto* topWindow = popup ? popup : QApplication::activeModalWidget();
        if (!topWindow)
            co_return;
        topWindow->hide();
    }
}

/// Stores open preferences, unfinished edits and the position of the main window. Normally, the program stores them
/// later, so they would be lost if it ended now.
void CommitOpenEdits() {
    PreferencesController::SaveSettingsIfDialogIsOpen();
    Dbs::UndoHandler().CommitTypedTextAndEndEdit();
    Dbs::UndoHandler().FinishRunningEditNow();
    if (auto* window = MainWindowController::Instance())
        window->StoreWindowGeometry();
}

} // namespace

AppDelegate::AppDelegate() {
    instance = this;
    auto& env = Env::Current();
    env.PlatformName = QStringLiteral("Linux");
    env.OsVersion = QSysInfo::prettyProductName();
    const auto version = QVersionNumber::fromString(QStringLiteral(VELMORA_VERSION));
    env.SoftVersion = {version.majorVersion(), version.minorVersion(), version.microVersion(), 0};
    env.ResourcePath = QDir::cleanPath(QApplication::applicationDirPath() + "/../share/velmora");
    env.RootPath = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    env.SecretsPath = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + '/' + Env::SoftName();
    env.Platform = std::make_shared<MacPlatform>();
    QApplication::setWindowIcon(NSImage::Named("Velmora"));
}

AppDelegate::~AppDelegate() {
    // Delete the windows only now, when all dialogs have closed. A dialog is a local variable of the function that
    // shows it, so its parent window must not delete it.
    AssetsWindowController::Close();
    window_.reset();
    instance = nullptr;
}

bool AppDelegate::WillFinishLaunching() {
    QDir().mkpath(Env::DataPath());
    lockFile_.setFileName(Env::DataPath() + "/velmora.lock");
    // Use `flock` and not QLockFile. It works even on a full disk, and neither a crash nor a copy of the data folder
    // leaves an old lock behind. The file may be read-only if the data was copied from another user, but it can be
    // locked nevertheless.
    const bool isOpen = lockFile_.open(QFile::ReadWrite) || lockFile_.open(QFile::ReadOnly);
    if (!isOpen || ::flock(lockFile_.handle(), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK)
        return true;
    // Another instance is running. Read its settings, so that the message has the user's language and theme.
    auto& options = Dbs::Options();
    QCoro::waitFor(options.ReadFromFile(options.CurPath()));
    Refs::Phrases().Load(options.Data().UILanguage);
    Theme::SetDark(options.Is(MiscFlag::DarkTheme));
    Env::Platform().ShowAlertDialog(Env::rsc(Phrase::AlreadyRunning, Env::SoftName()), AlertStyle::Critical);
    return false;
}

void AppDelegate::DidFinishLaunching() {
    terminationSignals_.emplace(Terminate);
    qApp->installEventFilter(this);
    connect(qApp, &QGuiApplication::commitDataRequest, this,
            [this] { RunCatchingExceptions([this] { SaveBeforeSystemLogout(); }); });
    Forget(DidFinishLaunchingAsync());
}

bool AppDelegate::eventFilter(QObject* watched, QEvent* event) {
    // Cancel dialogs that open during a logout, because the desktop would wait until the user has answered them.
    if (auto* dialog = qobject_cast<QDialog*>(watched);
        dialog && isSavingBeforeSystemLogout_ && event->type() == QEvent::Show)
        QMetaObject::invokeMethod(dialog, &QDialog::reject, Qt::QueuedConnection);
    const bool isQuitRequest = (event->type() == QEvent::Quit && watched == qApp)
                               || (event->type() == QEvent::Close && window_ && watched == &window_->Window());
    if (isQuitRequest) {
        event->ignore();
        Terminate();
    }
    return isQuitRequest;
}

Task<> AppDelegate::DidFinishLaunchingAsync() {
    std::exception_ptr failure;
    AppEvent event = AppEvent::InitRuntimeFailed;
    try {
        co_await InitRuntime();
        event = AppEvent::LaunchFailed;
        if (!isTerminating_)
            co_await Launch();
    } catch (...) {
        failure = std::current_exception();
    }
    if (failure)
        co_await ExplainFailureAndQuitAsync(event, failure);
}

Task<> AppDelegate::InitRuntime() {
    onEventReported_ = VL::Reported.connect([this](AppEvent event, auto&&...) {
        // Ignore damaged files that don't belong to the open catalogue. These are the settings, which are loaded first,
        // and files of other accounts, which only the account chooser reads. The account chooser is a modal dialog.
        if (!QApplication::activeModalWidget() && Dbs::Options().FileLoaded())
            isDataDamaged_ |= event == AppEvent::FileUnreadable || event == AppEvent::WrongFileFormat
                              || event == AppEvent::RecordDamaged;
    });
    co_await Env::Start();
    qtTranslation_.emplace();
    Theme::SetDark(Dbs::Options().Is(MiscFlag::DarkTheme));

    SetCaughtExceptionHandler([this](const std::exception_ptr& failure) { OnUnhandledException(failure); });
}

void AppDelegate::OpenWindow() {
    window_ = std::make_unique<MainWindowController>();
    window_->MakeWebViews();
    SetMenuAction(MenuCommand::About, UIEvent::About, [] { Env::Platform().DoAbout(); });
    SetMenuAction(MenuCommand::Preferences, UIEvent::Preferences, [] { Env::Platform().DoPreferences({}); });
    window_->ShowWindow();
}

Task<> AppDelegate::Launch() {
    // Let other threads read the catalogue's files while the web engine starts on the main thread.
    auto loading = Env::LoadCatalogue();
    try {
        OpenWindow();
    } catch (...) {
        Forget(std::move(loading));
        throw;
    }
    co_await std::move(loading);
    if (isTerminating_)
        co_return;
    Macros::AggregateAssetSales().Aggregate();
    Env::Platform().InvokeOnMainThread([this] { window_->Activate(); });
    Env::StartPeriodicSavesAndStartupTasks();
    onEventReported_.disconnect();
    Forget(Macro_DownloadSoftUpdate::CheckForProgramUpdateAsync());
    AlertAboutLoadProblems();
    Env::Platform().InvokeOnMainThread([this] { window_->EvaluateStartupResult(); });
    if (isTerminating_)
        co_return;
    Macros::AutoLogin().Request();

    VL::RegStartup2();
    VL::ReportAppEvent(AppEvent::PreviousSession, nullptr, Dbs::Admin().Data().Session.AsJson());
    Dbs::Admin().Change([](AdminFields& f) { f.Session = {}; });
    AttachMenuCommands();
}

void AppDelegate::AlertAboutLoadProblems() const {
    const QStringList& incompleteStatements = Dbs::Sales().IncompleteStatements();
    QStringList message;
    if (isDataDamaged_ || !incompleteStatements.isEmpty())
        message << Env::rsc(Phrase::CatalogPartlyDamaged);
    if (!incompleteStatements.isEmpty())
        message << Env::rsc(Phrase::ImportStatements) % Literals::LabelSeparator
                       % incompleteStatements.join(QStringLiteral(", "));
    if (const int unqueuedCount = Dbs::Assets().UnqueuedForMissingReleaseCount(); unqueuedCount > 0)
        message << Env::rsc(Phrase::UnqueuedForMissingRelease, unqueuedCount);
    if (!message.isEmpty())
        Env::Platform().ShowAlertDialog(message.join(QStringLiteral("\n\n")), AlertStyle::Warning);
}

void AppDelegate::SetMenuAction(MenuCommand command, UIEvent event, std::function<void()> action) {
    window_->Menu().Item(command).SetAction([event, action = std::move(action)] {
        Dbs::Admin().CountUse(event);
        action();
    });
}

void AppDelegate::AttachMenuCommands() {
    SetMenuAction(MenuCommand::CreateBatch, UIEvent::MenuCreateBatch, [] { Env::Platform().DoBatch(); });
    SetMenuAction(MenuCommand::AddFiles, UIEvent::MenuAddFiles, [] { Env::Platform().DoAddAssets(); });
    SetMenuAction(MenuCommand::Export, UIEvent::MenuExport, [] { Env::Platform().DoExport({}); });
    SetMenuAction(MenuCommand::Undo, UIEvent::MenuUndo, [] { Dbs::UndoHandler().Undo(); });
    SetMenuAction(MenuCommand::Redo, UIEvent::MenuRedo, [] { Dbs::UndoHandler().Redo(); });
    window_->Menu().StartUpdatingUndoItems();
    SetMenuAction(MenuCommand::Backup, UIEvent::MenuBackupInfo,
                  [] { Env::Platform().ShowAlertDialog(Env::BackupInfo(), AlertStyle::Information); });
    SetMenuAction(MenuCommand::GoToKRT, UIEvent::MenuPortalSite,
                  [] { Env::Platform().ShowInBrowser(Dbs::Options().GetServiceAddress(Service::KRTSITE)); });
    SetMenuAction(MenuCommand::GettingStarted, UIEvent::MenuGettingStarted,
                  [] { Env::Platform().ShowInBrowser(Deployment::Current().pages.GettingStarted); });
    SetMenuAction(MenuCommand::CheckSoftUpdate, UIEvent::MenuCheckForUpdate,
                  [] { Env::Platform().ShowInBrowser(Deployment::Current().pages.Download); });
    SetMenuAction(MenuCommand::Find, UIEvent::MenuFind, [this] { window_->FocusSearchField(); });
}

void AppDelegate::OnUnhandledException(const std::exception_ptr& failure) {
    if (std::exchange(unhandledExceptionShown_, true))
        return;
    VL::ReportAppEvent(AppEvent::UnhandledException, failure);
    Env::Platform().ShowAlertDialog(GetUserReason(failure), AlertStyle::Critical, Env::rsc(Phrase::Quit));
    Terminate();
}

Task<> AppDelegate::ExplainFailureAndQuitAsync(AppEvent event, std::exception_ptr failure) {
    VL::ReportAppEvent(event, failure);
    const QString account = Env::Current().AccountDirName;
    QStringList otherAccounts = Env::ListAccountDirNames();
    otherAccounts.removeOne(account);
    const bool offersOtherAccounts = CastFailure<AccountUnreadable>(failure) && !otherAccounts.isEmpty();
    Env::Platform().ShowAlertDialog(GetUserReason(failure), AlertStyle::Critical,
                                    Env::rsc(offersOtherAccounts ? Phrase::Accounts : Phrase::Quit));
    if (window_)
        window_->Window().hide();
    if (offersOtherAccounts) {
        const auto setActiveAccount = [](const QString& name) {
            Dbs::Options().Change([&](OptionsFields& f) { f.ActiveAccountDirName = name; });
        };
        setActiveAccount(otherAccounts.first());
        Env::Current().RestartRequested = Env::Platform().DoAccountSelect();
        if (!Env::Current().RestartRequested)
            setActiveAccount(account);
    }
    if (!Env::Current().RestartRequested)
        co_await Delay(ReportTimeMs);
    Terminate();
}

void AppDelegate::SaveBeforeSystemLogout() {
    if (!Env::Current().Initialized)
        return;
    CommitOpenEdits();
    const QScopedValueRollback savingFlag(isSavingBeforeSystemLogout_, true);
    const auto saving = Dbs::PersistIfDirtyAsync(true);
    while (!saving.isReady())
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents | QEventLoop::WaitForMoreEvents);
}

bool AppDelegate::IsSavingBeforeSystemLogout() {
    return instance && instance->isSavingBeforeSystemLogout_;
}

void AppDelegate::Terminate() {
    Forget(instance->WillTerminate());
}

void AppDelegate::GoToUISection(UISection section, const QUuid& item) {
    if (instance->window_)
        instance->window_->GoToUISection(section, item);
}

Task<> AppDelegate::WillTerminate() {
    if (std::exchange(isTerminating_, true))
        co_return;
    std::exception_ptr failure;
    try {
        // This operation may have opened a question. Cancel it first, so that it doesn't take the closed question for
        // an answer.
        Macros::ReImportAsset().Cancel();
        co_await CancelDialogsAsync();
        CommitOpenEdits();
        for (auto* window : QApplication::topLevelWidgets())
            window->hide();
        co_await Env::HandleApplicationClosing();
        lockFile_.close();
        const QString program = QApplication::applicationFilePath();
        if (Env::Current().RestartRequested && !QProcess::startDetached(program, {}))
            throw Exception("The program could not be started again: " + program);
    } catch (...) {
        failure = std::current_exception();
    }
    if (failure) {
        VL::ReportAppEvent(AppEvent::ShutdownFailed, failure,
                           QStringLiteral("Restart: %1, command line: %2")
                               .arg(int(Env::Current().RestartRequested))
                               .arg(QApplication::arguments().join(' ')));
        co_await Delay(ReportTimeMs);
    }
    QApplication::exit();
}

} // namespace Velmora
