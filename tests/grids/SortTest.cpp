#include "catalogue/FilterData.h"
#include "grids/FastSort.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

QString Order(const std::vector<SortKey>& keys, bool ascending) {
    SortKeys all;
    for (const SortKey& key : keys)
        all.Add(key);
    QString places;
    for (const qint32 place : std::move(all).GetSortedIndexes(ascending))
        places += QString::number(place);
    return places;
}

TEST(SortTest, MissingValuesSortBeforeNumbersAndNumbersBeforeTexts) {
    const std::vector<SortKey> keys = {7, QStringLiteral("oak"), SortKey(), Decimal(7) / 2, QStringLiteral("ash"), 2};
    EXPECT_EQ(Order(keys, true), "253041");
    EXPECT_EQ(Order(keys, false), "140352");
}

TEST(SortTest, EqualKeysKeepTheirOrderInBothDirections) {
    const std::vector<SortKey> keys = {1, 0, 1, 0, 1};
    EXPECT_EQ(Order(keys, true), "13024");
    EXPECT_EQ(Order(keys, false), "02413");
    const std::vector<SortKey> texts = {QStringLiteral("b"), QStringLiteral("a"), QStringLiteral("b"),
                                        QStringLiteral("a"), QStringLiteral("b")};
    EXPECT_EQ(Order(texts, true), "13024");
    EXPECT_EQ(Order(texts, false), "02413");
}

TEST(SortTest, IDsAreSortedAsNumbersIfPossible) {
    const struct {
        const char* first;
        const char* second;
    } cases[] = {
        {"9", "10"}, {"2147483648", "99999999999"}, {"", "-3"}, {"42", "abc"}, {"x9", "x10"}, {"b", "aa"},
    };

    for (const auto& [first, second] : cases) {
        const auto a = SortKey::AsNumber(first);
        const auto b = SortKey::AsNumber(second);
        EXPECT_LT(SortKey::Compare(a, b), 0) << first << " before " << second;
        EXPECT_GT(SortKey::Compare(b, a), 0) << second << " after " << first;
    }
    EXPECT_EQ(SortKey::Compare(SortKey::AsNumber(" 42 "), SortKey::AsNumber("42")), 0);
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
        EXPECT_LT(SortKey::Compare(SortKey::AsDigitText(sorted[i - 1]), SortKey::AsDigitText(sorted[i])), 0)
            << sorted[i].toStdString();
}

TEST(SortTest, TheSecondKeyDecidesTiesAndIsReversedInDescendingOrder) {
    const FastSort<int> up(1, [](const int& n) { return SortKey(n / 10).ThenBy(n % 10); });
    const FastSort<int> down(-1, [](const int& n) { return SortKey(n / 10).ThenBy(n % 10); });
    EXPECT_LT(up.Compare(21, 23), 0);
    EXPECT_GT(down.Compare(21, 23), 0);
    EXPECT_EQ(FastSort<int>(1, nullptr).Compare(1, 2), 0);
}

TEST(FilterDataTest, ASearchFindsAllItsWordsAQuotedPhraseOrTheWholeText) {
    const struct {
        const char* search;
        const char* text;
        bool found;
    } cases[] = {
        {"", "anything", true},
        {"   ", "anything", true},
        {"oak FOREST", "Forest path with an oak", true},
        {"oak sea", "Forest path with an oak", false},
        {"\"forest path\"", "A forest path", true},
        {"\"forest path\"", "The path in the forest", false},
        {"==Oak", "oak", true},
        {"=Oak", "oak tree", false},
        {"= Oak", "oak", false},
        {"=", "", true},
    };

    for (const auto& [search, text, found] : cases) {
        const FilterData filter(search);
        EXPECT_EQ(filter.FindsAllWords([&](const QString& word) { return filter.StringContains(text, word); }), found)
            << search << " in " << text;
    }

    FilterData kept("=Oak");
    kept.SetRawText("oak");
    EXPECT_TRUE(kept.StringContains("An oak tree", "oak")) << "a new text without the sign searches as usual";
}

} // namespace

} // namespace Velmora
