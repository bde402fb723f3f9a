#include "base/PathCheck.h"

#include "base/Clock.h"
#include "base/ThreadPool.h"

#include <QDir>
#include <QFile>
#include <QHash>
#include <QSet>

#include <mntent.h>

namespace Velmora {

namespace {

struct PathCheckAwaiter {
    struct Answer {
        PathInfo info;
        std::coroutine_handle<> coroutine;

        void Resume() {
            if (coroutine)
                std::exchange(coroutine, nullptr).resume();
        }
    };

    QString path;
    std::optional<qint64> timeoutMs;
    std::shared_ptr<Answer> answer = std::make_shared<Answer>();
    Timer timer = {};

    bool await_ready() const { return !QDir::isAbsolutePath(path); }

    void await_suspend(std::coroutine_handle<> coroutine) {
        answer->coroutine = coroutine;
        ThreadPool::StartPathCheckThatMayHang([path = path, answer = answer] {
            const QFileInfo file(path);
            const PathInfo info{file.exists(), file.isDir(), file.isReadable(), file.size()};
            PostToMainThread([info, answer] {
                answer->info = info;
                answer->Resume();
            });
        });
        timer.SetAction([answer = answer] { answer->Resume(); });
        if (timeoutMs)
            timer.Start(*timeoutMs);
    }

    PathInfo await_resume() const { return answer->info; }
};

/// The paths of one drive that are waiting for their check. The last one was added last, and is checked first.
struct DriveQueue {
    bool isBeingChecked = false;
    QStringList waitingPaths;
};

QSet<QString>& GetExistingPaths() {
    static QSet<QString> paths;
    return paths;
}

void UpdateExistingPaths(const QString& path, bool exists) {
    auto& paths = GetExistingPaths();
    if (paths.contains(path) == exists)
        return;
    if (exists)
        paths.insert(path);
    else
        paths.remove(path);
    CachedPathCheck::Changed(path);
}

Task<> CheckWaitingPathsAsync(std::shared_ptr<DriveQueue> drive, std::stop_source firstAnswer) {
    while (!drive->waitingPaths.isEmpty()) {
        const QString path = drive->waitingPaths.takeLast();
        UpdateExistingPaths(path, (co_await CheckPath(path)).Exists);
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

Task<PathInfo> CheckPath(QString path, std::optional<qint64> timeoutMs) {
    co_return co_await PathCheckAwaiter{std::move(path), timeoutMs};
}

Event<const QString&> CachedPathCheck::Changed;

bool CachedPathCheck::Exists(const QString& path) {
    return GetExistingPaths().contains(path);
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
