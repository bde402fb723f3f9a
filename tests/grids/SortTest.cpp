#include "catalogue/FilterData.h"
#include "grids/FastSort.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

constexpr bool Ascending = true;
constexpr bool Descending = false;

/// Returns the indexes of the sorted keys: "201" means that the third key comes first.
QString GetOrder(const std::vector<SortKey>& keys, bool ascending) {
    SortKeys all;
    for (const SortKey& key : keys)
        all.Add(key);
    QString indexes;
    for (const qint32 index : std::move(all).GetSortedIndexes(ascending))
        indexes += QString::number(index);
    return indexes;
}

TEST(SortTest, MissingValuesSortBeforeNumbersAndNumbersBeforeTexts) {
    const std::vector<SortKey> keys = {7, QStringLiteral("oak"), SortKey(), Decimal(7) / 2, QStringLiteral("ash"), 2};
    // Each digit is the index of a key.
    EXPECT_EQ(GetOrder(keys, Ascending), "253041");
    EXPECT_EQ(GetOrder(keys, Descending), "140352");
}

TEST(SortTest, EqualKeysKeepTheirOrderInBothDirections) {
    // Each digit of the order is the index of a key.
    const std::vector<SortKey> numbers = {1, 0, 1, 0, 1};
    EXPECT_EQ(GetOrder(numbers, Ascending), "13024");
    EXPECT_EQ(GetOrder(numbers, Descending), "02413");
    const std::vector<SortKey> texts = {QStringLiteral("b"), QStringLiteral("a"), QStringLiteral("b"),
                                        QStringLiteral("a"), QStringLiteral("b")};
    EXPECT_EQ(GetOrder(texts, Ascending), "13024");
    EXPECT_EQ(GetOrder(texts, Descending), "02413");
}

TEST(SortTest, IDsAreSortedAsNumbersIfPossible) {
    const struct {
        const char* first;
        const char* second;
    } cases[] = {
        {"9", "10"},
        {"2147483648", "99999999999"},
        // Missing values come before all numbers.
        {"", "-3"},
        // Other texts come after all numbers, and short ones first.
        {"42", "abc"},
        {"x9", "x10"},
        {"b", "aa"},
    };

    for (const auto& [first, second] : cases) {
        const auto a = SortKey::AsNumber(first);
        const auto b = SortKey::AsNumber(second);
        EXPECT_LT(SortKey::Compare(a, b), 0) << first << " doesn't come before " << second;
        EXPECT_GT(SortKey::Compare(b, a), 0) << second << " doesn't come after " << first;
    }
    EXPECT_EQ(SortKey::Compare(SortKey::AsNumber(" 42 "), SortKey::AsNumber("42")), 0) << "spaces change the order";
}

TEST(SortTest, TextsOfDigitsAreSortedAsTexts) {
    const QStringList sorted = {"",
                                "0",
                                "00",
                                "007",
                                "1",
                                "10",
                                "100",
                                "2",
                                "20000001",
                                "200000010",
                                "3",
                                "9999999999999999",
                                "12345678901234567",
                                "x1"};
    for (int i = 1; i < sorted.size(); ++i)
        EXPECT_LT(SortKey::Compare(SortKey::FromDigitsSortedAsText(sorted[i - 1]),
                                   SortKey::FromDigitsSortedAsText(sorted[i])),
                  0)
            << sorted[i - 1].toStdString() << " doesn't come before " << sorted[i].toStdString();
}

TEST(SortTest, TheSecondKeyDecidesTiesAndIsReversedInDescendingOrder) {
    const auto sortByTensThenOnes = [](const int& number) { return SortKey(number / 10).ThenBy(number % 10); };
    const FastSort<int> ascending(+1, sortByTensThenOnes);
    const FastSort<int> descending(-1, sortByTensThenOnes);
    EXPECT_LT(ascending.Compare(21, 23), 0);
    EXPECT_GT(descending.Compare(21, 23), 0);
    EXPECT_EQ(FastSort<int>(+1, nullptr).Compare(1, 2), 0) << "records were sorted without a key";
}

TEST(FilterDataTest, ASearchFindsAllItsWordsAQuotedPhraseOrTheWholeText) {
    const struct {
        const char* search;
        const char* text;
        bool found;
    } cases[] = {
        {.search = "", .text = "anything", .found = true},
        {.search = "   ", .text = "anything", .found = true},
        {.search = "oak FOREST", .text = "Forest path with an oak", .found = true},
        {.search = "oak sea", .text = "Forest path with an oak", .found = false},
        {.search = "\"forest path\"", .text = "A forest path", .found = true},
        {.search = "\"forest path\"", .text = "The path in the forest", .found = false},
        // With an equals sign, the whole text must match.
        {.search = "==Oak", .text = "oak", .found = true},
        {.search = "=Oak", .text = "oak tree", .found = false},
        {.search = "= Oak", .text = "oak", .found = false},
        {.search = "=", .text = "", .found = true},
    };

    for (const auto& [search, text, found] : cases) {
        const FilterData filter(search);
        EXPECT_EQ(filter.FindsAllWords([&](const QString& word) { return filter.StringContains(text, word); }), found)
            << search << " in " << text;
    }

    FilterData changedFilter("=Oak");
    changedFilter.SetRawText("oak");
    EXPECT_TRUE(changedFilter.StringContains("An oak tree", "oak")) << "the equals sign of the old search still counts";
}

} // namespace

} // namespace Velmora
