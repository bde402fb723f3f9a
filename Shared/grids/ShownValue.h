#pragma once

#include "agency/Money.h"
#include "grids/ColumnValues.h"
#include "grids/SortKey.h"

namespace Velmora {

/// The value of a column for one record. The cell shows an amount as text, but the list sorts by the amount itself:
/// 9.00 comes before 10.00.
class ShownValue {
public:
    ShownValue() = default;

    ShownValue(QString text) : value_(std::move(text)) {}

    ShownValue(qint32 number) : value_(number) {}

    ShownValue(const std::optional<DateTime>& date) : value_(date.value_or(DateTime())) {}

    ShownValue(const DateTime& date) : value_(date) {}

    /// Shows an amount with this number of decimal places.
    ShownValue(const Decimal& amount, int decimalPlaces = 2) : value_(amount), decimalPlaces_(decimalPlaces) {}

    ShownValue(Money amount, int decimalPlaces = 2) : value_(amount), decimalPlaces_(decimalPlaces) {}

    static ShownValue Percent(const Decimal& fraction) { return {fraction, ShowAsPercent}; }

    /// Shows a number, or nothing if it is 0.
    static ShownValue CountOrBlank(qint32 count) { return Value(BlankIfZero{count, false}); }

    /// Shows a number with its sign, such as "+5" or "-3", or nothing if it is 0.
    static ShownValue SignedCountOrBlank(qint32 change) { return Value(BlankIfZero{change, true}); }

    /// Shows an icon. `name` comes from the class Icons. If it is empty, there is no icon.
    static ShownValue Icon(QStringView name) {
        return name.isEmpty() ? ShownValue() : Value(CellIcon{name.toString()});
    }

    /// Shows the thumbnail of the asset, release or brief with this ID.
    static ShownValue Thumbnail(const QUuid& recordID) { return Value(CellThumbnail{recordID}); }

    CellValue ToCellValue() const;
    SortKey GetSortKey() const;

private:
    /// The value of decimalPlaces_ for an amount that is shown as a percentage.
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
