/*
 * Checks that the pool's progress counter stands still while the only work on the pool hangs, and
 * moves when a watched process runs a busy loop or when work ends.
 */
#include "base/Pool.h"

#include "support/WaitFor.h"

#include <QProcess>

namespace Velmora {

namespace {

TEST(Pool, TheProgressCounterChangesWhileWorkOrAWatchedProcessMakesProgress) {
    // This work hangs like on a drive that doesn't respond.
    std::promise<void> hasStarted;
    std::promise<void> driveResponds;
    Pool::Start([&, response = driveResponds.get_future().share()] {
        hasStarted.set_value();
        response.wait();
    });
    hasStarted.get_future().wait();
    quint64 counter = 0;
    const auto staysTheSame = [&] {
        // std::exchange stores a new reading and returns the one from the previous poll, so this
        // becomes true once the counter hasn't moved between two polls.
        return std::exchange(counter, Pool::GetProgressCounter()) == Pool::GetProgressCounter();
    };
    EXPECT_TRUE(RunUntil(staysTheSame)) << "The counter changes although all work hangs";
    const auto changes = [&] { return RunUntil([&] { return Pool::GetProgressCounter() != counter; }); };

    QProcess process;
    process.start("sh", {"-c", "while :; do :; done"});
    {
        const Pool::WatchedProcess watched(process.processId());
        EXPECT_TRUE(changes()) << "The watched process doesn't count";
    }
    process.kill();
    process.waitForFinished();
    // The watched process has moved the counter, so the last check needs a new starting value.
    counter = Pool::GetProgressCounter();
    driveResponds.set_value();
    EXPECT_TRUE(changes()) << "Work that has finished doesn't count";
    EXPECT_TRUE(Pool::WaitForDone());
}

} // namespace

} // namespace Velmora
