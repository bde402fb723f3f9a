#pragma once

#include <QStringList>

#include <memory>
#include <mutex>

class Hunspell;

namespace Velmora {

/// Checks the spelling of one language with an installed Hunspell dictionary. All threads may use the same object.
class Dictionary {
public:
    /// Loads the dictionary for a language code such as "en" or "pt-BR". If it isn't installed, this function loads a
    /// dictionary of the same language for another country. Returns nullptr if there is none, or if the language
    /// doesn't use Latin letters. This is slow, so don't call it on the main thread.
    static std::shared_ptr<const Dictionary> Load(const QString& language);

    /// `path` is the path of the dictionary's .aff and .dic files, without the extension.
    explicit Dictionary(const QString& path);
    ~Dictionary();

    bool Knows(const QString& word) const;

    /// Returns words that the user may have meant, the most likely one first. This is slow, so don't call it on the
    /// main thread.
    QStringList GetGuesses(const QString& word) const;

private:
    std::string EncodeWord(QString word) const;

    std::unique_ptr<Hunspell> hunspell_;
    /// The character encoding of the dictionary's files.
    QByteArray encoding_;
    mutable std::mutex mutex_;
};

} // namespace Velmora
