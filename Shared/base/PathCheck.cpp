#include "base/PathCheck.h"

#include "base/Clock.h"
#include "base/Pool.h"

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
        std::coroutine_handle<> waiting;

        void Resume() {
            if (waiting)
                std::exchange(waiting, nullptr).resume();
        }
    };

    QString path;
    std::optional<qint64> limit;
    std::shared_ptr<Answer> answer = std::make_shared<Answer>();
    Timer timer = {};

    bool await_ready() const { return !QDir::isAbsolutePath(path); }

    void await_suspend(std::coroutine_handle<> waiting) {
        answer->waiting = waiting;
        Pool::StartPathCheck([path = path, answer = answer] {
            const QFileInfo file(path);
            const PathInfo look{file.exists(), file.isDir(), file.isReadable(), file.size()};
            PostToMainThread([look, answer] {
                answer->info = look;
                answer->Resume();
            });
        });
        timer.SetAction([answer = answer] { answer->Resume(); });
        if (limit)
            timer.Start(*limit);
    }

    PathInfo await_resume() const { return answer->info; }
};

/// Paths to be looked at, the latest last.
struct DriveQueue {
    bool isBeingChecked = false;
    QStringList waitingPaths;
};

QSet<QString>& GetExistingPaths() {
    static QSet<QString> paths;
    return paths;
}

void UpdateExistingPaths(const QString& path, bool isThere) {
    auto& paths = GetExistingPaths();
    if (paths.contains(path) == isThere)
        return;
    if (isThere)
        paths.insert(path);
    else
        paths.remove(path);
    CachedPathCheck::Changed(path);
}

Task<> CheckWaitingPathsAsync(std::shared_ptr<DriveQueue> drive, std::stop_source answered) {
    while (!drive->waitingPaths.isEmpty()) {
        const QString path = drive->waitingPaths.takeLast();
        UpdateExistingPaths(path, (co_await CheckPath(path)).Exists);
        // The first is the one that a view waits for.
        answered.request_stop();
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

Task<PathInfo> CheckPath(QString path, std::optional<qint64> limit) {
    co_return co_await PathCheckAwaiter{std::move(path), limit};
}

Event<const QString&> CachedPathCheck::Changed;

bool CachedPathCheck::Exists(const QString& path) {
    return GetExistingPaths().contains(path);
}

Task<> CachedPathCheck::RefreshAsync(QString path) {
    constexpr qint64 MomentMs = 50;
    // Who goes through a long list has no use for the first ones any more.
    constexpr qsizetype MostWaiting = 8;
    if (!QDir::isAbsolutePath(path))
        co_return;
    static QHash<QByteArray, std::shared_ptr<DriveQueue>> drives;
    auto& drive = drives[FindMountPoint(path)];
    if (!drive)
        drive = std::make_shared<DriveQueue>();
    drive->waitingPaths.removeOne(path);
    drive->waitingPaths << path;
    if (drive->waitingPaths.size() > MostWaiting)
        drive->waitingPaths.removeFirst();
    if (std::exchange(drive->isBeingChecked, true))
        co_return;
    const std::stop_source answered;
    Forget(CheckWaitingPathsAsync(drive, answered));
    try {
        co_await Delay(MomentMs, answered.get_token());
    } catch (const TaskCancelled&) {
        // It is there in time.
    }
}

} // namespace Velmora
