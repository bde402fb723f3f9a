#include "catalogue/FilterData.h"

#include "catalogue/Terms.h"
#include "runtime/Dbs.h"
#include "runtime/Util.h"

namespace Velmora {

void FilterData::SetRawText(const QString& text) {
    rawText_ = text;
    termAnswers_ = {};
    sharedAnswers_.clear();
    MatchFullString = text.startsWith('=');
    if (!MatchFullString) {
        words_ = Util::ParseFindString(text);
        return;
    }
    qsizetype from = 0;
    while (from < text.size() && text[from] == '=')
        ++from;
    words_ = {text.sliced(from)};
}

bool FilterData::StringContains(const QString& text, const QString& word) const {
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
