/*
 * Keeps an asset's keywords as a list in the order of entry, next to a map of those that still
 * await a lookup in the vocabulary. Add fills both, and NeedsAutoMatch reads the map. PersistData
 * and UnpersistData handle only the list and must agree on its layout: the count, then the texts.
 */
#include "catalogue/Keywords.h"

#include "catalogue/KeywordText.h"

namespace Velmora {

void Keywords::PersistData(BinaryWriter& to) const {
    to.WriteInt32(qint32(Texts.size()));
    for (const QString& text : Texts)
        to.WriteString(text);
}

bool Keywords::UnpersistData(BinaryReader& from) {
    const qint32 count = from.ReadCount(1);
    Texts.reserve(count);
    for (qint32 i = 0; i < count; ++i)
        Texts.append(from.ReadSharedString());
    return true;
}

// Lists in the same order take the quick path. The second test relies on texts without duplicates,
// as Add keeps them: it would also accept "a, a" as equal to "a, b".
bool Keywords::operator==(const Keywords& other) const {
    return Texts == other.Texts
           || (Texts.size() == other.Texts.size()
               && std::ranges::all_of(other.Texts, [this](const QString& text) { return Exists(text); }));
}

void Keywords::Add(const QString& text, bool autoMatch, const QString& locale) {
    const QString lower = KeywordText::ToLower(text);
    if (Exists(lower))
        return;
    Texts << lower;
    if (autoMatch)
        AutoMatch[lower] = locale.isEmpty() ? KeywordText::Language().Locale : locale;
    else
        // Remove() leaves the text in AutoMatch, so it may still be there from an earlier time.
        AutoMatch.remove(lower);
}

// A text that isn't in the map gives an empty locale, which no keyword language has, so the result
// is false.
bool Keywords::NeedsAutoMatch(const QString& text) const {
    return AutoMatch.value(text) == KeywordText::Language().Locale;
}

QStringList Keywords::AsSortedList() const {
    QStringList sorted = Texts;
    std::ranges::stable_sort(sorted, [](const QString& a, const QString& b) { return KeywordText::Compare(a, b) < 0; });
    return sorted;
}

} // namespace Velmora
