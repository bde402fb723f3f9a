#include "base/PathCheck.h"

#include "base/Failure.h"
#include "base/ThreadPool.h"
#include "support/WaitFor.h"

#include <list>

namespace Velmora {

namespace {

/// An access to a file that hangs until the test calls Finish.
class HangingAccess {
public:
    explicit HangingAccess(const QString& path, std::stop_token stop = {})
        : task_(CatchFailure(AccessFileAsync(
              path,
              [hasStarted = hasStarted_, response = driveResponds_.get_future().share()] {
                  *hasStarted = true;
                  response.wait();
              },
              std::move(stop)))) {}

    ~HangingAccess() {
        if (!isFinished_)
            Finish();
    }

    void Finish() {
        isFinished_ = true;
        driveResponds_.set_value();
    }

    bool WaitForStart() const {
        return RunUntil([this] { return hasStarted_->load(); });
    }

    bool HasStarted() const { return *hasStarted_; }

    Failure GetResult() { return WaitFor(std::move(task_)); }

private:
    const std::shared_ptr<std::atomic<bool>> hasStarted_ = std::make_shared<std::atomic<bool>>(false);
    std::promise<void> driveResponds_;
    bool isFinished_ = false;
    Task<Failure> task_;
};

class FileMissing : public Exception {
public:
    using Exception::Exception;
};

class AccessFileTest : public testing::Test {
protected:
    ~AccessFileTest() override { WaitForThreads(); }

    static void WaitForThreads() {
        EXPECT_TRUE(ThreadPool::WaitForDone());
        ProcessDueEvents();
    }

    /// Lets the time pass after the program has noticed which accesses have begun.
    void PassSeconds(int seconds) {
        ProcessDueEvents();
        clock_.Advance(seconds * 1000);
        ProcessDueEvents();
    }

    static Task<int> GetNumberAsync(QString path) {
        return AccessFileAsync(path, [] { return 7; }, {});
    }

    ManualClock clock_;
};

TEST_F(AccessFileTest, AFolderThatDoesNotRespondForAMinuteFailsAtOnceUntilItRespondsAgain) {
    HangingAccess first("/share/a.mp4"), second("/share/b.mp4");
    ASSERT_TRUE(first.WaitForStart());
    PassSeconds(61);
    EXPECT_TRUE(CastFailure<FolderNotResponding>(first.GetResult()));
    EXPECT_TRUE(CastFailure<FolderNotResponding>(second.GetResult()));
    EXPECT_FALSE(second.HasStarted()) << "each file blocks another thread";
    EXPECT_THROW(WaitFor(GetNumberAsync("/share/c.mp4")), FolderNotResponding);
    // The share may be linked into a healthy folder, so other folders still have to work.
    EXPECT_EQ(WaitFor(GetNumberAsync("/a.mp4")), 7);

    first.Finish();
    WaitForThreads();
    EXPECT_EQ(WaitFor(GetNumberAsync("/share/c.mp4")), 7);
}

TEST_F(AccessFileTest, ACancelledAccessEndsAtOnce) {
    std::stop_source stop;
    HangingAccess running("/share/a.mp4", stop.get_token()), waiting("/share/b.mp4", stop.get_token());
    ASSERT_TRUE(running.WaitForStart());
    stop.request_stop();
    EXPECT_TRUE(CastFailure<TaskCancelled>(running.GetResult()));
    EXPECT_TRUE(CastFailure<TaskCancelled>(waiting.GetResult()));
    // The thread still hangs, and its minute counts for the next access.
    HangingAccess next("/share/c.mp4");
    PassSeconds(61);
    EXPECT_TRUE(CastFailure<FolderNotResponding>(next.GetResult()));
}

TEST_F(AccessFileTest, TheWaitForSlowAccessesToOtherFilesDoesNotCount) {
    HangingAccess first("/share/a.mp4"), second("/share/b.mp4");
    ASSERT_TRUE(first.WaitForStart());
    PassSeconds(50);
    first.Finish();
    ASSERT_TRUE(second.WaitForStart());
    PassSeconds(50);
    second.Finish();
    EXPECT_FALSE(first.GetResult());
    EXPECT_FALSE(second.GetResult());
}

TEST_F(AccessFileTest, ManyFoldersThatDoNotRespondDoNotBlockTheOthers) {
    // There are 256 threads for such accesses. The last access has to wait until the program has given up the others.
    std::list<HangingAccess> accesses;
    for (int i = 0; i < 256; ++i)
        ASSERT_TRUE(accesses.emplace_back(QStringLiteral("/share/%1/a.mp4").arg(i)).WaitForStart());
    auto last = GetNumberAsync("/a.mp4");
    PassSeconds(61);
    EXPECT_EQ(WaitFor(std::move(last)), 7);
}

TEST_F(AccessFileTest, AnExceptionReachesTheCaller) {
    const auto work = [] { throw FileMissing("/share/a.mp4"); };
    EXPECT_THROW(WaitFor(AccessFileAsync("/share/a.mp4", work, {})), FileMissing);
}

} // namespace

} // namespace Velmora
