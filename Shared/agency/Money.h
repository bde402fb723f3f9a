#pragma once

#include "base/Decimal.h"

#include <limits>

namespace Velmora {

/// An amount of money to five places, as sales are stored. A million of them add up in no time; what is too large stays
/// at the largest amount.
class Money {
public:
    constexpr Money() = default;

    /// Cuts further places off.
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
