#include "submission/History.h"

#include "base/Clock.h"
#include "catalogue/FilterData.h"
#include "runtime/Dbs.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

using HistoryTest = TestWorld;

TEST_F(HistoryTest, EachEntryHasANumberAndADuration) {
    ManualClock clock;
    auto& history = Dbs::History();
    HistoryItem item(HistoryItemType::Upload);
    constexpr int JobSeconds = 25 * 3600 + 5;
    clock.Advance(JobSeconds * 1000);
    history.Add(item, "Done");
    history.Add(HistoryItem(HistoryItemType::AssetImport));
    ASSERT_EQ(history.AsList().size(), 2u);
    EXPECT_EQ(history.AsList()[0]->SequenceNr, 0);
    EXPECT_EQ(history.AsList()[1]->SequenceNr, 1);
    EXPECT_EQ(history.AsList()[0]->DurationStr(), "25 h 0 min 5 s");
    history.Clear();
    history.Add(item, "Again");
    EXPECT_EQ(history.AsList()[0]->SequenceNr, 0) << "the numbers don't begin again after the history was cleared";
}

TEST_F(HistoryTest, ASearchFindsAnEntryByItsActionAndResult) {
    HistoryItem item(HistoryItemType::Upload);
    item.Action = "Uploaded sea.jpg";
    item.Result = "Done";
    EXPECT_TRUE(item.PassesFilter(FilterData("sea done")));
    EXPECT_FALSE(item.PassesFilter(FilterData("sea failed")));
    FilterData downloads;
    downloads.HistoryPredicate = [](const HistoryItem& entry) { return entry.Type == HistoryItemType::Download; };
    EXPECT_FALSE(item.PassesFilter(downloads));
}

} // namespace

} // namespace Velmora
