/*
 * Keeps a hash from normalized texts to term IDs in step with a table of terms. Update() compares
 * the new table with the one from its last call and passes just the differing records to Remove()
 * and Add(). Find() needs an earlier Update(), because language_ is null until then.
 */
#include "catalogue/TermIndex.h"

#include "catalogue/KeywordText.h"

namespace Velmora {

void TermIndex::Update(const RecordTable<TermFields>& terms, const Language& language,
                       const TermVocabulary* vocabulary) {
    // The keys depend on the language, so a new one starts the index over. So does an empty table,
    // which also sets lowestID_ back to 0.
    if (language_ != &language || terms.Count() == 0) {
        *this = {};
        language_ = &language;
        vocabulary_ = vocabulary ? *vocabulary : TermVocabulary();
        ids_.reserve(terms.Count());
    }
    static const RecordTable<TermFields>::Chunk Empty;
    const auto& newChunks = terms.Chunks();
    const auto& oldChunks = terms_.Chunks();
    for (size_t i = 0; i < std::max(newChunks.size(), oldChunks.size()); ++i) {
        const auto& newChunk = i < newChunks.size() ? *newChunks[i] : Empty;
        const auto& oldChunk = i < oldChunks.size() ? *oldChunks[i] : Empty;
        if (&newChunk == &oldChunk)
            continue;
        for (size_t slot = 0; slot < newChunk.size(); ++slot) {
            if (newChunk[slot] == oldChunk[slot])
                continue;
            // The old record and the unchanged vocabulary_ give the same key that Add() used.
            if (oldChunk[slot])
                Remove(*oldChunk[slot]);
            if (newChunk[slot])
                Add(*newChunk[slot]);
        }
    }
    terms_ = terms;
}

void TermIndex::Add(const TermFields& term) {
    ids_.insert(GetNormalizedText(term), term.ID);
    lowestID_ = std::min(lowestID_, term.ID);
}

void TermIndex::Remove(const TermFields& term) {
    ids_.remove(GetNormalizedText(term), term.ID);
}

QString TermIndex::GetNormalizedText(const TermFields& term) const {
    const auto data = vocabulary_.constFind(term.ID);
    return KeywordText::Normalize(data == vocabulary_.cend() ? term.EnglishText : data->Text, *language_);
}

std::optional<qint32> TermIndex::Find(const QString& text) const {
    const auto [first, last] = ids_.equal_range(KeywordText::Normalize(text, *language_));
    // Candidates have negative IDs, so the maximum prefers the vocabulary's term: of -3 and 512,
    // it returns 512.
    return first == last ? std::nullopt : std::optional(*std::max_element(first, last));
}

} // namespace Velmora
