#include "catalogue/TermIndex.h"

#include "catalogue/KeywordText.h"

namespace Velmora {

void TermIndex::Update(const RecordTable<TermFields>& terms, const Language& language,
                       const TermVocabulary* vocabulary) {
    if (language_ != &language || terms.Count() == 0) {
        *this = {};
        language_ = &language;
        vocabulary_ = vocabulary ? *vocabulary : TermVocabulary();
        ids_.reserve(terms.Count());
    }
    static const RecordTable<TermFields>::Chunk Empty;
    const auto& chunks = terms.Chunks();
    const auto& before = terms_.Chunks();
    for (size_t i = 0; i < std::max(chunks.size(), before.size()); ++i) {
        const auto& newer = i < chunks.size() ? *chunks[i] : Empty;
        const auto& older = i < before.size() ? *before[i] : Empty;
        if (&newer == &older)
            continue;
        for (size_t slot = 0; slot < newer.size(); ++slot) {
            if (newer[slot] == older[slot])
                continue;
            if (older[slot])
                Remove(*older[slot]);
            if (newer[slot])
                Add(*newer[slot]);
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
    const auto known = vocabulary_.constFind(term.ID);
    return KeywordText::Normalize(known == vocabulary_.cend() ? term.EnglishText : known->Text, *language_);
}

std::optional<qint32> TermIndex::Find(const QString& text) const {
    const auto [first, last] = ids_.equal_range(KeywordText::Normalize(text, *language_));
    return first == last ? std::nullopt : std::optional(*std::max_element(first, last));
}

} // namespace Velmora
