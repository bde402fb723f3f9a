#include "portal/KeywordMessages.h"

#include "catalogue/Term.h"

namespace Velmora {

static std::shared_ptr<Term> MakeTerm(std::optional<qint32> id, const QString& text) {
    return id ? std::make_shared<Term>(*id, text) : nullptr;
}

std::shared_ptr<Term> KRT_SubmissionTerm::AsTerm() const {
    return MakeTerm(Term::IDFromString(term_id), term);
}

std::shared_ptr<Term> KRT_SubmissionTermUpdate::AsTerm() const {
    return MakeTerm(valid ? Term::IDFromString(term_id.value_or(QString())) : std::numeric_limits<qint32>::min(), term);
}

std::optional<qint32> KRT_KeywordSuggestion::TermID() const {
    bool isNumber = false;
    const qint32 id = term_id.toInt(&isNumber);
    return isNumber ? std::optional(id) : std::nullopt;
}

std::shared_ptr<Term> KRT_KeywordSuggestion::AsTerm() const {
    return MakeTerm(TermID(), term);
}

} // namespace Velmora
