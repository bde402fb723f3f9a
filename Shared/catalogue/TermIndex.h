#pragma once

#include "catalogue/Language.h"
#include "catalogue/Term.h"

namespace Velmora {

/// Finds terms by their text. Update() fills the index. Later calls are fast, because they only check the records that
/// have changed. The first call takes about a second for a million terms, so make it on the thread pool.
class TermIndex {
public:
    /// Indexes each term by its text in the vocabulary, or by its own text if the vocabulary lacks it. The index copies
    /// the vocabulary only when the language changes. To use a newer vocabulary in the same language, make a new index.
    void Update(const RecordTable<TermFields>& terms, const Language& language, const TermVocabulary* vocabulary);

    /// Returns the ID of the term with this text, whatever its case. If the agency's vocabulary has such a term and the
    /// user has also proposed one, returns the ID of the vocabulary's term.
    std::optional<qint32> Find(const QString& text) const;

    /// Returns the lowest ID of all terms. Terms that the user proposes (candidates) have negative IDs, and a new one
    /// gets the next lower ID.
    qint32 LowestID() const { return lowestID_; }

private:
    void Add(const TermFields& term);
    void Remove(const TermFields& term);
    QString GetNormalizedText(const TermFields& term) const;

    /// The terms' IDs by their normalized text. Few texts belong to several terms.
    QMultiHash<QString, qint32> ids_;
    RecordTable<TermFields> terms_;
    TermVocabulary vocabulary_;
    const Language* language_ = nullptr;
    qint32 lowestID_ = 0;
};

} // namespace Velmora
