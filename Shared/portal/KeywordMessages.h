#pragma once

#include "portal/KRT_Response.h"

#include <memory>

namespace Velmora {

class Term;

// Each AsTerm makes a term that no collection has yet. It gives none for an ID that is no number: as 0, unrelated
// keywords would become one.

/// A term of the vocabulary that the portal finds for a keyword.
struct KRT_SubmissionTerm {
    QString term_id;
    QString term;
    std::vector<QString> aliases;

    std::shared_ptr<Term> AsTerm() const;

    template <class V>
    void Fields(V& v) {
        v("term_id", term_id)("term", term)("aliases", aliases);
    }
};

/// What it finds for each of several keywords.
using KRT_SubmissionTerms = OrderedMap<std::vector<KRT_SubmissionTerm>>;

struct KRT_SubmissionKeywords : KRT_Response {
    /// KRTCmd hands out no answer without them.
    std::optional<KRT_SubmissionTerms> keywords;

    template <class V>
    void Fields(V& v) {
        KRT_Response::Fields(v);
        v("keywords", keywords);
    }
};

/// A keyword of a contribution. Without an ID it is free text.
struct KRT_SubmissionTermUpdate {
    std::optional<QString> term_id;
    QString term;
    bool valid = false;

    /// A candidate unless it is valid.
    std::shared_ptr<Term> AsTerm() const;

    template <class V>
    void Fields(V& v) {
        v("term_id", term_id)("term", term)("valid", valid);
    }

    bool operator==(const KRT_SubmissionTermUpdate&) const = default;
};

/// A term that the portal proposes.
struct KRT_KeywordSuggestion {
    QString term_id;
    QString term;

    std::optional<qint32> TermID() const;
    std::shared_ptr<Term> AsTerm() const;

    template <class V>
    void Fields(V& v) {
        v("term_id", term_id)("term", term);
    }
};

using KRT_KeywordSuggestions = std::vector<KRT_KeywordSuggestion>;

/// What was proposed for a phrase and what the user took of it, for the backend.
struct KRT_KeywordSuggestionLog {
    KRT_KeywordSuggestions Suggestions = {};
    QString Phrase = {};
    /// The locale of the keyword language.
    QString Language = {};
    std::optional<std::vector<qint32>> SelTerms = {};

    template <class V>
    void Fields(V& v) {
        v("Suggestions", Suggestions)("Phrase", Phrase)("Language", Language)("SelTerms", SelTerms);
    }
};

} // namespace Velmora
