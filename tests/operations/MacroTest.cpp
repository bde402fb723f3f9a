/*
 * Checks how an operation signals its status, progress and action, how it is refused before the
 * catalogue is loaded, and how a queue works through its items. The queue tests drive TestQueue:
 * Request adds an item and starts the queue, RunToEnd steps the clock until it stops, and the test
 * then compares handled, finishCount and the counted events. Where a ManualClock is used, it is
 * declared before the queue and so outlives it.
 */
#include "operations/Macros.h"
#include "operations/QueueMacro.h"
#include "runtime/AppEvent.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

using MacroTest = TestWorld;

/// Handles each item in 10 ms of the test's clock. Reports a failure if the item is FailingItem.
class TestQueue : public QueueMacro<int> {
public:
    static constexpr int FailingItem = 13;

    TestQueue() : QueueMacro(AppEvent::UploadFailed) {}

    // Start is called for each request, even during a run. Several requests in a row must still
    // end in a single finish.
    void Request(int item) {
        Enqueue(item);
        Start();
    }

    /// Advances the clock until the queue stops.
    void RunToEnd(ManualClock& clock) {
        // Runs what is already due before the clock first moves, so a delay that begins here is
        // measured from the current time.
        ProcessDueEvents();
        while (Running()) {
            // The step matches the delay in HandleAsync; a shorter one would need several rounds
            // per item.
            clock.Advance(10);
            ProcessDueEvents();
        }
    }

    /// The queue stops as long as this item is the next one.
    std::optional<int> blockedItem;
    // Holds only items whose handling was completed, in that order. Failed and cancelled ones are
    // missing.
    std::vector<int> handled;
    int finishCount = 0;

private:
    Task<> HandleAsync(int item) override {
        // The stop token lets Cancel end the wait, in which case the item never reaches handled.
        co_await Delay(10, NewStopToken());
        if (item == FailingItem)
            throw Exception("Failed");
        handled.push_back(item);
    }

    // While blockedItem is empty, every waiting item differs from it and none is held back.
    bool CanHandleNext() override { return NextQueued() != blockedItem; }

    void OnFinished() override { ++finishCount; }
};

TEST_F(MacroTest, AnOperationRaisesEventsForItsStateProgressAndAction) {
    class PlainMacro : public Macro {
    } macro;

    QStringList events;
    const Connection onStatus =
        macro.StatusChanged.connect([&](bool isRunning) { events << (isRunning ? "started" : "ended"); });
    const Connection onProgress =
        macro.Progressed.connect([&](int percent) { events << QString::number(percent) + " %"; });
    const Connection onAction = macro.ActionChanged.connect([&](const QString& text) { events << text; });

    macro.SetRunning(true);
    macro.SetRunning(true);
    // The exchange empties the list, so each check sees only the events since the previous one.
    EXPECT_EQ(std::exchange(events, {}), QStringList("started")) << "the status changes only once";
    macro.SetProgress(5);
    macro.SetProgress(5);
    EXPECT_EQ(std::exchange(events, {}), (QStringList{"5 %", "5 %"})) << "a repeated progress must be reported, too";
    macro.ReportAction("Sending {0}.jpg");
    EXPECT_EQ(std::exchange(events, {}), QStringList("Sending {0}.jpg"));
    macro.SetRunning(false);
    EXPECT_EQ(events, QStringList("ended"));
}

TEST_F(MacroTest, TheProgressIsRoundedToWholePercent) {
    class PlainMacro : public Macro {
    } macro;

    // Both halves are needed: rounding up would turn 2.5 into 3, and truncating would turn 7.5
    // into 7. An empty total must give 0 instead of a division by zero.
    const struct {
        int done, all, expectedPercent;
    } cases[] = {
        // Halves are rounded to the next even number.
        {.done = 1, .all = 40, .expectedPercent = 2}, // 2.5 %
        {.done = 3, .all = 40, .expectedPercent = 8}, // 7.5 %
        {.done = 0, .all = 0, .expectedPercent = 0},
    };

    for (const auto& [done, all, expectedPercent] : cases) {
        macro.SetProgress(done, all);
        EXPECT_EQ(macro.Progress(), expectedPercent) << done << " of " << all;
    }
}

