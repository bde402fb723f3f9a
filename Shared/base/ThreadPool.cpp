#include "base/ThreadPool.h"

#include <QDeadlineTimer>
#include <QThreadPool>
#include <QTimer>

#include <atomic>
#include <mutex>
#include <pthread.h>
#include <time.h>
#include <vector>

namespace Velmora {

namespace {

/// A thread pool that grows while all its threads hang. Normally, one thread per processor is fastest and needs the
/// least memory. But a drive that doesn't respond blocks each thread that reads from it, and the program must still be
/// able to save. So while work is waiting and none has started for half a second, the pool adds a thread.
class GrowingPool {
public:
    GrowingPool() {
        QObject::connect(&growthTimer_, &QTimer::timeout, [this] { AdjustThreadCount(); });
    }

    void Start(std::function<void()> work) {
        ++queuedCount_;
        pool_.start([this, work = std::move(work)] {
            ++startedCount_;
            clockid_t cpuClock = {};
            ::pthread_getcpuclockid(::pthread_self(), &cpuClock);
            WatchCpuClock(cpuClock);
            work();
            UnwatchCpuClock(cpuClock);
            ++finishedCount_;
        });
        if (!growthTimer_.isActive())
            growthTimer_.start(500);
    }

    bool HasUnfinishedWork() const { return finishedCount_ != queuedCount_; }

    QThreadPool& Threads() { return pool_; }

    void WatchCpuClock(clockid_t cpuClock) {
        const std::lock_guard lock(mutex_);
        watchedClocks_.push_back(cpuClock);
    }

    void UnwatchCpuClock(clockid_t cpuClock) {
        const std::lock_guard lock(mutex_);
        // GetProgressCounterToDetectHangs adds up the CPU times of all watched clocks. Keep the time of this clock in
        // the sum. Otherwise, the sum would fall, and could later equal an earlier one, as if all work hung.
        pastCpuMilliseconds_ += GetCpuMilliseconds(cpuClock);
        watchedClocks_.erase(std::ranges::find(watchedClocks_, cpuClock));
    }

    quint64 GetProgressCounterToDetectHangs() {
        const std::lock_guard lock(mutex_);
        quint64 progress = startedCount_ + finishedCount_ + pastCpuMilliseconds_;
        // Used CPU time counts as progress: work that copies or calculates uses some, but work that hangs because a
        // drive doesn't respond uses none.
        for (const clockid_t cpuClock : watchedClocks_)
            progress += GetCpuMilliseconds(cpuClock);
        return progress;
    }

private:
    /// Returns 0 if the clock belongs to a process that has ended.
    static quint64 GetCpuMilliseconds(clockid_t cpuClock) {
        timespec used;
        const bool isRunning = ::clock_gettime(cpuClock, &used) == 0;
        return isRunning ? quint64(used.tv_sec) * 1'000 + quint64(used.tv_nsec) / 1'000'000 : 0;
    }

    void AdjustThreadCount() {
        constexpr int MaxExtraThreads = 64;
        const quint64 startedCount = startedCount_;
        if (startedCount != queuedCount_ && startedCount == lastStartedCount_
            && pool_.maxThreadCount() < normalThreadCount_ + MaxExtraThreads)
            pool_.setMaxThreadCount(pool_.maxThreadCount() + 1);
        lastStartedCount_ = startedCount;
        if (HasUnfinishedWork())
            return;
        growthTimer_.stop();
        pool_.setMaxThreadCount(normalThreadCount_);
    }

    QThreadPool pool_;
    const int normalThreadCount_ = pool_.maxThreadCount();
    // Don't use our class Timer. In a test, its time stands still, but threads hang in real time.
    QTimer growthTimer_;
    quint64 queuedCount_ = 0;
    std::atomic<quint64> startedCount_ = 0;
    std::atomic<quint64> finishedCount_ = 0;
    quint64 lastStartedCount_ = 0;
    std::mutex mutex_;
    std::vector<clockid_t> watchedClocks_;
    quint64 pastCpuMilliseconds_ = 0;
};

// Neither pool is ever destroyed, because a thread may still hang when the program ends.

GrowingPool& GetWorkPool() {
    static auto& pool = *new GrowingPool;
    return pool;
}

QThreadPool& GetFileAccessPool() {
    static auto& pool = *[] {
        auto* threads = new QThreadPool;
        // These threads only wait for drives, so they need little memory and no processor time. Have enough of them,
        // because each access to a drive that doesn't respond blocks one.
        threads->setMaxThreadCount(256);
        return threads;
    }();
    return pool;
}

} // namespace

void ThreadPool::Start(std::function<void()> work) {
    GetWorkPool().Start(std::move(work));
}

void ThreadPool::StartFileAccessThatMayHang(std::function<void()> access) {
    GetFileAccessPool().start(std::move(access));
}

void ThreadPool::AddFileAccessThreads(int count) {
    GetFileAccessPool().setMaxThreadCount(GetFileAccessPool().maxThreadCount() + count);
}

bool ThreadPool::HasUnfinishedWork() {
    return GetWorkPool().HasUnfinishedWork() || GetFileAccessPool().activeThreadCount() > 0;
}

bool ThreadPool::WaitForDone(int milliseconds) {
    const QDeadlineTimer deadline(milliseconds);
    return GetWorkPool().Threads().waitForDone(int(deadline.remainingTime()))
           && GetFileAccessPool().waitForDone(int(deadline.remainingTime()));
}

quint64 ThreadPool::GetProgressCounterToDetectHangs() {
    return GetWorkPool().GetProgressCounterToDetectHangs();
}

ThreadPool::WatchedProcess::WatchedProcess(qint64 processID) {
    // The ID is 0 if the process couldn't be started.
    if (processID > 0 && ::clock_getcpuclockid(pid_t(processID), &cpuClock_) == 0)
        GetWorkPool().WatchCpuClock(cpuClock_);
    else
        cpuClock_ = 0;
}

ThreadPool::WatchedProcess::~WatchedProcess() {
    if (cpuClock_ != 0)
        GetWorkPool().UnwatchCpuClock(cpuClock_);
}

} // namespace Velmora
