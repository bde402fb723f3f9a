/*
 * Tells what is known about a typed keyword and replaces the keyword by terms when the user
 * clicks. The box keeps no state of its own: each call reads the tags, the lookup operation and
 * the term panel again. So the status changes as soon as the lookup stores the tag or records an
 * error.
 */
#include "editing/TagsBoxVM.h"

#include "catalogue/KeywordText.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Options.h"

namespace Velmora {

auto TagsBoxVM::DetermineStatus() const -> Status {
    if (Dbs::Tags().ContainsKey(Key()))
        return Status::Known;
    // Without a recorded error, an unknown keyword counts as still being looked up.
    return Macros::LookupKeywords().GetReasonKeywordLookupFailed(Key()) == RequestError::None ? Status::ContactingServer
                                                                                              : Status::Failed;
}

bool TagsBoxVM::HasLoginError() const {
    return Macros::LookupKeywords().GetReasonKeywordLookupFailed(Key()) == RequestError::SignIn;
}

std::vector<qint32> TagsBoxVM::TermIDs() const {
    const auto tag = Dbs::Tags()[Key()];
    return tag ? tag->TermRefs().IDs : std::vector<qint32>();
}

// A term that only some of the selected assets have still counts as pending.
qsizetype TagsBoxVM::PendingCandidates() const {
    return std::ranges::count_if(TermIDs(), [this](qint32 id) {
        return Controller().TermIsInTermPanel(Dbs::Terms()[id], {}) != TermPresence::OnAll;
    });
}

QString TagsBoxVM::GetReasonKeywordCannotBeAdded() const {
    if (Dbs::Options().Is(Switch::ForbidCandidateTerms))
        return Env::rsc(Phrase::OwnKeywordsTurnedOff);
    if (!KeywordText::Language().AllowsCandidates())
        return Env::rsc(Phrase::NoOwnKeywordsInLanguage);
    return Util::IsCJKText(Key()) ? Env::rsc(Phrase::NoOwnKeywordsInCJK) : QString();
}

void TagsBoxVM::OnLabelClicked(bool addToAll) {
    // Check for obstacles first, because FindOrAddTerm() may create a term.
    if (const QString obstacle = GetReasonKeywordCannotBeAdded(); !obstacle.isEmpty())
        Env::Platform().ShowAlertDialog(obstacle, AlertStyle::Warning);
    else
        Controller().AddTermRemoveTag(Dbs::Terms().FindOrAddTerm(Key())->ID(), addToAll, Key());
}

void TagsBoxVM::OnItemClicked(qint32 termID, bool addToAll, bool removeTag, bool copy) {
    const auto term = Dbs::Terms()[termID];
    if (copy)
        Env::Platform().StoreToClipboard(term->Text());
    else if (Controller().TermIsInTermPanel(term, {}) == TermPresence::OnAll)
        Controller().RemoveTerm(term);
    else if (removeTag || PendingCandidates() == 1)
        Controller().AddTermRemoveTag(termID, addToAll, Key());
    else
        Controller().AddTerm(termID, addToAll, Key());
}

void TagsBoxVM::OnRetryClicked() {
    Macros::LookupKeywords().RequestRetry();
}

} // namespace Velmora
