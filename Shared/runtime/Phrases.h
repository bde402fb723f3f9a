#pragma once

#include "base/Event.h"

#include <QStringList>

#include <atomic>
#include <memory>
#include <vector>

namespace Velmora {

enum class Phrase;

/// The texts that the user sees, in the language of the program. To get one, call Env::rsc.
///
/// The program starts in English. If another language lacks a text, the English one is used. Any thread may get texts.
class Phrases {
public:
    Phrases();

    /// Returns the object from which Env::rsc gets its texts.
    static Phrases& Current();

    /// Raised when the language has changed. Listeners then show all their texts again.
    Event<> LanguageChanged;

    /// Loads the texts of a language. The parameter is the language's code in the settings, such as "de".
    void Load(const QString& language);

    /// Loads the texts of a language and raises LanguageChanged.
    void Reset(const QString& language);

    /// Returns the code of the current language.
    const QString& Language() const { return currentTexts_.load()->language; }

    QString operator[](Phrase phrase) const;

private:
    struct Texts {
        QString language;
        QStringList translated;
        QStringList english;
    };

    static QStringList LoadStrings(const QString& language);

    /// The texts of all languages that were ever loaded, the current one last. They are never deleted, because another
    /// thread may still be reading them.
    std::vector<std::unique_ptr<const Texts>> allTexts_;
    std::atomic<const Texts*> currentTexts_ = nullptr;
};

} // namespace Velmora
