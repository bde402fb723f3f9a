/*
 * Tests how history entries are numbered and timed, and which of them a filter lets through. The
 * first two tests add entries to the history in Dbs and read them back, while the filter tests
 * question single entries that are never added.
 */
#include "submission/History.h"

#include "base/Clock.h"
#include "catalogue/FilterData.h"
#include "runtime/Dbs.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

using HistoryTest = TestWorld;

TEST_F(HistoryTest, TheEntriesAreNumberedFromZeroAndAgainAfterTheHistoryWasCleared) {
    auto& history = Dbs::History();
    history.Add(HistoryItem(HistoryItemType::Upload));
    history.Add(HistoryItem(HistoryItemType::AssetImport));
    ASSERT_EQ(history.AsList().size(), 2u);
    EXPECT_EQ(history.AsList()[0]->SequenceNr, 0);
    EXPECT_EQ(history.AsList()[1]->SequenceNr, 1);
    // Clearing must also reset the counter, not just empty the list. Otherwise the next entry
    // would get number 2.
    history.Clear();
    history.Add(HistoryItem(HistoryItemType::Upload));
    ASSERT_EQ(history.AsList().size(), 1u);
    EXPECT_EQ(history.AsList()[0]->SequenceNr, 0);
}

TEST_F(HistoryTest, AnEntrySaysHowLongItsOperationTook) {
    ManualClock clock;
    // The operation begins when its entry is created, and ends when the entry is added to the history.
    HistoryItem item(HistoryItemType::Upload);
    // One day, one hour and five seconds. The expected text shows that hours aren't wrapped into
    // days and that zero minutes are still written.
    constexpr int Seconds = 25 * 3600 + 5;
    clock.Advance(Seconds * 1000);
    Dbs::History().Add(item);
    ASSERT_EQ(Dbs::History().AsList().size(), 1u);
    EXPECT_EQ(Dbs::History().AsList()[0]->DurationStr(), "25 h 0 min 5 s");
}

TEST_F(HistoryTest, ASearchFindsAnEntryByItsActionAndResult) {
    HistoryItem item(HistoryItemType::Upload);
    item.Action = "Uploaded sea.jpg";
    item.Result = "Done";
    // "sea" is only in the action and "done" only in the result, so the words may match in
    // different fields. Case is ignored.
    EXPECT_TRUE(item.PassesFilter(FilterData("sea done")));
    EXPECT_FALSE(item.PassesFilter(FilterData("sea failed"))) << "not all words match";
}

TEST_F(HistoryTest, AListOfDownloadsDoesNotShowAnUpload) {
    FilterData onlyDownloads;
    onlyDownloads.HistoryPredicate = [](const HistoryItem& entry) { return entry.Type == HistoryItemType::Download; };
    EXPECT_TRUE(HistoryItem(HistoryItemType::Download).PassesFilter(onlyDownloads));
    EXPECT_FALSE(HistoryItem(HistoryItemType::Upload).PassesFilter(onlyDownloads));
}

} // namespace

} // namespace Velmora
