#pragma once

#include "base/Event.h"

#include <QStringList>

#include <atomic>
#include <memory>
#include <vector>

namespace Velmora {

enum class Phrase;

/// Every text that a user sees, in the language that the program speaks. Use it through Env::rsc.
///
/// It speaks English until it is told another language, and wherever the other language lacks a text. Any thread may
/// look texts up.
class Phrases {
public:
    Phrases();

    /// The phrases that the program shows.
    static Phrases& Current();

    /// Raised when the language has changed: show all texts anew.
    Event<> LanguageChanged;

    /// Takes the texts of a language, by the code that the settings hold.
    void Load(const QString& language);

    /// Does so and raises LanguageChanged.
    void Reset(const QString& language);

    /// The code of the language that it speaks.
    const QString& Language() const { return currentTexts_.load()->language; }

    QString operator[](Phrase phrase) const;

private:
    struct Texts {
        QString language;
        QStringList translated;
        QStringList english;
    };

    static QStringList LoadStrings(const QString& language);

    /// All that were ever loaded, the current one last: another thread may still be reading an older one.
    std::vector<std::unique_ptr<const Texts>> allTexts_;
    std::atomic<const Texts*> currentTexts_ = nullptr;
};

} // namespace Velmora
