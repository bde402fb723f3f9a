/*
 * Compares sort keys and turns the keys of a whole list into the new order of its records.
 * SortKeys::Add collects the keys in record order. GetSortedIndexes then replaces texts by ranks
 * and sorts plain numbers if it can, or else whole keys with CompareValues. It uses up the
 * collected keys, so it must come last.
 */
#include "grids/SortKey.h"

#include <QCollator>
#include <QHash>

#include <algorithm>
#include <numeric>
#include <span>
#include <thread>

namespace Velmora {

namespace {

int Sign(std::strong_ordering order) {
    return order < 0 ? -1 : order > 0;
}

int Sign(int order) {
    return Sign(order <=> 0);
}

/// A text whose position among all sorted texts is needed.
struct RankedText {
    // The key is empty until SortInParallel fills it, and operator< must not be called before
    // that.
    QString text;
    /// Points to the variable that gets the position.
    qint64* rank;
    std::optional<QCollatorSortKey> key = {};

    bool operator<(const RankedText& other) const { return key->compare(*other.key) < 0; }
};

/// Sorts the texts. Uses several threads if there are many texts, because sorting them takes most of the time when a
/// million records are sorted.
void SortInParallel(std::span<RankedText> texts, int maxSplits = 3) {
    // With 3 splits there are at most 8 parts: 40,000 texts become 8 parts of 5,000, while 4,999
    // texts are sorted directly.
    constexpr size_t MinParallelCount = 5000;
    if (maxSplits == 0 || texts.size() < MinParallelCount) {
        // Each part has its own collator, so no collator is shared between threads.
        const QCollator collator;
        for (RankedText& entry : texts)
            entry.key = collator.sortKey(entry.text);
        std::ranges::sort(texts, std::less());
        return;
    }
    const auto middle = texts.size() / 2;
    {
        // The end of this block joins the thread. Without the block, the merge could start while
        // the first half is still being sorted.
        const std::jthread firstHalf([&] { SortInParallel(texts.first(middle), maxSplits - 1); });
        SortInParallel(texts.subspan(middle), maxSplits - 1);
    }
    std::inplace_merge(texts.begin(), texts.begin() + middle, texts.end());
}

std::vector<qint32> SortIndexesByNumber(const std::deque<qint64>& numbers, bool ascending) {
    std::vector<std::pair<qint64, qint32>> numbersWithIndexes;
    numbersWithIndexes.reserve(numbers.size());
    for (const qint64 number : numbers)
        // ~number reverses the order of the numbers, but equal numbers are still sorted by their index.
        numbersWithIndexes.emplace_back(ascending ? number : ~number, qint32(numbersWithIndexes.size()));
    // Pairs with equal numbers are ordered by index. Descending, 5, 7, 5 become -6, -8, -6, which
    // gives the order 1, 0, 2.
    std::ranges::sort(numbersWithIndexes);
    std::vector<qint32> order;
    order.reserve(numbersWithIndexes.size());
    for (const auto& [number, index] : numbersWithIndexes)
        order.push_back(index);
    return order;
}

} // namespace

// Spaces around a number are ignored. An empty text becomes a missing value, and a number too
// large for qint64 is sorted as a text.
SortKey SortKey::AsNumber(const QString& text) {
    bool isNumber = false;
    const qint64 number = text.trimmed().toLongLong(&isNumber);
    if (isNumber)
        return number;
    SortKey key;
    if (!text.isEmpty())
        key.first_ = LengthSortedText{text};
    return key;
}

SortKey SortKey::MakeLexicographicKeyForDigits(const QString& text) {
    // The largest result, for 16 nines, is about 1.7 * 10^17, which fits into a qint64. Longer
    // texts and texts with other characters stay texts and so come after all numeric keys.
    constexpr int MaxDigits = 16;
    if (text.size() > MaxDigits
        || std::ranges::any_of(text, [](QChar character) { return character < u'0' || character > u'9'; }))
        return text;
    qint64 number = 0;
    // Pads the text with zeros to 16 digits, so "12" counts as 1200000000000000 and comes before
    // "3", which counts as 3000000000000000.
    for (int i = 0; i < MaxDigits; ++i)
        number = number * 10 + (i < text.size() ? text[i].unicode() - u'0' : 0);
    // Texts that differ only by zeros at their end have the same number here. Add the length, so that the shorter one
    // comes first.
    return number * (MaxDigits + 1) + text.size();
}

int SortKey::CompareValues(const Value& a, const Value& b, const QCollator& collator) {
    const auto* number = std::get_if<qint64>(&a);
    const auto* otherNumber = std::get_if<qint64>(&b);
    if (number && otherNumber)
        return Sign(*number <=> *otherNumber);
    const auto* decimal = std::get_if<Decimal>(&a);
    const auto* otherDecimal = std::get_if<Decimal>(&b);
    // A whole number is converted only if the other side is a Decimal, so 2 comes before 2.5.
    if ((number || decimal) && (otherNumber || otherDecimal))
        return Sign((decimal ? *decimal : Decimal(*number)) <=> (otherDecimal ? *otherDecimal : Decimal(*otherNumber)));

    // qint64 and Decimal must stay neighbours in Value. With another type between them, this order
    // would contradict the numeric comparison above.
    if (a.index() != b.index())
        return Sign(a.index() <=> b.index());
    if (const auto* rank = std::get_if<Rank>(&a))
        return Sign(rank->position <=> std::get<Rank>(b).position);
    if (const auto* text = std::get_if<QString>(&a))
        return Sign(collator.compare(*text, std::get<QString>(b)));
    if (const auto* lengthSorted = std::get_if<LengthSortedText>(&a)) {
        const QString& other = std::get<LengthSortedText>(b).text;
        const int byLength = Sign(lengthSorted->text.size() <=> other.size());
        return byLength != 0 ? byLength : Sign(collator.compare(lengthSorted->text, other));
    }
    if (const auto* id = std::get_if<QUuid>(&a))
        return *id == std::get<QUuid>(b) ? 0 : *id < std::get<QUuid>(b) ? -1 : 1;
    // Both values are missing.
    return 0;
}

int SortKey::Compare(const SortKey& a, const SortKey& b) {
    const QCollator collator;
    const int order = CompareValues(a.first_, b.first_, collator);
    return order != 0 ? order : CompareValues(a.second_, b.second_, collator);
}

// A key goes to numbers_ only while otherKeys_ is empty and if it has no second value. After 5, 7,
// "a", 9, numbers_ has 5 and 7, and otherKeys_ has "a" and 9.
void SortKeys::Add(SortKey key) {
    const auto* number = std::get_if<qint64>(&key.first_);
    if (number && key.second_.index() == 0 && otherKeys_.empty())
        numbers_.push_back(*number);
    else
        otherKeys_.push_back(std::move(key));
}

/// Replaces all texts by their positions among the sorted texts. Many records have the same text, so this needs fewer
/// comparisons of texts than sorting the records by their texts.
void SortKeys::ReplaceTextsByRanks() {
    QHash<QString, qint64> ranks;
    const auto forEachText = [&](auto action) {
        for (SortKey& key : otherKeys_)
            for (SortKey::Value* value : {&key.first_, &key.second_})
                if (const auto* text = std::get_if<QString>(value))
                    action(*value, *text);
    };
    // Inserts every text before pointers to the hash's values are taken, because a later insertion
    // could move these values.
    forEachText([&](const SortKey::Value&, const QString& text) { ranks.insert(text, 0); });

    std::vector<RankedText> texts;
    texts.reserve(ranks.size());
    for (auto entry = ranks.begin(); entry != ranks.end(); ++entry)
        texts.push_back({entry.key(), &entry.value()});
    SortInParallel(texts);
    // Texts that the collator considers equal share the rank of the first one, for example 0, 1,
    // 1, 3. Otherwise the second key could never decide between them.
    for (size_t i = 0; i < texts.size(); ++i)
        *texts[i].rank = i > 0 && !(texts[i - 1] < texts[i]) ? *texts[i - 1].rank : qint64(i);

    forEachText([&](SortKey::Value& value, const QString& text) { value = SortKey::Rank{ranks.value(text)}; });
}

std::vector<qint32> SortKeys::GetSortedIndexes(bool ascending) && {
    ReplaceTextsByRanks();
    const auto isRank = [](const SortKey& key) {
        return std::holds_alternative<SortKey::Rank>(key.first_) && key.second_.index() == 0;
    };
    // If all keys are single ranks, they can be sorted as plain numbers. numbers_ must be empty
    // for this, since ranks can't be compared with real numbers.
    if (numbers_.empty() && std::ranges::all_of(otherKeys_, isRank))
        for (const SortKey& key : std::exchange(otherKeys_, {}))
            numbers_.push_back(std::get<SortKey::Rank>(key.first_).position);
    if (otherKeys_.empty())
        return SortIndexesByNumber(numbers_, ascending);

    // Numbers first, then the other keys: this is the order of the records, so positions here are
    // record indexes.
    std::vector<SortKey> keys(numbers_.begin(), numbers_.end());
    std::ranges::move(otherKeys_, std::back_inserter(keys));
    const QCollator collator;
    std::vector<qint32> order(keys.size());
    std::iota(order.begin(), order.end(), 0);
    // Descending order swaps the operands instead of reversing the result, so records with equal
    // keys keep their order.
    std::ranges::stable_sort(order, [&](qint32 a, qint32 b) {
        const SortKey& left = keys[ascending ? a : b];
        const SortKey& right = keys[ascending ? b : a];
        const int first = SortKey::CompareValues(left.first_, right.first_, collator);
        return first != 0 ? first < 0 : SortKey::CompareValues(left.second_, right.second_, collator) < 0;
    });
    return order;
}

} // namespace Velmora
