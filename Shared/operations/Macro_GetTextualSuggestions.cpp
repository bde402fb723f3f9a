#include "operations/Macro_GetTextualSuggestions.h"

#include "catalogue/KeywordText.h"
#include "portal/KRTCmd.h"
#include "runtime/Dbs.h"
#include "settings/Options.h"

#include <QRegularExpression>

namespace Velmora {

namespace {

constexpr qsizetype MaxCached = 1000;

/// Returns only the suggestions that the portal accepts as keywords, with the IDs that it accepts. This is necessary
/// because the portal also suggests keywords that it would refuse, and some under wrong IDs.
Task<KRT_KeywordSuggestions> Validate(KRT_KeywordSuggestions suggestions, std::stop_token stop) {
    QStringList texts;
    for (const auto& suggestion : suggestions)
        texts << suggestion.term;
    const auto answer = co_await KRTCmd::GetSubmissionKeywordsAsync(texts, stop);
    QHash<QString, KRT_KeywordSuggestion> validTerms;
    for (const auto& [text, terms] : *answer.keywords) {
        const auto match = std::ranges::find(terms, KeywordText::Normalize(text),
                                             [](const auto& term) { return KeywordText::Normalize(term.term); });
        if (match != terms.end())
            validTerms.insert(KeywordText::Normalize(text), {.term_id = match->term_id, .term = match->term});
    }
    KRT_KeywordSuggestions valid;
    for (const QString& text : texts)
        if (const auto found = validTerms.constFind(KeywordText::Normalize(text)); found != validTerms.cend())
            valid.push_back(*found);
    co_return valid;
}

} // namespace

QString Macro_GetTextualSuggestions::ConditionPhrase(const QString& phrase) const {
    static const QRegularExpression separators(QStringLiteral("[^\\p{L}\\p{M}\\p{N}'’-]+"));
    return phrase.split(separators, Qt::SkipEmptyParts).join(' ');
}

QString Macro_GetTextualSuggestions::ConstructShorterPhrase(const QString& phrase, int wordCount) {
    QStringList words = phrase.split(' ');
    if (words.size() <= wordCount)
        return {};
    std::ranges::stable_sort(words, std::greater(), &QString::size);
    return words.mid(0, wordCount).join(' ');
}

Task<TermRefs> Macro_GetTextualSuggestions::GetSuggestionsAsync(QString phrase, std::stop_token stop) {
    const QString language = KeywordText::Language().Locale;
    KRT_KeywordSuggestions found;
    const QStringList attempts{phrase, ConstructShorterPhrase(phrase, 3), ConstructShorterPhrase(phrase, 2)};
    for (const QString& attempt : attempts)
        if (found.empty() && !attempt.isEmpty())
            found = co_await KRTCmd::GetKeywordSuggestionsAsync(attempt, stop);
    const bool skipsValidation = !found.empty() && Dbs::Options().Is(Switch::SkipKeywordSuggestValidation);
    if (!found.empty() && !skipsValidation)
        found = co_await Validate(found, stop);
    ThrowIfStopped(stop);
    ReportSuggestionsAsUsageData(found, phrase, language);
    const TermRefs terms = StoreSuggestedTerms(found);
    if (!skipsValidation) {
        if (phraseCache_.size() > MaxCached)
            phraseCache_.clear();
        phraseCache_.insert({language, phrase}, terms.IDs);
    }
    co_return terms;
}

std::optional<std::vector<qint32>> Macro_GetTextualSuggestions::TryFetchResultFromCache(const QString& phrase) const {
    const auto found = phraseCache_.constFind({KeywordText::Language().Locale, phrase});
    return found == phraseCache_.cend() ? std::nullopt : std::optional(*found);
}

} // namespace Velmora
