#pragma once

#include <QLocale>
#include <QString>

#include <vector>

namespace Velmora {

/// A language that keywords can be written in. There is one object of each for the whole run.
struct Language {
    qint32 Index = 0;
    /// As in "en" and "pt-BR".
    QString Locale;
    /// Its name in itself.
    QString DisplayName;

    QLocale CultureInfo() const { return QLocale(Locale); }

    /// Whether a text that the vocabulary lacks can become a candidate for it.
    bool AllowsCandidates() const { return Index == 0; }
};

/// The keyword languages. The order is that of the term data files.
class Languages {
public:
    Languages();
    Q_DISABLE_COPY_MOVE(Languages)

    const std::vector<Language>& List() const { return list_; }

    const Language& DefaultLanguage() const { return list_.front(); }

    /// The default language for what is not there.
    const Language& operator[](qint32 index) const;
    const Language& GetForLocale(const QString& locale) const;

private:
    std::vector<Language> list_;
};

} // namespace Velmora
