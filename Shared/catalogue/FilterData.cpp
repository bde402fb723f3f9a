#include "catalogue/FilterData.h"

#include "catalogue/Terms.h"
#include "runtime/Dbs.h"
#include "runtime/Util.h"

namespace Velmora {

namespace {

/// Accents and Turkish letters may be written in several ways.
bool IsPlain(const QString& text) {
    const bool isTurkish = QLocale().language() == QLocale::Turkish;
    return std::ranges::all_of(text,
                               [&](QChar c) { return c.unicode() < 0x80 && !(isTurkish && c.toLower() == u'i'); });
}

} // namespace

void FilterData::SetRawText(const QString& rawText) {
    rawText_ = rawText;
    const QString text = Util::Comparable(rawText);
    termAnswers_ = {};
    sharedAnswers_.clear();
    MatchFullString = text.startsWith('=');
    qsizetype from = 0;
    while (from < text.size() && text[from] == '=')
        ++from;
    words_ = MatchFullString ? QStringList(text.sliced(from)) : Util::ParseFindString(text);
    isPlain_ = IsPlain(rawText);
}

bool FilterData::StringContains(const QString& text, const QString& word) const {
    return isPlain_ ? Matches(text, word) : Matches(Util::Comparable(text), word);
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
    if (termAnswers_.revision != terms.Revision() || termAnswers_.wholeWords != FindWholeWordsOnly)
        termAnswers_ = {terms.Revision(), FindWholeWordsOnly, {}};
    auto& answers = termAnswers_.byWord[word];
    return std::ranges::any_of(termIDs, [&](qint32 id) {
        if (const auto known = answers.constFind(id); known != answers.cend())
            return *known;
        const bool contains = StringContains(terms[id]->Text(), word);
        answers.insert(id, contains);
        return contains;
    });
}

} // namespace Velmora
