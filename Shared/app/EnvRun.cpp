#include "backend/RuntimeItems.h"
#include "base/Failure.h"
#include "base/FailureHandler.h"
#include "base/HttpClient.h"
#include "base/ThreadPool.h"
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

/// Returns the path of a database that is incomplete and has no complete older copy.
QString FindDamagedFile(const QString& folder) {
    for (const QFileInfo& file : QDir(folder).entryInfoList({"*.db"}, QDir::Files))
        if (!IsCompleteRecordFile(file.filePath()) && !IsCompleteRecordFile(file.filePath() + ".old"))
            return file.filePath();
    return {};
}

/// Loads the settings. Returns true if their file is damaged. The program then uses the default settings, because the
/// user can still work with the catalogue.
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

/// Measures for how long the thread pool has made no progress. There are two possible reasons: a drive doesn't respond,
/// or the pool has nothing to do.
class InactivityTimer {
public:
    /// Waits for a moment and returns the time without progress in milliseconds. `stop` ends the wait earlier.
    Task<qint64> WaitAndMeasureAsync(std::stop_token stop = {}) {
        constexpr qint64 PauseMs = 20;
        co_await CatchFailure(Delay(PauseMs, std::move(stop)));
        const qint64 now = Clock::Current().MonotonicMs();
        if (const quint64 progress = ThreadPool::GetProgressCounterToDetectHangs();
            std::exchange(progressCounter_, progress) != progress)
            lastProgressAt_ = now;
        co_return now - lastProgressAt_;
    }

private:
    quint64 progressCounter_ = ThreadPool::GetProgressCounterToDetectHangs();
    qint64 lastProgressAt_ = Clock::Current().MonotonicMs();
};

/// When the program quits, it stops waiting for a save or an export after this time without any progress.
constexpr qint64 MaxInactivityMs = 60'000;
/// For an import, this time is shorter, because the user can repeat the import.
constexpr qint64 MaxImportInactivityMs = 5'000;

Task<> SaveAndSignalEnd(std::stop_source finished) {
    co_await Dbs::PersistIfDirtyAsync(true);
    finished.request_stop();
}

/// Saves all changes. Returns false if a drive doesn't respond, and true if the save has ended. If it has failed,
/// Dbs::GetErrorOfLastSave returns the reason.
Task<bool> SaveWithTimeout() {
    InactivityTimer inactivity;
    const std::stop_source finished;
    Forget(SaveAndSignalEnd(finished));
    while (!finished.stop_requested())
        if (co_await inactivity.WaitAndMeasureAsync(finished.get_token()) >= MaxInactivityMs)
            co_return false;
    co_return true;
}

/// True while an operation that writes files into the catalogue is running. After it was cancelled, it still has to
/// delete incomplete files or store the records of complete ones.
bool IsImporting() {
    return Macros::AddAssets().HasActiveRun() || Macros::AddReleases().HasActiveRun()
           || Macros::AddStatements().HasActiveRun() || Macros::ReImportAsset().HasActiveRun()
           || Macros::MoveAssets().HasActiveRun();
}

/// True while the computer must not shut down: an import, export, sync or upload is running.
bool IsWorkRunning() {
    return IsImporting() || !PendingExport::GetPathsOfUnfinishedFiles().isEmpty() || Macros::Sync().HasActiveRun()
           || Macros::UploadAssets().HasActiveRun();
}

/// True if the program must not quit yet, because an import or export is still writing files. False after a long time
/// without progress, because a drive probably doesn't respond.
bool ShouldKeepWaiting(qint64 inactiveMs) {
    const bool isExporting = !PendingExport::GetPathsOfUnfinishedFiles().isEmpty();
    // If the pool has nothing to do, no drive hangs. The export may be waiting until the user has read a message about
    // a file that couldn't be written.
    if (isExporting && !ThreadPool::HasUnfinishedWork())
        return true;
    return (isExporting || IsImporting()) && inactiveMs < (isExporting ? MaxInactivityMs : MaxImportInactivityMs);
}

QStringList DescribeLossesAtQuit(const QString& saveError) {
    QStringList losses;
    if (!saveError.isEmpty())
        losses << Env::rsc(Phrase::AskQuitUnsaved, saveError);
    for (const QString& path : PendingExport::GetPathsOfUnfinishedFiles())
        losses << Env::rsc(Phrase::ExportNotWritten, path, Env::rsc(Phrase::DiskDoesNotRespond));
    return losses;
}

/// Stops all operations, saves everything, and waits until imports and exports have written their files. Saves at the
/// beginning, too, because the system may end the program when it shuts down. If something can't be written, for
/// example because the disk is full or doesn't respond, returns what the user would lose now.
Task<QStringList> StopAndSaveAll() {
    InactivityTimer inactivity;
    bool hasSaveFailed = false;
    for (qint64 inactiveMs = 0;; inactiveMs = co_await inactivity.WaitAndMeasureAsync()) {
        // Repeat this, because files that the user has just dropped on the window may start a new import.
        Macros::CancelAll();
        Dbs::UndoHandler().FinishRunningEditNow();
        const bool isLastSave = !ShouldKeepWaiting(inactiveMs);
        if (isLastSave)
            Macros::AddReleases().AbandonPendingImports();
        // Don't repeat a failed save while imports or exports are running. Each attempt would reset `inactiveMs`, so
        // the program would wait forever for an import from a drive that doesn't respond.
        if (!isLastSave && (hasSaveFailed || !Dbs::HasChanged()))
            continue;
        // An upload may still store the answer to its last request, and start a save of its own. Wait for that save,
        // too.
        do {
            if (!co_await SaveWithTimeout())
                co_return DescribeLossesAtQuit(Env::rsc(Phrase::DiskDoesNotRespond));
        } while (Dbs::IsSaving() || (Dbs::HasChanged() && Dbs::GetErrorOfLastSave().isEmpty()));
        hasSaveFailed = !Dbs::GetErrorOfLastSave().isEmpty();
        // Finish only if no import or export was working before this save or is working now. Otherwise, an import may
        // have changed the catalogue during the save.
        if (isLastSave && !ShouldKeepWaiting(inactiveMs))
            co_return DescribeLossesAtQuit(Dbs::HasChanged() ? Dbs::GetErrorOfLastSave() : QString());
    }
}

