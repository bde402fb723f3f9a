#include "base/SwappableList.h"
#include "runtime/ObservableCollectionEx.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

using enum ListAction;
using Changes = std::vector<ListChange<int>>;
using ObservableListsTest = TestWorld;

TEST_F(ObservableListsTest, AListRaisesOneEventForEachChange) {
    ObservableList<int> list;
    Changes reported;
    const Connection onChanged =
        list.CollectionChanged.connect([&](const auto& change) { reported.push_back(change); });
    list.AddRange({1, 2, 3, 4, 5});
    list.Insert(1, 6); // Now the items are 1 6 2 3 4 5.
    list.Set(0, 7);    // 7 6 2 3 4 5
    list.Remove(9);    // The list has no such item.
    list.RemoveAt(2);  // 7 6 3 4 5
    list.RemoveAll([](int item) { return item % 2 == 0; });
    EXPECT_THROW(list.RemoveRange(2, 2), std::out_of_range);
    EXPECT_THROW(list.Insert(-1, 0), std::out_of_range);
    EXPECT_THROW(list.Set(3, 0), std::out_of_range);
    EXPECT_EQ(list.Items(), (std::vector{7, 3, 5}));
    list.Clear();
    EXPECT_EQ(reported, (Changes{{Add, {1, 2, 3, 4, 5}},
                                 {Add, {6}},
                                 {Replace, {7}, {1}},
                                 {Remove, {}, {9}},
                                 {Remove, {}, {2}},
                                 {Remove, {}, {6, 4}},
                                 {Reset}}));
}

TEST_F(ObservableListsTest, ACollectionAlsoReportsTheIndexOfEachChange) {
    ObservableCollectionEx<int> list;
    list.Add(1);
    list.Add(2);
    Changes reported;
    const Connection onChanged =
        list.CollectionChanged().connect([&](const auto& change) { reported.push_back(change); });
    list.Add(3);
    list.Move(0, 2);
    EXPECT_THROW(list.Move(0, 3), std::out_of_range);
    list.Set(1, 4);
    list.RemoveAt(0);
    EXPECT_EQ(list.Items(), (std::vector{4, 1}));
    EXPECT_EQ(
        reported,
        (Changes{{Add, {3}, {}, 2}, {Move, {1}, {1}, 2, 0}, {Replace, {4}, {3}, 1, 1}, {Remove, {}, {2}, -1, 0}}));
}

TEST(SwappableList, AReaderKeepsTheOldListWhenItIsReplaced) {
    SwappableList<int> list;
    list->push_back(1);
    const auto before = list.List();
    list.SwapList({10, 20, 30, 40});
    EXPECT_EQ(*before, std::vector{1});
    EXPECT_EQ(list.IndexOf(1), -1);
    // For a missing item, the result is the complement of the index where it would be inserted.
    for (const auto& [item, result] : {std::pair{30, 2}, {5, ~0}, {25, ~2}, {50, ~4}})
        EXPECT_EQ(list.BinarySearch(item), result) << item;
}

} // namespace

} // namespace Velmora
