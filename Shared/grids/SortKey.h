#pragma once

#include "base/DateTime.h"
#include "base/Decimal.h"

#include <QCollator>
#include <QString>
#include <QUuid>

#include <deque>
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

    /// A text that usually holds digits alone, and sorts as a text nevertheless: "12" before "3". A million different
    /// texts would take seconds.
    static SortKey AsDigitText(const QString& text);

    /// What decides between records that are equal otherwise.
    SortKey ThenBy(const SortKey& next) && {
        second_ = next.first_;
        return std::move(*this);
    }

    /// Negative when `a` comes first.
    static int Compare(const SortKey& a, const SortKey& b);

private:
    friend class SortKeys;

    /// A text of the kind that AsNumber is for.
    struct LengthSortedText {
        QString text;
    };

    /// A text's place among all those of its list.
    struct Rank {
        qint64 position;
    };

    /// Missing, whole number, number, ID, code, text, or what stands for a text.
    using Value = std::variant<std::monostate, qint64, Decimal, QUuid, LengthSortedText, QString, Rank>;

    static int CompareValues(const Value& a, const Value& b, const QCollator& collator);

    Value first_;
    Value second_;
};

/// The keys of a list's records, in the order of the records. There may be millions: they never move to a larger place
/// all at once, and whole numbers, which most columns sort by, take the least room.
class SortKeys {
public:
    void Add(SortKey key);

    size_t Size() const { return numbers_.size() + otherKeys_.size(); }

    /// The places of the records when they are sorted: the first number tells which record comes first. Equal ones stay
    /// as they are, in either direction. Any thread.
    std::vector<qint32> GetSortedIndexes(bool ascending) &&;

private:
    void ReplaceTextsByRanks();

    /// As long as there is nothing else.
    std::deque<qint64> numbers_;
    std::deque<SortKey> otherKeys_;
};

} // namespace Velmora
