#pragma once

#include <QString>

#include <array>
#include <compare>
#include <concepts>
#include <optional>

namespace Velmora {

/// An exact decimal number for money and rates: a 96-bit magnitude, a sign and a scale of 0 to 28 places.
///
/// Results keep their scale (1.10 + 2.20 is 3.30) and lose places, rounding ties to even, only where 96 bits cannot
/// hold them. What is too large throws Exception.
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

    /// With the 15 significant digits that a double holds.
    static Decimal FromDouble(double value);

    /// Reads "-1234.50" and, with `groups`, "1,234.50" too. Blanks around it are ignored. None when it is no number.
    static std::optional<Decimal> Parse(QStringView text, bool allowGroups = true);

    /// A literal: throws Exception when it is no number.
    static Decimal FromLiteral(const char* text);

    /// The 16 bytes of a record as four words: low, middle, high, and the flags with scale and sign.
    static Decimal FromWords(const std::array<quint32, 4>& words);
    std::array<quint32, 4> ToWords() const;

    int Scale() const { return scale_; }

    bool IsZero() const { return low_ == 0 && high_ == 0; }

    bool IsNegative() const { return negative_ && !IsZero(); }

    double ToDouble() const;

    /// Cuts the fraction. Throws Exception when the number does not fit.
    qint64 ToInt64() const;

    /// The value as it stands, with a point and no groups: "3.30".
    QString ToString() const;

    /// With exactly this many places, ties to even, and no groups: 3.25 with one place is "3.2".
    QString ToString(int places) const;

    /// To at most this many places, ties to even.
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

    /// By value: 1.0 equals 1.00.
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
