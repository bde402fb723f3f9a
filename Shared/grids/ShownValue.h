#pragma once

#include "agency/Money.h"
#include "grids/ColumnValues.h"
#include "grids/SortKey.h"

namespace Velmora {

/// What a column reads of a record: what its cell shows, with the value behind a text, so that the list can sort by it.
class ShownValue {
public:
    ShownValue() = default;

    ShownValue(QString text) : value_(std::move(text)) {}

    ShownValue(qint32 number) : value_(number) {}

    ShownValue(const std::optional<DateTime>& date) : value_(date.value_or(DateTime())) {}

    ShownValue(const DateTime& date) : value_(date) {}

    /// An amount with so many decimals.
    ShownValue(const Decimal& amount, int decimalPlaces = 2) : value_(amount), decimalPlaces_(decimalPlaces) {}

    ShownValue(Money amount, int decimalPlaces = 2) : value_(amount), decimalPlaces_(decimalPlaces) {}

    static ShownValue Percent(const Decimal& fraction) { return {fraction, ShowAsPercent}; }

    /// A count that shows nothing for 0.
    static ShownValue CountOrBlank(qint32 count) { return Value(BlankIfZero{count, false}); }

    /// A count with its sign, "+5" or "-3", that shows nothing for 0.
    static ShownValue SignedCountOrBlank(qint32 change) { return Value(BlankIfZero{change, true}); }

    /// A file of resources/icons, without its extension. An empty name shows nothing.
    static ShownValue Icon(QStringView name) {
        return name.isEmpty() ? ShownValue() : Value(CellIcon{name.toString()});
    }

    /// The small picture of a record, by the ID under which the cache keeps it.
    static ShownValue Thumbnail(const QUuid& recordID) { return Value(CellThumbnail{recordID}); }

    CellValue ToCellValue() const;
    SortKey GetSortKey() const;

private:
    static constexpr int ShowAsPercent = -1;

    struct BlankIfZero {
        qint32 count;
        bool isSigned;
    };

    using Value =
        std::variant<std::monostate, QString, qint32, DateTime, Decimal, Money, BlankIfZero, CellIcon, CellThumbnail>;

    ShownValue(Value value) : value_(std::move(value)) {}

    Value value_;
    int decimalPlaces_ = 0;
};

} // namespace Velmora
