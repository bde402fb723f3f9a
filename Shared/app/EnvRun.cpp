#include "backend/RuntimeItems.h"
#include "base/Failure.h"
#include "base/FailureHandler.h"
#include "base/HttpClient.h"
#include "base/Pool.h"
#include "catalogue/Refs.h"
#include "export/ExportFile.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macro_AddStatements.h"
#include "operations/Macro_DownloadSoftUpdate.h"
#include "operations/Macro_FormLogin.h"
#include "operations/Macro_LoadTermData.h"
#include "operations/Macro_MoveAssets.h"
#include "operations/Macro_ReImportAsset.h"
#include "operations/Macro_RecalcStatements.h"
#include "operations/Macro_UpdateRuntime.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/KeepAwake.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "store/GuidTools.h"
#include "store/RootFiles.h"
#include "sync/Macro_DownloadAssetThumbs.h"
#include "sync/Macro_ImportV2Dates.h"
#include "sync/Macro_Sync.h"
#include "undo/UndoHandler.h"
#include "upload/Macro_UpdateBatches.h"
#include "upload/Macro_UploadAssets.h"

#include <QDir>
#include <QScopeGuard>
#include <QStringBuilder>

#include <malloc.h>

namespace Velmora {

namespace {

/// A database that is cut short, and so is the copy before it, if there is one.
QString FindDamagedFile(const QString& folder) {
    for (const QFileInfo& file : QDir(folder).entryInfoList({"*.db"}, QDir::Files))
        if (!IsCompleteRecordFile(file.filePath()) && !IsCompleteRecordFile(file.filePath() + ".old"))
            return file.filePath();
    return {};
}

/// Whether the settings had to begin anew. They hold only choices, so nobody is kept from the catalogue by their
/// damage.
Task<bool> LoadOptions() {
    Options& options = Dbs::Options();
    if (co_await options.UnpersistFromFile() != LoadResult::Unreadable)
        co_return false;
    if (co_await OnPool([path = options.CurPath(), currentFormat = options.FileFormat()] {
            return HasNewerFormat(path, currentFormat);
        }))
        throw Exception(Env::ErrorIncompatibleDbs());
    options.ContinueWithoutFile();
    co_return true;
}

Task<> RequireReadable(LoadResult result) {
    if (result != LoadResult::Unreadable)
        co_return;
    const QString damaged = co_await OnPool([folder = Env::DataPathAccountDbs()] { return FindDamagedFile(folder); });
    if (damaged.isEmpty())
        throw AccountUnreadable(Env::ErrorIncompatibleDbs());
    const QStringList message = {Env::rsc(Phrase::StoredDataCannotBeRead),
                                 Env::rsc(Phrase::InvalidFile) % Literals::LabelSeparator % damaged,
                                 Env::rsc(Phrase::Backup) % Literals::LabelSeparator % Env::DataPathAccountBackups(),
                                 Env::rsc(Phrase::BackupQuitBeforeCopying)};
    throw AccountUnreadable(message.join(QStringLiteral("\n\n")));
}

/// How long all work has stood still. It does when a drive doesn't answer, or when there is none.
class InactivityTimer {
public:
    /// In milliseconds, after a moment's wait that can be cut short.
    Task<qint64> WaitAndMeasureAsync(std::stop_token stop = {}) {
        constexpr qint64 PauseMs = 20;
        co_await CatchFailure(Delay(PauseMs, std::move(stop)));
        const qint64 now = Clock::Current().MonotonicMs();
        if (const quint64 progress = Pool::GetProgressCounter(); std::exchange(progressCounter_, progress) != progress)
            lastProgressAt_ = now;
        co_return now - lastProgressAt_;
    }

private:
    quint64 progressCounter_ = Pool::GetProgressCounter();
    qint64 lastProgressAt_ = Clock::Current().MonotonicMs();
};

/// The longest standstill for what the user would lose, and for files on their way into the catalogue.
constexpr qint64 MaxInactivityMs = 60'000;
constexpr qint64 MaxImportInactivityMs = 5'000;

Task<> SaveAndSignalEnd(std::stop_source finished) {
    co_await Dbs::PersistIfDirtyAsync(true);
    finished.request_stop();
}

/// False when it hangs. A save that fails has ended too: Dbs::SaveError tells why.
Task<bool> SaveWithTimeout() {
    InactivityTimer inactivity;
    const std::stop_source finished;
    Forget(SaveAndSignalEnd(finished));
    while (!finished.stop_requested())
        if (co_await inactivity.WaitAndMeasureAsync(finished.get_token()) >= MaxInactivityMs)
            co_return false;
    co_return true;
}

/// Those that write originals and pictures clear up what they began, or store what it belongs to.
bool IsImporting() {
    return Macros::AddAssets().HasActiveRun() || Macros::AddReleases().HasActiveRun()
           || Macros::AddStatements().HasActiveRun() || Macros::ReImportAsset().HasActiveRun()
           || Macros::MoveAssets().HasActiveRun();
}

/// What the machine must not break off: what the program's end waits for, and what the user has begun besides.
bool IsWorkRunning() {
    return IsImporting() || !PendingExport::Paths().isEmpty() || Macros::Sync().HasActiveRun()
           || Macros::UploadAssets().HasActiveRun();
}

/// Whether something still writes and has not stood still for too long.
bool ShouldKeepWaiting(qint64 inactiveMs) {
    const bool isExporting = !PendingExport::Paths().isEmpty();
    // Without work on a drive it waits until the user has read why a file could not be written.
    if (isExporting && !Pool::IsBusy())
        return true;
    return (isExporting || IsImporting()) && inactiveMs < (isExporting ? MaxInactivityMs : MaxImportInactivityMs);
}

QStringList DescribeLossesAtQuit(const QString& saveError) {
    QStringList losses;
    if (!saveError.isEmpty())
        losses << Env::rsc(Phrase::AskQuitUnsaved, saveError);
    for (const QString& path : PendingExport::Paths())
        losses << Env::rsc(Phrase::ExportNotWritten, path, Env::rsc(Phrase::DiskDoesNotRespond));
    return losses;
}

/// Stops all operations, saves everything and lets what still writes come to its end, unless it hangs. Returns what
/// would be lost now.
Task<QStringList> StopAndSaveAll() {
    InactivityTimer inactivity;
    bool hasSaveFailed = false;
    for (qint64 inactiveMs = 0;; inactiveMs = co_await inactivity.WaitAndMeasureAsync()) {
        // Files that were dropped in the last moment may begin a run of their own.
        Macros::CancelAll();
        Dbs::UndoHandler().FinishRunningEdit();
        const bool isLastSave = !ShouldKeepWaiting(inactiveMs);
        if (isLastSave)
            Macros::AddReleases().AbandonPendingImports();
        // What has changed never waits for the rest, since a desktop that shuts down may not. But on a full disk the
        // next try does: what comes to its end may make room, and saves and backups that fail would pass for movement.
        if (!isLastSave && (hasSaveFailed || !Dbs::HasChanged()))
            continue;
        // An upload may still take in what came of its last request, and have begun to save it: that too comes to its
        // end.
        do {
            if (!co_await SaveWithTimeout())
                co_return DescribeLossesAtQuit(Env::rsc(Phrase::DiskDoesNotRespond));
        } while (Dbs::IsSaving() || (Dbs::HasChanged() && Dbs::SaveError().isEmpty()));
        hasSaveFailed = !Dbs::SaveError().isEmpty();
        // What has ended since a save began may have stored something that it lacks.
        if (isLastSave && !ShouldKeepWaiting(inactiveMs))
            co_return DescribeLossesAtQuit(Dbs::HasChanged() ? Dbs::SaveError() : QString());
    }
}

Task<> SaveChanges() {
    try {
        co_await Dbs::PersistIfDirtyAsync(false);
    } catch (...) {
        VL::ReportAppEvent(AppEvent::AutoSaveFailed, std::current_exception());
    }
}

/// By default a pool thread's heap grows by a few pages at a time, and each step stops all threads that touch new
/// memory, the main thread among them. What is set aside this way costs nothing until it is used.
void GrowHeapsInLargeSteps() {
    mallopt(M_TOP_PAD, 64 << 20);
    // With that set, this limit no longer rises by itself, and large buffers would be new memory again and again.
    // GridVMBase::PreallocateRowMemory counts on getting the same block back.
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
}

} // namespace

const QString& Env::RunId() {
    static const QString id = GuidTools::ToBase64(QUuid::createUuid());
    return id;
}

Task<> Env::Start() {
    GrowHeapsInLargeSteps();
    SetFailureHandler(VL::ReportFailure);
    SetForgottenFailureHandler(VL::ReportFailure);
    Macros::Init();
    const bool areSettingsLost = co_await LoadOptions();
    HttpClient::SetTransport({.expectContinue = Dbs::Options().Is(Switch::SendHTTPExpect100Header),
                              .nagle = Dbs::Options().Is(Switch::UseTCPNagleAlgorithm)});
    Singleton<RuntimeItems>::Instance().ScanFolder();
    const QString language = Dbs::Options().Data().UILanguage;
    Refs::Phrases().Load(language);
    if (areSettingsLost)
        Platform().ShowAlertDialog(rsc(Phrase::SettingsNotRead), AlertStyle::Warning);
    // With the settings it is lost which account was the open one.
    if ((areSettingsLost || Dbs::Options().Is(MiscFlag::ShowAccountSelectAtStartup))
        && ListAccountDirNames().size() > 1)
        Platform().DoAccountSelect();
    Init(Dbs::Options().SafeActiveAccountDirName());
    co_await RequireReadable(co_await Dbs::Admin().UnpersistFromFile());
    // It was meant for the upload of another day.
    Dbs::Admin().SetShutdownAfterUpload(false);
    Dbs::Options().EvalSoftVersion();
    Dbs::Options().UpdateSoftVersion();
    // A newer version may speak the user's own language.
    if (const QString& newLanguage = Dbs::Options().Data().UILanguage; newLanguage != language)
        Refs::Phrases().Load(newLanguage);
}

Task<> Env::LoadCatalogue() {
    co_await RequireReadable(co_await Dbs::UnpersistFromFileAsync());
}

void Env::StartHousekeeping() {
    Current().HousekeepingTimer.SetAction([] {
        StartHousekeeping();
        HandleTimerTick();
    });
    Current().HousekeepingTimer.Start(1000);
}

void Env::HandleTimerTick() {
    const int tick = ++Current().TickCount;
    Forget(SaveChanges());
    Macros::FormLogin().OnTimerTick();
    // Keywords that are typed now rest on it, and the store may be long in answering.
    if (tick == 1)
        Forget(Macros::LoadTermData().WaitForVocabularyAsync({}));
    // The start itself is to be quick, so all that can wait comes later.
    if (tick == 5)
        Macros::UpdateRuntime().Request();
    if (tick == 10)
        Macros::RecalcStatements().RequestIfNeeded();
    // It runs once at most, and a slow backend tells of a newer version later than this.
    if (tick >= 10)
        Macros::DownloadSoftUpdate().Request();
    if (tick == 20)
        Macros::DownloadAssetThumbs().RequestIfNeeded();
    if (tick == 30)
        Macros::UpdateBatches().RequestIfNeeded();
    if (tick == 40)
        Macros::LoadTermData().SendMissingTermData();
    if (tick == 60)
        Macros::ImportV2Dates().ImportIfNeeded();
}

Task<> Env::ShutDownComputerIfRequested() {
    const auto isRequested = [] { return Dbs::Admin().ShutdownAfterUpload(); };
    // Another upload may end meanwhile.
    static bool isWaiting = false;
    if (!isRequested() || std::exchange(isWaiting, true))
        co_return;
    const auto resetIsWaiting = qScopeGuard([] { isWaiting = false; });
    const KeepAwake awake(rsc(Phrase::ShutDownComputerAfterUpload));
    while (isRequested() && IsWorkRunning())
        co_await Delay(1000);
    if (!isRequested())
        co_return;
    // What can't be saved would be lost.
    const bool isAllowed = co_await Dbs::SaveAsync() && Platform().CountDownToShutdown();
    Dbs::Admin().SetShutdownAfterUpload(false);
    const bool isSaved = co_await Dbs::SaveAsync();
    if (isAllowed && isSaved)
        Platform().ShutdownSystem();
}

Task<> Env::HandleApplicationClosing() {
    Current().HousekeepingTimer.Stop();
    Dbs::Admin().SetShutdownAfterUpload(false);
    Macros::UploadAssets().CancelButKeepQueue();
    Dbs::Admin().Change([](AdminFields& f) { f.Session.StoppedOn = DateTime::Now(); });
    QStringList losses;
    do {
        losses = co_await StopAndSaveAll();
        // The user may be told something now, for which no timer should wait.
        co_await Yield();
    } while (!losses.isEmpty()
             && !Platform().UserConfirmsDialog(losses.join(QStringLiteral("\n\n")), Phrase::Quit, Phrase::Retry,
                                               Phrase::Quit));
    Macros::AddAssets().ShowFailures();
    Macros::AddReleases().ShowFailures();
    Macros::AddStatements().ShowFailures();
    Macros::ReImportAsset().ShowFailures();
    Macros::MoveAssets().ShowFailures();
}

} // namespace Velmora
