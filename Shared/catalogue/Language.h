#pragma once

#include <QLocale>
#include <QString>

#include <vector>

namespace Velmora {

/// A language in which the user can write keywords. Each exists once for the whole run, so code compares languages by
/// their addresses.
struct Language {
    qint32 Index = 0;
    /// For example "en" or "pt-BR".
    QString Locale;
    /// The language's own name, for example "Français".
    QString DisplayName;

    QLocale CultureInfo() const { return QLocale(Locale); }

    /// True if the user may propose a text in this language as a new term for the vocabulary. Only the default
    /// language, English, allows that.
    bool AllowsCandidates() const { return Index == 0; }
};

/// All keyword languages. Each has a file with the vocabulary, which the program finds by the language's index, so
/// their order never changes.
class Languages {
public:
    Languages();
    Q_DISABLE_COPY_MOVE(Languages)

    const std::vector<Language>& List() const { return list_; }

    const Language& DefaultLanguage() const { return list_.front(); }

    /// Returns the default language if there is none with this index.
    const Language& operator[](qint32 index) const;
    const Language& GetForLocale(const QString& locale) const;

private:
    std::vector<Language> list_;
};

} // namespace Velmora
