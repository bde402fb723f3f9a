#pragma once

#include "catalogue/Language.h"
#include "catalogue/Term.h"

namespace Velmora {

/// Finds terms by their text. It knows the records as they were when it was last brought up to date, and looks only at
/// what changed since. A million terms take it a second to learn: let the pool do that.
class TermIndex {
public:
    /// Terms go by the vocabulary's texts, as far as it has them: by those that it had when the language last changed.
    void Update(const RecordTable<TermFields>& terms, const Language& language, const TermVocabulary* vocabulary);

    /// The ID of the term with this text, however it is written: of the vocabulary's before that of a candidate.
    std::optional<qint32> Find(const QString& text) const;

    /// Candidates have IDs below zero, each new one the next lower.
    qint32 LowestID() const { return lowestID_; }

private:
    void Add(const TermFields& term);
    void Remove(const TermFields& term);
    QString GetNormalizedText(const TermFields& term) const;

    /// By folded text. Few texts belong to several terms.
    QMultiHash<QString, qint32> ids_;
    RecordTable<TermFields> terms_;
    TermVocabulary vocabulary_;
    const Language* language_ = nullptr;
    qint32 lowestID_ = 0;
};

} // namespace Velmora
