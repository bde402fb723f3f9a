#pragma once

#include "base/Task.h"
#include "catalogue/TermRefs.h"
#include "operations/Macro.h"
#include "operations/RequestError.h"
#include "portal/KeywordMessages.h"

namespace Velmora {

enum class KeywordSuggestionType;

/// Finds terms to suggest for a phrase, or for the asset whose ID that is. Only the latest question counts: one that is
/// being answered is given up for it, and leaves no trace.
class Macro_GetKeywordSuggestions : public Macro {
public:
    /// None for a cue card.
    static Macro_GetKeywordSuggestions* ForType(KeywordSuggestionType type);

    /// The answer is there at once, or when StatusChanged tells that the run is over.
    void RequestIfNeeded(const QString& phrase);
    /// Asks the latest question again, if it failed.
    void RequestRetry();

    /// The latest question, as it is asked.
    const QString& Phrase() const { return phrase_; }

    virtual QString ConditionPhrase(const QString& phrase) const { return phrase; }

    /// None while there is no answer.
    const std::optional<TermRefs>& Suggestions() const { return suggestions_; }

    void ClearSuggestions() { suggestions_.reset(); }

    RequestError LastError() const { return lastError_; }

protected:
    Macro_GetKeywordSuggestions();

    virtual Task<TermRefs> GetSuggestionsAsync(QString phrase, std::stop_token stop) = 0;

    virtual std::optional<std::vector<qint32>> TryFetchResultFromCache(const QString&) const { return {}; }

    /// Stores the terms that a service suggests, so that their texts are known.
    static TermRefs Register(const KRT_KeywordSuggestions& found);
    static void ReportUse(const KRT_KeywordSuggestions& found, const QString& phrase, const QString& language);

private:
    Task<> RunAsync();

    QString phrase_;
    bool isPending_ = false;
    std::optional<TermRefs> suggestions_;
    RequestError lastError_ = RequestError::None;
    Connection onCredentialsChanged_, onSignedIn_;
};

} // namespace Velmora
