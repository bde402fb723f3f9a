#pragma once

#include "store/Records.h"

#include <QHash>
#include <QString>

#include <vector>

namespace Velmora {

/// A country or a state of the US, with the names that others have for it. There is one object of each for the whole
/// run: hold it by pointer, none for no country.
struct Country {
    /// Its position in its table.
    qint32 Index = -1;
    QString IsoCode;
    /// What the portal calls it.
    QString KRTCode;
    /// What the agency's statements call it; states in lower case.
    QString QuarrinCode;
    QString Name;

    struct Place {
        const Country* country = nullptr;
        const Country* state = nullptr;

        bool operator==(const Place&) const = default;
    };

    /// Understands a country's name, also a common short form or its own, a state's name, and a state's code.
    static Place ParseCountryAndState(const QString& text);

    /// Understands the text of a field that is meant for a country: there "CA" is Canada.
    static const Country* ParseCountry(const QString& text);

    /// The name under which lists have the country that such a text means. Empty for none.
    static QString FindListedName(const QString& text);
};

/// A table of countries or states. Records store positions in it, so its rows keep their order for good. Lookups give
/// none for what is not there. Any thread may ask.
class Countries {
public:
    explicit Countries(std::vector<Country> rows);
    Q_DISABLE_COPY_MOVE(Countries)

    qint32 Count() const { return qint32(list_.size()); }

    const std::vector<Country>& List() const { return list_; }

    const Country* operator[](qint32 index) const;

    const Country* GetForIsoCode(const QString& code) const { return byIsoCode_.value(code); }

    const Country* GetForKRTCode(const QString& code) const { return byKRTCode_.value(code); }

    const Country* GetForName(const QString& name) const { return byName_.value(name); }

    /// Takes the portal's text too.
    const Country* GetForQuarrinCode(const QString& code) const;

    /// Accents, blanks and marks don't count either.
    const Country* GetForNameCaseInsensitive(const QString& name) const {
        return byNormalizedName_.value(NormalizeName(name));
    }

    static QString NormalizeName(const QString& name);

    /// By name.
    const std::vector<const Country*>& SortedCountries() const { return sorted_; }

    static void WriteRefToCountry(BinaryWriter& to, const Country* country);

    const Country* ReadRefToCountry(BinaryReader& from) const { return GetForIsoCode(from.ReadSharedString()); }

private:
    using Index = QHash<QString, const Country*>;

    std::vector<Country> list_;
    std::vector<const Country*> sorted_;
    Index byIsoCode_;
    Index byKRTCode_;
    Index byQuarrinCode_;
    Index byName_;
    Index byNormalizedName_;
};

} // namespace Velmora
