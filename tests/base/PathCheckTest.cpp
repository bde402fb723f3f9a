#include "base/PathCheck.h"

#include "base/Failure.h"
#include "base/ThreadPool.h"
#include "support/WaitFor.h"

#include <list>

namespace Velmora {

namespace {

/// Calls AccessFileAsync with work that doesn't end until the test calls Finish, as if the drive didn't respond.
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

/// AccessFileAsync gives up if a folder doesn't respond for a minute. These times are a little longer than the limit,
/// and less than it.
constexpr int TooManySeconds = 61, AllowedSeconds = 50;

class AccessFileTest : public testing::Test {
protected:
    ~AccessFileTest() override { WaitForThreads(); }

    static void WaitForThreads() {
        EXPECT_TRUE(ThreadPool::WaitForDone());
        ProcessDueEvents();
    }

    /// Advances the clock, after the program has noticed which accesses have started.
    void PassSeconds(int seconds) {
        ProcessDueEvents();
        clock_.Advance(seconds * 1000);
        ProcessDueEvents();
    }

    /// Starts a hanging access on each thread that exists for such accesses.
    static std::list<HangingAccess> BlockAllThreads() {
        constexpr int ThreadCount = 256;
        std::list<HangingAccess> accesses;
        for (int i = 0; i < ThreadCount; ++i)
            EXPECT_TRUE(accesses.emplace_back(QStringLiteral("/share/%1/a.mp4").arg(i)).WaitForStart());
        return accesses;
    }

    static Task<int> GetNumberAsync(QString path) {
        return AccessFileAsync(path, [] { return 7; }, {});
    }

    ManualClock clock_;
};

TEST_F(AccessFileTest, IfAFolderDoesNotRespondForAMinuteAllItsFilesFailUntilItRespondsAgain) {
    HangingAccess first("/share/a.mp4"), second("/share/b.mp4");
    ASSERT_TRUE(first.WaitForStart());
    PassSeconds(TooManySeconds);
    EXPECT_TRUE(CastFailure<FolderNotResponding>(first.GetResult()));
    EXPECT_TRUE(CastFailure<FolderNotResponding>(second.GetResult()));
    EXPECT_FALSE(second.HasStarted()) << "each file of the folder blocks a thread";
    EXPECT_THROW(WaitFor(GetNumberAsync("/share/c.mp4")), FolderNotResponding);
    // Other folders still work, because they may be on other drives.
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
    // The first access still blocks its thread. So the next one fails a minute after the first one has started.
    HangingAccess next("/share/c.mp4");
    PassSeconds(TooManySeconds);
    EXPECT_TRUE(CastFailure<FolderNotResponding>(next.GetResult()));
}

TEST_F(AccessFileTest, TheMinuteOfAnAccessBeginsWhenEarlierAccessesToTheSameFolderHaveFinished) {
    HangingAccess first("/share/a.mp4"), second("/share/b.mp4");
    ASSERT_TRUE(first.WaitForStart());
    PassSeconds(AllowedSeconds);
    first.Finish();
    ASSERT_TRUE(second.WaitForStart());
    PassSeconds(AllowedSeconds);
    second.Finish();
    EXPECT_FALSE(first.GetResult());
    EXPECT_FALSE(second.GetResult());
}

TEST_F(AccessFileTest, ManyFoldersThatDoNotRespondDoNotBlockTheOthers) {
    const auto accesses = BlockAllThreads();
    // This access has to wait until the program has given up the others.
    auto last = GetNumberAsync("/a.mp4");
    PassSeconds(TooManySeconds);
    EXPECT_EQ(WaitFor(std::move(last)), 7);
}

TEST_F(AccessFileTest, AfterATimeoutAnExistingFolderCountsAsMissing) {
    // The check gets no thread, so it takes as long as on a drive that doesn't respond.
    const auto accesses = BlockAllThreads();
    auto check = CheckPath("/", 300);
    clock_.Advance(299);
    ProcessDueEvents();
    EXPECT_FALSE(check.isReady());
    clock_.Advance(1);
    EXPECT_FALSE(WaitFor(std::move(check)).Exists);
}

TEST_F(AccessFileTest, AnExceptionReachesTheCaller) {
    const auto work = [] { throw FileMissing("/share/a.mp4"); };
    EXPECT_THROW(WaitFor(AccessFileAsync("/share/a.mp4", work, {})), FileMissing);
}

} // namespace

} // namespace Velmora
