#pragma once

#include "store/Records.h"

#include <QHash>
#include <QString>

#include <vector>

namespace Velmora {

/// A country or a US state, with its names at the portal and at the agency. Each exists once for the whole run, so keep
/// a pointer to it. A null pointer means no country.
struct Country {
    /// The row in Refs::Countries() or Refs::USStates().
    qint32 Index = -1;
    QString IsoCode;
    /// The country's name at the portal.
    QString KRTCode;
    /// The name in the agency's royalty statements. Names of states are in lower case.
    QString QuarrinCode;
    QString Name;

    struct Place {
        const Country* country = nullptr;
        const Country* state = nullptr;

        bool operator==(const Place&) const = default;
    };

    /// Finds the country or US state that the text names. Accepts countries' names in English and in their own
    /// language, common short forms such as "UK", and names and codes of states.
    static Place ParseCountryAndState(const QString& text);

    /// Finds the country for the text of a country field. Unlike ParseCountryAndState, it tries country codes first, so
    /// "CA" is Canada and not California.
    static const Country* ParseCountry(const QString& text);

    /// Returns the name under which drop-down lists contain the country, so that typing "Deutschland" there finds
    /// Germany. Empty if the text names no country.
    static QString FindListedName(const QString& text);
};

/// A table of countries or US states. Stored sales refer to rows by their number, so rows are never moved or removed. A
/// lookup returns null if it finds nothing. Any thread may use the table.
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

    /// Finds a country by its QuarrinCode, which is its name in royalty statements, or else by its KRTCode, its name at
    /// the portal.
    const Country* GetForQuarrinCode(const QString& code) const;

    /// Finds a country by its name, and ignores case, accents, spaces and punctuation.
    const Country* GetForNameCaseInsensitive(const QString& name) const {
        return byNormalizedName_.value(NormalizeName(name));
    }

    static QString NormalizeName(const QString& name);

    /// Returns all countries or states of this table, sorted by name.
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
