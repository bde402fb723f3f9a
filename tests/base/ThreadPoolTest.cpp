#include "base/ThreadPool.h"

#include "support/WaitFor.h"

#include <QProcess>

namespace Velmora {

namespace {

/// Work on the pool that hangs, as if it waited for a drive that doesn't respond. It ends when this object is
/// destroyed, or when Finish is called.
class HangingWork {
public:
    HangingWork() {
        ThreadPool::Start([this, response = driveResponds_.get_future().share()] {
            hasStarted_.set_value();
            response.wait();
        });
        hasStarted_.get_future().wait();
    }

    ~HangingWork() {
        if (!isFinished_)
            Finish();
        EXPECT_TRUE(ThreadPool::WaitForDone());
    }

    void Finish() {
        isFinished_ = true;
        driveResponds_.set_value();
    }

private:
    std::promise<void> hasStarted_;
    std::promise<void> driveResponds_;
    bool isFinished_ = false;
};

/// Waits until the progress counter has the same value twice in a row, and returns it.
std::optional<quint64> WaitForConstantProgressCounter() {
    quint64 counter = 0;
    const bool isConstant = RunUntil([&] {
        return std::exchange(counter, ThreadPool::GetProgressCounterToDetectHangs())
               == ThreadPool::GetProgressCounterToDetectHangs();
    });
    return isConstant ? std::optional(counter) : std::nullopt;
}

bool WaitForOtherProgressCounterThan(quint64 counter) {
    return RunUntil([&] { return ThreadPool::GetProgressCounterToDetectHangs() != counter; });
}

TEST(ThreadPool, TheProgressCounterStaysTheSameWhileAllWorkHangs) {
    // When the user quits, the program first waits for imports, exports and saves. It stops waiting if the progress
    // counter stays the same for too long, because then a drive probably doesn't respond.
    const HangingWork work;
    EXPECT_TRUE(WaitForConstantProgressCounter());
}

TEST(ThreadPool, TheProgressCounterChangesWhileAWatchedProcessIsWorking) {
    // When the user quits, the program waits for unfinished imports only as long as the progress counter changes. An
    // import may be waiting for a video tool, which is a process of its own. So the work of this process must change
    // the counter, too. Here, nothing else can change it, because the program's own work hangs.
    const HangingWork work;
    const auto counter = WaitForConstantProgressCounter();
    ASSERT_TRUE(counter);
    QProcess endlessLoop;
    endlessLoop.start("sh", {"-c", "while :; do :; done"});
    {
        const ThreadPool::WatchedProcess watched(endlessLoop.processId());
        EXPECT_TRUE(WaitForOtherProgressCounterThan(*counter));
    }
    endlessLoop.kill();
    endlessLoop.waitForFinished();
}

TEST(ThreadPool, TheProgressCounterChangesWhenWorkIsFinished) {
    // When the user quits, the program waits for unfinished work only as long as the progress counter changes. Here,
    // all work hangs at first, so the counter is constant until the work is finished.
    HangingWork work;
    const auto counter = WaitForConstantProgressCounter();
    ASSERT_TRUE(counter);
    work.Finish();
    EXPECT_TRUE(WaitForOtherProgressCounterThan(*counter));
}

} // namespace

} // namespace Velmora
