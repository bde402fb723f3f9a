#include "catalogue/FilterData.h"

#include "catalogue/Terms.h"
#include "runtime/Dbs.h"
#include "runtime/Util.h"

namespace Velmora {

namespace {

/// Accents and Turkish letters may be written in several ways.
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
    qsizetype from = 0;
    while (from < text.size() && text[from] == '=')
        ++from;
    words_ = MatchFullString ? QStringList(text.sliced(from)) : Util::ParseFindString(text);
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
    auto& answers = termMatches_.byWord[word];
    return std::ranges::any_of(termIDs, [&](qint32 id) {
        if (const auto known = answers.constFind(id); known != answers.cend())
            return *known;
        const bool contains = StringContains(terms[id]->Text(), word);
        answers.insert(id, contains);
        return contains;
    });
}

} // namespace Velmora
