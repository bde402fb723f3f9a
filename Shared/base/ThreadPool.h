#pragma once

#include <QtGlobal>

#include <functional>
#include <memory>

namespace Velmora {

/// The threads on which OnPool, CheckPath and AccessFileAsync do their work. They are separate from Qt's global thread
/// pool: Qt scales pictures there while the main thread waits, and a drive that doesn't respond blocks each thread that
/// accesses it. In Qt's pool, such a drive would freeze the program.
class ThreadPool {
public:
    /// Runs work on a pool thread. If all threads hang, the pool adds further ones, so that the program can still save.
    /// Main thread only.
    static void Start(std::function<void()> work);

    /// Destroys an object on a pool thread. Freeing a large collection would block the main thread noticeably. Main
    /// thread only.
    template <typename T>
    static void DestroyInBackground(T object) {
        Start([sharedObject = std::make_shared<T>(std::move(object))] { *sharedObject = {}; });
    }

    /// Runs work that accesses the user's files and may hang forever, because their drive may not respond. Such work
    /// has threads of its own, so it can't delay other work.
    static void StartFileAccessThatMayHang(std::function<void()> access);

    /// Changes the maximum number of threads for these accesses. Main thread only. Call this with 1 if an access turns
    /// out to hang, and with -1 when that access has finished. Otherwise, many hanging accesses would leave no thread
    /// for others.
    static void AddFileAccessThreads(int count);

    /// True if any work or file access hasn't finished.
    static bool HasUnfinishedWork();

    /// Waits until all work and all file accesses have finished, but at most this many milliseconds. -1 means no limit.
    /// Returns false if something is still running.
    static bool WaitForDone(int milliseconds = -1);

    /// Returns a number that changes while any work makes progress. If it stays the same, all work hangs, for example
    /// because a drive doesn't respond.
    static quint64 GetProgressCounterToDetectHangs();

    /// A process that works for this program, such as a video tool. While this object exists,
    /// GetProgressCounterToDetectHangs also counts the progress of that process.
    class WatchedProcess {
    public:
        explicit WatchedProcess(qint64 processID);
        ~WatchedProcess();
        Q_DISABLE_COPY_MOVE(WatchedProcess)

    private:
        int cpuClock_ = 0;
    };
};

} // namespace Velmora
