#include "appkit/NSSpellChecker.h"

#include "appkit/Dictionary.h"

#include <QRegularExpression>

namespace Velmora {

NSSpellChecker& NSSpellChecker::Instance() {
    static NSSpellChecker checker;
    return checker;
}

void NSSpellChecker::SetLanguage(const QString& language) {
    if (std::exchange(language_, language) != language)
        Forget(LoadDictionaryAsync(language));
}

Task<> NSSpellChecker::LoadDictionaryAsync(QString language) {
    dictionary_.reset();
    Changed();
    auto dictionary = co_await OnPool([language] { return Dictionary::Load(language); });
    if (language != language_)
        co_return;
    dictionary_ = std::move(dictionary);
    Changed();
}

void NSSpellChecker::SetChecksWhileTyping(bool on) {
    checksWhileTyping_ = on;
    Changed();
}

std::vector<NSSpellChecker::WordRange> NSSpellChecker::FindMisspelledWords(const QString& text) const {
    // The first line of this pattern skips web and mail addresses, and words with a digit or an underscore, such as
    // many file names. The second line finds words in Latin letters, because only dictionaries for these letters are
    // loaded.
    static const QRegularExpression words(QStringLiteral(R"((?<!\S)\S*(?:[\d@_]|://|www\.)\S*(*SKIP)(*FAIL)|)"
                                                         R"(\p{Latin}[\p{Latin}\p{M}]*(?:['’]\p{Latin}+)*)"));
    std::vector<WordRange> misspelled;
    if (dictionary_)
        for (const auto& match : words.globalMatch(text))
            if (const QString word = match.captured(); !ignoredWords_.contains(word) && !dictionary_->Knows(word))
                misspelled.push_back({int(match.capturedStart()), int(match.capturedEnd())});
    return misspelled;
}

Task<QStringList> NSSpellChecker::GetGuessesAsync(QString word) const {
    return OnPool(
        [dictionary = dictionary_, word] { return dictionary ? dictionary->GetGuesses(word) : QStringList(); });
}

void NSSpellChecker::IgnoreWord(const QString& word) {
    ignoredWords_.insert(word);
    Changed();
}

} // namespace Velmora
