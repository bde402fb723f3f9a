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
        QObject::connect(&look_, &QTimer::timeout, [this] { Look(); });
    }

    void Start(std::function<void()> work) {
        ++asked_;
        pool_.start([this, work = std::move(work)] {
            ++begun_;
            clockid_t processorTime = {};
            ::pthread_getcpuclockid(::pthread_self(), &processorTime);
            Watch(processorTime);
            work();
            Unwatch(processorTime);
            ++ended_;
        });
        if (!look_.isActive())
            look_.start(500);
    }

    bool IsBusy() const { return ended_ != asked_; }

    QThreadPool& Threads() { return pool_; }

    void Watch(clockid_t processorTime) {
        const std::lock_guard lock(mutex_);
        watched_.push_back(processorTime);
    }

    void Unwatch(clockid_t processorTime) {
        const std::lock_guard lock(mutex_);
        // Its time must not go with it, or the end of work could look like a standstill.
        passed_ += MillisecondsOf(processorTime);
        watched_.erase(std::ranges::find(watched_, processorTime));
    }

    quint64 Movement() {
        const std::lock_guard lock(mutex_);
        quint64 movement = begun_ + ended_ + passed_;
        // Work that copies or computes takes processor time, and work that waits for a drive takes none.
        for (const clockid_t processorTime : watched_)
            movement += MillisecondsOf(processorTime);
        return movement;
    }

private:
    /// None of a program that has ended.
    static quint64 MillisecondsOf(clockid_t processorTime) {
        timespec used;
        const bool isThere = ::clock_gettime(processorTime, &used) == 0;
        return isThere ? quint64(used.tv_sec) * 1'000 + quint64(used.tv_nsec) / 1'000'000 : 0;
    }

    void Look() {
        constexpr int MostFurther = 64;
        const quint64 begun = begun_;
        if (begun != asked_ && begun == begunBefore_ && pool_.maxThreadCount() < usual_ + MostFurther)
            pool_.setMaxThreadCount(pool_.maxThreadCount() + 1);
        begunBefore_ = begun;
        if (IsBusy())
            return;
        look_.stop();
        pool_.setMaxThreadCount(usual_);
    }

    QThreadPool pool_;
    const int usual_ = pool_.maxThreadCount();
    // The drive's silence lasts by the real clock.
    QTimer look_;
    quint64 asked_ = 0;
    std::atomic<quint64> begun_ = 0;
    std::atomic<quint64> ended_ = 0;
    quint64 begunBefore_ = 0;
    std::mutex mutex_;
    std::vector<clockid_t> watched_;
    quint64 passed_ = 0;
};

// Neither is ever destroyed, as something may still hang when the program ends.

GrowingPool& ForWork() {
    static auto& pool = *new GrowingPool;
    return pool;
}

QThreadPool& ForLooks() {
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
    ForWork().Start(std::move(work));
}

void Pool::StartLook(std::function<void()> look) {
    ForLooks().start(std::move(look));
}

bool Pool::IsBusy() {
    return ForWork().IsBusy() || ForLooks().activeThreadCount() > 0;
}

bool Pool::WaitForDone(int milliseconds) {
    const QDeadlineTimer patience(milliseconds);
    return ForWork().Threads().waitForDone(int(patience.remainingTime()))
           && ForLooks().waitForDone(int(patience.remainingTime()));
}

quint64 Pool::Movement() {
    return ForWork().Movement();
}

Pool::Helper::Helper(qint64 processID) {
    // One that didn't start has no ID.
    if (processID > 0 && ::clock_getcpuclockid(pid_t(processID), &processorTime_) == 0)
        ForWork().Watch(processorTime_);
    else
        processorTime_ = 0;
}

Pool::Helper::~Helper() {
    if (processorTime_ != 0)
        ForWork().Unwatch(processorTime_);
}

} // namespace Velmora
