/*
 * Looks at paths on pool threads and remembers which ones were there. Glance::At queues a path
 * under its mount point, one Ask for each drive works through that queue with LookAt, and Note
 * stores the result and raises Changed if it differs. The queues and the remembered paths have no
 * lock, so use them only in the main thread, where PostToMainThread delivers each look.
 */
#include "base/LookAt.h"

#include "base/Clock.h"
#include "base/Pool.h"

#include <QDir>
#include <QFile>
#include <QHash>
#include <QSet>

#include <mntent.h>

namespace Velmora {

namespace {

// The pool's work and the timer share the answer, so a look that ends after the limit can still
// store its result when this awaiter is gone.
struct Looking {
    struct Answer {
        PathLook look;
        std::coroutine_handle<> waiting;

        // Look and limit both call this. The first one takes the handle, so the coroutine resumes
        // only once.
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
        Pool::StartLook([path = path, answer = answer] {
            const QFileInfo file(path);
            const PathLook look{file.exists(), file.isDir(), file.isReadable(), file.size()};
            PostToMainThread([look, answer] {
                answer->look = look;
                answer->Resume();
            });
        });
        timer.SetAction([answer = answer] { answer->Resume(); });
        if (limit)
            timer.Start(*limit);
    }

    PathLook await_resume() const { return answer->look; }
};

/// Paths to be looked at, the latest last.
struct Drive {
    bool isAsked = false;
    QStringList waiting;
};

QSet<QString>& PathsThere() {
    static QSet<QString> paths;
    return paths;
}

void Note(const QString& path, bool isThere) {
    auto& paths = PathsThere();
    // A path never seen counts as not there, so a first look that finds nothing raises no event.
    if (paths.contains(path) == isThere)
        return;
    if (isThere)
        paths.insert(path);
    else
        paths.remove(path);
    Glance::Changed(path);
}

Task<> Ask(std::shared_ptr<Drive> drive, std::stop_source answered) {
    while (!drive->waiting.isEmpty()) {
        const QString path = drive->waiting.takeLast();
        Note(path, (co_await LookAt(path)).IsThere);
        // The first is the one that a view waits for.
        answered.request_stop();
    }
    drive->isAsked = false;
}

} // namespace

QByteArray DriveOf(const QString& path) {
    const QByteArray file = QFile::encodeName(QDir::cleanPath(path)) + '/';
    QByteArray drive;
    if (FILE* table = ::setmntent("/proc/self/mounts", "r")) {
        while (const mntent* entry = ::getmntent(table)) {
            const QByteArray folder = entry->mnt_dir;
            // The longest matching mount point wins. The added slashes compare whole folder names,
            // so /mnt/a doesn't match /mnt/ab/x.
            if (folder.size() > drive.size() && file.startsWith(folder.endsWith('/') ? folder : folder + '/'))
                drive = folder;
        }
        ::endmntent(table);
    }
    return drive;
}

Task<PathLook> LookAt(QString path, std::optional<qint64> limit) {
    co_return co_await Looking{std::move(path), limit};
}

Event<const QString&> Glance::Changed;

bool Glance::IsThere(const QString& path) {
    return PathsThere().contains(path);
}

Task<> Glance::At(QString path) {
    constexpr qint64 MomentMs = 50;
    // Who goes through a long list has no use for the first ones any more.
    constexpr qsizetype MostWaiting = 8;
    if (!QDir::isAbsolutePath(path))
        co_return;
    static QHash<QByteArray, std::shared_ptr<Drive>> drives;
    auto& drive = drives[DriveOf(path)];
    if (!drive)
        drive = std::make_shared<Drive>();
    // A path that is asked for again moves to the end, where it is taken next, and isn't listed
    // twice.
    drive->waiting.removeOne(path);
    drive->waiting << path;
    if (drive->waiting.size() > MostWaiting)
        drive->waiting.removeFirst();
    // The running Ask takes its paths from this same list. A second one could block another thread
    // on the same drive.
    if (std::exchange(drive->isAsked, true))
        co_return;
    const std::stop_source answered;
    Forget(Ask(drive, answered));
    try {
        co_await Delay(MomentMs, answered.get_token());
    } catch (const TaskCancelled&) {
        // It is there in time.
    }
}

} // namespace Velmora
