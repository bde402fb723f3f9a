#include "runtime/Throttles.h"

#include "support/TestWorld.h"

namespace Velmora {

namespace {

using enum ThrottleReason;

class Throttles : public TestWorld {
protected:
    ManualClock clock_;
};

TEST_F(Throttles, EventsArePassedOnWhenNoFurtherOneOccursForAWhile) {
    int passedEvents = 0;
    constexpr int WaitMs = 100;
    EventThrottler throttler([&](ThrottleReason, auto) { ++passedEvents; }, WaitMs);
    throttler.EventOccurred(DataChanged);
    clock_.Advance(WaitMs - 1);
    throttler.EventOccurred(OtherItems);
    clock_.Advance(WaitMs - 1);
    EXPECT_EQ(passedEvents, 0) << "The second event didn't prolong the wait";
    clock_.Advance(1);
    EXPECT_EQ(passedEvents, 2);
}

TEST_F(Throttles, EventsArePassedOnInTheirOrderAndEqualOnesInARowOnlyOnce) {
    std::vector<std::pair<ThrottleReason, std::optional<QUuid>>> passed;
    constexpr int WaitMs = 100;
    EventThrottler throttler([&](ThrottleReason reason, auto id) { passed.emplace_back(reason, id); }, WaitMs);
    const QUuid asset = QUuid::createUuid();
    throttler.EventOccurred(DataChanged, asset);
    throttler.EventOccurred(DataChanged, asset);
    throttler.EventOccurred(DataChanged);
    throttler.EventOccurred(OtherItems);
    throttler.EventOccurred(DataChanged, asset);
    clock_.Advance(WaitMs);
    // Only the second event is missing.
    EXPECT_EQ(passed,
              (decltype(passed){{DataChanged, asset}, {DataChanged, {}}, {OtherItems, {}}, {DataChanged, asset}}));
}

TEST_F(Throttles, ADelayedActionRunsOnceAfterTheLastStart) {
    int runs = 0;
    constexpr qint64 DelayMs = 500;
    SmartDelay delay(DelayMs, [&] { ++runs; });
    delay.Start();
    clock_.Advance(DelayMs - 1);
    delay.Start();
    clock_.Advance(DelayMs - 1);
    EXPECT_EQ(runs, 0) << "The second start didn't restart the delay";
    clock_.Advance(1);
    EXPECT_EQ(runs, 1);
}

TEST_F(Throttles, StoppingADelayRunsAWaitingActionAtOnce) {
    int runs = 0;
    SmartDelay delay(500, [&] { ++runs; });
    delay.Stop();
    EXPECT_EQ(runs, 0) << "Stop has run an action that wasn't waiting";
    delay.Start();
    delay.Stop();
    EXPECT_EQ(runs, 1);
}

TEST_F(Throttles, ACancelledActionNeverRuns) {
    int runs = 0;
    constexpr qint64 DelayMs = 500;
    SmartDelay delay(DelayMs, [&] { ++runs; });
    delay.Start();
    delay.Cancel();
    clock_.Advance(2 * DelayMs);
    EXPECT_EQ(runs, 0);
}

// An ItemThrottler prepares on the thread pool what a view shows for some items, and then shows it.

TEST_F(Throttles, WhileAViewIsPreparedOnlyTheLatestOfTheOtherRequestsIsKept) {
    std::vector<std::tuple<ThrottleReason, int, std::optional<QUuid>>> shown;
    std::atomic<int> preparations = 0;
    const auto prepareOnPool = [&](ThrottleReason, const std::vector<int>& items) {
        ++preparations;
        return items[0];
    };
    ItemThrottler<int, int> throttler(prepareOnPool, [&](ThrottleReason reason, int item, std::optional<QUuid> id) {
        shown.emplace_back(reason, item, id);
    });
    const QUuid view = QUuid::createUuid();
    // The first request starts at once. The third one replaces the second.
    throttler.ItemsChanged(OtherItems, {1});
    throttler.ItemsChanged(OtherItems, {2});
    throttler.ItemsChanged(DataChanged, {3}, view);
    EXPECT_TRUE(RunUntil([&] { return shown.size() == 2; }));
    EXPECT_EQ(shown, (decltype(shown){{OtherItems, 1, {}}, {DataChanged, 3, view}}));
    EXPECT_EQ(preparations, 2) << "The second request was prepared in vain";
}

TEST_F(Throttles, IfAPreparationFailsTheViewShowsAnEmptyValue) {
    std::optional<int> shown;
    const auto failOnPool = [](ThrottleReason, const std::vector<int>&) -> int { throw Exception("It failed"); };
    ItemThrottler<int, int> throttler(failOnPool, [&](auto, int value, auto) { shown = value; });
    throttler.ItemsChanged(OtherItems, {13});
    EXPECT_TRUE(RunUntil([&] { return shown.has_value(); }));
    EXPECT_EQ(shown, 0);
}

TEST_F(Throttles, AViewThatIsClosedDuringAPreparationShowsNothing) {
    bool hasShown = false;
    {
        const auto prepareOnPool = [](auto, const auto&) { return 1; };
        ItemThrottler<int, int> throttler(prepareOnPool, [&](auto, int, auto) { hasShown = true; });
        throttler.ItemsChanged(OtherItems, {1});
    }
    WaitForPoolWork();
    for (int i = 0; i < 20; ++i)
        ProcessDueEvents();
    EXPECT_FALSE(hasShown);
}

} // namespace

} // namespace Velmora