TEST_F(MacroTest, AnItemThatIsAlreadyWaitingInAQueueIsNotAddedAgain) {
    ManualClock clock;
    TestQueue queue;
    for (const int item : {1, 2, 3, 2})
        queue.Request(item);
    queue.RunToEnd(clock);
    EXPECT_EQ(queue.handled, (std::vector{1, 2, 3}));
    EXPECT_EQ(queue.finishCount, 1) << "the queue didn't finish exactly once";
}

TEST_F(MacroTest, AnItemThatAQueueIsHandlingCanBeAddedAgain) {
    // The item may have changed since its handling began.
    ManualClock clock;
    TestQueue queue;
    queue.Request(1);
    EXPECT_TRUE(queue.Running());
    // Item 1 is already being handled, so its second request queues up behind 2.
    queue.Request(2);
    queue.Request(1);
    queue.RunToEnd(clock);
    EXPECT_EQ(queue.handled, (std::vector{1, 2, 1}));
}

TEST_F(MacroTest, AfterAFailureAQueueContinuesWithTheNextItem) {
    ManualClock clock;
    TestQueue queue;
    for (const int item : {1, TestQueue::FailingItem, 2})
        queue.Request(item);
    queue.RunToEnd(clock);
    EXPECT_EQ(queue.handled, (std::vector{1, 2}));
    EXPECT_EQ(CountEvents(AppEvent::UploadFailed), 1) << "the failure wasn't reported exactly once";
}

TEST_F(MacroTest, CancelStopsOnlyTheCurrentItemOfAQueue) {
    ManualClock clock;
    TestQueue queue;
    queue.Request(1);
    queue.Request(2);
    // The clock stands still here, so item 1 cannot complete its 10 ms before Cancel.
    ProcessDueEvents();
    queue.Cancel();
    queue.RunToEnd(clock);
    EXPECT_EQ(queue.handled, std::vector{2});
    EXPECT_EQ(CountEvents(AppEvent::UploadFailed), 0) << "the cancelled item was reported as a failure";
}

TEST_F(MacroTest, CancellingAnEmptyQueueDoesNotAffectLaterItems) {
    ManualClock clock;
    TestQueue queue;
    // With nothing to cancel, no stop request may linger and hit item 1.
    queue.Cancel();
    queue.Request(1);
    queue.RunToEnd(clock);
    EXPECT_EQ(queue.handled, std::vector{1});
}

TEST_F(MacroTest, AQueueThatCannotContinueKeepsItsItemsForALaterRequest) {
    ManualClock clock;
    TestQueue queue;
    queue.blockedItem = 1;
    queue.Request(1);
    queue.Request(2);
    EXPECT_FALSE(queue.Running());
    EXPECT_EQ(queue.finishCount, 2) << "the queue should stop once after each request";

    // Changing the field starts nothing; the next Request does, and the kept items 1 and 2 go
    // before 3.
    queue.blockedItem = std::nullopt;
    queue.Request(3);
    queue.RunToEnd(clock);
    EXPECT_EQ(queue.handled, (std::vector{1, 2, 3}));
}

TEST_F(MacroTest, BeforeTheCatalogueIsLoadedAnAlertRefusesOperations) {
    EXPECT_FALSE(Macro::TestAndReportExecIsAllowed());
    EXPECT_EQ(std::exchange(Platform().alerts, {}),
              QStringList("Your catalog is still loading. Try again in a moment."));

    WaitFor(Dbs::UnpersistFromFileAsync());
    EXPECT_TRUE(Macro::TestAndReportExecIsAllowed());
    EXPECT_EQ(Platform().alerts, QStringList());
}

TEST_F(MacroTest, AnOperationContinuesAlthoughAListenerOfItsStatusFails) {
    TestQueue queue;
    const Connection failing = queue.StatusChanged.connect([](bool) { throw Exception("Failed"); });
    queue.Request(1);
    // Without a ManualClock, the test has to wait for the delay to pass.
    ASSERT_TRUE(RunUntil([&] { return !queue.Running(); }));
    EXPECT_EQ(queue.handled, std::vector{1});
    // The listener is called at the start and at the end of the run.
    EXPECT_EQ(CountEvents(AppEvent::MainThreadActionFailed), 2) << "not every failure was reported";
}

} // namespace

} // namespace Velmora
