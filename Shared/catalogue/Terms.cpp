/*
 * Looks up terms by ID or text, and adds those that are missing. A lookup by ID tries the stored
 * terms, then the vocabulary in the keyword language, then falls back to a placeholder. A lookup
 * by text goes through index_, which is brought up to date before each search and rebuilt on the
 * thread pool after loading or a change of vocabulary. Changes that can alter a term's text also
 * raise revision_.
 */
#include "catalogue/Terms.h"

#include "base/ThreadPool.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Refs.h"
#include "runtime/Literals.h"

namespace Velmora {

void Terms::SetDefaultTermData(Vocabulary vocabularyInDefaultLanguage) {
    ++revision_;
    // Freeing a large hash takes time, so the old one is destroyed on another thread.
    ThreadPool::DestroyInBackground(std::exchange(defaultTermData_, std::move(vocabularyInDefaultLanguage)));
}

void Terms::SetLocalTermData(const Language& keywordLanguage, Vocabulary translatedVocabulary) {
    ++revision_;
    // Remember which language the vocabulary belongs to. After the user chooses another language,
    // VocabularyInKeywordLanguage() returns null instead of texts in the wrong one.
    localTermLanguage_ = &keywordLanguage;
    ThreadPool::DestroyInBackground(std::exchange(localTermData_, std::move(translatedVocabulary)));
}

auto Terms::Find(const Vocabulary& vocabulary, qint32 id) -> const TermData* {
    const auto found = vocabulary.constFind(id);
    return found == vocabulary.cend() ? nullptr : &*found;
}

auto Terms::VocabularyInKeywordLanguage() const -> const Vocabulary* {
    const Language& language = KeywordText::Language();
    if (&language == &Refs::Languages().DefaultLanguage())
        return &defaultTermData_;
    return &language == localTermLanguage_ ? &localTermData_ : nullptr;
}

Task<> Terms::UpdateIndexAndNotifyAsync() {
    // The index must be finished first, because whatever reacts to the event may search terms by
    // text.
    co_await OnLoaded();
    NotifyReset(false);
}

auto Terms::operator[](qint32 id) -> Item {
    // Call the base class's operator here, because this one would call itself without end.
    if (const Item stored = PersistableRootCollection::operator[](id))
        return stored;
    if (const TermData* data = GetTermData(id))
        return AddOrUpdate(std::make_shared<Term>(id, data->Text));
    return std::make_shared<Term>(id, Literals::UnknownCode.toString());
}

auto Terms::AddOrUpdate(const Item& term) -> Item {
    if (term->Data().Locale.isEmpty()) {
        // The portal returns terms without their language. If the catalogue has this term with the same text, keep the
        // stored language. Otherwise assume the current keyword language.
        const Item existing = PersistableRootCollection::operator[](term->ID());
        const bool hasSameText =
            existing && existing->EnglishText().compare(term->EnglishText(), Qt::CaseInsensitive) == 0;
        term->Change(
            [&](TermFields& f) { f.Locale = hasSameText ? existing->Data().Locale : KeywordText::Language().Locale; });
    }
    Item stored = term;
    const AddOrUpdateResult merged = AddOrUpdateWithoutEvent(stored);
    if (merged == AddOrUpdateResult::Changed)
        ++revision_;
    if (merged != AddOrUpdateResult::Unchanged)
        NotifyChanged();
    return stored;
}

void Terms::Clear() {
    ++revision_;
    PersistableRootCollection::Clear();
}

auto Terms::FindOrAddTerm(const QString& text, bool addIfMissing) -> Item {
    // This call also picks up terms that were added since the last search, so the same text
    // doesn't get a second candidate.
    index_.Update(Values(), KeywordText::Language(), VocabularyInKeywordLanguage());
    if (const auto id = index_.Find(text))
        return PersistableRootCollection::operator[](*id);
    if (!addIfMissing)
        return nullptr;
    // Go below both limits: if the lowest indexed ID is -4 and the reserved one is -7, the new
    // candidate gets -8. With neither, it gets -1.
    return AddOrUpdate(std::make_shared<Term>(std::min(index_.LowestID(), lowestReservedID_) - 1, text));
}

std::function<Terms::ApplyFunction(BinaryReader&)> Terms::MakeParser() {
    return [this, parse = PersistableRootCollection::MakeParser()](BinaryReader& from) -> ApplyFunction {
        // Read the version now, because the function returned below runs later and doesn't have
        // the reader.
        const bool isOldLayout = from.MinorVersion() < 10;
        return [this, isOldLayout, applyTerms = parse(from)] {
            applyTerms();
            if (isOldLayout)
                NotifyChanged();
        };
    };
}

Task<> Terms::OnLoaded() {
    ++revision_;
    const Vocabulary* currentVocabulary = VocabularyInKeywordLanguage();
    // Build a new index, because Update() on the old one would keep its copy of the vocabulary
    // while the language is the same. The task gets copies of the terms and the vocabulary, so it
    // doesn't depend on members that may change meanwhile.
    auto index = co_await OnPool([terms = Values(), language = &KeywordText::Language(),
                                  vocabulary = currentVocabulary ? *currentVocabulary : Vocabulary()] {
        TermIndex index;
        index.Update(terms, *language, &vocabulary);
        return index;
    });
    ThreadPool::DestroyInBackground(std::exchange(index_, std::move(index)));
}

} // namespace Velmora
