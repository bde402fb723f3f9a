#include "grids/SortKey.h"

#include <QCollator>

#include <algorithm>
#include <numeric>

namespace Velmora {

namespace {

int Sign(std::strong_ordering order) {
    return order < 0 ? -1 : order > 0;
}

int Sign(int order) {
    return Sign(order <=> 0);
}

} // namespace

SortKey SortKey::AsNumber(const QString& text) {
    bool isNumber = false;
    const qint64 number = text.trimmed().toLongLong(&isNumber);
    if (isNumber)
        return number;
    SortKey key;
    if (!text.isEmpty())
        key.first_ = Code{text};
    return key;
}

int SortKey::CompareValues(const Value& a, const Value& b, const QCollator& collator) {
    const auto* number = std::get_if<qint64>(&a);
    const auto* otherNumber = std::get_if<qint64>(&b);
    if (number && otherNumber)
        return Sign(*number <=> *otherNumber);
    const auto* decimal = std::get_if<Decimal>(&a);
    const auto* otherDecimal = std::get_if<Decimal>(&b);
    if ((number || decimal) && (otherNumber || otherDecimal))
        return Sign((decimal ? *decimal : Decimal(*number)) <=> (otherDecimal ? *otherDecimal : Decimal(*otherNumber)));

    if (a.index() != b.index())
        return Sign(a.index() <=> b.index());
    if (const auto* text = std::get_if<QCollatorSortKey>(&a))
        return Sign(text->compare(std::get<QCollatorSortKey>(b)));
    if (const auto* text = std::get_if<QString>(&a))
        return Sign(collator.compare(*text, std::get<QString>(b)));
    if (const auto* code = std::get_if<Code>(&a)) {
        const QString& other = std::get<Code>(b).text;
        const int byLength = Sign(code->text.size() <=> other.size());
        return byLength != 0 ? byLength : Sign(collator.compare(code->text, other));
    }
    if (const auto* id = std::get_if<QUuid>(&a))
        return *id == std::get<QUuid>(b) ? 0 : *id < std::get<QUuid>(b) ? -1 : 1;
    return 0;
}

int SortKey::Compare(const SortKey& a, const SortKey& b) {
    const QCollator collator;
    const int order = CompareValues(a.first_, b.first_, collator);
    return order != 0 ? order : CompareValues(a.second_, b.second_, collator);
}

std::vector<qint32> SortedOrder(std::vector<SortKey> keys, bool ascending) {
    const QCollator collator;
    for (SortKey& key : keys)
        for (SortKey::Value* value : {&key.first_, &key.second_})
            if (const auto* text = std::get_if<QString>(value))
                *value = collator.sortKey(*text);

    std::vector<qint32> order(keys.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, [&](qint32 a, qint32 b) {
        const SortKey& left = keys[ascending ? a : b];
        const SortKey& right = keys[ascending ? b : a];
        const int first = SortKey::CompareValues(left.first_, right.first_, collator);
        return first != 0 ? first < 0 : SortKey::CompareValues(left.second_, right.second_, collator) < 0;
    });
    return order;
}

} // namespace Velmora
