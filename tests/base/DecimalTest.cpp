#include "base/Decimal.h"

#include "base/Exception.h"

#include <gtest/gtest.h>

#include <random>

namespace Velmora {

namespace {

std::string ToText(const Decimal& value) {
    return value.ToString().toStdString();
}

template <typename Calculation>
std::string CalculateAsText(Calculation calculation) {
    try {
        return ToText(calculation());
    } catch (const Exception&) {
        return "fails";
    }
}

/// The largest number that fits into 96 bits.
const char* const MaxDecimal = "79228162514264337593543950335";

TEST(Decimal, CalculatesExactlyAndRoundsTiesToEven) {
    struct Case {
        const char* left;
        char sign;
        const char* right;
        const char* result;
    };

    const Case cases[] = {
        {"0.1", '+', "0.2", "0.3"},
        {"1.10", '+', "2.20", "3.30"},
        {"1.10", '-', "1.1", "0.00"},
        {"-0.05", '+', "0.1", "0.05"},
        {"12345678901234567890.12", '+', "0.0000000001", "12345678901234567890.120000000"},
        {MaxDecimal, '+', "0.5", "fails"},
        {MaxDecimal, '-', "0.5", "79228162514264337593543950334"},
        {MaxDecimal, '+', "1", "fails"},
        {"7922816251426433759354395033.5", '+', "7922816251426433759354395033.5", "15845632502852867518708790067"},
        {"1.50", '*', "0.35", "0.5250"},
        {"-3", '*', "0.1", "-0.3"},
        {"0.0000000000000000000000000005", '*', "0.1", "0.0000000000000000000000000000"},
        {"0.0000000000000000000000000015", '*', "0.1", "0.0000000000000000000000000002"},
        {"99999999999999.99999999999999", '*', "99999999999999.99999999999999", "9999999999999999999999999998"},
        {MaxDecimal, '*', "2", "fails"},
        {"10", '/', "4", "2.5"},
        {"1.00", '/', "2", "0.50"},
        {"1", '/', "3", "0.3333333333333333333333333333"},
        {"-2", '/', "3", "-0.6666666666666666666666666667"},
        {"100", '/', "0.25", "400"},
        {MaxDecimal, '/', "0.5", "fails"},
        {"1", '/', "0.00", "fails"},
    };
    for (const auto& [left, sign, right, result] : cases) {
        const auto a = Decimal::FromLiteral(left);
        const auto b = Decimal::FromLiteral(right);
        const auto actual = CalculateAsText([&] {
            return sign == '+' ? a + b : sign == '-' ? a - b : sign == '*' ? a * b : a / b;
        });
        EXPECT_EQ(actual, result) << left << ' ' << sign << ' ' << right;
    }
}

TEST(Decimal, RoundsTiesToEvenAndFormatsWithTheGivenNumberOfPlaces) {
    struct Case {
        const char* value;
        int places;
        const char* rounded;
        /// With exactly this many places.
        const char* text;
    };

    const Case cases[] = {
        {.value = "2.345", .places = 2, .rounded = "2.34", .text = "2.34"},
        {.value = "2.355", .places = 2, .rounded = "2.36", .text = "2.36"},
        {.value = "-2.5", .places = 0, .rounded = "-2", .text = "-2"},
        {.value = "2.50001", .places = 0, .rounded = "3", .text = "3"},
        {.value = "3.3", .places = 2, .rounded = "3.3", .text = "3.30"},
        {.value = "7", .places = 2, .rounded = "7", .text = "7.00"},
        {.value = "0.999", .places = 2, .rounded = "1.00", .text = "1.00"},
        {.value = "-0.001", .places = 2, .rounded = "0.00", .text = "0.00"},
    };
    for (const auto& [value, places, rounded, text] : cases) {
        EXPECT_EQ(ToText(Decimal::FromLiteral(value).Round(places)), rounded) << value;
        EXPECT_EQ(Decimal::FromLiteral(value).ToString(places).toStdString(), text) << value;
    }
    EXPECT_EQ(ToText(Decimal::FromLiteral("-2.99").Truncate()), "-2");
}

TEST(Decimal, StoredWordsAreReadAndWrittenUnchanged) {
    // The last word has the sign in its highest bit, and the number of decimal places in its third byte.
    constexpr quint32 MinusWithTwoPlaces = 0x80020000;
    constexpr quint32 MaxPlaces = 28;
    const std::array<quint32, 4> minusZero{0, 0, 0, MinusWithTwoPlaces};
    EXPECT_EQ(Decimal::FromWords(minusZero).ToWords(), minusZero);
    EXPECT_EQ(ToText(Decimal::FromWords(minusZero)), "0.00");
    EXPECT_EQ(Decimal::FromLiteral("-1.50").ToWords(), (std::array<quint32, 4>{150, 0, 0, MinusWithTwoPlaces}));
    EXPECT_EQ(ToText(Decimal::FromWords({~0U, ~0U, ~0U, 0})), MaxDecimal);

    std::mt19937 random(7);
    for (int i = 0; i < 1000; ++i) {
        const std::array<quint32, 4> words{quint32(random()), quint32(random()), quint32(random()),
                                           quint32(random() % (MaxPlaces + 1)) << 16 | quint32(random() % 2) << 31};
        const auto value = Decimal::FromWords(words);
        EXPECT_EQ(value.ToWords(), words);
        EXPECT_EQ(Decimal::Parse(value.ToString())->ToWords(), words);
    }
    for (const quint32 invalid : {(MaxPlaces + 1) << 16, 1U, 0x40000000U})
        EXPECT_THROW(Decimal::FromWords({1, 0, 0, invalid}), Exception) << invalid;
}

TEST(Decimal, ComparesValuesAndIgnoresZerosAtTheEnd) {
    const char* const ascending[] = {"-1000000000000000000",
                                     "-1.1",
                                     "-1.01",
                                     "0",
                                     "0.0000000000000000000000000001",
                                     "0.999",
                                     "1.00",
                                     "1.0001",
                                     MaxDecimal};
    for (size_t i = 0; i < std::size(ascending); ++i)
        for (size_t j = 0; j < std::size(ascending); ++j)
            EXPECT_EQ(Decimal::FromLiteral(ascending[i]) <=> Decimal::FromLiteral(ascending[j]), i <=> j)
                << ascending[i] << " " << ascending[j];
    EXPECT_EQ(Decimal::FromLiteral("1.0"), Decimal::FromLiteral("1.000"));
    EXPECT_EQ(qHash(Decimal::FromLiteral("1.0")), qHash(Decimal::FromLiteral("1.000")));
    EXPECT_EQ(Decimal::FromLiteral("-0.0"), Decimal(0));
    EXPECT_EQ(qHash(Decimal::FromLiteral("-0.0")), qHash(Decimal(0)));
}

TEST(Decimal, ParseReadsCommonNotationsAndRejectsOtherTexts) {
    struct Case {
        const char* text;
        /// "none" if the text is no number.
        const char* value;
    };

    const Case cases[] = {
        {" -1,234.50 ", "-1234.50"},
        {".5", "0.5"},
        {"+7.", "7"},
        {"0.12345678901234567890123456785", "0.1234567890123456789012345678"},
        {"79228162514264337593543950336", "none"},
        {"99999999999999999999999999999999999999999999999999999999999999999999", "none"},
        {"", "none"},
        {"-", "none"},
        {"1.2.3", "none"},
        {"1e5", "none"},
        {"12 €", "none"},
    };
    for (const auto& [text, value] : cases) {
        const auto parsed = Decimal::Parse(QString::fromUtf8(text));
        EXPECT_EQ(parsed ? ToText(*parsed) : "none", value) << text;
    }
    EXPECT_EQ(Decimal::Parse(u"1,234", false), std::nullopt);
}

TEST(Decimal, ConvertsFromDoubleAndToDoubleAndInt64) {
    EXPECT_EQ(ToText(Decimal::FromDouble(0.1)), "0.1");
    EXPECT_EQ(ToText(Decimal::FromDouble(0.1 + 0.2)), "0.3");
    EXPECT_EQ(ToText(Decimal::FromDouble(-1234.5)), "-1234.5");
    EXPECT_EQ(ToText(Decimal::FromDouble(1e20)), "100000000000000000000");
    EXPECT_EQ(ToText(Decimal::FromDouble(1e-40)), "0");
    EXPECT_THROW(Decimal::FromDouble(1e30), Exception);
    EXPECT_THROW(Decimal::FromDouble(std::nan("")), Exception);

    EXPECT_EQ(Decimal::FromLiteral("0.1").ToDouble(), 0.1);
    EXPECT_EQ(Decimal::FromLiteral("-123456789012345678.123").ToDouble(), -123456789012345678.123);
    EXPECT_EQ(Decimal(std::numeric_limits<qint64>::min()).ToInt64(), std::numeric_limits<qint64>::min());
    EXPECT_EQ(Decimal::FromLiteral("-7.99").ToInt64(), -7);
    EXPECT_THROW(Decimal::FromLiteral("9223372036854775808").ToInt64(), Exception);
}

TEST(Decimal, ParseReadsANumberThatIsTooSmallAsZero) {
    EXPECT_EQ(Decimal::Parse("0." + QString(1'000'000, '0') + '1'), Decimal());
}

} // namespace

} // namespace Velmora
