#include "base/Decimal.h"

#include "base/Exception.h"

#include <gtest/gtest.h>

#include <random>

namespace Velmora {

namespace {

std::string ToText(const Decimal& value) {
    return value.ToString().toStdString();
}

/// Returns the result as a text, or "fails" if the calculation throws an exception.
std::string Calculate(const char* left, char sign, const char* right) {
    const auto a = Decimal::FromLiteral(left), b = Decimal::FromLiteral(right);
    try {
        return ToText(sign == '+' ? a + b : sign == '-' ? a - b : sign == '*' ? a * b : a / b);
    } catch (const Exception&) {
        return "fails";
    }
}

/// The largest number that fits into 96 bits.
const char* const MaxDecimal = "79228162514264337593543950335";

TEST(Decimal, SumsAreExactAndKeepTheirDecimalPlaces) {
    EXPECT_EQ(Calculate("0.1", '+', "0.2"), "0.3");
    EXPECT_EQ(Calculate("1.10", '+', "2.20"), "3.30");
    EXPECT_EQ(Calculate("1.10", '-', "1.1"), "0.00");
    EXPECT_EQ(Calculate("-0.05", '+', "0.1"), "0.05");
}

TEST(Decimal, ProductsAndQuotientsAreExactIfTheyHaveFewDecimalPlaces) {
    EXPECT_EQ(Calculate("1.50", '*', "0.35"), "0.5250");
    EXPECT_EQ(Calculate("-3", '*', "0.1"), "-0.3");
    EXPECT_EQ(Calculate("10", '/', "4"), "2.5");
    EXPECT_EQ(Calculate("1.00", '/', "2"), "0.50");
    EXPECT_EQ(Calculate("100", '/', "0.25"), "400");
}

TEST(Decimal, AResultIsRoundedToAtMost28DecimalPlacesAnd96Bits) {
    EXPECT_EQ(Calculate("1", '/', "3"), "0.3333333333333333333333333333");
    EXPECT_EQ(Calculate("-2", '/', "3"), "-0.6666666666666666666666666667");
    // 96 bits are enough for 28 digits, and for 29 digits if the first ones are low. So these results have fewer
    // decimal places.
    EXPECT_EQ(Calculate("12345678901234567890.12", '+', "0.0000000001"), "12345678901234567890.120000000");
    EXPECT_EQ(Calculate("99999999999999.99999999999999", '*', "99999999999999.99999999999999"),
              "9999999999999999999999999998");
    EXPECT_EQ(Calculate("7922816251426433759354395033.5", '+', "7922816251426433759354395033.5"),
              "15845632502852867518708790067");
}

TEST(Decimal, AResultBetweenTwoNumbersIsRoundedToTheEvenOne) {
    // A number has at most 28 decimal places. The exact results end with a 5 at the 29th place.
    EXPECT_EQ(Calculate("0.0000000000000000000000000005", '*', "0.1"), "0.0000000000000000000000000000");
    EXPECT_EQ(Calculate("0.0000000000000000000000000015", '*', "0.1"), "0.0000000000000000000000000002");
    // The largest number ends with 335. A number as large as this has no decimal places.
    EXPECT_EQ(Calculate(MaxDecimal, '-', "0.5"), "79228162514264337593543950334");
}

TEST(Decimal, ACalculationFailsIfItsResultIsTooLarge) {
    EXPECT_EQ(Calculate(MaxDecimal, '+', "1"), "fails");
    EXPECT_EQ(Calculate(MaxDecimal, '+', "0.5"), "fails") << "this would be rounded up";
    EXPECT_EQ(Calculate(MaxDecimal, '*', "2"), "fails");
    EXPECT_EQ(Calculate(MaxDecimal, '/', "0.5"), "fails");
}

TEST(Decimal, ADivisionByZeroFails) {
    EXPECT_EQ(Calculate("1", '/', "0.00"), "fails");
}

TEST(Decimal, ANumberIsRoundedToTheEvenOneOrWrittenWithAGivenNumberOfDecimalPlaces) {
    const struct {
        const char* number;
        int places;
        /// Has at most this many decimal places.
        const char* rounded;
        /// Has exactly this many decimal places.
        const char* text;
    } cases[] = {
        {.number = "2.345", .places = 2, .rounded = "2.34", .text = "2.34"},
        {.number = "2.355", .places = 2, .rounded = "2.36", .text = "2.36"},
        {.number = "-2.5", .places = 0, .rounded = "-2", .text = "-2"},
        {.number = "2.50001", .places = 0, .rounded = "3", .text = "3"},
        {.number = "3.3", .places = 2, .rounded = "3.3", .text = "3.30"},
        {.number = "7", .places = 2, .rounded = "7", .text = "7.00"},
        {.number = "0.999", .places = 2, .rounded = "1.00", .text = "1.00"},
        {.number = "-0.001", .places = 2, .rounded = "0.00", .text = "0.00"},
    };

    for (const auto& [number, places, rounded, text] : cases) {
        EXPECT_EQ(ToText(Decimal::FromLiteral(number).Round(places)), rounded) << number;
        EXPECT_EQ(Decimal::FromLiteral(number).ToString(places).toStdString(), text) << number;
    }
}

TEST(Decimal, TruncatingRemovesTheDecimalPlacesWithoutRounding) {
    EXPECT_EQ(ToText(Decimal::FromLiteral("-2.99").Truncate()), "-2");
}

TEST(Decimal, TheLastStoredWordHasTheSignAndTheNumberOfDecimalPlaces) {
    // Files store a number as four words. The first three contain its digits.
    constexpr quint32 MinusWithTwoPlaces = 0x80020000;
    EXPECT_EQ(Decimal::FromLiteral("-1.50").ToWords(), (std::array<quint32, 4>{150, 0, 0, MinusWithTwoPlaces}));
    EXPECT_EQ(ToText(Decimal::FromWords({~0U, ~0U, ~0U, 0})), MaxDecimal) << "all bits of the digits are set";
}

TEST(Decimal, AStoredMinusZeroIsShownWithoutItsSignButKeepsIt) {
    // Files store a number as four words: three with its digits, and one with its sign and number of decimal places.
    constexpr quint32 MinusWithTwoPlaces = 0x80020000;
    const std::array<quint32, 4> minusZero{0, 0, 0, MinusWithTwoPlaces};
    EXPECT_EQ(ToText(Decimal::FromWords(minusZero)), "0.00");
    EXPECT_EQ(Decimal::FromWords(minusZero).ToWords(), minusZero);
}

TEST(Decimal, AnyStoredNumberIsTheSameAfterItWasReadAndWrittenAsWordsOrAsText) {
    // Files store a number as four words. The first three have the digits. The last has the number of decimal places in
    // its third byte, and the sign in its highest bit.
    constexpr quint32 MaxPlaces = 28;
    std::mt19937 random(7);
    for (int i = 0; i < 1000; ++i) {
        const quint32 places = quint32(random() % (MaxPlaces + 1)), isNegative = quint32(random() % 2);
        const std::array<quint32, 4> words{quint32(random()), quint32(random()), quint32(random()),
                                           places << 16 | isNegative << 31};
        const auto number = Decimal::FromWords(words);
        EXPECT_EQ(number.ToWords(), words);
        EXPECT_EQ(Decimal::Parse(number.ToString())->ToWords(), words);
    }
}

TEST(Decimal, AStoredNumberWithAnInvalidLastWordThrows) {
    // Files store a number as four words, of which three have the digits. The last word may only have the sign and up
    // to 28 decimal places.
    constexpr quint32 With29Places = 29 << 16, WithLowestBit = 1, WithSecondHighestBit = 0x40000000;
    for (const quint32 lastWord : {With29Places, WithLowestBit, WithSecondHighestBit})
        EXPECT_THROW(Decimal::FromWords({1, 0, 0, lastWord}), Exception) << lastWord;
}

TEST(Decimal, NumbersAreSortedByTheirValue) {
    const char* const ascending[] = {"-1000000000000000000",
                                     "-1.1",
                                     "-1.01",
                                     "0",
                                     "0.0000000000000000000000000001",
                                     "0.999",
                                     "1.00",
                                     "1.0001",
                                     MaxDecimal};
    // Compare each number with each, also with itself.
    for (size_t i = 0; i < std::size(ascending); ++i)
        for (size_t j = 0; j < std::size(ascending); ++j)
            EXPECT_EQ(Decimal::FromLiteral(ascending[i]) <=> Decimal::FromLiteral(ascending[j]), i <=> j)
                << ascending[i] << " and " << ascending[j];
}

TEST(Decimal, ZerosAtTheEndAndTheSignOfZeroDoNotMatterInComparisons) {
    const auto expectEqual = [](const char* left, const char* right) {
        const auto a = Decimal::FromLiteral(left), b = Decimal::FromLiteral(right);
        EXPECT_EQ(a, b);
        EXPECT_EQ(qHash(a), qHash(b)) << left << " and " << right << " are equal, but have different hashes";
    };
    expectEqual("1.0", "1.000");
    expectEqual("-0.0", "0");
}

TEST(Decimal, NumbersAreReadInTheNotationsThatPeopleUse) {
    const struct {
        const char* text;
        const char* number;
    } cases[] = {
        {.text = " -1,234.50 ", .number = "-1234.50"},
        {.text = ".5", .number = "0.5"},
        {.text = "+7.", .number = "7"},
        // A number has at most 28 decimal places.
        {.text = "0.12345678901234567890123456785", .number = "0.1234567890123456789012345678"},
    };

    for (const auto& [text, number] : cases) {
        const auto parsed = Decimal::Parse(QString::fromUtf8(text));
        ASSERT_TRUE(parsed) << text;
        EXPECT_EQ(ToText(*parsed), number);
    }
}

TEST(Decimal, TextsThatAreNoNumberAreRejected) {
    for (const char* text : {"", "-", "1.2.3", "1e5", "12 €"})
        EXPECT_FALSE(Decimal::Parse(QString::fromUtf8(text))) << text;
    constexpr bool AllowGroups = true;
    EXPECT_FALSE(Decimal::Parse(u"1,234", !AllowGroups)) << "the comma may be a decimal point";
}

TEST(Decimal, TextsWithANumberThatIsTooLargeAreRejected) {
    EXPECT_FALSE(Decimal::Parse(u"79228162514264337593543950336")) << "the largest number ends with 335";
    EXPECT_FALSE(Decimal::Parse(QString(68, '9')));
}

TEST(Decimal, ATextWithANumberThatIsTooSmallIsReadAsZero) {
    constexpr int ZeroCount = 1'000'000;
    EXPECT_EQ(Decimal::Parse("0." + QString(ZeroCount, '0') + '1'), Decimal(0));
}

TEST(Decimal, AFloatingPointNumberBecomesTheDecimalNumberThatItStandsFor) {
    EXPECT_EQ(ToText(Decimal::FromDouble(0.1)), "0.1");
    EXPECT_EQ(ToText(Decimal::FromDouble(0.1 + 0.2)), "0.3") << "as a double, this sum is slightly larger";
    EXPECT_EQ(ToText(Decimal::FromDouble(-1234.5)), "-1234.5");
    EXPECT_EQ(ToText(Decimal::FromDouble(1e20)), "100000000000000000000");
    EXPECT_EQ(ToText(Decimal::FromDouble(1e-40)), "0");
    EXPECT_THROW(Decimal::FromDouble(1e30), Exception) << "the number is too large";
    EXPECT_THROW(Decimal::FromDouble(std::nan("")), Exception);
}

TEST(Decimal, ADecimalNumberBecomesTheNearestFloatingPointNumber) {
    EXPECT_EQ(Decimal::FromLiteral("0.1").ToDouble(), 0.1);
    EXPECT_EQ(Decimal::FromLiteral("-123456789012345678.123").ToDouble(), -123456789012345678.123);
}

TEST(Decimal, ADecimalNumberBecomesAnIntegerWithoutItsDecimalPlaces) {
    constexpr auto Lowest = std::numeric_limits<qint64>::min();
    EXPECT_EQ(Decimal(Lowest).ToInt64(), Lowest);
    EXPECT_EQ(Decimal::FromLiteral("-7.99").ToInt64(), -7);
    EXPECT_THROW(Decimal::FromLiteral("9223372036854775808").ToInt64(), Exception) << "the highest integer ends with 7";
}

} // namespace

} // namespace Velmora
