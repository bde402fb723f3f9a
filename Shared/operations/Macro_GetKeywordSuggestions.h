#pragma once

#include "base/Task.h"
#include "catalogue/TermRefs.h"
#include "operations/Macro.h"
#include "operations/RequestError.h"
#include "portal/KeywordMessages.h"

namespace Velmora {

enum class KeywordSuggestionType;

/// The base class of operations that find terms to suggest as keywords. They search with a "phrase", which is a text
/// such as a title, or the ID of an asset. Each request cancels the one before.
class Macro_GetKeywordSuggestions : public Macro {
public:
    /// Returns the operation for suggestions of this type. Returns null for types with a fixed list of terms, such as
    /// Age, since these need no request.
    static Macro_GetKeywordSuggestions* GetSharedOperationForType(KeywordSuggestionType type);

    /// Requests suggestions for the phrase. If the answer is cached, Suggestions() returns it immediately. Otherwise,
    /// StatusChanged is raised when the request has ended.
    void RequestIfNeeded(const QString& phrase);
    /// Repeats the latest request if it has failed.
    void RequestRetry();

    /// The phrase of the latest request, in the form that ConditionPhrase returns.
    const QString& Phrase() const { return phrase_; }

    /// Returns the phrase in the form that the request needs. By default, this is the phrase itself.
    virtual QString ConditionPhrase(const QString& phrase) const { return phrase; }

    /// The answer to the latest request. Empty until it arrives.
    const std::optional<TermRefs>& Suggestions() const { return suggestions_; }

    void ClearSuggestions() { suggestions_.reset(); }

    RequestError LastError() const { return lastError_; }

protected:
    Macro_GetKeywordSuggestions();

    virtual Task<TermRefs> GetSuggestionsAsync(QString phrase, std::stop_token stop) = 0;

    virtual std::optional<std::vector<qint32>> TryFetchResultFromCache(const QString&) const { return {}; }

    /// Stores the suggested terms in the catalogue, so that their texts are known, and returns them.
    static TermRefs StoreSuggestedTerms(const KRT_KeywordSuggestions& found);
    static void ReportSuggestionsAsUsageData(const KRT_KeywordSuggestions& found, const QString& phrase,
                                             const QString& language);

private:
    Task<> RunAsync();

    QString phrase_;
    bool isPending_ = false;
    std::optional<TermRefs> suggestions_;
    RequestError lastError_ = RequestError::None;
    Connection onCredentialsChanged_, onSignedIn_;
};

} // namespace Velmora
