#pragma once

#include <QtGlobal>

#include <functional>
#include <memory>

namespace Velmora {

/// The threads behind OnPool and CheckPath. They are the program's own: Qt scales pictures on its common ones while the
/// main thread waits, and a drive that doesn't answer holds each thread that asks it.
class Pool {
public:
    /// Starts work for which saves need a thread too. It gets further threads as long as all hang.
    static void Start(std::function<void()> work);

    /// To let go of a great many things takes its time.
    template <typename T>
    static void DestroyInBackground(T object) {
        Start([sharedObject = std::make_shared<T>(std::move(object))] { *sharedObject = {}; });
    }

    /// Starts a look at a file that may hang for good. Nothing else needs the threads of looks.
    static void StartPathCheck(std::function<void()> check);

    /// Whether anything has yet to end, work or look.
    static bool IsBusy();

    /// Waits until all has ended, for so many milliseconds at most. False when something has not.
    static bool WaitForDone(int milliseconds = -1);

    /// A number that changes for as long as any work gets on. It stays the same while all of it hangs.
    static quint64 GetProgressCounter();

    /// A program that works for us. For as long as this lives, what it does is movement too.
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
