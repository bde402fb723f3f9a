/*
 * Turns the variant inside a ShownValue into what the cell displays and, separately, into the key
 * for sorting. Both methods visit the same variant, so a new alternative needs a decision in each.
 */
#include "grids/ShownValue.h"

#include "runtime/Util.h"

namespace Velmora {

namespace {

// Merges the lambdas into one visitor. An exact match wins over the generic lambda, which takes
// the remaining types.
template <typename... Cases>
struct Overloaded : Cases... {
    using Cases::operator()...;
};

} // namespace

CellValue ShownValue::ToCellValue() const {
    const auto showAmount = [&](const Decimal& amount) -> CellValue {
        return decimalPlaces_ == ShowAsPercent ? Util::AsPercentString(amount) : amount.ToString(decimalPlaces_);
    };
    return std::visit(
        Overloaded{
            [](const auto& value) -> CellValue { return value; },
            [](const DateTime& date) -> CellValue { return date.IsEmpty() ? CellValue() : CellValue(date); },
            [&](const Decimal& amount) { return showAmount(amount); },
            [&](Money amount) { return showAmount(amount.ToDecimal()); },
            [](const BlankIfZero& value) -> CellValue {
                // With isSigned, 5 gives "+5", -3 gives "-3" and 0 gives an empty text.
                const QString text = value.count == 0 ? QString() : QString::number(value.count);
                return value.isSigned && value.count > 0 ? '+' + text : text;
            },
        },
        value_);
}

// Ignores decimalPlaces_, so 1.001 and 1.004 look equal but sort apart. A blank 0 still sorts
// between -3 and 5, whereas icons and thumbnails count as missing values.
SortKey ShownValue::GetSortKey() const {
    return std::visit(Overloaded{
                          [](const QString& text) { return SortKey(text); },
                          [](qint32 number) { return SortKey(number); },
                          [](const DateTime& date) { return SortKey(date); },
                          [](const Decimal& amount) { return SortKey(amount); },
                          [](Money amount) { return SortKey(amount.Units()); },
                          [](const BlankIfZero& value) { return SortKey(value.count); },
                          [](const auto&) { return SortKey(); },
                      },
                      value_);
}

} // namespace Velmora
