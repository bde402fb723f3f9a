/*
 * Turns the filter's text into search words and compares record texts with them.
 */
#include "grids/FilterData.h"

#include "runtime/Util.h"

namespace Velmora {

void FilterData::SetRawText(const QString& text) {
    rawText_ = text;
    MatchFullString = text.startsWith('=');
    if (!MatchFullString) {
        words_ = Util::ParseFindString(text);
        return;
    }
    qsizetype from = 0;
    // Drops all leading equals signs: "==sky" gives the single word "sky", spaces are kept, and
    // "=" gives one empty word.
    while (from < text.size() && text[from] == '=')
        ++from;
    words_ = {text.sliced(from)};
}

bool FilterData::StringContains(const QString& text, const QString& word) const {
    // Takes precedence over FindWholeWordsOnly.
    if (MatchFullString)
        return Util::StringEquals(text, word);
    if (FindWholeWordsOnly)
        return Util::StringContainsWholeWord(text, word);
    return Util::StringContains(text, word);
}

} // namespace Velmora
