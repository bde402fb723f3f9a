#include "catalogue/Terms.h"

#include "catalogue/KeywordText.h"
#include "catalogue/Refs.h"
#include "runtime/Literals.h"

namespace Velmora {

int Terms::TermData::PopIdx() const {
    return (Popularity + 12) / 20;
}

QString Terms::TermData::PopStr() const {
    return QString(PopIdx(), u'▮');
}

void Terms::SetLocalTermData(const Language& language, Vocabulary vocabulary) {
    localTermLanguage_ = &language;
    localTermData_ = std::move(vocabulary);
}

auto Terms::Find(const Vocabulary& vocabulary, qint32 id) -> const TermData* {
    const auto found = vocabulary.constFind(id);
    return found == vocabulary.cend() ? nullptr : &*found;
}

auto Terms::TermDataInKeywordLanguage(qint32 id) const -> const TermData* {
    const Language& language = KeywordText::Language();
    if (&language == &Refs::Languages().DefaultLanguage())
        return GetDefaultTermData(id);
    return &language == localTermLanguage_ ? GetLocalTermData(id) : nullptr;
}

auto Terms::operator[](qint32 id) -> Item {
    if (const Item held = PersistableRootCollection::operator[](id))
        return held;
    if (const TermData* data = TermDataInKeywordLanguage(id))
        return AddOrUpdate(std::make_shared<Term>(id, data->Text));
    return std::make_shared<Term>(id, Literals::UnknownCode.toString());
}

auto Terms::AddOrUpdate(const Item& term) -> Item {
    Item stored = term;
    if (Merge(stored) != Merged::Same)
        NotifyChanged();
    return stored;
}

auto Terms::FindOrAddTerm(const QString& text, bool addIfMissing) -> Item {
    UpdateIndex();
    const auto ids = idsByText_.values(KeywordText::Fold(text));
    if (!ids.isEmpty())
        return PersistableRootCollection::operator[](*std::ranges::max_element(ids));
    return addIfMissing ? AddOrUpdate(std::make_shared<Term>(lowestID_ - 1, text)) : nullptr;
}

// Looks only at what changed since the last time, whichever way it changed: by an edit, a load or a deletion.
void Terms::UpdateIndex() {
    const Language& language = KeywordText::Language();
    if (indexedLanguage_ != &language) {
        indexedLanguage_ = &language;
        indexed_ = {};
        idsByText_.clear();
    }
    const RecordTable<TermFields> now = Values();
    const auto& chunks = now.Chunks();
    const auto& before = indexed_.Chunks();
    for (size_t i = 0; i < std::max(chunks.size(), before.size()); ++i) {
        static const RecordTable<TermFields>::Chunk None;
        const auto& newer = i < chunks.size() ? *chunks[i] : None;
        const auto& older = i < before.size() ? *before[i] : None;
        if (&newer == &older)
            continue;
        for (size_t slot = 0; slot < newer.size(); ++slot) {
            if (newer[slot] == older[slot])
                continue;
            if (older[slot])
                idsByText_.remove(KeywordText::Fold(older[slot]->EnglishText), older[slot]->ID);
            if (newer[slot]) {
                idsByText_.insert(KeywordText::Fold(newer[slot]->EnglishText), newer[slot]->ID);
                lowestID_ = std::min(lowestID_, newer[slot]->ID);
            }
        }
    }
    indexed_ = now;
}

std::function<Terms::TakeOver(BinaryReader&)> Terms::Parser() {
    return [this, parse = PersistableRootCollection::Parser()](BinaryReader& from) -> TakeOver {
        const bool isOldLayout = from.MinorVersion() < 10;
        return [this, isOldLayout, takeOver = parse(from)] {
            takeOver();
            if (isOldLayout)
                NotifyChanged();
        };
    };
}

} // namespace Velmora
