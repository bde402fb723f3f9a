#pragma once

#include "base/Event.h"
#include "base/Task.h"

#include <QSet>
#include <QStringList>

namespace Velmora {

class Dictionary;

/// The spelling that all text areas share. Nothing is misspelled while it has no dictionary.
class NSSpellChecker {
public:
    struct WordRange {
        int start = 0;
        int end = 0;
    };

    static NSSpellChecker& Instance();

    /// Texts are to be checked anew.
    Event<> Changed;

    /// The language's dictionary is loaded on the side.
    void SetLanguage(const QString& language);

    bool HasDictionary() const { return dictionary_ != nullptr; }

    bool ChecksWhileTyping() const { return checksWhileTyping_; }

    void SetChecksWhileTyping(bool on);

    std::vector<WordRange> FindMisspelledWords(const QString& text) const;
    Task<QStringList> GetGuessesAsync(QString word) const;

    /// Takes the word as right until the program ends.
    void IgnoreWord(const QString& word);

private:
    Task<> LoadDictionaryAsync(QString language);

    QString language_;
    std::shared_ptr<const Dictionary> dictionary_;
    QSet<QString> ignoredWords_;
    bool checksWhileTyping_ = true;
};

} // namespace Velmora
