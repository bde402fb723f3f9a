#include "catalogue/Country.h"

#include "catalogue/Refs.h"

#include <QLocale>

namespace Velmora {

namespace {

/// Returns more names of countries: those that Qt knows in English and in the country's own languages ("Deutschland"),
/// and those that the agency uses ("Ivory Coast").
QHash<QString, const Country*> FindOtherNames() {
    QHash<QString, const Country*> names;
    for (const QLocale& locale :
         QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript, QLocale::AnyTerritory))
        if (const auto* country = Refs::Countries().GetForIsoCode(QLocale::territoryToCode(locale.territory())))
            for (const QString& name : {QLocale::territoryToString(locale.territory()), locale.nativeTerritoryName()})
                names.insert(Countries::NormalizeName(name), country);
    for (const Country& country : Refs::Countries().List())
        names.insert(Countries::NormalizeName(country.QuarrinCode), &country);
    names.remove(QString());
    return names;
}

} // namespace

Country::Place Country::ParseCountryAndState(const QString& text) {
    const auto& countries = Refs::Countries();
    const auto& states = Refs::USStates();
    if (const auto* country = countries.GetForNameCaseInsensitive(text))
        return {country, nullptr};
    const auto* state = states.GetForNameCaseInsensitive(text);
    if (!state)
        state = states.GetForIsoCode(QString(text).remove('.'));
    if (state)
        return {Refs::UnitedStates(), state};
    if (const auto* alias = Refs::Aliases().GetForNameCaseInsensitive(text))
        return {countries.GetForIsoCode(alias->IsoCode), nullptr};
    static const auto otherNames = FindOtherNames();
    return {otherNames.value(Countries::NormalizeName(text)), nullptr};
}

const Country* Country::ParseCountry(const QString& text) {
    const auto* country = Refs::Countries().GetForIsoCode(text.toUpper());
    return country ? country : ParseCountryAndState(text).country;
}

QString Country::FindListedName(const QString& text) {
    const auto* country = ParseCountry(text);
    // The drop-down lists contain no states. "WA" is the code of Washington, but in a list of countries the user may be
    // typing "Wales", so don't select the United States.
    const bool isState = country == Refs::UnitedStates() && ParseCountryAndState(text).state;
    return country && !isState ? country->Name : QString();
}

Countries::Countries(std::vector<Country> rows) : list_(std::move(rows)) {
    // Many rows lack some of these names and codes. Don't add an empty text to an index, or a lookup of an empty text
    // would find a country.
    const auto addToIndex = [](Index& index, const QString& key, const Country& row) {
        if (!key.isEmpty())
            index.insert(key, &row);
    };
    sorted_.reserve(list_.size());
    for (Country& row : list_) {
        row.Index = qint32(sorted_.size());
        sorted_.push_back(&row);
        addToIndex(byIsoCode_, row.IsoCode, row);
        addToIndex(byKRTCode_, row.KRTCode, row);
        addToIndex(byQuarrinCode_, row.QuarrinCode, row);
        addToIndex(byName_, row.Name, row);
        addToIndex(byNormalizedName_, NormalizeName(row.Name), row);
    }
    std::ranges::stable_sort(
        sorted_, [](const Country* a, const Country* b) { return a->Name.compare(b->Name, Qt::CaseInsensitive) < 0; });
}

QString Countries::NormalizeName(const QString& name) {
    QString letters;
    for (const QChar c :
         QString(name).replace('&', QStringLiteral("and")).normalized(QString::NormalizationForm_KD).toLower())
        if (c.isLetterOrNumber())
            letters += c;
    // "The Netherlands" and "Netherlands" are the same country.
    return letters.startsWith(u"the") ? letters.sliced(3) : letters;
}

const Country* Countries::operator[](qint32 index) const {
    return index >= 0 && index < Count() ? &list_[size_t(index)] : nullptr;
}

const Country* Countries::GetForQuarrinCode(const QString& code) const {
    const auto* row = byQuarrinCode_.value(code);
    return row ? row : GetForKRTCode(code);
}

void Countries::WriteRefToCountry(BinaryWriter& to, const Country* country) {
    to.WriteString(country ? country->IsoCode : QString());
}

} // namespace Velmora
