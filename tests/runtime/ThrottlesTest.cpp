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
    EventThrottler throttler([&](ThrottleReason reason, auto id) { passed.emplace_back(reason, id); }, 100);
    const QUuid asset = QUuid::createUuid();
    throttler.EventOccurred(DataChanged, asset);
    throttler.EventOccurred(DataChanged, asset);
    clock_.Advance(99);
    throttler.EventOccurred(DataChanged);
    throttler.EventOccurred(OtherItems);
    throttler.EventOccurred(DataChanged, asset);
    clock_.Advance(99);
    EXPECT_TRUE(passed.empty());
    clock_.Advance(1);
    EXPECT_EQ(passed,
              (decltype(passed){{DataChanged, asset}, {DataChanged, {}}, {OtherItems, {}}, {DataChanged, asset}}));
}

TEST_F(Throttles, ADelayRunsItsActionOnce) {
    int runs = 0;
    SmartDelay delay(500, [&] { ++runs; });
    delay.Stop();
    EXPECT_EQ(runs, 0) << "nothing was waiting";
    delay.Start();
    clock_.Advance(499);
    delay.Start();
    clock_.Advance(499);
    EXPECT_EQ(runs, 0);
    clock_.Advance(1);
    EXPECT_EQ(runs, 1);
    delay.Start();
    delay.Stop();
    EXPECT_EQ(runs, 2) << "it runs at once";
    delay.Start();
    delay.Cancel();
    clock_.Advance(1000);
    EXPECT_EQ(runs, 2);
}

TEST_F(Throttles, OfTheRequestsDuringAPreparationOnlyTheLatestIsKept) {
    std::vector<std::tuple<ThrottleReason, int, std::optional<QUuid>>> shown;
    std::atomic<int> prepared = 0;
    ItemThrottler<int, int> throttler(
        [&](ThrottleReason, const std::vector<int>& items) {
            ++prepared;
            if (items[0] == 13)
                throw Exception("unlucky");
            return items[0];
        },
        [&](ThrottleReason reason, int item, std::optional<QUuid> id) { shown.emplace_back(reason, item, id); });
    const QUuid view = QUuid::createUuid();
    throttler.ItemsChanged(OtherItems, {1});
    throttler.ItemsChanged(OtherItems, {2});
    throttler.ItemsChanged(DataChanged, {3}, view);
    EXPECT_TRUE(RunUntil([&] { return shown.size() == 2; }));
    throttler.ItemsChanged(OtherItems, {13});
    EXPECT_TRUE(RunUntil([&] { return shown.size() == 3; }));
    EXPECT_EQ(shown, (decltype(shown){{OtherItems, 1, {}}, {DataChanged, 3, view}, {OtherItems, 0, {}}}));
    EXPECT_EQ(prepared, 3);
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
