#pragma once

#include "base/Event.h"
#include "base/Task.h"

#include <QSet>
#include <QStringList>

namespace Velmora {

class Dictionary;

/// Checks the spelling in all text areas. While it has no dictionary, it accepts every word.
class NSSpellChecker {
public:
    /// The position of a word in its text. `end` is the position after its last character.
    struct WordRange {
        int start = 0;
        int end = 0;
    };

    static NSSpellChecker& Instance();

    /// Raised when all texts must be checked again, for example because of another dictionary.
    Event<> Changed;

    /// Changes the language, and loads its dictionary in the background.
    void SetLanguage(const QString& language);

    bool HasDictionary() const { return dictionary_ != nullptr; }

    bool ChecksWhileTyping() const { return checksWhileTyping_; }

    void SetChecksWhileTyping(bool on);

    std::vector<WordRange> FindMisspelledWords(const QString& text) const;
    Task<QStringList> GetGuessesAsync(QString word) const;

    /// Accepts this word until the program ends.
    void IgnoreWord(const QString& word);

private:
    Task<> LoadDictionaryAsync(QString language);

    QString language_;
    std::shared_ptr<const Dictionary> dictionary_;
    QSet<QString> ignoredWords_;
    bool checksWhileTyping_ = true;
};

} // namespace Velmora
