#pragma once

#include <QString>

#include <array>
#include <compare>
#include <concepts>
#include <optional>

namespace Velmora {

/// An exact decimal number for money and rates. It consists of an integer of up to 96 bits, a sign, and a scale: the
/// number of decimal places, from 0 to 28.
///
/// Results keep their decimal places: 1.10 + 2.20 is 3.30. They are rounded only if they have more than 28 decimal
/// places or don't fit into 96 bits. A number exactly between two others is rounded to the one with an even last digit
/// ("ties to even"). Calculations throw Exception if the result is too large.
class Decimal {
public:
    constexpr Decimal() = default;

    template <std::integral Integer>
    constexpr Decimal(Integer value) {
        if constexpr (std::is_signed_v<Integer>) {
            negative_ = value < 0;
            low_ = value < 0 ? quint64(0) - quint64(value) : quint64(value);
        } else {
            low_ = value;
        }
    }

    /// Converts a double. Uses only its first 15 digits, because a double doesn't store more of them reliably.
    static Decimal FromDouble(double value);

    /// Reads a number such as "-1234.50". If groups are allowed, it may also be "1,234.50". Spaces around it are
    /// ignored. Returns std::nullopt if the text is no number, or if the number is too large.
    static std::optional<Decimal> Parse(QStringView text, bool allowGroups = true);

    /// Returns a number that is written in the source code: `Decimal::FromLiteral("0.35")`. Throws Exception if the
    /// text is no number.
    static Decimal FromLiteral(const char* text);

    /// Converts from and to the four words that records store: the low, middle and high 32 bits of the integer, and a
    /// word with the scale and the sign.
    static Decimal FromWords(const std::array<quint32, 4>& words);
    std::array<quint32, 4> ToWords() const;

    int Scale() const { return scale_; }

    bool IsZero() const { return low_ == 0 && high_ == 0; }

    bool IsNegative() const { return negative_ && !IsZero(); }

    double ToDouble() const;

    /// Returns the number without its decimal places. Throws Exception if it doesn't fit into 64 bits.
    qint64 ToInt64() const;

    /// Returns the number with all its decimal places, a decimal point and no group separators: "3.30".
    QString ToString() const;

    /// Returns the number with exactly this many decimal places, ties to even: 3.25 with one place is "3.2".
    QString ToString(int places) const;

    /// Rounds to at most this many decimal places, ties to even.
    Decimal Round(int places = 0) const;
    Decimal Truncate() const;
    Decimal Abs() const;

    Decimal operator-() const;

    friend Decimal operator+(const Decimal& a, const Decimal& b);
    friend Decimal operator-(const Decimal& a, const Decimal& b);
    friend Decimal operator*(const Decimal& a, const Decimal& b);

    /// Throws Exception for a division by zero.
    friend Decimal operator/(const Decimal& a, const Decimal& b);

    Decimal& operator+=(const Decimal& other) { return *this = *this + other; }

    Decimal& operator-=(const Decimal& other) { return *this = *this - other; }

    Decimal& operator*=(const Decimal& other) { return *this = *this * other; }

    /// Compares the values: 1.0 equals 1.00.
    friend bool operator==(const Decimal& a, const Decimal& b) { return (a <=> b) == 0; }

    friend std::strong_ordering operator<=>(const Decimal& a, const Decimal& b);

    friend size_t qHash(const Decimal& value, size_t seed);

private:
    static Decimal Make(unsigned __int128 magnitude, int scale, bool negative);

    unsigned __int128 GetMagnitude() const { return static_cast<unsigned __int128>(high_) << 64 | low_; }

    quint64 low_ = 0;
    quint32 high_ = 0;
    quint8 scale_ = 0;
    bool negative_ = false;
};

size_t qHash(const Decimal& value, size_t seed = 0);

} // namespace Velmora
