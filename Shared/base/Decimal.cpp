/*
 * Calculates with decimal numbers as an integer magnitude of up to 96 bits, a scale and a sign.
 * The arithmetic takes the magnitudes out of its operands, calculates in 128 bits or, where that
 * could overflow, in 256 bits, and lets FitInto96Bits shorten the result to 28 places and 96 bits
 * before Make packs it. Rounding to even is done in DivideByPowerOfTen; the division operator
 * repeats it for its own remainder. Zero may carry a sign flag, so comparing, hashing and printing
 * ask IsNegative, which ignores it.
 */
#include "base/Decimal.h"

#include "base/Exception.h"

#include <QHash>
#include <boost/multiprecision/cpp_int.hpp>

#include <charconv>

namespace Velmora {

namespace {

using Magnitude = unsigned __int128;
/// Large enough for the product of two magnitudes, and for a magnitude that is converted to any other scale.
using WideMagnitude = boost::multiprecision::uint256_t;

constexpr int MaxScale = 28;
// This is 79228162514264337593543950335, a number of 29 digits. So every integer of 28 digits
// fits, but only some of 29.
constexpr Magnitude MaxMagnitude = (Magnitude(1) << 96) - 1;

// 10^38 is the largest power of ten that fits into 128 bits, hence 39 entries. An index must be
// from 0 to 38.
constexpr auto PowersOfTen = [] {
    std::array<Magnitude, 39> powers{1};
    for (size_t i = 1; i < powers.size(); ++i)
        powers[i] = powers[i - 1] * 10;
    return powers;
}();

[[noreturn]] void ThrowTooLarge() {
    throw Exception(QStringLiteral("The number is too large for a decimal."));
}

/// Divides by a power of ten and rounds ties to even.
template <typename Number>
Number DivideByPowerOfTen(const Number& value, int digits) {
    const Number divisor = PowersOfTen[digits];
    Number quotient = value / divisor;
    // Comparing twice the remainder with the divisor avoids fractions. Dropping one digit of 325
    // leaves 32 and a tie, and 32 is even, so it stays; 335 leaves 33 and a tie, and becomes 34.
    const Number twice = (value % divisor) * 2;
    if (twice > divisor || (twice == divisor && quotient % 2 == 1))
        ++quotient;
    return quotient;
}

/// Drops decimal places until the value fits into 96 bits. Returns the value and the number of places that are left.
/// Throws Exception if it is too large even without decimal places.
template <typename Number>
std::pair<Magnitude, int> FitInto96Bits(const Number& value, int scale) {
    if (scale <= MaxScale && value <= MaxMagnitude)
        return {Magnitude(value), scale};
    // Each attempt divides the original value again instead of the last attempt's result, so that
    // it is rounded only once. Dropping two digits of 2549 gives 25, but dropping them one by one
    // would give 255 and then 26. With a scale of 0 the loop doesn't run, because there are no
    // places to drop.
    for (int dropped = std::max(scale - MaxScale, 1); dropped <= scale; ++dropped)
        if (const Number shorter = DivideByPowerOfTen(value, dropped); shorter <= MaxMagnitude)
            return {Magnitude(shorter), scale - dropped};
    ThrowTooLarge();
}

/// Converts two magnitudes to the same scale, the larger of the two, and passes them to `use`. If both surely fit into
/// 128 bits, they are passed in this size, because calculating with 256 bits is slower.
template <typename Use>
auto AlignScales(Magnitude a, int scaleA, Magnitude b, int scaleB, Use use) {
    // At least one of the factors is 1. For 1.5 and 2.25, the magnitudes 15 and 225 become 150 and
    // 225 at scale 2.
    const Magnitude factorA = PowersOfTen[std::max(scaleB - scaleA, 0)];
    const Magnitude factorB = PowersOfTen[std::max(scaleA - scaleB, 0)];
    // Two factors below 2^63 have a product below 2^126, so `use` can also add both numbers
    // without an overflow.
    constexpr Magnitude limit = Magnitude(1) << 63;
    if ((factorA == 1 || (a < limit && factorA < limit)) && (factorB == 1 || (b < limit && factorB < limit)))
        return use(a * factorA, b * factorB);
    return use(WideMagnitude(a) * factorA, WideMagnitude(b) * factorB);
}

// The digits come out lowest first and are reversed at the end. The loop checks its condition
// last, so that zero gives "0" and not an empty text.
std::string ToDigits(Magnitude value) {
    std::string digits;
    do
        digits.push_back(char('0' + int(value % 10)));
    while (value /= 10);
    std::ranges::reverse(digits);
    return digits;
}

} // namespace

// Packs the parts without checking them: bits above the 96th would be lost. Callers must pass a
// magnitude of at most MaxMagnitude and a scale from 0 to 28.
Decimal Decimal::Make(Magnitude magnitude, int scale, bool negative) {
    Decimal value;
    value.low_ = quint64(magnitude);
    value.high_ = quint32(magnitude >> 64);
    value.scale_ = quint8(scale);
    value.negative_ = negative;
    return value;
}

Decimal Decimal::FromDouble(double value) {
    if (!std::isfinite(value))
        throw Exception(QStringLiteral("The number is not finite."));
    // The text has at most 21 characters, as in "1.23450000000000e+003" with a three-digit
    // exponent, so the buffer can't be too short.
    char text[32];
    const auto end = std::to_chars(text, text + sizeof text, std::abs(value), std::chars_format::scientific, 14).ptr;
    const char* exponentMark = std::find(text, end, 'e');
    int exponent = 0;
    // std::from_chars accepts a minus sign but no plus sign, so a plus is skipped.
    std::from_chars(exponentMark[1] == '+' ? exponentMark + 2 : exponentMark + 1, end, exponent);

    Magnitude digits = 0;
    for (const char* at = text; at != exponentMark; ++at)
        if (*at != '.')
            digits = digits * 10 + (*at - '0');
    // The digits are read as an integer with 14 places, which the exponent shifts. 1234.5 is
    // printed as 1.23450000000000e+03, which gives 123450000000000 with scale 11; the loop then
    // strips ten zeros and leaves 12345 with scale 1.
    int scale = 14 - exponent;
    while (digits != 0 && digits % 10 == 0 && scale > 0) {
        digits /= 10;
        --scale;
    }
    // With fewer than 16 digits and a scale of 44 or more, the value is below 10^-29, which rounds
    // to zero at 28 places.
    if (digits == 0 || scale > MaxScale + 15)
        return {};
    if (scale < 0) {
        if (-scale > MaxScale)
            ThrowTooLarge();
        digits *= PowersOfTen[-scale];
        scale = 0;
    }
    const auto [magnitude, places] = FitInto96Bits(digits, scale);
    return magnitude == 0 ? Decimal() : Make(magnitude, places, value < 0);
}

std::optional<Decimal> Decimal::Parse(QStringView text, bool allowGroups) {
    // How many digits of the text are used. A decimal has at most 29, but the following ones decide how the last one is
    // rounded. Any further decimal places are ignored.
    constexpr int maxDigits = 58;
    text = text.trimmed();
    const bool negative = text.startsWith(u'-');
    if (negative || text.startsWith(u'+'))
        text = text.sliced(1);

    WideMagnitude digits = 0;
    int count = 0;
    int scale = 0;
    bool hasDigit = false;
    bool hasPoint = false;
    for (const QChar c : text) {
        if (c == u'.' && !hasPoint) {
            hasPoint = true;
        } else if (c >= u'0' && c <= u'9') {
            hasDigit = true;
            // Once the limit is reached, further decimal places are skipped, but a further digit
            // before the point means that the number is far too large. 58 digits fit into the 256
            // bits of `digits`.
            if (count >= maxDigits || scale >= maxDigits) {
                if (hasPoint)
                    continue;
                return std::nullopt;
            }
            digits = digits * 10 + (c.unicode() - u'0');
            // Leading zeros don't count as used digits, but those after the point do add to the
            // scale: "0.05" has a count of 1 and a scale of 2.
            count += digits != 0;
            scale += hasPoint;
        } else if (!(allowGroups && c == u',' && hasDigit && !hasPoint)) {
            return std::nullopt;
        }
    }
    if (!hasDigit)
        return std::nullopt;
    // Zero keeps its places, so "0.00" has scale 2.
    if (digits == 0)
        return Make(0, std::min(scale, MaxScale), negative);
    try {
        const auto [magnitude, places] = FitInto96Bits(digits, scale);
        return Make(magnitude, places, negative);
    } catch (const Exception&) {
        return std::nullopt;
    }
}

Decimal Decimal::FromLiteral(const char* text) {
    const auto value = Parse(QString::fromLatin1(text));
    if (!value)
        throw Exception(QStringLiteral("%1 is no number.").arg(QString::fromLatin1(text)));
    return *value;
}

// The last word holds the scale in bits 16 to 23 and the sign in bit 31; its other bits must be
// zero. -1.50 is stored as 150, 0, 0 and 0x80020000.
Decimal Decimal::FromWords(const std::array<quint32, 4>& words) {
    const quint32 flags = words[3];
    const int scale = (flags >> 16) & 0xFF;
    if (scale > MaxScale || (flags & 0x7F00FFFF) != 0)
        throw Exception(QStringLiteral("%1 is no decimal's scale and sign.").arg(flags, 8, 16, QChar(u'0')));
    return Make(Magnitude(words[2]) << 64 | Magnitude(words[1]) << 32 | words[0], scale, flags >> 31);
}

std::array<quint32, 4> Decimal::ToWords() const {
    return {quint32(low_), quint32(low_ >> 32), high_, quint32(scale_) << 16 | quint32(negative_) << 31};
}

double Decimal::ToDouble() const {
    // The division below is only rounded correctly if a double stores the integer and the power of ten exactly. If one
    // of them is too large for this, let Qt convert the text instead.
    if (high_ != 0 || low_ > quint64(1) << 53 || scale_ > 22)
        return ToString().toDouble();
    const double value = double(low_) / double(PowersOfTen[scale_]);
    return IsNegative() ? -value : value;
}

// Cuts the places off, towards zero: -3.99 gives -3. The negative range reaches one further, to
// -2^63, which has no positive counterpart in a qint64. So the sign is changed in unsigned
// arithmetic.
qint64 Decimal::ToInt64() const {
    const Magnitude whole = GetMagnitude() / PowersOfTen[scale_];
    const Magnitude limit = Magnitude(std::numeric_limits<qint64>::max()) + (negative_ ? 1 : 0);
    if (whole > limit)
        throw Exception(QStringLiteral("%1 does not fit into 64 bits.").arg(ToString()));
    return qint64(negative_ ? quint64(0) - quint64(whole) : quint64(whole));
}

QString Decimal::ToString() const {
    std::string digits = ToDigits(GetMagnitude());
    // Ensures a digit before the point. For magnitude 5 with scale 2, two zeros make "005", and
    // the point then makes "0.05".
    if (digits.size() <= scale_)
        digits.insert(0, scale_ + 1 - digits.size(), '0');
    if (scale_ > 0)
        digits.insert(digits.size() - scale_, 1, '.');
    if (IsNegative())
        digits.insert(0, 1, '-');
    return QString::fromLatin1(digits);
}

QString Decimal::ToString(int places) const {
    const Decimal rounded = Round(places);
    QString text = rounded.ToString();
    // Round never adds places, so missing zeros are appended here: 3 with two places becomes "3."
    // and then "3.00".
    if (places > rounded.scale_) {
        if (rounded.scale_ == 0)
            text += u'.';
        text += QString(places - rounded.scale_, u'0');
    }
    return text;
}

Decimal Decimal::Round(int places) const {
    if (scale_ <= places)
        return *this;
    // The magnitude gets smaller by at least a factor of ten, so it needs no FitInto96Bits.
    // `places` becomes the new scale and must not be negative.
    return Make(DivideByPowerOfTen(GetMagnitude(), scale_ - places), places, negative_);
}

Decimal Decimal::Truncate() const {
    return Make(GetMagnitude() / PowersOfTen[scale_], 0, negative_);
}

Decimal Decimal::Abs() const {
    return Make(GetMagnitude(), scale_, false);
}

Decimal Decimal::operator-() const {
    return Make(GetMagnitude(), scale_, !negative_);
}

Decimal operator+(const Decimal& a, const Decimal& b) {
    const int scale = std::max(a.scale_, b.scale_);
    return AlignScales(
        a.GetMagnitude(), a.scale_, b.GetMagnitude(), b.scale_, [&](const auto& left, const auto& right) {
            using Number = std::decay_t<decltype(left)>;
            // Equal signs add the magnitudes. Otherwise the smaller one is subtracted from the
            // larger, whose sign wins, because magnitudes are unsigned: 5 + -7.5 compares 50 with
            // 75 and gives -2.5. If nothing remains, the result has no sign.
            if (a.negative_ == b.negative_) {
                const auto [magnitude, places] = FitInto96Bits(Number(left + right), scale);
                return Decimal::Make(magnitude, places, a.negative_);
            }
            const bool leftWins = left >= right;
            const auto [magnitude, places] = FitInto96Bits(Number(leftWins ? left - right : right - left), scale);
            return Decimal::Make(magnitude, places, magnitude != 0 && (leftWins ? a.negative_ : b.negative_));
        });
}

Decimal operator-(const Decimal& a, const Decimal& b) {
    return a + -b;
}

Decimal operator*(const Decimal& a, const Decimal& b) {
    // The scales add up, to at most 56: 1.5 * 0.25 is 15 * 25 = 375 with scale 3, or 0.375. Two
    // magnitudes of 64 bits have a product that fits into 128 bits, so only larger ones need the
    // wide type.
    const int scale = a.scale_ + b.scale_;
    const bool negative = a.negative_ != b.negative_;
    const auto [magnitude, places] =
        a.high_ == 0 && b.high_ == 0
            ? FitInto96Bits(Magnitude(a.low_) * b.low_, scale)
            : FitInto96Bits(WideMagnitude(WideMagnitude(a.GetMagnitude()) * b.GetMagnitude()), scale);
    return Decimal::Make(magnitude, places, negative);
}

Decimal operator/(const Decimal& a, const Decimal& b) {
    if (b.IsZero())
        throw Exception(QStringLiteral("Division by zero."));
    const Magnitude divisor = b.GetMagnitude();
    Magnitude quotient = a.GetMagnitude() / divisor;
    Magnitude remainder = a.GetMagnitude() % divisor;
    // This may be negative, and then the loop must go on even without a remainder, because a
    // decimal has no negative scale. 1 / 0.05 starts with quotient 0, remainder 1 and scale -2,
    // and reaches 2 and then 20 at scale 0.
    int scale = a.scale_ - b.scale_;
    // Long division: add one digit after another, until nothing remains or the next digit doesn't fit.
    while (scale < 0 || (remainder != 0 && scale < MaxScale)) {
        const Magnitude longer = quotient * 10 + remainder * 10 / divisor;
        if (longer > MaxMagnitude) {
            if (scale < 0)
                ThrowTooLarge();
            break;
        }
        quotient = longer;
        remainder = remainder * 10 % divisor;
        ++scale;
    }
    // Rounds by the remainder that is left. This may lift the quotient just above 96 bits, so
    // FitInto96Bits has to check it again.
    if (remainder * 2 > divisor || (remainder * 2 == divisor && quotient % 2 == 1))
        ++quotient;
    const auto [magnitude, places] = FitInto96Bits(quotient, scale);
    return Decimal::Make(magnitude, places, a.negative_ != b.negative_);
}

std::strong_ordering operator<=>(const Decimal& a, const Decimal& b) {
    if (a.IsNegative() != b.IsNegative())
        return a.IsNegative() ? std::strong_ordering::less : std::strong_ordering::greater;
    const auto order =
        AlignScales(a.GetMagnitude(), a.scale_, b.GetMagnitude(), b.scale_, [](const auto& left, const auto& right) {
            return left < right   ? std::strong_ordering::less
                   : left > right ? std::strong_ordering::greater
                                  : std::strong_ordering::equal;
        });
    // For two negative numbers the larger magnitude is the smaller value, and comparing 0 with the
    // order reverses it.
    return a.IsNegative() ? 0 <=> order : order;
}

// Equal numbers must have equal hashes, so trailing zeros are removed first: 1.0 and 1.00 are both
// hashed as 1 with scale 0.
size_t qHash(const Decimal& value, size_t seed) {
    Magnitude magnitude = value.GetMagnitude();
    int scale = value.Scale();
    while (scale > 0 && magnitude % 10 == 0) {
        magnitude /= 10;
        --scale;
    }
    return qHashMulti(seed, quint64(magnitude), quint32(magnitude >> 64), scale, value.IsNegative());
}

} // namespace Velmora
