#include "operations/Macros.h"
#include "operations/QueueMacro.h"
#include "runtime/AppEvent.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

using MacroTest = TestWorld;

/// Handles each item in 10 ms of the test's clock. Fails at UnluckyItem, and never continues when BlockingItem is next.
class TestQueue : public QueueMacro<int> {
public:
    static constexpr int UnluckyItem = 13;
    static constexpr int BlockingItem = 99;

    TestQueue() : QueueMacro(AppEvent::UploadFailed) {}

    void Request(int item) {
        Enqueue(item);
        Start();
    }

    std::vector<int> handled;
    int finishCount = 0;

private:
    Task<> HandleAsync(int item) override {
        co_await Delay(10, NewStopToken());
        if (item == UnluckyItem)
            throw Exception("Unlucky");
        handled.push_back(item);
    }

    bool CanHandleNext() override { return NextQueued() != BlockingItem; }

    void OnFinished() override { ++finishCount; }
};

TEST_F(MacroTest, AnOperationRaisesEventsForItsStateProgressAndAction) {
    class PlainMacro : public Macro {
    } macro;

    std::vector<QString> events;
    const Connection status = macro.StatusChanged.connect([&](bool on) { events.push_back(on ? "on" : "off"); });
    const Connection progress = macro.Progressed.connect([&](int n) { events.push_back(QString::number(n)); });
    const Connection action = macro.ActionChanged.connect([&](const QString& text) { events.push_back(text); });
    macro.SetRunning(true);
    macro.SetRunning(true);
    macro.SetProgress(5);
    macro.SetProgress(5);
    // 2.5 % and 7.5 % are rounded to the even number.
    macro.SetProgress(1, 40);
    macro.SetProgress(3, 40);
    macro.SetProgress(0, 0);
    macro.ReportAction("{0} stays");
    macro.SetRunning(false);
    EXPECT_EQ(events, (std::vector<QString>{"on", "5", "5", "2", "8", "0", "{0} stays", "off"}));
}

TEST_F(MacroTest, AQueueHandlesEachWaitingItemOnceAndContinuesAfterAFailure) {
    ManualClock clock;
    TestQueue queue;
    for (const int item : {1, 2, TestQueue::UnluckyItem, 2, 3})
        queue.Request(item);
    EXPECT_TRUE(queue.Running());
    // Item 1 is being handled and isn't waiting any more, so it can be queued again.
    queue.Request(1);
    ProcessDueEvents();
    while (queue.Running()) {
        clock.Advance(10);
        ProcessDueEvents();
    }
    EXPECT_EQ(queue.handled, (std::vector{1, 2, 3, 1}));
    EXPECT_EQ(queue.finishCount, 1);
    EXPECT_EQ(CountEvents(AppEvent::UploadFailed), 1);
}

TEST_F(MacroTest, CancelStopsOnlyTheCurrentItemOfAQueue) {
    ManualClock clock;
    TestQueue queue;
    // This must not affect later items.
    queue.Cancel();
    queue.Request(1);
    queue.Request(2);
    ProcessDueEvents();
    queue.Cancel();
    ProcessDueEvents();
    clock.Advance(10);
    ProcessDueEvents();
    EXPECT_EQ(queue.handled, std::vector{2});
    EXPECT_EQ(CountEvents(AppEvent::UploadFailed), 0);
    EXPECT_FALSE(queue.Running());
}

TEST_F(MacroTest, AQueueThatCannotContinueKeepsItsItemsForTheNextRequest) {
    ManualClock clock;
    TestQueue queue;
    queue.Request(TestQueue::BlockingItem);
    EXPECT_FALSE(queue.Running());
    queue.Request(TestQueue::BlockingItem);
    EXPECT_EQ(queue.finishCount, 2);
}

TEST_F(MacroTest, OperationsAreNotAllowedBeforeTheCatalogueIsLoaded) {
    class PublicMacro : public Macro {
    public:
        using Macro::TestAndReportExecIsAllowed;
    };

    EXPECT_FALSE(PublicMacro::TestAndReportExecIsAllowed());
    EXPECT_EQ(Platform().alerts, QStringList("Your catalog is still loading. Try again in a moment."));
    WaitFor(Dbs::UnpersistFromFileAsync());
    EXPECT_TRUE(PublicMacro::TestAndReportExecIsAllowed());
    EXPECT_EQ(Platform().alerts.size(), 1);
}

TEST_F(MacroTest, AFailingListenerDoesNotStopARun) {
    TestQueue queue;
    const Connection failing = queue.StatusChanged.connect([](bool) { throw Exception("Failed"); });
    queue.Request(1);
    ASSERT_TRUE(RunUntil([&] { return !queue.Running(); }));
    EXPECT_EQ(queue.handled, std::vector{1});
    EXPECT_EQ(CountEvents(AppEvent::MainThreadActionFailed), 2);
}

} // namespace

} // namespace Velmora
