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

/// The value by which a record is sorted. A list reads the keys of all its records before it sorts them. So a thread of
/// the pool can sort, and the user can edit the records meanwhile.
///
/// Missing values come first, then numbers and dates, then UUIDs, then texts in the order of the user's language.
class SortKey {
public:
    /// Creates a missing value. All missing values are equal.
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

    /// Returns a key for a text that is usually a number, such as an ID of the portal. Numbers are sorted by their
    /// value. Other texts come after them, sorted by their length first, so that "x9" comes before "x10".
    static SortKey AsNumber(const QString& text);

    /// Returns a key for a text that usually has only digits, but is still sorted as a text: "12" before "3". The key
    /// is a number, because sorting a million different texts would take seconds.
    static SortKey MakeLexicographicKeyForDigits(const QString& text);

    /// Adds a second key, which decides between records whose first keys are equal.
    SortKey ThenBy(const SortKey& next) && {
        second_ = next.first_;
        return std::move(*this);
    }

    /// Returns a negative number if `a` comes first.
    static int Compare(const SortKey& a, const SortKey& b);

private:
    friend class SortKeys;

    /// A text that AsNumber couldn't convert to a number. Shorter texts come first.
    struct LengthSortedText {
        QString text;
    };

    /// The position of a text in the alphabetical order of all texts of the list. SortKeys replaces each text by its
    /// position before it sorts the records, because numbers can be compared faster.
    struct Rank {
        qint64 position;
    };

    /// Values of different types are sorted by the order of the types in this list, except that qint64 and Decimal are
    /// compared as numbers. std::monostate is a missing value.
    using Value = std::variant<std::monostate, qint64, Decimal, QUuid, LengthSortedText, QString, Rank>;

    static int CompareValues(const Value& a, const Value& b, const QCollator& collator);

    Value first_;
    Value second_;
};

/// The keys of all records of a list, in the order of the records. There may be millions of keys, so they are stored in
/// a std::deque, which never copies them to a larger block of memory. Most columns are sorted by whole numbers, which
/// are stored separately to save memory.
class SortKeys {
public:
    void Add(SortKey key);

    size_t Size() const { return numbers_.size() + otherKeys_.size(); }

    /// Returns the indexes of the records in their new order. Records with equal keys keep their order, whether the
    /// list is sorted in ascending or descending order. Any thread may call this.
    std::vector<qint32> GetSortedIndexes(bool ascending) &&;

private:
    void ReplaceTextsByRanks();

    /// The keys that are whole numbers. As soon as another kind of key is added, it and all keys after it are stored in
    /// otherKeys_, so that the keys stay in the order of the records.
    std::deque<qint64> numbers_;
    /// All keys that aren't in numbers_.
    std::deque<SortKey> otherKeys_;
};

} // namespace Velmora
