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
    std::vector<std::pair<ThrottleReason, std::optional<QUuid>>> passed;
    constexpr int WaitMs = 100;
    EventThrottler throttler([&](ThrottleReason reason, auto id) { passed.emplace_back(reason, id); }, WaitMs);
    const QUuid asset = QUuid::createUuid();
    throttler.EventOccurred(DataChanged, asset);
    throttler.EventOccurred(DataChanged, asset);
    clock_.Advance(WaitMs - 1);
    throttler.EventOccurred(DataChanged);
    throttler.EventOccurred(OtherItems);
    throttler.EventOccurred(DataChanged, asset);
    clock_.Advance(WaitMs - 1);
    EXPECT_TRUE(passed.empty()) << "The later events didn't prolong the wait";
    clock_.Advance(1);
    EXPECT_EQ(passed,
              (decltype(passed){{DataChanged, asset}, {DataChanged, {}}, {OtherItems, {}}, {DataChanged, asset}}))
        << "Events are missing, repeated or in the wrong order";
}

TEST_F(Throttles, ADelayRunsItsActionOnce) {
    int runs = 0;
    constexpr qint64 DelayMs = 500;
    SmartDelay delay(DelayMs, [&] { ++runs; });
    delay.Stop();
    EXPECT_EQ(runs, 0) << "Stop has run an action that wasn't waiting";
    delay.Start();
    clock_.Advance(DelayMs - 1);
    delay.Start();
    clock_.Advance(DelayMs - 1);
    EXPECT_EQ(runs, 0) << "The second start didn't restart the delay";
    clock_.Advance(1);
    EXPECT_EQ(runs, 1);
    delay.Start();
    delay.Stop();
    EXPECT_EQ(runs, 2) << "Stop hasn't run the waiting action at once";
    delay.Start();
    delay.Cancel();
    clock_.Advance(2 * DelayMs);
    EXPECT_EQ(runs, 2) << "The action has run although it was cancelled";
}

TEST_F(Throttles, OfTheRequestsDuringAPreparationOnlyTheLatestIsKept) {
    std::vector<std::tuple<ThrottleReason, int, std::optional<QUuid>>> shown;
    std::atomic<int> preparations = 0;
    constexpr int FailingItem = 13;
    ItemThrottler<int, int> throttler(
        [&](ThrottleReason, const std::vector<int>& items) {
            ++preparations;
            if (items[0] == FailingItem)
                throw Exception("This item can't be prepared");
            return items[0];
        },
        [&](ThrottleReason reason, int item, std::optional<QUuid> id) { shown.emplace_back(reason, item, id); });
    const QUuid view = QUuid::createUuid();
    throttler.ItemsChanged(OtherItems, {1});
    throttler.ItemsChanged(OtherItems, {2});
    throttler.ItemsChanged(DataChanged, {3}, view);
    EXPECT_TRUE(RunUntil([&] { return shown.size() == 2; }));
    throttler.ItemsChanged(OtherItems, {FailingItem});
    EXPECT_TRUE(RunUntil([&] { return shown.size() == 3; }));
    EXPECT_EQ(shown, (decltype(shown){{OtherItems, 1, {}}, {DataChanged, 3, view}, {OtherItems, 0, {}}}));
    EXPECT_EQ(preparations, 3) << "The second request was prepared, although a later one had replaced it";
}

TEST_F(Throttles, ADestroyedThrottlerShowsNothing) {
    bool shown = false;
    {
        ItemThrottler<int, int> throttler([](auto, const auto&) { return 1; }, [&](auto, int, auto) { shown = true; });
        throttler.ItemsChanged(OtherItems, {1});
    }
    for (int i = 0; i < 20; ++i)
        ProcessDueEvents();
    EXPECT_FALSE(shown);
}

} // namespace

} // namespace Velmora
