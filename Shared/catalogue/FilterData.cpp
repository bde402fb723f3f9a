#include "catalogue/FilterData.h"

#include "catalogue/Terms.h"
#include "runtime/Dbs.h"
#include "runtime/Util.h"

namespace Velmora {

namespace {

/// True if the search text can be compared with other texts as it is, without Util::NormalizeForComparison. Accented
/// letters need that function, because "é" may be stored as one character or as two. So does the letter I in Turkish,
/// which exists with and without a dot.
bool CanCompareDirectly(const QString& text) {
    const bool isTurkish = QLocale().language() == QLocale::Turkish;
    return std::ranges::all_of(text,
                               [&](QChar c) { return c.unicode() < 0x80 && !(isTurkish && c.toLower() == u'i'); });
}

} // namespace

void FilterData::SetRawText(const QString& rawText) {
    rawText_ = rawText;
    const QString text = Util::NormalizeForComparison(rawText);
    termMatches_ = {};
    cachedMatches_.clear();
    MatchFullString = text.startsWith('=');
    qsizetype wordsStart = 0;
    while (wordsStart < text.size() && text[wordsStart] == '=')
        ++wordsStart;
    words_ = MatchFullString ? QStringList(text.sliced(wordsStart)) : Util::ParseFindString(text);
    canCompareDirectly_ = CanCompareDirectly(rawText);
}

bool FilterData::StringContains(const QString& text, const QString& word) const {
    return canCompareDirectly_ ? Matches(text, word) : Matches(Util::NormalizeForComparison(text), word);
}

bool FilterData::Matches(const QString& text, const QString& word) const {
    if (MatchFullString)
        return Util::StringEquals(text, word);
    if (FindWholeWordsOnly)
        return Util::StringContainsWholeWord(text, word);
    return Util::StringContains(text, word);
}

bool FilterData::AnyTermContains(const std::vector<qint32>& termIDs, const QString& word) const {
    auto& terms = Dbs::Terms();
    if (termMatches_.revision != terms.Revision() || termMatches_.wholeWords != FindWholeWordsOnly)
        termMatches_ = {terms.Revision(), FindWholeWordsOnly, {}};
    auto& cachedByID = termMatches_.byWord[word];
    return std::ranges::any_of(termIDs, [&](qint32 id) {
        if (const auto cached = cachedByID.constFind(id); cached != cachedByID.cend())
            return *cached;
        const bool contains = StringContains(terms[id]->Text(), word);
        cachedByID.insert(id, contains);
        return contains;
    });
}

} // namespace Velmora
