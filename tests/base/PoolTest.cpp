#include "base/Pool.h"

#include "support/WaitFor.h"

#include <QProcess>

namespace Velmora {

namespace {

TEST(Pool, TheProgressCounterChangesWhileWorkOrAWatchedProcessMakesProgress) {
    std::promise<void> begun;
    std::promise<void> answer;
    Pool::Start([&, drive = answer.get_future().share()] {
        begun.set_value();
        drive.wait();
    });
    begun.get_future().wait();
    quint64 movement = 0;
    EXPECT_TRUE(
        RunUntil([&] { return std::exchange(movement, Pool::GetProgressCounter()) == Pool::GetProgressCounter(); }));
    const auto moves = [&] { return RunUntil([&] { return Pool::GetProgressCounter() != movement; }); };

    QProcess program;
    program.start("sh", {"-c", "while :; do :; done"});
    {
        const Pool::WatchedProcess helper(program.processId());
        EXPECT_TRUE(moves());
    }
    program.kill();
    program.waitForFinished();
    movement = Pool::GetProgressCounter();
    answer.set_value();
    EXPECT_TRUE(moves());
    EXPECT_TRUE(Pool::WaitForDone());
}

} // namespace

} // namespace Velmora
