#pragma once

#include "base/DateTime.h"
#include "base/Decimal.h"

#include <QCollator>
#include <QString>
#include <QUuid>

#include <optional>
#include <variant>
#include <vector>

namespace Velmora {

/// What a record sorts by in one column. It is read once for each record, so that a sort gives one consistent order,
/// needs no record while it compares and may run on the pool.
///
/// What is missing comes first, then numbers, dates and IDs, then texts by the rules of the user's language.
class SortKey {
public:
    /// Nothing to sort by: equal to every other such key.
    SortKey() = default;

    SortKey(bool value) : SortKey(qint64(value)) {}

    SortKey(int value) : SortKey(qint64(value)) {}

    SortKey(qint64 value) : first_(value) {}

    SortKey(const Decimal& value) : first_(value) {}

    SortKey(const DateTime& value) : SortKey(value.Ticks()) {}

    SortKey(const std::optional<DateTime>& value) : SortKey(value ? value->Ticks() : qint64(0)) {}

    SortKey(const QUuid& value) : first_(value) {}

    SortKey(QString value) : first_(std::move(value)) {}

    template <typename E>
        requires std::is_enum_v<E>
    SortKey(E value) : SortKey(qint64(value)) {}

    /// A text that usually holds a number, such as the portal's IDs. Other texts sort by their length first, so that
    /// "x9" comes before "x10".
    static SortKey AsNumber(const QString& text);

    /// What decides between records that are equal otherwise.
    SortKey ThenBy(const SortKey& next) && {
        second_ = next.first_;
        return std::move(*this);
    }

    /// Negative when `a` comes first.
    static int Compare(const SortKey& a, const SortKey& b);

private:
    friend std::vector<qint32> SortedOrder(std::vector<SortKey> keys, bool ascending);

    /// A text of the kind that AsNumber is for.
    struct Code {
        QString text;
    };

    /// Missing, whole number, number, ID, code, text, and a text prepared for many comparisons.
    using Value = std::variant<std::monostate, qint64, Decimal, QUuid, Code, QString, QCollatorSortKey>;

    static int CompareValues(const Value& a, const Value& b, const QCollator& collator);

    Value first_;
    Value second_;
};

/// The places of the keys in their order: the first number tells which key comes first. Equal keys stay as they are,
/// in either direction. Any thread.
std::vector<qint32> SortedOrder(std::vector<SortKey> keys, bool ascending);

} // namespace Velmora
