#include "shell/MacPlatform.h"

#include "appkit/NSAlert.h"
#include "appkit/Theme.h"
#include "base/Clock.h"
#include "base/FailureHandler.h"
#include "base/Task.h"
#include "dialogs/AboutController.h"
#include "dialogs/AccountSelectController.h"
#include "dialogs/AssetsWindowController.h"
#include "dialogs/BatchFormController.h"
#include "dialogs/ExportFormController.h"
#include "dialogs/MoveFormController.h"
#include "dialogs/PasteFormController.h"
#include "dialogs/PreferencesController.h"
#include "dialogs/ReleaseFormController.h"
#include "lists/Thumbnails.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "shell/AppDelegate.h"
#include "shell/FileChoosers.h"
#include "shell/MacVLImage.h"
#include "shell/MainWindowController.h"
#include "shell/QtTranslation.h"

#include <QApplication>
#include <QClipboard>
#include <QDesktopServices>
#include <QProcess>
#include <QTextStream>
#include <QTimer>
#include <QUrl>

namespace Velmora {

namespace {

void OpenUrl(const QUrl& url, bool isAllowed) {
    if (isAllowed && QDesktopServices::openUrl(url))
        return;
    VL::ReportAppEvent(AppEvent::OpenFailed, nullptr, "Not opened: " + url.toString(QUrl::RemoveUserInfo));
    if (isAllowed)
        Env::Platform().ShowAlertDialog(Env::rsc(Phrase::NotOpened) + "\n\n"
                                            + url.toString(QUrl::PreferLocalFile | QUrl::FullyEncoded),
                                        AlertStyle::Warning);
}

} // namespace

std::unique_ptr<VLImage> MacPlatform::CreateVLImage() {
    return std::make_unique<MacVLImage>();
}

void MacPlatform::Log(const QString& line) {
    QTextStream(stdout) << line << Qt::endl;
}

void MacPlatform::InvokeOnMainThread(std::function<void()> action) {
    if (IsMainThread())
        RunAndReportFailure(action);
    else
        PostToMainThread(std::move(action));
}

void MacPlatform::ShowAlertDialog(const QString& message, AlertStyle style, const QString& button) {
    InvokeOnMainThread([=] {
        // During a logout, show the alert later: the desktop would wait until the user has closed it. If the user
        // cancels the logout, the alert still appears.
        constexpr int RetryDelayMs = 100;
        if (AppDelegate::IsSavingBeforeSystemLogout())
            return QTimer::singleShot(RetryDelayMs, qApp,
                                      [=] { Env::Platform().ShowAlertDialog(message, style, button); });
        NSAlert alert(Env::rsc(Phrase::Information), message, style, MainWindowController::GetDialogParent());
        alert.AddButton(button.isEmpty() ? Env::rsc(Phrase::OK) : button);
        alert.RunModal();
    });
}

bool MacPlatform::UserConfirmsDialog(const QString& message, Phrase confirmPhrase, Phrase cancelPhrase,
                                     Phrase headingPhrase) {
    const auto style = confirmPhrase == Phrase::Delete ? AlertStyle::Warning : AlertStyle::Information;
    NSAlert alert(Env::rsc(headingPhrase), message, style, MainWindowController::GetDialogParent());
    // The first button is the default button. For these four, it is the cancel button, because deleted records, unsaved
    // changes, old preferences and replaced files can't be restored. The user may be typing when the question appears,
    // and so press the default button by mistake.
    const bool confirmComesFirst =
        !IsOneOf(confirmPhrase, {Phrase::Delete, Phrase::Quit, Phrase::ResetPreferences, Phrase::ReplaceFile});
    alert.AddButton(Env::rsc(confirmComesFirst ? confirmPhrase : cancelPhrase));
    alert.AddButton(Env::rsc(confirmComesFirst ? cancelPhrase : confirmPhrase));
    return alert.RunModal() == (confirmComesFirst ? 0 : 1);
}

void MacPlatform::ShowNoteInMainWindow(const QString& text) {
    if (auto* window = MainWindowController::Instance())
        window->ShowNoteInMainWindow(text);
}

void MacPlatform::DoAssets(const std::vector<std::shared_ptr<Asset>>& assets,
                           const std::weak_ptr<IDataGridVM<Asset>>& list) {
    AssetsWindowController::Instance().EditAssets(assets, list);
}

void MacPlatform::DoBatch(const std::shared_ptr<Batch>& batch, const std::shared_ptr<Brief>& brief, MediaType type) {
    BatchFormController(Batch::PrepareBatch(batch, brief, type), MainWindowController::GetDialogParent()).RunModal();
}

void MacPlatform::DoRelease(const std::shared_ptr<Release>& release) {
    ReleaseFormController(release, MainWindowController::GetDialogParent()).RunModal();
}

void MacPlatform::DoPreferences(PreferencesTab tab) {
    // At the start, the program opens the preferences for new users. If the user has already opened them, don't open
    // them again.
    if (!PreferencesController::IsOpen())
        PreferencesController(tab, MainWindowController::GetDialogParent()).ShowWindow();
}

bool MacPlatform::DoAccountSelect() {
    // At the start, this dialog opens before AppDelegate sets the theme and translates Qt's texts, so do both here.
    Theme::SetDark(Dbs::Options().Is(MiscFlag::DarkTheme));
    const QtTranslation translation;
    return AccountSelectController().RunModal();
}

void MacPlatform::ShowConfigFormIfNeeded() {
    if (Dbs::Admin().MemberConfigNeeded())
        DoPreferences({});
}

void MacPlatform::DoAddAssets(const std::shared_ptr<Batch>& batch) {
    try {
        FileChoosers::AddAssets(batch);
    } catch (...) {
        VL::ReportAppEvent(AppEvent::AddAssetsChooserFailed, std::current_exception());
    }
}

void MacPlatform::DoAddReleases(ReleaseType type, const std::vector<std::shared_ptr<Asset>>& assets) {
    FileChoosers::AddReleases(type, assets);
}

void MacPlatform::DoReImport(const std::shared_ptr<Asset>& asset) {
    FileChoosers::ReImport(asset);
}

void MacPlatform::DoAddStatements() {
    FileChoosers::AddStatements();
}

void MacPlatform::DoPaste(const std::shared_ptr<Asset>& source, const std::vector<std::shared_ptr<Asset>>& targets) {
    PasteFormController(source, targets, MainWindowController::GetDialogParent()).RunModal();
}

void MacPlatform::DoMove(const std::vector<std::shared_ptr<Asset>>& assets) {
    MoveFormController(assets, MainWindowController::GetDialogParent()).RunModal();
}

void MacPlatform::DoExport(const ExportItems& items) {
    ExportFormController(items, MainWindowController::GetDialogParent()).RunModal();
}

QString MacPlatform::ChooseExportFilePath(ExportFormat format, const QString& suggestedName) {
    try {
        return FileChoosers::ChooseExportFilePath(format, suggestedName);
    } catch (...) {
        VL::ReportAppEvent(AppEvent::ExportChooserFailed, std::current_exception());
        Dbs::Admin().Change([](AdminFields& f) { f.LastPathExport.clear(); });
        return {};
    }
}

void MacPlatform::DoAbout() {
    AboutController(MainWindowController::GetDialogParent()).RunModal();
}

void MacPlatform::ShowInBrowser(const QString& address) {
    const QUrl url(address, QUrl::StrictMode);
    OpenUrl(url, url.isValid() && (url.scheme() == "https" || url.scheme() == "http"));
}

void MacPlatform::ShowInOS(const QString& path) {
    // Start a downloaded update directly, because QDesktopServices opens documents but starts no programs.
    if (!Env::SoftUpdateIsInstallable() || path != Env::SoftUpdateExeLaunchPath())
        OpenUrl(QUrl::fromLocalFile(path), !path.isEmpty());
    else if (!QProcess::startDetached(path, {}))
        VL::ReportAppEvent(AppEvent::OpenFailed, nullptr, "Not started: " + path);
}

void MacPlatform::InvalidateForAssetID(const QUuid& id) {
    PostToMainThread([id] { Thumbnails::Invalidate(id); });
}

void MacPlatform::GoToUISection(UISection section, const QUuid& item) {
    AppDelegate::GoToUISection(section, item);
}

MacPlatform::MacPlatform() {
    // Report only texts that were copied in this program. Some desktops send this signal again and again for a text
    // that another program has copied.
    QObject::connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, &context_, [this] {
        if (QGuiApplication::clipboard()->ownsClipboard())
            CopiedToClipboard();
    });
}

