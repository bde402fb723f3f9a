#pragma once

#include <QtGlobal>

#include <functional>
#include <memory>

namespace Velmora {

/// The threads on which OnPool and CheckPath do their work. They are separate from Qt's global thread pool: Qt scales
/// pictures there while the main thread waits, and a drive that doesn't respond blocks each thread that accesses it. In
/// Qt's pool, such a drive would freeze the program.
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

    /// Runs a check of a file that may hang forever. Such checks have threads of their own, so they can't delay other
    /// work.
    static void StartPathCheckThatMayHang(std::function<void()> check);

    /// Changes the maximum number of threads for these checks. Main thread only. Call this with 1 if a check turns out
    /// to hang, and with -1 when that check has finished. Otherwise, many hanging checks would leave no thread for
    /// others.
    static void AddPathCheckThreads(int count);

    /// True if any work or path check hasn't finished.
    static bool HasUnfinishedWork();

    /// Waits until all work and all path checks have finished, but at most this many milliseconds. -1 means no limit.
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
