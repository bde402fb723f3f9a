#pragma once

#include "operations/Macro_GetKeywordSuggestions.h"

#include <QHash>

namespace Velmora {

/// The terms that the portal suggests for a title, or else for its longest words.
class Macro_GetTextualSuggestions final : public Macro_GetKeywordSuggestions {
public:
    /// Only the words of the phrase.
    QString ConditionPhrase(const QString& phrase) const override;

    /// The longest first. Empty when the phrase has no more than so many.
    static QString ConstructShorterPhrase(const QString& phrase, int wordCount);

protected:
    Task<TermRefs> GetSuggestionsAsync(QString phrase, std::stop_token stop) override;
    std::optional<std::vector<qint32>> TryFetchResultFromCache(const QString& phrase) const override;

private:
    /// By the keyword language and the phrase.
    QHash<std::pair<QString, QString>, std::vector<qint32>> phraseCache_;
};

} // namespace Velmora
