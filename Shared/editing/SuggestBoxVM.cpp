/*
 * Fills one box of terms and handles the clicks in it. The constructor loads the list that belongs
 * to the type. Request() then starts the shared operation, and CopySuggestionsIfForOwnQuery()
 * replaces the terms, status and login flag with its result. TermIDs() joins these terms with the
 * further terms of the type, and clicks change the assets through the controller.
 */
#include "editing/SuggestBoxVM.h"

#include "catalogue/Terms.h"
#include "operations/Macro_GetKeywordSuggestions.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"

namespace Velmora {

SuggestBoxVM::SuggestBoxVM(KeywordSuggestionType type, const QString& query, IKeywordsController& controller)
    : FlowPanelItemVM(SuggestionKey(type), controller),
      type_(type),
      query_(query),
      terms_(KeywordSuggestions::TermIDsForType(type)) {}

QString SuggestBoxVM::SuggestionKey(KeywordSuggestionType type) {
    return QStringLiteral("::Suggestions%1").arg(int(type));
}

Macro_GetKeywordSuggestions* SuggestBoxVM::SuggestionsMacro() const {
    return Macro_GetKeywordSuggestions::GetSharedOperationForType(type_);
}

// Call this only if SuggestionsMacro() isn't null, because the pointer is used without a check.
void SuggestBoxVM::Request() {
    SuggestionsMacro()->RequestIfNeeded(query_);
    CopySuggestionsIfForOwnQuery();
}

bool SuggestBoxVM::CopySuggestionsIfForOwnQuery() {
    const auto& macro = *SuggestionsMacro();
    // Compare the conditioned form of the query, not the raw text. On a mismatch, the box keeps
    // its previous terms and status.
    if (macro.Phrase() != macro.ConditionPhrase(query_))
        return false;
    terms_ = macro.Suggestions() ? macro.Suggestions()->IDs : std::vector<qint32>();
    hasLoginError_ = macro.LastError() == RequestError::SignIn;
    // The order matters. Terms win even if a new request is running or has failed, and an empty
    // answer counts as NoneFound only if there was no error.
    status_ = !terms_.empty()                           ? Status::Available
              : macro.Running() && !macro.Suggestions() ? Status::ContactingServer
              : macro.LastError() == RequestError::None ? Status::NoneFound
                                                        : Status::Failed;
    return true;
}

QString SuggestBoxVM::EmptyResponseTxt() const {
    const QString noneFound = Env::rsc(Phrase::NoSuggestionsFound);
    if (type_ != KeywordSuggestionType::Textual)
        return noneFound;
    return noneFound + ' ' + Env::rsc(query_.isEmpty() ? Phrase::EnterTitleFirst : Phrase::TryOtherWordsInTitle);
}

bool SuggestBoxVM::HasMoreTerms() const {
    return !showMoreRequested_ && !KeywordSuggestions::MoreTermIDsForType(type_).empty()
           && Dbs::Admin().Data().KeywordSuggestions.IsOptionSet(KeywordSuggestionOption::ShowMore);
}

std::vector<qint32> SuggestBoxVM::TermIDs() const {
    auto ids = terms_;
    // If the ShowMore option is off, HasMoreTerms() is false, so the further terms are listed from
    // the start.
    if (!HasMoreTerms())
        std::ranges::copy(KeywordSuggestions::MoreTermIDsForType(type_), std::back_inserter(ids));
    return ids;
}

void SuggestBoxVM::OnItemClicked(qint32 termID, bool removeBox, bool copy) {
    const auto term = Dbs::Terms()[termID];
    if (copy)
        Env::Platform().StoreToClipboard(term->Text());
    else if (Controller().TermIsInTermPanel(term, {}) == TermPresence::OnAll)
        Controller().RemoveTerm(term);
    else if (removeBox)
        Controller().AddTermRemoveTag(termID, true, Key());
    else
        Controller().AddTerm(termID, true, {});
}

void SuggestBoxVM::OnRetryClicked() {
    Request();
    // Update the panel here. If the answer is cached by now, the operation raises no event that would do so.
    Controller().UpdateTagPanel();
}

void SuggestBoxVM::OnMoreClicked() {
    // Nothing in this class resets the flag, so the box stays expanded for as long as it exists.
    showMoreRequested_ = true;
    Controller().UpdateTagPanel();
}

} // namespace Velmora
