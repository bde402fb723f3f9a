/*
 * Checks the building blocks of sorting and searching in the lists without any database: SortKey
 * and SortKeys order mixed values, FastSort compares records through a function that makes their
 * keys, and FilterData decides if a text matches a search. Keys are tested both in bulk, through
 * sorted indexes, and in pairs, through the sign of Compare. A FilterData object keeps its search
 * text, so one test changes that text and uses the same object again.
 */
#include "catalogue/FilterData.h"
#include "grids/FastSort.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

// GetSortedIndexes takes a bool, while FastSort further down takes +1 or -1.
constexpr bool Ascending = true;
constexpr bool Descending = false;

using NamedKeys = std::vector<std::pair<const char*, SortKey>>;

/// Sorts the keys, and returns their names in the new order.
std::string SortNames(const NamedKeys& namedKeys, bool ascending) {
    // The keys are added in the order of namedKeys, so each index in the result is also a position
    // in namedKeys. With the keys 7 and 2, ascending order gives the indexes 1 and 0.
    SortKeys keys;
    for (const auto& [name, key] : namedKeys)
        keys.Add(key);
    QStringList names;
    // GetSortedIndexes is called on an rvalue and may use up the keys, so they must not be read
    // after this.
    for (const qint32 index : std::move(keys).GetSortedIndexes(ascending))
        names << namedKeys[size_t(index)].first;
    return names.join(", ").toStdString();
}

TEST(SortTest, MissingValuesSortBeforeNumbersAndNumbersBeforeTexts) {
    // The three kinds of values are mixed on purpose. Decimal(7) / 2 is 3.5 and has to land
    // between the integers 2 and 7, so integers and decimals are compared by value and not by
    // type.
    const NamedKeys keys = {{"7", 7},
                            {"oak", QStringLiteral("oak")},
                            {"missing", SortKey()},
                            {"3.5", Decimal(7) / 2},
                            {"ash", QStringLiteral("ash")},
                            {"2", 2}};
    EXPECT_EQ(SortNames(keys, Ascending), "missing, 2, 3.5, 7, ash, oak");
    // In descending order the missing value moves to the end. It has no fixed place at the top.
    EXPECT_EQ(SortNames(keys, Descending), "oak, ash, 7, 3.5, 2, missing");
}

TEST(SortTest, EqualKeysKeepTheirOrderInBothDirections) {
    // The names count the equal keys in their original order. Descending order is therefore not
    // the ascending list read backwards, which would put "third 1" before "first 1".
    const NamedKeys numbers = {{"first 1", 1}, {"first 0", 0}, {"second 1", 1}, {"second 0", 0}, {"third 1", 1}};
    EXPECT_EQ(SortNames(numbers, Ascending), "first 0, second 0, first 1, second 1, third 1");
    EXPECT_EQ(SortNames(numbers, Descending), "first 1, second 1, third 1, first 0, second 0");

    const QString a = "a", b = "b";
    // The same pattern with texts, as numbers and texts are different kinds of keys.
    const NamedKeys texts = {{"first b", b}, {"first a", a}, {"second b", b}, {"second a", a}, {"third b", b}};
    EXPECT_EQ(SortNames(texts, Ascending), "first a, second a, first b, second b, third b");
    EXPECT_EQ(SortNames(texts, Descending), "first b, second b, third b, first a, second a");
}

TEST(SortTest, IDsAreSortedAsNumbersIfPossible) {
    // In each case the first ID has to come before the second. As texts, "10" would come before
    // "9". 2147483648 is one more than the largest signed 32-bit integer, so larger IDs have to
    // work as numbers, too. Among other texts the length decides before the letters, which puts
    // "b" before "aa".
    const struct {
        const char* first;
        const char* second;
    } cases[] = {
        {.first = "9", .second = "10"},
        {.first = "2147483648", .second = "99999999999"},
        // Missing values come before all numbers.
        {.first = "", .second = "-3"},
        // Other texts come after all numbers, and short ones first.
        {.first = "42", .second = "abc"},
        {.first = "x9", .second = "x10"},
        {.first = "b", .second = "aa"},
    };

    for (const auto& [first, second] : cases) {
        const auto a = SortKey::AsNumber(first);
        const auto b = SortKey::AsNumber(second);
        // Both directions are checked, because a sort needs a comparison that changes its sign
        // when the arguments are swapped.
        EXPECT_LT(SortKey::Compare(a, b), 0) << first << " doesn't come before " << second;
        EXPECT_GT(SortKey::Compare(b, a), 0) << second << " doesn't come after " << first;
    }
    EXPECT_EQ(SortKey::Compare(SortKey::AsNumber(" 42 "), SortKey::AsNumber("42")), 0) << "spaces change the order";
}

