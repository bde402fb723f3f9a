#include "base/PathCheck.h"

#include "base/Clock.h"
#include "base/ThreadPool.h"

#include <QDir>
#include <QFile>
#include <QHash>

#include <mntent.h>

namespace Velmora {

namespace {

/// Tells other threads once that something has happened, for example that an access has finished. Any thread may call
/// these functions. Copies share the same state.
class Signal {
public:
    /// Returns false if the signal was already set.
    bool Set() { return state_.request_stop(); }

    bool IsSet() const { return state_.stop_requested(); }

    /// Waits until the signal is set, and goes on in the main thread.
    auto WaitAsync() const { return Awaiter{state_.get_token()}; }

    /// Returns a token that requests a stop when the signal is set.
    std::stop_token GetStopToken() const { return state_.get_token(); }

private:
    struct Awaiter {
        std::stop_token token;
        std::optional<std::stop_callback<std::function<void()>>> onSet = {};

        bool await_ready() const { return token.stop_requested(); }

        void await_suspend(std::coroutine_handle<> coroutine) {
            onSet.emplace(token, [coroutine] { PostToMainThread([coroutine] { coroutine.resume(); }); });
        }

        void await_resume() const {}
    };

    /// This class stops nothing. It uses a stop source because threads can share it safely, and because it can call a
    /// function when it is set.
    std::stop_source state_;
};

/// A folder whose files AccessFileAsync accesses.
struct AccessedFolder {
    /// Locked while an access is running. So if the folder doesn't respond, it blocks only one thread.
    AsyncMutex mutex;
    /// Set when the folder doesn't respond. All callers then stop waiting. Replaced by a new signal when the folder
    /// responds again.
    Signal hangs;
};

/// Runs the access when the folder's earlier ones have finished, unless the caller has stopped waiting by then. The
/// caller may also stop waiting later. This coroutine still goes on until the access has finished, because only that
/// shows when the folder responds again.
Task<> RunAccessAsync(std::shared_ptr<AccessedFolder> folder, std::function<void()> access, Signal finished,
                      Signal waitEnded) {
    constexpr qint64 MaxResponseMs = 60'000;
    const auto lock = co_await folder->mutex.LockAsync(waitEnded.GetStopToken());
    if (waitEnded.IsSet())
        co_return;
    Signal started;
    ThreadPool::StartFileAccessThatMayHang([=]() mutable {
        started.Set();
        access();
        finished.Set();
    });
    // Start the timer only now, because the access may have waited for a free thread.
    co_await started.WaitAsync();
    Timer timer([&] {
        if (finished.IsSet())
            return;
        folder->hangs.Set();
        ThreadPool::AddFileAccessThreads(1);
    });
    timer.Start(MaxResponseMs);
    co_await finished.WaitAsync();
    if (folder->hangs.IsSet()) {
        folder->hangs = {};
        ThreadPool::AddFileAccessThreads(-1);
    }
    waitEnded.Set();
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

Task<> CheckWaitingPathsAsync(std::shared_ptr<DriveQueue> drive, Signal firstPathChecked) {
    while (!drive->waitingPaths.isEmpty()) {
        const QString path = drive->waitingPaths.takeLast();
        UpdateKnownSize(path, co_await CheckPath(path));
        // RefreshAsync waits for this signal.
        firstPathChecked.Set();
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
    if (folder->hangs.IsSet())
        throw FolderNotResponding(path);
    // The wait ends when the access has finished, when the caller cancels it, or when the folder doesn't respond.
    Signal finished, waitEnded;
    const std::stop_callback onStop(stop, [&] { waitEnded.Set(); });
    const std::stop_callback onHang(folder->hangs.GetStopToken(), [&] { waitEnded.Set(); });
    Forget(RunAccessAsync(folder, std::move(access), finished, waitEnded));
    co_await waitEnded.WaitAsync();
    if (finished.IsSet())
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
    Signal waitEnded;
    ThreadPool::StartFileAccessThatMayHang([=]() mutable {
        *info = GetPathInfo(path);
        waitEnded.Set();
    });
    // `Set` returns true only for the first call. So if the timeout comes first, this function never reads `info`,
    // which the thread may still be writing.
    bool hasTimedOut = false;
    Timer timer([&] { hasTimedOut = waitEnded.Set(); });
    if (timeoutMs)
        timer.Start(*timeoutMs);
    co_await waitEnded.WaitAsync();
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
    const Signal firstPathChecked;
    Forget(CheckWaitingPathsAsync(drive, firstPathChecked));
    try {
        co_await Delay(MaxWaitMs, firstPathChecked.GetStopToken());
    } catch (const TaskCancelled&) {
        // The result has arrived, which ends the delay early.
    }
}

} // namespace Velmora
