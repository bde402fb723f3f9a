#pragma once

#include <QStringList>

#include <memory>
#include <mutex>

class Hunspell;

namespace Velmora {

/// The spelling of one language, from the Hunspell dictionaries that are installed. Any thread may ask it.
class Dictionary {
public:
    /// For a code such as "en" or "pt-BR". None if the machine has no dictionary of that language. It is slow.
    static std::shared_ptr<const Dictionary> Load(const QString& language);

    /// The path of its two files, without their extensions.
    explicit Dictionary(const QString& path);
    ~Dictionary();

    bool Knows(const QString& word) const;

    /// What may have been meant, the likeliest first. It is slow.
    QStringList GetGuesses(const QString& word) const;

private:
    std::string EncodeWord(QString word) const;

    std::unique_ptr<Hunspell> hunspell_;
    QByteArray encoding_;
    mutable std::mutex mutex_;
};

} // namespace Velmora
