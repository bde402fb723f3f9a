#pragma once

#include "portal/KRT_Response.h"

#include <memory>

namespace Velmora {

class Term;

// The functions AsTerm create a new object, and don't add it to the catalogue. They return null if the ID isn't a
// number. If such IDs became 0, unrelated keywords would turn into the same term.

/// A term of the portal's vocabulary that matches a keyword.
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

/// The matching terms for each keyword.
using KRT_SubmissionTerms = OrderedMap<std::vector<KRT_SubmissionTerm>>;

struct KRT_SubmissionKeywords : KRT_Response {
    /// Always set in answers from KRTCmd, which throws if the portal leaves out this member.
    std::optional<KRT_SubmissionTerms> keywords;

    template <class V>
    void Fields(V& v) {
        KRT_Response::Fields(v);
        v("keywords", keywords);
    }
};

/// A keyword of a contribution. Without an ID, it is free text that isn't in the vocabulary.
struct KRT_SubmissionTermUpdate {
    std::optional<QString> term_id;
    QString term;
    bool valid = false;

    /// Returns a candidate (a term that isn't in the vocabulary) if `valid` is false.
    std::shared_ptr<Term> AsTerm() const;

    template <class V>
    void Fields(V& v) {
        v("term_id", term_id)("term", term)("valid", valid);
    }

    bool operator==(const KRT_SubmissionTermUpdate&) const = default;
};

/// A term that the portal suggests.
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

/// A report to our backend about the terms that the portal suggested for a phrase.
struct KRT_KeywordSuggestionLog {
    KRT_KeywordSuggestions Suggestions = {};
    QString Phrase = {};
    /// The locale of the user's keyword language.
    QString Language = {};
    /// The IDs of the terms that the user chose. Nothing sets it yet.
    std::optional<std::vector<qint32>> SelTerms = {};

    template <class V>
    void Fields(V& v) {
        v("Suggestions", Suggestions)("Phrase", Phrase)("Language", Language)("SelTerms", SelTerms);
    }
};

} // namespace Velmora
