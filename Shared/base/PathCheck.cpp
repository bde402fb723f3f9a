#include "base/PathCheck.h"

#include "base/Clock.h"
#include "base/ThreadPool.h"

#include <QDir>
#include <QFile>
#include <QHash>

#include <mntent.h>

namespace Velmora {

namespace {

/// Waits until a stop is requested, and goes on in the main thread. Another thread can also request a stop to say that
/// its work has finished.
struct StopAwaiter {
    std::stop_token stop;
    std::optional<std::stop_callback<std::function<void()>>> onStop = {};

    bool await_ready() const { return stop.stop_requested(); }

    void await_suspend(std::coroutine_handle<> coroutine) {
        onStop.emplace(stop, [coroutine] { PostToMainThread([coroutine] { coroutine.resume(); }); });
    }

    void await_resume() const {}
};

/// A folder whose files AccessFileAsync accesses.
struct AccessedFolder {
    /// Locked while an access is running. So if the folder doesn't respond, it blocks only one thread.
    AsyncMutex mutex;
    /// Ends the waiting of all callers when the folder doesn't respond. Replaced when the folder responds again.
    std::stop_source hangs;
};

/// Runs the access when the folder's earlier ones have finished, unless the caller has stopped waiting by then. The
/// caller may also stop waiting later. This coroutine still goes on until the access has finished, because only that
/// shows when the folder responds again.
Task<> RunAccessAsync(std::shared_ptr<AccessedFolder> folder, std::function<void()> access, std::stop_source finished,
                      std::stop_source endWait) {
    constexpr qint64 MaxResponseMs = 60'000;
    const auto lock = co_await folder->mutex.LockAsync(endWait.get_token());
    ThrowIfStopped(endWait.get_token());
    std::stop_source started;
    ThreadPool::StartFileAccessThatMayHang([=]() mutable {
        started.request_stop();
        access();
        finished.request_stop();
    });
    // Start the timer only now, because the access may have waited for a free thread.
    co_await StopAwaiter{started.get_token()};
    Timer timer([&] {
        if (finished.stop_requested())
            return;
        folder->hangs.request_stop();
        ThreadPool::AddFileAccessThreads(1);
    });
    timer.Start(MaxResponseMs);
    co_await StopAwaiter{finished.get_token()};
    if (folder->hangs.stop_requested()) {
        folder->hangs = {};
        ThreadPool::AddFileAccessThreads(-1);
    }
    endWait.request_stop();
}

/// The paths of one drive that are waiting for their check. The last one was added last, and is checked first.
struct DriveQueue {
    bool isBeingChecked = false;
    QStringList waitingPaths;
};

/// The sizes of the files and folders that exist, by their paths.
QHash<QString, qint64>& GetKnownSizes() {
    static QHash<QString, qint64> sizes;
    return sizes;
}

void UpdateKnownSize(const QString& path, const PathInfo& info) {
    const auto before = CachedPathCheck::GetSize(path);
    if (info.Exists)
        GetKnownSizes().insert(path, info.Size);
    else
        GetKnownSizes().remove(path);
    if (CachedPathCheck::GetSize(path) != before)
        CachedPathCheck::Changed(path);
}

Task<> CheckWaitingPathsAsync(std::shared_ptr<DriveQueue> drive, std::stop_source firstAnswer) {
    while (!drive->waitingPaths.isEmpty()) {
        const QString path = drive->waitingPaths.takeLast();
        UpdateKnownSize(path, co_await CheckPath(path));
        // End the wait in RefreshAsync, which waits for the first result only.
        firstAnswer.request_stop();
    }
    drive->isBeingChecked = false;
}

} // namespace

QByteArray FindMountPoint(const QString& path) {
    const QByteArray file = QFile::encodeName(QDir::cleanPath(path)) + '/';
    QByteArray drive;
    if (FILE* table = ::setmntent("/proc/self/mounts", "r")) {
        while (const mntent* entry = ::getmntent(table)) {
            const QByteArray folder = entry->mnt_dir;
            if (folder.size() > drive.size() && file.startsWith(folder.endsWith('/') ? folder : folder + '/'))
                drive = folder;
        }
        ::endmntent(table);
    }
    return drive;
}

Task<> Detail::AccessFolderAsync(QString path, std::function<void()> access, std::stop_token stop) {
    static QHash<QString, std::shared_ptr<AccessedFolder>> folders;
    ThrowIfStopped(stop);
    auto& knownFolder = folders[QFileInfo(QDir::cleanPath(path)).path()];
    if (!knownFolder)
        knownFolder = std::make_shared<AccessedFolder>();
    const auto folder = knownFolder;
    if (folder->hangs.stop_requested())
        throw FolderNotResponding(path);
    // The wait ends when the access has finished, when the caller cancels it, or when the folder doesn't respond.
    std::stop_source finished, endWait;
    const std::stop_callback onStop(stop, [&] { endWait.request_stop(); });
    const std::stop_callback onHang(folder->hangs.get_token(), [&] { endWait.request_stop(); });
    Forget(RunAccessAsync(folder, std::move(access), finished, endWait));
    co_await StopAwaiter{endWait.get_token()};
    if (finished.stop_requested())
        co_return;
    ThrowIfStopped(stop);
    throw FolderNotResponding(path);
}

PathInfo GetPathInfo(const QString& path) {
    if (!QDir::isAbsolutePath(path))
        return {};
    const QFileInfo file(path);
    return {file.exists(), file.isDir(), file.isReadable(), file.size()};
}

Task<PathInfo> CheckPath(QString path, std::optional<qint64> timeoutMs) {
    const auto info = std::make_shared<PathInfo>();
    std::stop_source endWait;
    ThreadPool::StartFileAccessThatMayHang([=]() mutable {
        *info = GetPathInfo(path);
        endWait.request_stop();
    });
    // `request_stop` returns true only for the first request. So if the timeout comes first, this function never reads
    // `info`, which the thread may still be writing.
    bool hasTimedOut = false;
    Timer timer([&] { hasTimedOut = endWait.request_stop(); });
    if (timeoutMs)
        timer.Start(*timeoutMs);
    co_await StopAwaiter{endWait.get_token()};
    co_return hasTimedOut ? PathInfo() : *info;
}

Event<const QString&> CachedPathCheck::Changed;

std::optional<qint64> CachedPathCheck::GetSize(const QString& path) {
    const auto size = GetKnownSizes().constFind(path);
    return size == GetKnownSizes().cend() ? std::nullopt : std::optional(*size);
}

Task<> CachedPathCheck::RefreshAsync(QString path) {
    constexpr qint64 MaxWaitMs = 50;
    // If the user goes through a long list quickly, many paths are added. Forget the oldest, because their records are
    // no longer shown.
    constexpr qsizetype MaxWaitingPaths = 8;
    if (!QDir::isAbsolutePath(path))
        co_return;
    static QHash<QByteArray, std::shared_ptr<DriveQueue>> drives;
    auto& drive = drives[FindMountPoint(path)];
    if (!drive)
        drive = std::make_shared<DriveQueue>();
    drive->waitingPaths.removeOne(path);
    drive->waitingPaths << path;
    if (drive->waitingPaths.size() > MaxWaitingPaths)
        drive->waitingPaths.removeFirst();
    if (std::exchange(drive->isBeingChecked, true))
        co_return;
    const std::stop_source firstAnswer;
    Forget(CheckWaitingPathsAsync(drive, firstAnswer));
    try {
        co_await Delay(MaxWaitMs, firstAnswer.get_token());
    } catch (const TaskCancelled&) {
        // The result has arrived, which ends the delay early.
    }
}

} // namespace Velmora
