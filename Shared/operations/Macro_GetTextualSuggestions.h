#pragma once

#include "operations/Macro_GetKeywordSuggestions.h"

#include <QHash>

namespace Velmora {

/// Asks the portal which terms fit a title. If it finds none, asks again with only the longest words of the title.
class Macro_GetTextualSuggestions final : public Macro_GetKeywordSuggestions {
public:
    /// Returns the words of the phrase, without punctuation.
    QString ConditionPhrase(const QString& phrase) const override;

    /// Returns the `wordCount` longest words of the phrase, the longest first. Returns an empty text if the phrase has
    /// no more words than that.
    static QString ConstructShorterPhrase(const QString& phrase, int wordCount);

protected:
    Task<TermRefs> GetSuggestionsAsync(QString phrase, std::stop_token stop) override;
    std::optional<std::vector<qint32>> TryFetchResultFromCache(const QString& phrase) const override;

private:
    /// The suggested terms, by keyword language and phrase.
    QHash<std::pair<QString, QString>, std::vector<qint32>> phraseCache_;
};

} // namespace Velmora