void MacPlatform::StoreToClipboard(const QString& text) {
    if (!text.isEmpty())
        QGuiApplication::clipboard()->setText(text);
}

bool MacPlatform::CountDownToShutdown() {
    constexpr qint64 SecondMs = 1000;
    int secondsLeft = 60;
    const auto message = [&] { return Env::rsc(Phrase::ShutdownIn, secondsLeft); };
    NSAlert alert(Env::rsc(Phrase::Attention), message(), AlertStyle::Warning, MainWindowController::GetDialogParent());
    // Keep the alert above all windows, because the user may be working in another program.
    alert.setWindowFlag(Qt::WindowStaysOnTopHint);
    alert.AddButton(Env::rsc(Phrase::Cancel));
    Timer timer;
    timer.SetAction([&] {
        // The user has just cancelled the shutdown.
        if (!alert.isVisible())
            return;
        if (--secondsLeft == 0)
            return alert.accept();
        alert.SetMessage(message());
        timer.Start(SecondMs);
    });
    timer.Start(SecondMs);
    alert.RunModal();
    return secondsLeft == 0;
}

void MacPlatform::ExitApplication() {
    AppDelegate::Terminate();
}

void MacPlatform::RestartApplication() {
    Env::Current().RestartRequested = true;
    AppDelegate::Terminate();
}

} // namespace Velmora