TEST(SortTest, InvoiceNumbersAreSortedAsTexts) {
    // Invoice numbers are texts of digits, so "100" comes before "2". This function converts them to numbers, which can
    // be sorted faster. That works with up to 16 digits. Other texts come after all of these.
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
    // Comparing neighbours is enough, since the order of all others follows from them. A text
    // comes before a longer one that begins with it, so "0" comes before "00". The text with 17
    // digits begins with 1 but comes after sixteen nines, because it is beyond the limit for the
    // conversion.
    for (int i = 1; i < sorted.size(); ++i)
        EXPECT_LT(SortKey::Compare(SortKey::MakeLexicographicKeyForDigits(sorted[i - 1]),
                                   SortKey::MakeLexicographicKeyForDigits(sorted[i])),
                  0)
            << sorted[i - 1].toStdString() << " doesn't come before " << sorted[i].toStdString();
}

TEST(SortTest, TheSecondKeyDecidesIfTheFirstOnesAreEqual) {
    // 21 gives the keys 2 and 1, and 23 gives 2 and 3. The tens are equal, so only the ones can
    // decide.
    const auto sortByTensThenOnes = [](const int& number) { return SortKey(number / 10).ThenBy(number % 10); };
    const FastSort<int> ascending(+1, sortByTensThenOnes), descending(-1, sortByTensThenOnes);
    EXPECT_LT(ascending.Compare(21, 23), 0);
    EXPECT_GT(descending.Compare(21, 23), 0) << "the second key isn't reversed in descending order";
}

TEST(SortTest, WithoutAKeyAllRecordsAreEqual) {
    // The function that makes the keys may be null. Compare then has to return 0 instead of
    // calling it.
    const FastSort<int> withoutKey(+1, nullptr);
    EXPECT_EQ(withoutKey.Compare(1, 2), 0);
}

TEST(FilterDataTest, ASearchFindsAllItsWordsAQuotedPhraseOrTheWholeText) {
    // Each case applies one search to one text. Upper and lower case make no difference, and a
    // search without words finds everything.
    const struct {
        const char* label;
        const char* search;
        const char* text;
        bool isFound;
    } cases[] = {
        {.label = "no words", .search = "", .text = "anything", .isFound = true},
        {.label = "only spaces", .search = "   ", .text = "anything", .isFound = true},
        {.label = "both words", .search = "oak FOREST", .text = "Forest path with an oak", .isFound = true},
        {.label = "only one of two words", .search = "oak sea", .text = "Forest path with an oak", .isFound = false},
        {.label = "the quoted phrase", .search = "\"forest path\"", .text = "A forest path", .isFound = true},
        {.label = "the words of the quoted phrase in another order",
         .search = "\"forest path\"",
         .text = "The path in the forest",
         .isFound = false},
        // If the search begins with an equals sign, it finds only texts that are equal to the rest of it.
        {.label = "the whole text", .search = "=Oak", .text = "oak", .isFound = true},
        {.label = "only a part of the text", .search = "=Oak", .text = "oak tree", .isFound = false},
        {.label = "two equals signs count as one", .search = "==Oak", .text = "oak", .isFound = true},
        {.label = "a space after the equals sign belongs to the text",
         .search = "= Oak",
         .text = "oak",
         .isFound = false},
        {.label = "an equals sign alone finds empty texts", .search = "=", .text = "", .isFound = true},
    };

    for (const auto& [label, search, text, isFound] : cases) {
        const FilterData filter(search);
        // FindsAllWords splits the search and asks the callback about each word. The callback has
        // to use the filter's own StringContains, because this knows whether the search demands
        // the whole text. A plain search for the word would also accept "oak tree" for "=Oak".
        EXPECT_EQ(filter.FindsAllWords([&](const QString& word) { return filter.StringContains(text, word); }), isFound)
            << label;
    }
}

TEST(FilterDataTest, ASearchWithoutEqualsSignFindsPartsOfTextsEvenAfterOneWithIt) {
    // If a search begins with an equals sign, it finds only texts that are equal to the rest of it.
    FilterData filter("=Oak");
    // The text contains the word but isn't equal to it, so the result depends only on the equals
    // sign. The word is passed without this sign, as the filter remembers it separately.
    const QString text = "An oak tree", searchedWord = "oak";
    EXPECT_FALSE(filter.StringContains(text, searchedWord));
    // The user deletes the equals sign.
    filter.SetRawText("Oak");
    EXPECT_TRUE(filter.StringContains(text, searchedWord)) << "the search still finds only whole texts";
}

} // namespace

} // namespace Velmora
