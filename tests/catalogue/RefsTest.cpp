#include "catalogue/Refs.h"

#include <gtest/gtest.h>

#include <set>

namespace Velmora {

namespace {

const Country* CountryAt(qint32 index) {
    return Refs::Countries()[index];
}

const Country* StateAt(qint32 index) {
    return Refs::USStates()[index];
}

TEST(Refs, CountriesKeepTheirPositionsAndAreFoundByTheirCodes) {
    const auto& countries = Refs::Countries();
    ASSERT_EQ(countries.Count(), 267);
    ASSERT_EQ(Refs::USStates().Count(), 51);
    EXPECT_EQ(Refs::UnitedStates(), CountryAt(221));
    EXPECT_EQ(CountryAt(78)->Name, StateAt(9)->Name);
    std::set<QString> codes;
    for (const Country& country : countries.List()) {
        EXPECT_EQ(country.IsoCode.size(), 2);
        codes.insert(country.IsoCode);
        // What was stored or received for a country leads back to it.
        EXPECT_EQ(countries.GetForIsoCode(country.IsoCode), &country);
        EXPECT_EQ(countries.GetForKRTCode(country.KRTCode), &country);
        EXPECT_EQ(countries.GetForQuarrinCode(country.QuarrinCode), &country);
    }
    EXPECT_EQ(codes.size(), 267u);
}

TEST(Refs, FindsTheCountryOrStateThatATextNames) {
    const struct {
        QString text;
        Country::Place place;
    } cases[] = {
        {"", {}},
        {"norWAY", {Refs::Countries().GetForName("Norway"), nullptr}},
        {"teXas", {CountryAt(221), Refs::USStates().GetForName("Texas")}},
        {"TX", {CountryAt(221), Refs::USStates().GetForName("Texas")}},
        {"D.C.", {CountryAt(221), StateAt(50)}},
        {"tx", {}},
        {"Georgia", {CountryAt(78), nullptr}},
        {"uk", {CountryAt(220), nullptr}},
        {"Usa", {CountryAt(221), nullptr}},
        {"NO", {}},
        {"Czechia", {Refs::Countries().GetForIsoCode("CZ"), nullptr}},
        {"Bosnia & Herzegovina", {Refs::Countries().GetForIsoCode("BA"), nullptr}},
    };

    for (const auto& [text, place] : cases)
        EXPECT_EQ(Country::ParseCountryAndState(text), place) << text.toStdString();
}

TEST(Refs, SalesStoreCountryAndStateAsOneNumber) {
    EXPECT_EQ(Refs::GetUnifiedCountryStateIndex(nullptr, nullptr), -1);
    EXPECT_EQ(Refs::GetUnifiedCountryStateIndex(CountryAt(5), nullptr), 5);
    EXPECT_EQ(Refs::GetUnifiedCountryStateIndex(CountryAt(5), StateAt(3)), 1003);
    const std::pair<qint16, Country::Place> cases[] = {
        {-1, {}},  {266, {CountryAt(266), nullptr}},     {267, {}},
        {999, {}}, {1003, {CountryAt(221), StateAt(3)}}, {1051, {CountryAt(221), nullptr}},
    };
    for (const auto& [index, place] : cases)
        EXPECT_EQ(Refs::PlaceForUnifiedIndex(index), place) << index;
}

TEST(Refs, AnEmptyNameFindsNoCountryOrState) {
    EXPECT_EQ(Refs::USStates().GetForQuarrinCode(""), nullptr);
    EXPECT_EQ(Refs::Countries().GetForQuarrinCode(""), nullptr);
}

TEST(Refs, AnUnknownLanguageIsReplacedByTheDefaultOne) {
    const auto& languages = Refs::Languages();
    ASSERT_EQ(languages.List().size(), 16u);
    EXPECT_EQ(languages[15].Locale, "tr");
    EXPECT_EQ(&languages[-1], &languages.DefaultLanguage());
    EXPECT_EQ(&languages[16], &languages.DefaultLanguage());
    EXPECT_EQ(languages.GetForLocale("ru").Locale, "en");
    for (const Language& language : languages.List())
        EXPECT_NE(language.CultureInfo().language(), QLocale::C) << language.Locale.toStdString();
}

} // namespace

} // namespace Velmora
