#include "runtime/Throttles.h"

#include "support/TestWorld.h"

namespace Velmora {

namespace {

using enum ThrottleReason;

using OptionalID = std::optional<QUuid>;

class Throttles : public TestWorld {
protected:
    ManualClock clock_;
};

TEST_F(Throttles, EventsArePassedOnWhenNoFurtherOneOccursForAWhile) {
    // DataChanged and OtherItems are two kinds of events. After each of them, a view must be updated.
    int passedEvents = 0;
    constexpr int WaitMs = 100;
    EventThrottler throttler([&](ThrottleReason, OptionalID) { ++passedEvents; }, WaitMs);
    throttler.EventOccurred(DataChanged);
    clock_.Advance(WaitMs - 1);
    throttler.EventOccurred(OtherItems);
    clock_.Advance(WaitMs - 1);
    EXPECT_EQ(passedEvents, 0) << "The second event didn't prolong the wait";
    clock_.Advance(1);
    EXPECT_EQ(passedEvents, 2);
}

TEST_F(Throttles, EventsArePassedOnInTheirOrderAndEqualOnesInARowOnlyOnce) {
    // Two events are equal if they are of the same kind and about the same asset.
    std::vector<std::pair<ThrottleReason, OptionalID>> passed;
    constexpr int WaitMs = 100;
    EventThrottler throttler([&](ThrottleReason reason, OptionalID id) { passed.emplace_back(reason, id); }, WaitMs);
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

TEST_F(Throttles, WhileAViewIsPreparedOnlyTheLatestOfTheOtherRequestsIsKept) {
    // An ItemThrottler prepares on the thread pool what a view shows for some items, and then shows it.
    std::vector<std::tuple<ThrottleReason, int, OptionalID>> shown;
    std::atomic<int> preparations = 0;
    const auto prepare = [&](ThrottleReason, const std::vector<int>& items) {
        ++preparations;
        return items[0];
    };
    const auto show = [&](ThrottleReason reason, int item, OptionalID id) { shown.emplace_back(reason, item, id); };
    ItemThrottler<int, int> throttler(prepare, show);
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
    // An ItemThrottler prepares on the thread pool what a view shows for some items, here a number. Then it shows it.
    // If nothing was shown, the view would still have the number of the items before.
    std::optional<int> shownNumber;
    const auto prepare = [](ThrottleReason, const std::vector<int>&) -> int { throw Exception("It failed"); };
    const auto show = [&](ThrottleReason, int number, OptionalID) { shownNumber = number; };
    ItemThrottler<int, int> throttler(prepare, show);
    throttler.ItemsChanged(OtherItems, {13});
    EXPECT_TRUE(RunUntil([&] { return shownNumber.has_value(); }));
    constexpr int EmptyValue = 0;
    EXPECT_EQ(shownNumber, EmptyValue);
}

TEST_F(Throttles, AViewThatIsClosedDuringAPreparationShowsNothing) {
    // An ItemThrottler prepares on the thread pool what a view shows for some items, here a number. Then it shows it.
    // A view that is closed destroys its throttler. After that, `show` mustn't be called, because it would use the
    // view.
    bool hasShownNumber = false;
    const auto prepare = [](ThrottleReason, const std::vector<int>&) { return 1; };
    const auto show = [&](ThrottleReason, int, OptionalID) { hasShownNumber = true; };
    auto throttler = std::make_unique<ItemThrottler<int, int>>(prepare, show);
    throttler->ItemsChanged(OtherItems, {1});
    throttler.reset();
    WaitForPoolWork();
    for (int i = 0; i < 20; ++i)
        ProcessDueEvents();
    EXPECT_FALSE(hasShownNumber);
}

} // namespace

} // namespace Velmora
