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
        constexpr int RetryDelayMs = 100;
        if (AppDelegate::IsSavingForDesktop())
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
    // What is deleted is gone, and quitting loses what could not be saved. A key that was meant for something else, as
    // the question came up, must not press that button.
    const bool confirmComesFirst = confirmPhrase != Phrase::Delete && confirmPhrase != Phrase::Quit;
    alert.AddButton(Env::rsc(confirmComesFirst ? confirmPhrase : cancelPhrase));
    alert.AddButton(Env::rsc(confirmComesFirst ? cancelPhrase : confirmPhrase));
    return alert.RunModal() == (confirmComesFirst ? 0 : 1);
}

void MacPlatform::ShowNote(const QString& text) {
    if (auto* window = MainWindowController::Instance())
        window->ShowNote(text);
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
    // The start opens them for a newcomer, who may have been quicker.
    if (!PreferencesController::IsOpen())
        PreferencesController(tab, MainWindowController::GetDialogParent()).ShowWindow();
}

bool MacPlatform::DoAccountSelect() {
    // It is the first window of the run.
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
    // Desktops open documents, but start no programs.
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
    // Some desktops tell of what another program has copied again and again, so only what is copied here counts.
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
    // Whoever is there may be at work in another program.
    alert.setWindowFlag(Qt::WindowStaysOnTopHint);
    alert.AddButton(Env::rsc(Phrase::Cancel));
    Timer timer;
    timer.SetAction([&] {
        // Cancelled in the last moment.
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
