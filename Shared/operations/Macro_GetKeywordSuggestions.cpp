#include "operations/Macro_GetKeywordSuggestions.h"

#include "base/Json.h"
#include "catalogue/Term.h"
#include "operations/Macro_AfterLogin.h"
#include "operations/Macro_GetColorSuggestions.h"
#include "operations/Macro_GetTextualSuggestions.h"
#include "operations/Macro_GetVisualSuggestions.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Admin.h"

namespace Velmora {

Macro_GetKeywordSuggestions* Macro_GetKeywordSuggestions::GetSharedOperationForType(KeywordSuggestionType type) {
    switch (type) {
    case KeywordSuggestionType::Textual:
        return &Macros::GetTextualSuggestions();
    case KeywordSuggestionType::Visual:
        return &Macros::GetVisualSuggestions();
    case KeywordSuggestionType::Color:
        return &Macros::GetColorSuggestions();
    default:
        return nullptr;
    }
}

Macro_GetKeywordSuggestions::Macro_GetKeywordSuggestions()
    : onCredentialsChanged_(Dbs::Admin().CredentialsChanged.connect([this] { RequestRetry(); })),
      onSignedIn_(Macros::AfterLogin().SignedIn.connect([this] { RequestRetry(); })) {}

void Macro_GetKeywordSuggestions::RequestIfNeeded(const QString& phrase) {
    Cancel();
    phrase_ = ConditionPhrase(phrase);
    lastError_ = RequestError::None;
    suggestions_.reset();
    if (const auto cached = phrase_.isEmpty() ? std::vector<qint32>() : TryFetchResultFromCache(phrase_))
        suggestions_.emplace().IDs = *cached;
    isPending_ = !suggestions_;
    if (isPending_ && !Running())
        Forget(RunAsync());
}

void Macro_GetKeywordSuggestions::RequestRetry() {
    if (lastError_ == RequestError::None || Running())
        return;
    // Start a run even if the answer is cached by now. Only a run raises StatusChanged, and views that show the failure
    // need that event to update.
    lastError_ = RequestError::None;
    isPending_ = true;
    Forget(RunAsync());
}

Task<> Macro_GetKeywordSuggestions::RunAsync() {
    const Run run(*this);
    while (std::exchange(isPending_, false)) {
        const std::stop_token stop = NewStopToken();
        try {
            TermRefs found = co_await GetSuggestionsAsync(phrase_, stop);
            ThrowIfStopped(stop);
            suggestions_ = std::move(found);
        } catch (...) {
            if (stop.stop_requested())
                continue;
            lastError_ = GetRequestError(std::current_exception());
            VL::ReportAppEvent(AppEvent::SuggestionsFailed, std::current_exception());
        }
    }
}

TermRefs Macro_GetKeywordSuggestions::StoreSuggestedTerms(const KRT_KeywordSuggestions& found) {
    std::vector<std::shared_ptr<Term>> terms;
    for (const KRT_KeywordSuggestion& suggestion : found)
        if (const auto term = suggestion.AsTerm())
            terms.push_back(term);
    TermRefs refs;
    refs.RegisterAndAddTerms(terms);
    return refs;
}

void Macro_GetKeywordSuggestions::ReportSuggestionsAsUsageData(const KRT_KeywordSuggestions& found,
                                                               const QString& phrase, const QString& language) {
    if (found.empty())
        return;
    const KRT_KeywordSuggestionLog log{.Suggestions = found, .Phrase = phrase, .Language = language};
    VL::ReportAppEvent(AppEvent::SuggestionsUsed, nullptr, QString::fromUtf8(Json::Write(log)));
}

} // namespace Velmora
