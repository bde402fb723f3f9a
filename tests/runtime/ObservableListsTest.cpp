/*
 * Checks what lists tell their observers about a change, and what readers of a list get when it is
 * swapped as a whole. RecordChanges subscribes to the event of a list and collects its changes,
 * the test then modifies the list, and at the end it compares the record with the items that are
 * left. What happened before the subscription isn't in the record, so some tests fill their list
 * first. The tests of SwappableList use no events.
 */
#include "base/SwappableList.h"
#include "runtime/ObservableCollectionEx.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

using enum ListAction;
using Changes = std::vector<ListChange<int>>;
using ObservableListsTest = TestWorld;

/// Returns all changes that the list reports from now on, as long as `connection` exists.
std::shared_ptr<Changes> RecordChanges(auto& event, Connection& connection) {
    // The handler and the caller share this vector, so it exists as long as either of them needs
    // it.
    const auto recorded = std::make_shared<Changes>();
    connection = event.connect([recorded](const auto& change) { recorded->push_back(change); });
    return recorded;
}

TEST_F(ObservableListsTest, AListReportsTheAddedAndRemovedItemsOfEachChange) {
    ObservableList<int> list;
    Connection connection;
    const auto reported = RecordChanges(list.CollectionChanged, connection);
    list.AddRange({1, 2, 3, 4, 5});
    list.Insert(1, 6);
    EXPECT_EQ(list.Items(), (std::vector{1, 6, 2, 3, 4, 5}));
    list.Set(0, 7);
    EXPECT_EQ(list.Items(), (std::vector{7, 6, 2, 3, 4, 5}));
    list.RemoveAt(2);
    EXPECT_EQ(list.Items(), (std::vector{7, 6, 3, 4, 5}));
    // The even items 6 and 4 go, though they aren't neighbors. Both must arrive in a single
    // change, in the order of the list.
    list.RemoveAll([](int item) { return item % 2 == 0; });
    EXPECT_EQ(list.Items(), (std::vector{7, 3, 5}));
    list.Clear();
    // After the kind of the change come the added items, and then the removed ones.
    EXPECT_EQ(*reported, (Changes{{Add, {1, 2, 3, 4, 5}, {}},
                                  {Add, {6}, {}},
                                  {Replace, {7}, {1}},
                                  {Remove, {}, {2}},
                                  {Remove, {}, {6, 4}},
                                  {Reset}}));
}

TEST_F(ObservableListsTest, RemovingAnItemThatTheListDoesNotHaveIsReportedToo) {
    ObservableList<int> list;
    list.AddRange({1, 2});
    Connection connection;
    const auto reported = RecordChanges(list.CollectionChanged, connection);
    // An observer can't conclude from a Remove that the list has become shorter.
    list.Remove(9);
    EXPECT_EQ(*reported, (Changes{{Remove, {}, {9}}}));
    EXPECT_EQ(list.Items(), (std::vector{1, 2}));
}

TEST_F(ObservableListsTest, AnIndexOutsideAListThrowsAndChangesNothing) {
    ObservableList<int> list;
    list.AddRange({7, 3, 5});
    Connection connection;
    const auto reported = RecordChanges(list.CollectionChanged, connection);
    // Index 2 itself is valid, but 2 + 2 = 4 is more than the 3 items.
    EXPECT_THROW(list.RemoveRange(2, 2), std::out_of_range) << "only one item is left from this index on";
    EXPECT_THROW(list.Insert(-1, 0), std::out_of_range);
    EXPECT_THROW(list.Set(3, 0), std::out_of_range);
    EXPECT_EQ(list.Items(), (std::vector{7, 3, 5}));
    EXPECT_TRUE(reported->empty());
}

TEST_F(ObservableListsTest, ACollectionAlsoReportsTheIndexOfEachChange) {
    ObservableCollectionEx<int> list;
    list.Add(1);
    list.Add(2);
    Connection connection;
    const auto reported = RecordChanges(list.CollectionChanged(), connection);
    list.Add(3);
    // The new index counts in the list after the move: 1 leaves index 0 and ends up at index 2,
    // behind 2 and 3.
    list.Move(0, 2);
    EXPECT_EQ(list.Items(), (std::vector{2, 3, 1}));
    list.Set(1, 4);
    list.RemoveAt(0);
    EXPECT_EQ(list.Items(), (std::vector{4, 1}));
    // After the added and the removed items come the new index and the old one. -1 means that there is none.
    EXPECT_EQ(
        *reported,
        (Changes{{Add, {3}, {}, 2, -1}, {Move, {1}, {1}, 2, 0}, {Replace, {4}, {3}, 1, 1}, {Remove, {}, {2}, -1, 0}}));
}

TEST_F(ObservableListsTest, MovingAnItemBehindTheEndOfACollectionThrows) {
    ObservableCollectionEx<int> list;
    list.Add(1);
    list.Add(2);
    // A move keeps the number of items, so with two of them the last possible target is 1.
    constexpr int BehindTheEnd = 2;
    EXPECT_THROW(list.Move(0, BehindTheEnd), std::out_of_range);
    EXPECT_EQ(list.Items(), (std::vector{1, 2}));
}

TEST(SwappableList, CodeThatIsReadingTheListKeepsTheOldOneWhenItIsReplaced) {
    SwappableList<int> list;
    list->push_back(1);
    // This pointer keeps the old items alive after the swap.
    const auto listBefore = list.List();
    list.SwapList({10, 20});
    EXPECT_EQ(*listBefore, std::vector{1});
    EXPECT_EQ(*list.List(), (std::vector{10, 20}));
    EXPECT_EQ(list.IndexOf(1), -1) << "the new list doesn't contain this item";
}

TEST(SwappableList, ABinarySearchFindsAnItemOrWhereItWouldBeInserted) {
    SwappableList<int> list;
    list.SwapList({10, 20, 30, 40});
    EXPECT_EQ(list.BinarySearch(30), 2);
    // For a missing item, the result is the complement of the index where it would be inserted.
    EXPECT_EQ(list.BinarySearch(5), ~0);
    // 25 belongs between 20 and 30, at index 2, and ~2 is -3. The complement is negative even for
    // index 0, so a missing item can't be confused with a found one.
    EXPECT_EQ(list.BinarySearch(25), ~2);
    EXPECT_EQ(list.BinarySearch(50), ~4);
}

} // namespace

} // namespace Velmora
