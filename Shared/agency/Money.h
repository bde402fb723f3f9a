#pragma once

#include "base/Decimal.h"

#include <limits>

namespace Velmora {

/// An amount of money with five decimal places. It is stored as an integer, so that a million sales can be added up
/// quickly. If a sum is too large, the result is the largest possible amount.
class Money {
public:
    constexpr Money() = default;

    /// Cuts off everything after the fifth decimal place. An amount that is too large becomes the largest possible one,
    /// and is reported to the backend.
    explicit Money(const Decimal& value) : units_(ToUnits(value)) {}

    static constexpr Money FromUnits(qint64 hundredThousandths) {
        Money money;
        money.units_ = hundredThousandths;
        return money;
    }

    constexpr qint64 Units() const { return units_; }

    Decimal ToDecimal() const { return Decimal(units_) / 100'000; }

    constexpr bool IsZero() const { return units_ == 0; }

    constexpr Money& operator+=(Money other) {
        if (__builtin_add_overflow(units_, other.units_, &units_))
            units_ = other.units_ < 0 ? std::numeric_limits<qint64>::min() : std::numeric_limits<qint64>::max();
        return *this;
    }

    friend constexpr auto operator<=>(Money, Money) = default;

private:
    static qint64 ToUnits(const Decimal& value);

    qint64 units_ = 0;
};

} // namespace Velmora
