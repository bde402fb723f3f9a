#include "base/Pool.h"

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

/// One thread for each processor is quickest and takes the least memory. But a drive that doesn't answer holds each
/// thread that reads from it, and the rest of the program must still be able to save. So as long as work waits and none
/// begins, it gets further threads.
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

    bool IsBusy() const { return finishedCount_ != queuedCount_; }

    QThreadPool& Threads() { return pool_; }

    void WatchCpuClock(clockid_t cpuClock) {
        const std::lock_guard lock(mutex_);
        watchedClocks_.push_back(cpuClock);
    }

    void UnwatchCpuClock(clockid_t cpuClock) {
        const std::lock_guard lock(mutex_);
        // Its time must not go with it, or the end of work could look like a standstill.
        pastCpuMilliseconds_ += GetCpuMilliseconds(cpuClock);
        watchedClocks_.erase(std::ranges::find(watchedClocks_, cpuClock));
    }

    quint64 GetProgressCounter() {
        const std::lock_guard lock(mutex_);
        quint64 progress = startedCount_ + finishedCount_ + pastCpuMilliseconds_;
        // Work that copies or computes takes processor time, and work that waits for a drive takes none.
        for (const clockid_t cpuClock : watchedClocks_)
            progress += GetCpuMilliseconds(cpuClock);
        return progress;
    }

private:
    /// None of a program that has ended.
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
        if (IsBusy())
            return;
        growthTimer_.stop();
        pool_.setMaxThreadCount(normalThreadCount_);
    }

    QThreadPool pool_;
    const int normalThreadCount_ = pool_.maxThreadCount();
    // The drive's silence lasts by the real clock.
    QTimer growthTimer_;
    quint64 queuedCount_ = 0;
    std::atomic<quint64> startedCount_ = 0;
    std::atomic<quint64> finishedCount_ = 0;
    quint64 lastStartedCount_ = 0;
    std::mutex mutex_;
    std::vector<clockid_t> watchedClocks_;
    quint64 pastCpuMilliseconds_ = 0;
};

// Neither is ever destroyed, as something may still hang when the program ends.

GrowingPool& GetWorkPool() {
    static auto& pool = *new GrowingPool;
    return pool;
}

QThreadPool& GetPathCheckPool() {
    static auto& pool = *[] {
        auto* threads = new QThreadPool;
        // They only wait. So many drives don't hang at once.
        threads->setMaxThreadCount(256);
        return threads;
    }();
    return pool;
}

} // namespace

void Pool::Start(std::function<void()> work) {
    GetWorkPool().Start(std::move(work));
}

void Pool::StartPathCheck(std::function<void()> check) {
    GetPathCheckPool().start(std::move(check));
}

bool Pool::IsBusy() {
    return GetWorkPool().IsBusy() || GetPathCheckPool().activeThreadCount() > 0;
}

bool Pool::WaitForDone(int milliseconds) {
    const QDeadlineTimer deadline(milliseconds);
    return GetWorkPool().Threads().waitForDone(int(deadline.remainingTime()))
           && GetPathCheckPool().waitForDone(int(deadline.remainingTime()));
}

quint64 Pool::GetProgressCounter() {
    return GetWorkPool().GetProgressCounter();
}

Pool::WatchedProcess::WatchedProcess(qint64 processID) {
    // One that didn't start has no ID.
    if (processID > 0 && ::clock_getcpuclockid(pid_t(processID), &cpuClock_) == 0)
        GetWorkPool().WatchCpuClock(cpuClock_);
    else
        cpuClock_ = 0;
}

Pool::WatchedProcess::~WatchedProcess() {
    if (cpuClock_ != 0)
        GetWorkPool().UnwatchCpuClock(cpuClock_);
}

} // namespace Velmora