Task<> SaveChanges() {
    try {
        co_await Dbs::PersistIfDirtyAsync(false);
    } catch (...) {
        VL::ReportAppEvent(AppEvent::AutoSaveFailed, std::current_exception());
    }
}

/// Lets the heaps of threads grow in large steps. By default, they grow by only a few pages. Each step stops all
/// threads that need new memory, including the main thread. Memory that isn't used yet costs nothing.
void GrowHeapsInLargeSteps() {
    mallopt(M_TOP_PAD, 64 << 20);
    // Take buffers of up to 32 MB from the heap, so that they can reuse the memory of freed buffers.
    // GridVMBase::PreallocateRowMemory relies on this. By default, malloc raises this limit when needed, but no longer
    // after M_TOP_PAD was set.
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
}

} // namespace

const QString& Env::RunId() {
    static const QString id = GuidTools::ToBase64(QUuid::createUuid());
    return id;
}

Task<> Env::Start() {
    GrowHeapsInLargeSteps();
    SetFailureHandler(VL::ReportFailureToBackend);
    SetForgottenFailureHandler(VL::ReportFailureToBackend);
    Macros::Init();
    const bool areSettingsLost = co_await LoadOptions();
    HttpClient::SetTransport({.expectContinue = Dbs::Options().Is(Switch::SendHTTPExpect100Header),
                              .nagle = Dbs::Options().Is(Switch::UseTCPNagleAlgorithm)});
    Singleton<RuntimeItems>::Instance().ScanFolder();
    const QString language = Dbs::Options().Data().UILanguage;
    Refs::Phrases().Load(language);
    if (areSettingsLost)
        Platform().ShowAlertDialog(rsc(Phrase::SettingsNotRead), AlertStyle::Warning);
    // The lost settings also contained the name of the last account, so let the user choose one.
    if ((areSettingsLost || Dbs::Options().Is(MiscFlag::ShowAccountSelectAtStartup))
        && ListAccountDirNames().size() > 1)
        Platform().DoAccountSelect();
    Init(Dbs::Options().SafeActiveAccountDirName());
    co_await RequireReadable(co_await Dbs::Admin().UnpersistFromFile());
    // The user may have chosen to shut down the computer after an upload. That upload belonged to an earlier run, so
    // forget the choice.
    Dbs::Admin().SetShutdownAfterUpload(false);
    Dbs::Options().EvalSoftVersion();
    Dbs::Options().UpdateSoftVersion();
    // EvalSoftVersion changes the language if this version of the program is the first one that is translated into the
    // user's language.
    if (const QString& newLanguage = Dbs::Options().Data().UILanguage; newLanguage != language)
        Refs::Phrases().Load(newLanguage);
}

Task<> Env::LoadCatalogue() {
    co_await RequireReadable(co_await Dbs::UnpersistFromFileAsync());
}

void Env::StartPeriodicSavesAndStartupTasks() {
    Current().HousekeepingTimer.SetAction([] {
        StartPeriodicSavesAndStartupTasks();
        HandleTimerTick();
    });
    Current().HousekeepingTimer.Start(1000);
}

void Env::HandleTimerTick() {
    const int tick = ++Current().TickCount;
    Forget(SaveChanges());
    Macros::FormLogin().PollForSignInOnTimerTick();
    // The user needs the vocabulary to enter keywords, and the download may take long. So start it first.
    if (tick == 1)
        Forget(Macros::LoadTermData().WaitForVocabularyAsync({}));
    // The following operations can wait, so that the program starts quickly.
    if (tick == 5)
        Macros::UpdateRuntime().Request();
    if (tick == 10)
        Macros::RecalcStatements().RequestIfNeeded();
    // Repeat this every second. It does nothing until the backend has reported a newer version, and then starts the
    // download only once.
    if (tick >= 10)
        Macros::DownloadSoftUpdate().Request();
    if (tick == 20)
        Macros::DownloadAssetThumbs().RequestIfNeeded();
    if (tick == 30)
        Macros::UpdateBatches().RequestIfNeeded();
    if (tick == 40)
        Macros::LoadTermData().SendMissingTermData();
    if (tick == 60)
        Macros::ImportV2Dates().SendOldUploadDatesToBackend();
}

Task<> Env::ShutDownComputerIfRequested() {
    const auto isRequested = [] { return Dbs::Admin().ShutdownAfterUpload(); };
    // Another upload may finish while this function is waiting, and call it again.
    static bool isWaiting = false;
    if (!isRequested() || std::exchange(isWaiting, true))
        co_return;
    const auto resetIsWaiting = qScopeGuard([] { isWaiting = false; });
    const KeepAwake awake(rsc(Phrase::ShutDownComputerAfterUpload));
    while (isRequested() && IsWorkRunning())
        co_await Delay(1000);
    if (!isRequested())
        co_return;
    // Start the countdown only if all changes are saved. Then save again, because the user's choice to shut down is
    // reset, and other data may have changed during the countdown.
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
        // StopAndSaveAll waits with a timer, so this code may still be running inside the timer's event. Let this event
        // end now. Otherwise, it would last until the user closes the dialog below.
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
